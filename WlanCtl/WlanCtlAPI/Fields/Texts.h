#pragma once

#include <array>

#include "platform/base/Bytes.h"
#include "platform/base/MACAddress.h"
#include "platform/text/Unicode.h"

namespace wlanctl {

using platform::MACAddress;

inline constexpr std::size_t longestSSID = 32;

std::string macText(platform::ByteView address);        ///< "2:0:5e:a:45:e6"
std::string paddedMACText(platform::ByteView address);  ///< "02:00:5e:0a:45:e6"

using platform::parseMAC, platform::ssidText;

}  // namespace wlanctl
