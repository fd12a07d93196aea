#pragma once

#include "PeerFabric/Addresses/IPAddress.h"
#include "frameworks/hopkit/WiFiMACAddress.h"
#include "platform/base/VendorIdentifiers.h"

namespace peerlink {

/// A 48-bit MAC address in transmission order. It names an interface, a peer, an access point or a NAN cluster.
struct WiFiAddress {
  static constexpr std::size_t length = 6;

  std::array<std::uint8_t, length> address{};

  static const WiFiAddress zero;
  static const WiFiAddress broadcast;
  static const WiFiAddress fennelMulticastAddress;
  static const WiFiAddress nanClusterIDBase;

  /// None unless there are exactly six bytes.
  static std::optional<WiFiAddress> fromData(ByteView bytes);
  /// Takes the address that follows the interface name in a link-level socket address. Gives none unless it has six
  /// bytes.
  static std::optional<WiFiAddress> fromSocketAddress(const auto& link) {
    if (link.nameLength + link.addressLength > std::ssize(link.data)) return std::nullopt;
    return fromData(ByteView{link.data}.subspan(link.nameLength, link.addressLength));
  }
  static constexpr WiFiAddress fromMacAddress(const hopkit::WiFiMACAddress& object) { return {object.data}; }
  static WiFiAddress random();
  static WiFiAddress randomLocallyAdministered() { return random().locallyAdministered(); }

  ByteString data() const { return copyOf(address); }
  /// This address with the group bit cleared and the locally administered bit set, as our own interfaces need it.
  WiFiAddress locallyAdministered() const;
  /// The last byte wraps from ff to 00 without a carry.
  WiFiAddress incrementingLastByte() const;
  IPv6Address ipv6LinkLocalAddress() const { return {hopkit::WiFiMACAddress::linkLocalAddressOf(address), {}}; }

  /// The address as clients get it. Without `linkLocal` the object has the EUI-64 link-local address of this one.
  hopkit::WiFiMACAddress macAddressObject(const std::optional<IPv6Address>& linkLocal = std::nullopt) const;
  static std::string linkLocalAddressText(const hopkit::WiFiMACAddress& object);

  auto operator<=>(const WiFiAddress&) const = default;
  std::string description() const;  ///< "0a:1b:2c:3d:4e:5f"
};
BOOST_DESCRIBE_STRUCT(WiFiAddress, (), (address))

inline constexpr WiFiAddress WiFiAddress::zero{};
inline constexpr WiFiAddress WiFiAddress::broadcast{{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}};
inline constexpr WiFiAddress WiFiAddress::fennelMulticastAddress{{0x33, 0x33, 0x80, 0x00, 0x00, 0xFB}};
inline constexpr WiFiAddress WiFiAddress::nanClusterIDBase{
    {platform::wifiAllianceOUI[0], platform::wifiAllianceOUI[1], platform::wifiAllianceOUI[2], 0x01, 0x00, 0x00}};

}  // namespace peerlink
