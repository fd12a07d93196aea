#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "platform/base/MACAddress.h"
#include "platform/drvbus/Layouts.h"

// The codes and records of the network stack. They are not the host's and never reach its kernel.
namespace platform::net {

using drvbus::interfaceNameSize;

using IPv4Bytes = std::array<std::uint8_t, 4>;
using IPv6Bytes = std::array<std::uint8_t, 16>;

enum class Family : std::uint8_t { unspecified = 0, ipv4 = 2, link = 18, ipv6 = 30 };

inline constexpr std::uint8_t ethernetType = 6;

namespace interfaceFlags {
enum : std::uint16_t { up = 0x1, broadcast = 0x2, loopback = 0x8, running = 0x40, multicast = 0x8000 };
}

inline constexpr std::uint32_t mediaTypeMask = 0xE0;
inline constexpr std::uint32_t mediaEthernet = 0x20;
inline constexpr std::uint32_t mediaIEEE80211 = 0x80;

/// The interface ioctls, each with the record that it takes.
namespace ioctls {
enum : std::uint32_t {
  getMedia = 0xC02C6938,           ///< `MediaRequest`
  setFlags = 0x80206910,           ///< `InterfaceRequest<std::uint16_t>`
  setLinkAddress = 0x8020693C,     ///< `InterfaceRequest<BareLinkAddress>`
  setIPv4Address = 0x8020690C,     ///< `InterfaceRequest<IPv4SocketAddress>`
  deleteIPv4Address = 0x80206919,  ///< The same record, of which only the name counts.
  startLinkLocal = 0xC0806982,     ///< `IPv6AliasRequest`
  stopLinkLocal = 0xC1206983,      ///< `IPv6Request`
  addMulticast = 0x80206931,       ///< `InterfaceRequest<MulticastAddress>`
  deleteMulticast = 0x80206932,    ///< The same.
};
}

struct BareLinkAddress {
  std::uint8_t length = sizeof(MACAddress);
  Family family = Family::link;
  MACAddress address{};
};

template <std::size_t capacity>
struct BasicLinkSocketAddress {
  std::uint8_t length = 20;
  Family family = Family::link;
  std::uint16_t index = 0;
  std::uint8_t type = ethernetType;
  std::uint8_t nameLength = 0;
  std::uint8_t addressLength = sizeof(MACAddress);
  std::uint8_t selectorLength = 0;
  std::array<std::uint8_t, capacity> data{};  ///< The name, then the address.
};
using LinkSocketAddress = BasicLinkSocketAddress<12>;
using MulticastAddress = BasicLinkSocketAddress<8>;  ///< It is shortened to fit an `InterfaceRequest`.

struct IPv4SocketAddress {
  std::uint8_t length = 16;
  Family family = Family::ipv4;
  std::uint16_t port = 0;
  IPv4Bytes address{};
  std::uint8_t zero[8]{};
};

struct IPv6SocketAddress {
  std::uint8_t length = 28;
  Family family = Family::ipv6;
  std::uint16_t port = 0;
  std::uint32_t flow = 0;
  IPv6Bytes address{};
  std::uint32_t scopeID = 0;
};

template <class Value>
struct InterfaceRequest {
  char name[interfaceNameSize]{};
  alignas(16) Value value{};
};
static_assert(sizeof(InterfaceRequest<std::uint16_t>) == 32 && sizeof(InterfaceRequest<MulticastAddress>) == 32);

struct MediaRequest {
  char name[interfaceNameSize]{};
  std::uint32_t current = 0;
  std::uint8_t unused[24]{};
};

struct IPv6Request {
  char name[interfaceNameSize]{};
  std::uint8_t unused[272]{};
};

struct IPv6AliasRequest {
  char name[interfaceNameSize]{};
  IPv6SocketAddress address;
  std::uint8_t unused[84]{};
};
static_assert(sizeof(MediaRequest) == 44 && sizeof(IPv6Request) == 288 && sizeof(IPv6AliasRequest) == 128);

/// A routing message about one neighbour entry. The members' defaults are the values that every such message has.
struct NeighborMessage {
  enum class Type : std::uint8_t { add = 1, remove = 2 };

  std::uint16_t length = 140;
  std::uint8_t version = 5;
  Type type = Type::add;
  std::uint16_t index = 0;
  std::uint16_t padding = 0;
  std::int32_t flags = 0x804;         ///< A static host route.
  std::int32_t addressesPresent = 3;  ///< Destination and gateway.
  std::int32_t processID = 0;
  std::int32_t sequenceNumber = 0;
  std::int32_t error = 0;
  std::int32_t use = 0;
  std::uint32_t metricsToInitialise = 4;  ///< This bit selects the expiry time.
  std::uint8_t metrics[56]{};
  IPv6SocketAddress destination;  ///< Bytes 2 and 3 of its address hold the link index, big-endian.
  LinkSocketAddress gateway;
};
static_assert(sizeof(NeighborMessage) == 140 && offsetof(NeighborMessage, destination) == 92);

}  // namespace platform::net
