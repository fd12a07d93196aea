#pragma once

#include <cstdint>

namespace wlanctl {

/// The driver's channel flags for a global operating class; 0 for one that is not known.
std::uint32_t channelFlagsFromOperatingClass(std::uint8_t operatingClass);

}  // namespace wlanctl
