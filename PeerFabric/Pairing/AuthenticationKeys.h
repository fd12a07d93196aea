#pragma once

#include "PeerFabric/Pairing/PairingIdentity.h"
#include "platform/crypto/AES.h"

namespace peerlink {

/// The keys of one direction of the pairing exchange. The two directions have different keys, so a message that is
/// reflected to its sender cannot be opened.
struct AuthenticationKeys {
  static constexpr bool isSecret = true;

  struct Pair;

  platform::crypto::AES256Key encryptionKey;  ///< Seals the identity proof.
  platform::crypto::SecretArray<32> messageAuthenticationCodeKey;
  platform::crypto::AES256Key extraServiceSpecificInfoEncryptionKey;
  /// The device that has to answer. Only the response keys that a subscriber keeps name one.
  std::optional<PublicIdentity> pairedPublishDevice{};

  /// Gives none when the crypto library fails.
  static std::optional<Pair> derive(ByteView keyMaterial, ByteView salt,
                                    const std::optional<PublicIdentity>& pairedPublishDevice = std::nullopt);
};

struct AuthenticationKeys::Pair {
  AuthenticationKeys request;
  AuthenticationKeys response;
};

}  // namespace peerlink
