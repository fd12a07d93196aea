#pragma once

#include <optional>

#include "frameworks/hopkit/WiFiMACAddress.h"

namespace hopkit {

/// Returns the MAC address from which a link-local address was derived, or none if it was not derived from one.
constexpr std::optional<WiFiMACAddress> macAddressOfLinkLocal(const WiFiMACAddress::IPv6Bytes& address) {
  const auto first = static_cast<std::uint8_t>(address[8] ^ 0x02);
  const WiFiMACAddress candidate{{first, address[9], address[10], address[13], address[14], address[15]}};
  return candidate.ipv6LinkLocalAddress == address ? std::optional{candidate} : std::nullopt;
}

}  // namespace hopkit
