#pragma once

#include <cstdint>

namespace wlanctl {

/// Gives the driver's channel flags for a global operating class, or 0 for an unknown class.
std::uint32_t channelFlagsFromOperatingClass(std::uint8_t operatingClass);

}  // namespace wlanctl
