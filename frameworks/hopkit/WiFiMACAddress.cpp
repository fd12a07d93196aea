/*
 * Formats the MAC bytes alone, padding each, so 10 gives "0a".
 */
#include "frameworks/hopkit/WiFiMACAddress.h"

#include <fmt/ranges.h>

namespace hopkit {

std::string WiFiMACAddress::description() const { return fmt::format("{:02x}", fmt::join(data, ":")); }

}  // namespace hopkit
