#pragma once

#include "PeerFabric/Addresses/IPAddress.h"

namespace peerlink {

/// The lower half of the IPv6 link-local address that a NAN peer announces for its NAN data interface (NDI).
struct InterfaceIdentifier {
  static constexpr std::size_t length = 8;

  std::array<std::uint8_t, length> data{};

  /// None unless there are exactly eight bytes.
  static std::optional<InterfaceIdentifier> fromData(ByteView bytes) {
    return bytes.size() == length ? platform::loadPrefix<InterfaceIdentifier>(bytes) : std::nullopt;
  }

  IPv6Address linkLocalAddress() const {
    IPv6Address linkLocal{{0xFE, 0x80}};
    std::copy(data.begin(), data.end(), linkLocal.address.end() - length);
    return linkLocal;
  }

  bool operator==(const InterfaceIdentifier&) const = default;

  /// "fe80::0211:22ff:feaa:bbcc", always with four digits in each group.
  std::string description() const {
    std::string text = "fe80:";
    for (std::size_t at = 0; at < length; at += 2) text += fmt::format(":{:02x}{:02x}", data[at], data[at + 1]);
    return text;
  }
};
BOOST_DESCRIBE_STRUCT(InterfaceIdentifier, (), (data))

}  // namespace peerlink
