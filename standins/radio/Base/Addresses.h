/*
 * Tells group addresses from unicast ones and derives IPv6 link-local addresses from MAC
 * addresses.
 */
#pragma once

#include "platform/net/Layouts.h"
#include "standins/radio/Base/Names.h"

namespace standins::radio {

inline constexpr MACAddress broadcastAddress{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};
constexpr bool isGroupAddress(const MACAddress& address) { return (address[0] & 1) != 0; }

/// Returns the modified EUI-64 interface identifier (RFC 4291).
constexpr std::array<std::uint8_t, 8> interfaceIdentifierOf(const MACAddress& mac) {
  return {static_cast<std::uint8_t>(mac[0] ^ 0x02), mac[1], mac[2], 0xFF, 0xFE, mac[3], mac[4], mac[5]};
}

constexpr net::IPv6Bytes linkLocalAddressOf(const MACAddress& mac) {
  net::IPv6Bytes address{0xFE, 0x80};
  // The identifier fills the last eight bytes and the middle stays zero: 02:00:00:00:00:01 gives
  // fe80::ff:fe00:1.
  std::ranges::copy_backward(interfaceIdentifierOf(mac), address.end());
  return address;
}

}  // namespace standins::radio
