#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// One sample of the infrastructure interface's counters. Output is counted by access category (best effort,
/// background, voice, video) and for control frames.
struct InfraStatistics {
  std::uint64_t beOutputPackets = 0;
  std::uint64_t beOutputBytes = 0;
  std::uint64_t bkOutputPackets = 0;
  std::uint64_t bkOutputBytes = 0;
  std::uint64_t voOutputPackets = 0;
  std::uint64_t voOutputBytes = 0;
  std::uint64_t viOutputPackets = 0;
  std::uint64_t viOutputBytes = 0;
  std::uint64_t ctlOutputPackets = 0;
  std::uint64_t inputPackets = 0;
  std::uint64_t inputBytes = 0;
  std::uint64_t linkRate = 0;
  std::uint64_t effectiveLinkRate = 0;
  std::uint64_t effectiveDataRate = 0;  ///< In Mbit/s.
};

}  // namespace peerlink
