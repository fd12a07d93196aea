#include "WlanCtl/WlanCtlAPI/Fields/Texts.h"

#include <fmt/ranges.h>

namespace wlanctl {

std::string macText(platform::ByteView address) { return fmt::format("{:x}", fmt::join(address, ":")); }

std::string paddedMACText(platform::ByteView address) { return fmt::format("{:02x}", fmt::join(address, ":")); }

}  // namespace wlanctl
