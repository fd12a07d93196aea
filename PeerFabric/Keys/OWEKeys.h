#pragma once

#include "PeerFabric/Keys/KeySerialization.h"
#include "PeerFabric/Keys/NANPMK.h"

namespace peerlink {

/// The key pair with which one publish or subscribe agrees on a PMK with each of its peers, in the manner of
/// opportunistic wireless encryption (OWE). It lives as long as the configuration that holds it and is never stored.
struct OWEKeys {
  static constexpr bool isSecret = true;

  enum class Role { publisher, subscriber };

  P256PrivateKey privateKey;

  /// Throws `WiFiError` when the crypto library fails.
  static OWEKeys generate();

  const P256PublicKey& publicKey() const { return privateKey.publicKey(); }

  /// The ECDH secret that we share with a peer, or none when the crypto library fails.
  std::optional<platform::crypto::SecretArray<32>> sharedSecret(const P256PublicKey& peerKey) const;
  /// The PMK that the peer derives too if it takes the other role, or none when the crypto library fails.
  std::optional<NANPMK> pmk(const P256PublicKey& peerKey, Role ownRole) const;
  /// The same PMK, for a caller that has the ECDH secret already.
  std::optional<NANPMK> pmk(const P256PublicKey& peerKey, Role ownRole, ByteView sharedSecret) const;

  bool operator==(const OWEKeys&) const = default;
};

}  // namespace peerlink
