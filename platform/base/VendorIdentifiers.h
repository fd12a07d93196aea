#pragma once

#include <array>
#include <cstdint>

namespace platform {

/// The organisationally unique identifiers (OUIs) that the daemon, the radio library and the radio all use.
inline constexpr std::array<std::uint8_t, 3> wifiAllianceOUI{0x50, 0x6F, 0x9A};
inline constexpr std::array<std::uint8_t, 3> deviceVendorOUI{0x02, 0x4D, 0x56};

}  // namespace platform
