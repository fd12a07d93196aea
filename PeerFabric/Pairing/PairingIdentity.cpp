/*
 * Turns pairing identities into their stored bytes and back, and uses their keys to sign, verify
 * and derive tokens. Writing and reading follow one field order, identifier, preshared key, then
 * the verification or signing key, so a change on one side needs the same change on the other.
 * Signing and verifying both build their input with `signedMessage`, which keeps them in
 * agreement.
 */
#include "PeerFabric/Pairing/PairingIdentity.h"

#include "PeerFabric/Bytes/BinaryEncoder.h"
#include "PeerFabric/Keys/Derivation.h"
#include "PeerFabric/Pairing/PairingLabels.h"

namespace peerlink {
namespace {

// The size is cast to a fixed-width type so that the signed bytes do not depend on the width of
// `size_t`.
ByteString signedMessage(ByteView data) {
  return encode(asBytes(PairingLabels::signatureLabel), static_cast<std::int64_t>(data.size()), data);
}

// For a public identity this is 16 + 32 + 64 = 112 bytes, for a private one 16 + 32 + 32 = 80.
SecretBytes storedIdentity(const PairingIdentity& identity, ByteView key) {
  return concatenatedSecret({identity.identifier.bytes, identity.presharedSymmetricKey.bytes(), key});
}

}  // namespace

// The token depends on the publisher's key and address as well as the preshared key, so it must be
// derived again when either changes.
SecretBytes PairingIdentity::authenticationToken(const P256PublicKey& publisherKey,
                                                 const WiFiAddress& publisher) const {
  return hkdfSHA256({presharedSymmetricKey.bytes(), publisherKey.raw()}, publisher.address, PairingLabels::tokenLabel,
                    sizeof(platform::crypto::SHA256Digest));
}

PairingIdentity PairingIdentity::read(BinaryDecoder& in) {
  using Key = decltype(presharedSymmetricKey);
  // Braced initialisers are evaluated left to right, so the identifier is taken from the decoder
  // before the key.
  return {load<platform::UUID>(in.readData(sizeof identifier)), *Key::fromBytes(in.readData(Key::size()))};
}

// A failure of the crypto library counts as an invalid signature, so the caller cannot tell the
// two apart.
bool PublicIdentity::isValidSignature(const P256Signature& signature, ByteView data) const {
  return unlessCryptoFails([&] { return verificationKey.isValidSignature(signature, signedMessage(data)); })
      .value_or(false);
}

std::string PublicIdentity::displayName() const {
  return (deviceName ? *deviceName + " - " : "") + identity.identifier.description();
}

SecretBytes PublicIdentity::binaryRepresentation() const { return storedIdentity(identity, verificationKey.raw()); }

PublicIdentity PublicIdentity::read(BinaryDecoder& in) {
  return {in.read<PairingIdentity>(), readKey<P256PublicKey>(in)};
}

PrivateIdentity PrivateIdentity::generate() {
  return {{platform::UUID::random(), decltype(PairingIdentity::presharedSymmetricKey)::random()},
          P256PrivateKey::generate()};
}

std::optional<P256Signature> PrivateIdentity::signature(ByteView data) const {
  return unlessCryptoFails([&] { return signingKey.sign(signedMessage(data)); });
}

SecretBytes PrivateIdentity::binaryRepresentation() const { return storedIdentity(identity, signingKey.raw().bytes()); }

PrivateIdentity PrivateIdentity::read(BinaryDecoder& in) {
  return {in.read<PairingIdentity>(), readKey<P256PrivateKey>(in)};
}

}  // namespace peerlink
