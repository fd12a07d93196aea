#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace standins::radio {

/// Has room for an Ethernet frame with the largest payload of 802.11 (an MSDU of 2,304 bytes).
using FrameBuffer = std::array<std::uint8_t, 2304 + 14>;

/// A handler gives its queue back after this many frames, so that one busy sender cannot hold the others up.
inline constexpr int mostFramesInOneTurn = 64;

}  // namespace standins::radio
