#pragma once

#include "zevovaze/Base/Base.h"

namespace zevovaze {

/// Picks one of a joined network's colocated networks for each other band, and hands them out, the higher band first.
class RdColocatedNetworkManager {
 public:
  RdColocatedNetworkManager(const RdNetwork& joined, std::span<const RdNetwork> colocatedNetworks);

  std::size_t numberOfCandidates() const { return candidates_.size(); }
  std::optional<RdNetwork> retrieveNextCandidate();

 private:
  std::vector<RdNetwork> candidates_;  ///< The next one is the last.
};

}  // namespace zevovaze
