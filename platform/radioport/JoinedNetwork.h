#pragma once

#include "platform/base/Record.h"
#include "platform/net/Layouts.h"

namespace platform::radioport {

/// The four transmit queues of 802.11 (EDCA), in the order of their index (ACI).
enum class AccessCategory : std::uint8_t { bestEffort, background, video, voice };
inline constexpr std::size_t accessCategoryCount = 4;

/// What the station's network gives it. The virtual infrastructure link carries no packets, so the stand-ins of the
/// system's network services answer from this.
struct JoinedNetwork {
  ByteString ssid;
  bool isCaptive = false;
  /// A network that the radio has started itself assigns no addresses.
  bool hasAddresses = false;
  std::vector<std::string> dnsServers;
  bool dnsAnswers = false;
  /// The percentage of packets that get no answer from the gateway, by `AccessCategory`.
  std::array<std::uint8_t, accessCategoryCount> packetLoss{};
};
BOOST_DESCRIBE_STRUCT(JoinedNetwork, (), (ssid, isCaptive, hasAddresses, dnsServers, dnsAnswers, packetLoss))

/// Every network is 192.168.1.0/24 and fd00:0:0:1::/64, and gives the station the same addresses.
namespace lease {
inline constexpr net::IPv4Bytes ipv4Address{192, 168, 1, 23};
inline constexpr auto subnetMask = "255.255.255.0";
inline constexpr auto gateway = "192.168.1.1";
inline constexpr net::IPv6Bytes ipv6Address{0xFD, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0x23};
inline constexpr int prefixLength = 64;
}  // namespace lease

}  // namespace platform::radioport
