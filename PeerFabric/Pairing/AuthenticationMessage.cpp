/*
 * Builds and opens the messages of the pairing exchange. The sender signs both OWE public keys,
 * MACs its identifier and seals the two with the identifier under one key; its service information
 * is sealed under another. The receiver works in steps: openAuthenticationMessage gives a proof
 * that is not yet verified, the caller finds the paired device that the identifier names, and
 * verifyAuthenticationMessage checks the proof against that device.
 */
#include "PeerFabric/Pairing/AuthenticationMessage.h"

#include "PeerFabric/Bytes/TypeLengthValue.h"
#include "PeerFabric/Keys/Derivation.h"
#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {
namespace {

/// The clear text of a proof is three of these: the identifier, the signature and the MAC.
using ProofItem = LengthValue<std::uint16_t>;

SecretBytes identifierMAC(const platform::UUID& identifier, const AuthenticationKeys& keys) {
  return hmac(platform::crypto::HashFunction::sha256, keys.messageAuthenticationCodeKey.bytes(), identifier.bytes);
}

// openGCM gives an optional and unlessCryptoFails wraps it in another. value_or flattens the two,
// so a seal that does not open and a failing crypto library both give none.
std::optional<SecretBytes> openSealed(const platform::crypto::AES256Key& key, ByteView sealed) {
  return unlessCryptoFails([&] { return openGCM(key, sealed); }).value_or(std::nullopt);
}

// The items are known only by their position, so the order must stay the one that
// makeAuthenticationMessage encodes. The MAC is copied as it is; verifyAuthenticationMessage
// compares it.
std::optional<IdentityProof> proofFrom(const std::vector<ProofItem>& items) {
  if (items.size() != 3) return std::nullopt;
  const auto identifier = platform::loadPrefix<platform::UUID>(items[0].data);
  const auto signature = P256Signature::fromRaw(items[1].data);
  if (!identifier || !signature) return std::nullopt;
  return IdentityProof{*identifier, *signature, copyOf(items[2].data)};
}

std::nullopt_t failToOpen(std::string_view step) {
  pairingLogger.logError("Failed to process authentication message because {} failed", step);
  return std::nullopt;
}

}  // namespace

std::optional<NANGenericServiceProtocol> makeAuthenticationMessage(const PrivateIdentity& sender,
                                                                   const OWEKeys& senderKeys,
                                                                   const P256PublicKey& receiverKey,
                                                                   const NANGenericServiceProtocol& serviceSpecificInfo,
                                                                   const AuthenticationKeys& keys) {
  // The sender's key goes first. verifyAuthenticationMessage rebuilds the same bytes from the
  // receiver's side, so a signature does not hold with the two roles exchanged.
  const auto signature = sender.signature(encode(senderKeys.publicKey().raw(), receiverKey.raw()));
  if (!signature) return std::nullopt;
  const auto& identifier = sender.identity.identifier;
  NANCustomAttributes attributes{.publicKey = senderKeys.publicKey()};
  attributes.encryptedSignature = unlessCryptoFails([&] {
    const auto mac = identifierMAC(identifier, keys);
    return sealGCM(keys.encryptionKey,
                   encode(ProofItem{identifier.bytes}, ProofItem{signature->raw}, ProofItem{mac.bytes()}));
  });
  if (!attributes.encryptedSignature) return std::nullopt;
  // Service information without standard attributes is no failure: the message then goes out with
  // the proof alone.
  if (const auto extra = serviceSpecificInfo.encodedAttributes(NANGenericServiceProtocol::AttributeFilter::standard)) {
    attributes.encryptedExtraServiceSpecificInfo =
        unlessCryptoFails([&] { return sealGCM(keys.extraServiceSpecificInfoEncryptionKey, *extra); });
  }
  return NANGenericServiceProtocol{.vendorAttribute = std::move(attributes)};
}

std::optional<IdentityProof> openAuthenticationMessage(ByteView encryptedSignature, const AuthenticationKeys& keys) {
  const auto clearText = openSealed(keys.encryptionKey, encryptedSignature);
  if (!clearText) return failToOpen("decryption");
  // The clear text comes from the peer and decodeValue throws when it is badly formed. The catch
  // turns that into the same none as the other failures.
  try {
    const auto proof = proofFrom(decodeValue<std::vector<ProofItem>>(clearText->bytes()));
    return proof ? proof : failToOpen("parsing");
  } catch (const WiFiError&) {
    return failToOpen("decoding");
  }
}

// Does not compare the identifier in the proof with the one of `sender`; a caller has to match
// them first.
bool verifyAuthenticationMessage(const IdentityProof& proof, const PublicIdentity& sender, const OWEKeys& receiverKeys,
                                 const P256PublicKey& senderKey, const AuthenticationKeys& keys) {
  // When the MAC cannot be computed the left side is none, which equals no value, so a crypto
  // failure counts as not verified.
  return sender.isValidSignature(proof.signature, encode(senderKey.raw(), receiverKeys.publicKey().raw())) &&
         unlessCryptoFails([&] { return identifierMAC(proof.identifier, keys); }) == SecretBytes{proof.mac};
}

std::optional<NANGenericServiceProtocol> openExtraServiceSpecificInfo(const NANGenericServiceProtocol& message,
                                                                      const AuthenticationKeys& keys) {
  const auto& sealed = message.customAttributes().encryptedExtraServiceSpecificInfo;
  const auto clearText = sealed ? openSealed(keys.extraServiceSpecificInfoEncryptionKey, *sealed) : std::nullopt;
  return clearText ? NANGenericServiceProtocol::fromTLVData(clearText->bytes()) : std::nullopt;
}

}  // namespace peerlink
