#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

struct IPv4Address {
  std::array<std::uint8_t, 4> address{};  ///< In network order.

  static const IPv4Address zero;
  static const IPv4Address broadcast;

  /// Takes the first four bytes, and gives none when there are fewer.
  static std::optional<IPv4Address> fromData(ByteView bytes) { return platform::loadPrefix<IPv4Address>(bytes); }

  ByteString data() const { return copyOf(address); }
  bool isLinkLocal() const { return address[0] == 169 && address[1] == 254; }

  auto operator<=>(const IPv4Address&) const = default;
  std::string description() const;
};
BOOST_DESCRIBE_STRUCT(IPv4Address, (), (address))

inline constexpr IPv4Address IPv4Address::zero{};
inline constexpr IPv4Address IPv4Address::broadcast{{0xFF, 0xFF, 0xFF, 0xFF}};

class BinaryEncoder;

struct IPv6Address {
  std::array<std::uint8_t, 16> address{};  ///< In network order.
  /// The scope counts in comparisons, but is never sent.
  std::optional<std::string> scopedInterfaceName{};

  static const IPv6Address zero;

  /// Takes the first sixteen bytes, and gives none when there are fewer.
  static std::optional<IPv6Address> fromData(ByteView bytes, std::optional<std::string> scope = std::nullopt);

  ByteString data() const { return copyOf(address); }
  bool isLinkLocal() const { return address[0] == 0xFE && (address[1] & 0xC0) == 0x80; }

  void write(BinaryEncoder& out) const;
  auto operator<=>(const IPv6Address&) const = default;
  std::string description() const;  ///< "fe80::1", "fe80::1%en0"
};
BOOST_DESCRIBE_STRUCT(IPv6Address, (), (address, scopedInterfaceName))

inline const IPv6Address IPv6Address::zero{};

}  // namespace peerlink
