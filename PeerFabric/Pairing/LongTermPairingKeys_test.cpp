/*
 * Runs the pairing exchange between simulated devices and checks what it accepts, what it refuses
 * and which bytes it sends. Devices 1 and 2 store each other's public identity, and the fixture's
 * `request`, `respond` and `verify` carry a message from one step to the next. Several tests alter
 * a message or a key in between and expect the next step to refuse it. Device keys and addresses
 * are fixed, so derived keys and clear text can be compared with constants.
 */
#include "PeerFabric/Pairing/LongTermPairingKeys.h"

#include "PeerFabric/Bytes/BinaryEncoder.h"
#include "PeerFabric/Pairing/InMemoryCredstore.h"
#include "platform/crypto/KeyDerivation.h"
#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"
#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink {
namespace {

using Message = NANGenericServiceProtocol;

// Stops the build if one of these types can be turned into text. `PublicIdentity` belongs here
// too, as it holds the same 32 bytes after the identifier as the private one.
static_assert(!platform::HasTextForm<PrivateIdentity> && !platform::HasTextForm<PublicIdentity> &&
              !platform::HasTextForm<AuthenticationKeys> && !platform::HasTextForm<LongTermPairingKeys>);

/// A device all of whose bytes follow from its number, so that expected values can be computed elsewhere.
struct PairingDevice {
  // Device 1 gets an identifier of sixteen 0x01 bytes, then 32 bytes of 0x10, and a signing key of
  // 32 bytes of 0x41. Use numbers from 1 to 15: zero is no valid P-256 private key, and from 16 on
  // `number * 0x10` no longer fits in a byte.
  explicit PairingDevice(std::uint8_t number, Message info = {})
      : identity{decodeValue<PrivateIdentity>(
            encode(ByteString(16, number), ByteString(32, number * 0x10), ByteString(32, number + 0x40)))},
        oweKeys{*P256PrivateKey::fromRaw(ByteString(32, number))},
        address{{2, 0, 0, 0, 0, number}},
        info{std::move(info)} {}

  // Works in one direction and writes only to the storage. `keys` starts with an empty set and
  // learns of the device through `PairedDevices::reload`.
  void trust(const PairingDevice& other) const {
    storage->storePublicIdentity(other.identity.publicIdentity(), chat, true);
  }
  LongTermPairingKeys::LocalService service() const { return {oweKeys, address, info}; }
  // Leaves out `info`, so a subscriber can learn it only from the sealed response.
  Message announcement() const {
    return {.vendorAttribute =
                NANCustomAttributes{.publicKey = oweKeys.publicKey(),
                                    .publisherAuthenticationToken = keys.authenticationToken(oweKeys, address)}};
  }

  const NANServiceName chat = *NANServiceName::validate("chat");
  const PrivateIdentity identity;
  const OWEKeys oweKeys;
  const WiFiAddress address;
  const Message info;
  const std::shared_ptr<InMemoryCredstore> storage = std::make_shared<InMemoryCredstore>();
  // Stays last, because members are initialised in the order of declaration and this one reads
  // `identity`, `chat` and `storage`.
  const LongTermPairingKeys keys{identity, PairedDevices::watching(chat, storage, {})};
};

class PairingExchange : public ::testing::Test {
 protected:
  PairingExchange() {
    subscriber.trust(publisher);
    publisher.trust(subscriber);
  }

  auto request() const {
    return subscriber.keys.generateAuthenticationRequest(publisher.address, publisher.announcement(),
                                                         subscriber.service());
  }
  auto respond(const Message& message) const {
    return publisher.keys.generateAuthenticationResponse(subscriber.address, message, publisher.service());
  }
  auto verify(const Message& message, const AuthenticationKeys& keys) const {
    return LongTermPairingKeys::verifyAuthenticationResponse(message, keys, subscriber.oweKeys);
  }

  static platform::crypto::AES256Key key(const ByteString& bytes) {
    return *platform::crypto::AES256Key::fromBytes(bytes);
  }

  platform::Simulation simulation;
  platform::LogCapture log;
  // The two paired devices carry different information, so a step that gave back its own side's
  // would be noticed. Nobody trusts `stranger` at first, and it trusts nobody.
  const PairingDevice subscriber{1, {.blob = "abcd"_hex}}, publisher{2, {.instanceName = "Kitchen"}}, stranger{3};
  /// HKDF of the two devices' values, from an independent implementation.
  const AuthenticationKeys requestKeys{key("873C52B9C0B13B52FAA5C48ED92EC57FA58F1AA11F4760DE31CB309DE57197C7"_hex),
                                       key("CFB239EAF4D0A3EA153C674A519CB72AA40D50CE8F9B9B15E730BE8D52777FDA"_hex),
                                       key("CDD8741A0FD8685F46E97DBA9A6F390189199FA901A8A09929050FED13180653"_hex)};
};

TEST_F(PairingExchange, IdentitiesHaveOneStoredFormEach) {
  const auto own = subscriber.identity.binaryRepresentation();
  const auto shared = subscriber.identity.publicIdentity().binaryRepresentation();
  const auto head = encode(ByteString(16, 1), ByteString(32, 0x10));
  EXPECT_EQ(copyOf(own.bytes()), encode(head, ByteString(32, 0x41)));
  EXPECT_EQ(copyOf(shared.bytes()), encode(head, subscriber.identity.signingKey.publicKey().raw()));

  // The name is neither stored nor compared, so a renamed device still equals its stored identity.
  auto device = decodeValue<PublicIdentity>(shared.bytes());
  device.deviceName = "Laptop";
  EXPECT_EQ(device, subscriber.identity.publicIdentity());
  EXPECT_EQ(device.displayName(), "Laptop - 01010101-0101-0101-0101-010101010101");

  EXPECT_THAT([&] { decodeValue<PublicIdentity>(own.bytes()); }, failsWith(ParsingError::incorrectType));
  EXPECT_THAT([&] { decodeValue<PrivateIdentity>(shared.bytes()); }, failsWith(ParsingError::incorrectType));
  // The identifier and the value after it fill 16 + 32 = 48 bytes, so 47 cut the second one short.
  EXPECT_THAT([&] { decodeValue<PrivateIdentity>(own.bytes().first(47)); }, failsWith(ParsingError::lengthOutOfBounds));
}

TEST_F(PairingExchange, PairedDevicesAuthenticateAndLearnEachOthersInformation) {
  const auto asked = request().value();
  const auto answer = respond(asked.message).value();
  EXPECT_EQ(answer.subscriberInfo, subscriber.info);
  EXPECT_EQ(verify(answer.message, asked.responseKeys), publisher.info);
  // Ties the constant to the real growth of a message: whoever changes the layout of the proof
  // must change `authenticationMessageOverhead` too.
  EXPECT_EQ(answer.message.encodedAttributes(Message::AttributeFilter::all)->size(),
            publisher.info.encodedAttributes(Message::AttributeFilter::all)->size() + authenticationMessageOverhead);
}

TEST_F(PairingExchange, SendsTheBytesThatPeersExpect) {
  EXPECT_EQ(publisher.keys.authenticationToken(publisher.oweKeys, publisher.address),
            "7B970A944141718CAB2119A38C0393E3DFCE62B592BD731888D5A22DD5062BA5"_hex);
  const auto asked = request().value();
  EXPECT_EQ(asked.responseKeys.encryptionKey,
            key("8756DED85AA6B3A80B4C68079B46E4407D34DAE67B86C4B555F08D0B59F912DA"_hex));
  EXPECT_EQ(asked.responseKeys.extraServiceSpecificInfoEncryptionKey,
            key("073C6CEAF3F28640E9D1D37B3E87DA9757B4EB2C5889F1C3DBB8F9D14FAE1F70"_hex));

  const auto& sent = asked.message.customAttributes();
  const auto proof = openGCM(requestKeys.encryptionKey, *sent.encryptedSignature).value();
  // The signature starts at 20, after a two-byte length, the 16-byte identifier and another
  // two-byte length. It is checked with the public key instead of fixed bytes, since ECDSA may
  // give a different signature each time.
  const auto signature = proof.bytes().subspan(20, 64);
  const auto mac =
      hmac(platform::crypto::HashFunction::sha256, requestKeys.messageAuthenticationCodeKey.bytes(), ByteString(16, 1));
  // Lengths are little-endian: `1000` is 16, `4000` is 64 and `2000` is 32. The proof comes to 6 +
  // 16 + 64 + 32 = 118 bytes.
  EXPECT_EQ(copyOf(proof.bytes()),
            encode("1000"_hex, ByteString(16, 1), "4000"_hex, signature, "2000"_hex, mac.bytes()));
  // Signing both OWE keys ties the proof to this one pair of keys, the sender's first.
  EXPECT_TRUE(subscriber.identity.signingKey.publicKey().isValidSignature(
      *P256Signature::fromRaw(signature),
      encode(asBytes("Peerlink pairing signature label"), "8000000000000000"_hex, subscriber.oweKeys.publicKey().raw(),
             publisher.oweKeys.publicKey().raw())));
  const auto extra =
      openGCM(requestKeys.extraServiceSpecificInfoEncryptionKey, *sent.encryptedExtraServiceSpecificInfo);
  EXPECT_EQ(copyOf(extra.value().bytes()), "06 0200 abcd"_hex);
}

TEST_F(PairingExchange, NeitherSideAnswersADeviceThatItIsNotPairedWith) {
  EXPECT_FALSE(
      subscriber.keys.generateAuthenticationRequest(stranger.address, stranger.announcement(), subscriber.service()));
  // A token is worth nothing at another address or with another key.
  EXPECT_FALSE(
      subscriber.keys.generateAuthenticationRequest(stranger.address, publisher.announcement(), subscriber.service()));
  auto borrowed = publisher.announcement();
  borrowed.modifyCustomAttributes().publicKey = stranger.oweKeys.publicKey();
  EXPECT_FALSE(subscriber.keys.generateAuthenticationRequest(publisher.address, borrowed, subscriber.service()));
  // One entry for each attempt above, so all three failed at the token and not at a later step.
  EXPECT_EQ(log.count("no paired device matches the authentication token"), 3);

  // With one-sided trust the stranger can build a proper request, so it is the publisher's own set
  // that refuses it.
  stranger.trust(publisher);
  const auto asked =
      stranger.keys.generateAuthenticationRequest(publisher.address, publisher.announcement(), stranger.service());
  EXPECT_FALSE(
      publisher.keys.generateAuthenticationResponse(stranger.address, asked.value().message, publisher.service()));
  EXPECT_TRUE(log.contains("no paired device matches the authentication request"));
}

TEST_F(PairingExchange, CutChangedReflectedAndReplayedMessagesFail) {
  const auto asked = request().value();
  const auto answer = respond(asked.message).value().message;
  // Works on a copy, so the same message serves for each position. A cut keeps the first `at`
  // bytes; otherwise one bit of byte `at` is flipped.
  const auto damaged = [](Message message, std::size_t at, bool isCut) {
    auto& sealed = *message.modifyCustomAttributes().encryptedSignature;
    isCut ? sealed.resize(at) : void(sealed.at(at) ^= 1);
    return message;
  };
  // The sealed proof has 146 bytes: 118 of clear text and 28 that sealing adds. At 145 the cut
  // drops just the last byte.
  for (std::size_t at = 0; at < 146; ++at) {
    for (const bool isCut : {true, false}) {
      EXPECT_FALSE(respond(damaged(asked.message, at, isCut))) << at;
      EXPECT_FALSE(verify(damaged(answer, at, isCut), asked.responseKeys)) << at;
    }
  }
  // Each direction has its own keys, so a message sent back to its author does not open.
  EXPECT_FALSE(verify(asked.message, asked.responseKeys));
  EXPECT_FALSE(respond(answer));

  EXPECT_FALSE(publisher.keys.generateAuthenticationResponse(stranger.address, asked.message, publisher.service()));
  const auto laterKeys = OWEKeys::generate();
  EXPECT_FALSE(publisher.keys.generateAuthenticationResponse(subscriber.address, asked.message,
                                                             {laterKeys, publisher.address, publisher.info}));
  const auto later = subscriber.keys.generateAuthenticationRequest(publisher.address, publisher.announcement(),
                                                                   {laterKeys, subscriber.address, subscriber.info});
  EXPECT_FALSE(LongTermPairingKeys::verifyAuthenticationResponse(answer, later.value().responseKeys, laterKeys));
}

// Anybody can derive the keys of an exchange that it takes part in, so a well sealed proof must prove nothing yet.
TEST_F(PairingExchange, AWellSealedForgeryFails) {
  const auto& publisherKey = publisher.oweKeys.publicKey();
  // Claims the subscriber's identifier but signs with the stranger's key. As `requestKeys` are the
  // right ones, the message opens and the signature has to give it away.
  const PrivateIdentity impostor{subscriber.identity.identity, stranger.identity.signingKey};
  EXPECT_FALSE(respond(*makeAuthenticationMessage(impostor, subscriber.oweKeys, publisherKey, {}, requestKeys)));
  EXPECT_FALSE(respond(*makeAuthenticationMessage(subscriber.identity, subscriber.oweKeys, stranger.oweKeys.publicKey(),
                                                  {}, requestKeys)));
  // Here the signature is right and just the MAC is made with another key, so the MAC check is
  // tested on its own.
  auto wrongMAC = requestKeys;
  wrongMAC.messageAuthenticationCodeKey = {};
  EXPECT_FALSE(
      respond(*makeAuthenticationMessage(subscriber.identity, subscriber.oweKeys, publisherKey, {}, wrongMAC)));
  EXPECT_EQ(log.count("authentication request verification failed"), 3);

  // The subscriber is now paired with the stranger as well, so the last refusal below does not
  // come from a lack of pairing: the request was meant for the publisher.
  subscriber.trust(stranger);
  const auto keys = request().value().responseKeys;
  const auto answerAs = [&](const PrivateIdentity& sender) {
    return verify(*makeAuthenticationMessage(sender, publisher.oweKeys, subscriber.oweKeys.publicKey(), {}, keys),
                  keys);
  };
  // Shows that `answerAs` builds acceptable answers, so the refusals after it are due to the
  // sender.
  EXPECT_TRUE(answerAs(publisher.identity));
  EXPECT_FALSE(answerAs({publisher.identity.identity, stranger.identity.signingKey}));
  EXPECT_FALSE(answerAs(stranger.identity));
  EXPECT_TRUE(log.contains("identifiers did not match"));
}

TEST_F(PairingExchange, AProofIsExactlyThreeItems) {
  const auto item = [](std::uint16_t size) { return encode(size, ByteString(size, 9)); };
  const auto open = [&](const ByteString& clearText) {
    return openAuthenticationMessage(sealGCM(requestKeys.encryptionKey, clearText), requestKeys).has_value();
  };
  // A first item longer than 16 bytes and an empty third one still open. Refused below are two
  // items, four items, a first item of 15 bytes and a second of 63.
  EXPECT_TRUE(open(encode(item(17), item(64), item(0))));
  for (const auto& clearText : {encode(item(64), item(32)), encode(item(0), item(16), item(64), item(32)),
                                encode(item(15), item(64), item(32)), encode(item(16), item(63), item(32))}) {
    EXPECT_FALSE(open(clearText));
  }
  EXPECT_EQ(log.count("parsing failed"), 4);
  // Announces 16 bytes and holds one, so it already fails while the items are split, with another
  // log entry than a wrong set of items.
  EXPECT_FALSE(open("1000 00"_hex));
  EXPECT_TRUE(log.contains("decoding failed"));
}

}  // namespace
}  // namespace peerlink
