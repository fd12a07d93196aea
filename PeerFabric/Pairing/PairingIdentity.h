#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Keys/KeySerialization.h"
#include "platform/value/UUID.h"

/// A device has one long-term identity for each service that uses pairing. Two devices are paired when each holds the
/// other's public identity. "Public" means known to paired devices: it includes the preshared key.
namespace peerlink {

/// The part of an identity that its owner and all paired devices share.
struct PairingIdentity {
  static constexpr bool isSecret = true;

  platform::UUID identifier;
  platform::crypto::SecretArray<32> presharedSymmetricKey;

  /// The token by which a publish shows its identity to paired devices, and to nobody else.
  platform::crypto::SecretBytes authenticationToken(const P256PublicKey& publisherKey,
                                                    const WiFiAddress& publisher) const;

  static PairingIdentity read(BinaryDecoder& in);
  bool operator==(const PairingIdentity&) const = default;
};

/// The identity of a paired device, or our own as paired devices get it.
struct PublicIdentity {
  static constexpr bool isSecret = true;

  PairingIdentity identity;
  P256PublicKey verificationKey;
  std::optional<std::string> deviceName{};  ///< It is neither stored nor compared.

  bool isValidSignature(const P256Signature& signature, ByteView data) const;

  /// The device name, if there is one, and the identifier. It shows no key.
  std::string displayName() const;

  /// The identifier, the preshared key and the verification key, 112 bytes in all.
  platform::crypto::SecretBytes binaryRepresentation() const;
  static PublicIdentity read(BinaryDecoder& in);

  bool operator==(const PublicIdentity& other) const {
    return identity == other.identity && verificationKey == other.verificationKey;
  }
};

/// Our own identity. Its signing key never leaves the device.
struct PrivateIdentity {
  static constexpr bool isSecret = true;

  PairingIdentity identity;
  P256PrivateKey signingKey;

  static PrivateIdentity generate();

  PublicIdentity publicIdentity() const { return {identity, signingKey.publicKey()}; }
  /// Gives none when the crypto library fails.
  std::optional<P256Signature> signature(ByteView data) const;

  /// The identifier, the preshared key and the signing key, 80 bytes in all.
  platform::crypto::SecretBytes binaryRepresentation() const;
  static PrivateIdentity read(BinaryDecoder& in);

  bool operator==(const PrivateIdentity&) const = default;
};

}  // namespace peerlink
