/*
 * Derives further addresses from a MAC address and converts it to the address object that clients
 * get. The text forms are borrowed: a MAC address prints through that object, and a link-local
 * address through IPv6Address.
 */
#include "PeerFabric/Addresses/WiFiAddress.h"

#include "platform/queue/Random.h"

namespace peerlink {
namespace {

// These bits lie in the first byte of an address.
constexpr std::uint8_t groupBit = 0x01;
constexpr std::uint8_t locallyAdministeredBit = 0x02;

}  // namespace

std::optional<WiFiAddress> WiFiAddress::fromData(ByteView bytes) {
  return bytes.size() == length ? platform::loadPrefix<WiFiAddress>(bytes) : std::nullopt;
}

WiFiAddress WiFiAddress::random() { return platform::randomInFullRange<WiFiAddress>(); }

WiFiAddress WiFiAddress::locallyAdministered() const {
  auto result = *this;
  // The other six bits stay as they are: 01 becomes 02, and FF becomes FE.
  result.address[0] = (address[0] & ~groupBit) | locallyAdministeredBit;
  return result;
}

WiFiAddress WiFiAddress::incrementingLastByte() const {
  auto result = *this;
  ++result.address.back();
  return result;
}

hopkit::WiFiMACAddress WiFiAddress::macAddressObject(const std::optional<IPv6Address>& linkLocal) const {
  // Only the sixteen bytes go into the object, so a scope in `linkLocal` is dropped.
  return {address, linkLocal.value_or(ipv6LinkLocalAddress()).address};
}

std::string WiFiAddress::linkLocalAddressText(const hopkit::WiFiMACAddress& object) {
  return IPv6Address{object.ipv6LinkLocalAddress, {}}.description();
}

std::string WiFiAddress::description() const { return macAddressObject().description(); }

}  // namespace peerlink
