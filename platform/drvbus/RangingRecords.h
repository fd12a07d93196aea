#pragma once

#include <cstdint>

namespace platform::drvbus {

enum class RangingStatus : std::int32_t {
  success = 0,
  failed = 1,
  aborted = 2,
  timedOut = 3,
  partial = 4,  ///< There are results, and the run goes on.
  unavailable = 5,
};

/// The payload of `Event::rangingDone`. A get of `Request::ranging` brings the results.
struct morvane80211_ranging_done {
  std::uint32_t version = 1;
  std::uint32_t num_peers{};
  RangingStatus status{};
};

/// The status in the result of one peer.
namespace rangingFlags {
inline constexpr std::uint16_t initiator = 0x10;
inline constexpr std::uint16_t peerReached = 0x40;
}  // namespace rangingFlags

}  // namespace platform::drvbus
