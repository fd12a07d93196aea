#include "frameworks/hopkit/WiFiMACAddress.h"

#include <fmt/format.h>

namespace hopkit {

std::string WiFiMACAddress::description() const { return fmt::format("{:02x}", fmt::join(data, ":")); }

}  // namespace hopkit
