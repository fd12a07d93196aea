/*
 * Parses IP addresses from raw bytes and prints them, where the scope of an IPv6 address shows up
 * in the text but not in the written bytes.
 */
#include "PeerFabric/Addresses/IPAddress.h"

#include "PeerFabric/Bytes/BinaryEncoder.h"
#include "platform/net/AddressText.h"

namespace peerlink {

std::string IPv4Address::description() const { return fmt::to_string(fmt::join(address, ".")); }

std::optional<IPv6Address> IPv6Address::fromData(ByteView bytes, std::optional<std::string> scope) {
  // The length comes from the type of the member and not of the struct, which also holds the
  // scope.
  const auto prefix = platform::loadPrefix<decltype(address)>(bytes);
  if (!prefix) return std::nullopt;
  return IPv6Address{*prefix, std::move(scope)};
}

void IPv6Address::write(BinaryEncoder& out) const { out.write(address); }

std::string IPv6Address::description() const {
  const auto text = platform::ipv6AddressText(address);
  return scopedInterfaceName ? fmt::format("{}%{}", text, *scopedInterfaceName) : text;
}

}  // namespace peerlink
