#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "platform/base/MACAddress.h"
#include "platform/base/Record.h"

namespace hopkit {

/// A peer or an interface as clients know it: its MAC address, and the link-local address at which it is reached.
/// `WiFiMACAddress{bytes}` derives the second from the first; a peer may have announced another.
struct WiFiMACAddress {
  using Bytes = platform::MACAddress;
  using IPv6Bytes = std::array<std::uint8_t, 16>;

  /// fe80::/64 with the modified EUI-64 identifier of RFC 4291, appendix A.
  static constexpr IPv6Bytes linkLocalAddressOf(const Bytes& mac) {
    const auto first = static_cast<std::uint8_t>(mac[0] ^ 0x02);
    return {0xFE, 0x80, 0, 0, 0, 0, 0, 0, first, mac[1], mac[2], 0xFF, 0xFE, mac[3], mac[4], mac[5]};
  }

  Bytes data{};
  IPv6Bytes ipv6LinkLocalAddress = linkLocalAddressOf(data);

  static const WiFiMACAddress zeroAddress;

  auto operator<=>(const WiFiMACAddress&) const = default;
  std::string description() const;  ///< "0a:1b:2c:3d:4e:5f"
};
BOOST_DESCRIBE_STRUCT(WiFiMACAddress, (), (data, ipv6LinkLocalAddress))

inline constexpr WiFiMACAddress WiFiMACAddress::zeroAddress{};

}  // namespace hopkit
