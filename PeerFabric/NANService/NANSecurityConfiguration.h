#pragma once

#include "PeerFabric/Keys/NANPMK.h"
#include "PeerFabric/Keys/NANPassphrase.h"
#include "PeerFabric/NAN/NANCipherSuite.h"

namespace peerlink::NANDatapath {

/// How one datapath is secured. A publish offers a list of these.
struct SecurityConfiguration {
  static constexpr bool isSecret = true;

  NANCipherSuite cipherSuite = defaultCipherSuite;
  NANPMK key{};
  std::optional<NANPMK::ID> pmkID{};
  std::optional<NANPassphrase> passphrase{};  ///< What `key` was derived from.

  bool operator==(const SecurityConfiguration&) const = default;
};

}  // namespace peerlink::NANDatapath
