#pragma once

#include "PeerFabric/Keys/KeySerialization.h"

namespace peerlink {

/// The key pair with which one publish or subscribe agrees on a PMK with each of its peers, in the manner of
/// opportunistic wireless encryption (OWE). It lives as long as the configuration that holds it and is never stored.
struct OWEKeys {
  static constexpr bool isSecret = true;

  P256PrivateKey privateKey;

  /// Throws `WiFiError` when the crypto library fails.
  static OWEKeys generate();

  const P256PublicKey& publicKey() const { return privateKey.publicKey(); }

  bool operator==(const OWEKeys&) const = default;
};

}  // namespace peerlink
