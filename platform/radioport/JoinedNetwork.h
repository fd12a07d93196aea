#pragma once

#include "platform/base/Record.h"
#include "platform/net/Layouts.h"

namespace platform::radioport {

/// The four transmit queues of 802.11 (EDCA), in the order of their index (ACI).
enum class AccessCategory : std::uint8_t { bestEffort, background, video, voice };
inline constexpr std::size_t accessCategoryCount = 4;

/// How an access point protects its network.
enum class Security : std::uint8_t {
  open,
  owe,  ///< Opportunistic Wireless Encryption needs no password.
  wep,
  dynamicWEP,  ///< The WEP keys come from 802.1X.
  wpaPersonal,
  wpaMixedPersonal,  ///< WPA and WPA2.
  wpa2Personal,
  wpa3Transition,  ///< WPA2 and WPA3.
  wpa3Personal,
  wpaEnterprise,
  wpa2Enterprise,
  wpa3Enterprise,
};

/// What the station's network gives it. The virtual infrastructure link carries no packets, so the stand-ins of the
/// system's network services answer from this.
struct JoinedNetwork {
  ByteString ssid;
  Security security = Security::open;
  bool isHidden = false;
  bool hasOnly11bRates = false;
  bool isCaptive = false;
  /// This is false while the link carries nothing but the frames of 802.1X or WPS.
  bool isAuthenticated = false;
  /// Addresses come to an authenticated station from a DHCP server. A network that the radio has started has none.
  bool hasAddresses = false;
  std::string dhcpMessage;  ///< What the DHCP server tells the user (option 56).
  std::vector<std::string> dnsServers;
  bool dnsAnswers = false;
  /// The percentage of packets that get no answer from the gateway, by `AccessCategory`.
  std::array<std::uint8_t, accessCategoryCount> packetLoss{};

  bool operator==(const JoinedNetwork&) const = default;
};
BOOST_DESCRIBE_STRUCT(JoinedNetwork, (),
                      (ssid, security, isHidden, hasOnly11bRates, isCaptive, isAuthenticated, hasAddresses, dhcpMessage,
                       dnsServers, dnsAnswers, packetLoss))

/// Every network is 192.168.1.0/24 and fd00:0:0:1::/64, and gives the station the same addresses.
namespace lease {
inline constexpr net::IPv4Bytes ipv4Address{192, 168, 1, 23};
inline constexpr auto subnetMask = "255.255.255.0";
inline constexpr auto gateway = "192.168.1.1";
inline constexpr net::IPv6Bytes ipv6Address{0xFD, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0x23};
inline constexpr int prefixLength = 64;
}  // namespace lease

}  // namespace platform::radioport
