#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace platform {

/// An IEEE 802 address, with its bytes in the order of transmission.
using MACAddress = std::array<std::uint8_t, 6>;

/// Accepts bytes of one or two digits, in upper or lower case: "02:0:5E:a:45:e6".
std::optional<MACAddress> parseMAC(std::string_view text);

}  // namespace platform
