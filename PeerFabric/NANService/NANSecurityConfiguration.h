#pragma once

#include "PeerFabric/Keys/NANPMK.h"
#include "PeerFabric/Keys/NANPassphrase.h"
#include "PeerFabric/NAN/NANCipherSuite.h"

namespace peerlink::NANDatapath {

/// Where a key comes from decides what it proves about the peer.
enum class KeyOrigin {
  client,     ///< Only a peer with which the client has shared the key can have it.
  pairing,    ///< Only a paired device can have it.
  agreement,  ///< It proves nothing, because anybody can agree on a key.
};

/// How one datapath is secured. A publish offers a list of these.
struct SecurityConfiguration {
  static constexpr bool isSecret = true;

  NANCipherSuite cipherSuite = defaultCipherSuite;
  NANPMK key{};
  std::optional<NANPMK::ID> pmkID{};
  std::optional<NANPassphrase> passphrase{};  ///< What `key` was derived from.
  KeyOrigin keyOrigin = KeyOrigin::client;

  bool operator==(const SecurityConfiguration&) const = default;
};

}  // namespace peerlink::NANDatapath
