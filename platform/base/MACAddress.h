#pragma once

#include <array>
#include <cstdint>

namespace platform {

/// An IEEE 802 address, with its bytes in the order of transmission.
using MACAddress = std::array<std::uint8_t, 6>;

}  // namespace platform
