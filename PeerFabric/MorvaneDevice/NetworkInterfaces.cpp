#include "PeerFabric/MorvaneDevice/NetworkInterfaces.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "platform/errors/ErrorNumber.h"

namespace peerlink {
namespace {

namespace net = platform::net;
using net::NeighborMessage, net::Stack;

constexpr std::uint16_t upAndRunning = net::interfaceFlags::up | net::interfaceFlags::running;

template <class Record>
void interfaceIoctl(std::uint32_t code, const std::string& name, Record record) {
  platform::setFixedFieldText(record.name, name);
  throwIfFailed(Stack::current().ioctl(code, record));
}

template <class Value>
void setInterfaceValue(std::uint32_t code, const std::string& name, const Value& value) {
  interfaceIoctl(code, name, net::InterfaceRequest<Value>{.value = value});
}

net::MulticastAddress groupAddress(const WiFiAddress& address) {
  net::MulticastAddress group;
  platform::copyPrefix(group.data, address.address);
  return group;
}

/// Gives the interface's addresses in the order in which the system lists them.
template <class Address, class Bytes>
std::vector<Address> addressesOf(const std::string& name) {
  std::vector<Address> found;
  for (const auto& entry : Stack::current().addresses()) {
    if (const auto* bytes = std::get_if<Bytes>(&entry.address); bytes && entry.name == name) found.push_back({*bytes});
  }
  return found;
}

std::optional<std::uint16_t> flagsOf(const std::string& name) {
  const auto entries = Stack::current().addresses();
  const auto entry = std::ranges::find(entries, name, &net::InterfaceAddress::name);
  return entry != entries.end() ? std::optional{entry->flags} : std::nullopt;
}

NeighborMessage neighborMessage(NeighborMessage::Type type, const std::string& name, const WiFiAddress& peer,
                                const IPv6Address& address) {
  const auto index =
      static_cast<std::uint16_t>(Stack::current().indexForName(address.scopedInterfaceName.value_or(name)));
  NeighborMessage message{
      .type = type, .destination{.address = address.address, .scopeID = index}, .gateway{.index = index}};
  message.destination.address[2] = static_cast<std::uint8_t>(index >> 8);
  message.destination.address[3] = static_cast<std::uint8_t>(index);
  platform::copyPrefix(message.gateway.data, peer.address);
  return message;
}

bool isOnLink(const NeighborMessage& entry, std::uint32_t index) {
  const auto& destination = entry.destination;
  return destination.scopeID == index || std::cmp_equal(destination.address[2] << 8 | destination.address[3], index);
}

/// Picks from a route dump the messages that are long enough to be neighbour entries.
std::vector<NeighborMessage> neighborEntriesIn(ByteView dump) {
  std::vector<NeighborMessage> entries;
  while (const auto length = platform::loadPrefix<std::uint16_t>(dump)) {
    if (*length == 0 || *length > dump.size()) break;
    if (const auto entry = platform::loadPrefix<NeighborMessage>(dump.first(*length))) entries.push_back(*entry);
    dump = dump.subspan(*length);
  }
  return entries;
}

}  // namespace

std::optional<WiFiInterfaceLinkState> NetworkInterfaces::linkState(const std::string& name) {
  const auto flags = flagsOf(name);
  if (!flags) return std::nullopt;
  return (*flags & upAndRunning) == upAndRunning ? WiFiInterfaceLinkState::linkUp : WiFiInterfaceLinkState::linkDown;
}

void NetworkInterfaces::setLinkState(const std::string& name, WiFiInterfaceLinkState state) {
  const auto others = flagsOf(name).value_or(0) & ~upAndRunning;
  const std::uint16_t flags = state == WiFiInterfaceLinkState::linkUp ? others | upAndRunning : others;
  setInterfaceValue(net::ioctls::setFlags, name, flags);
}

std::optional<WiFiAddress> NetworkInterfaces::macAddress(const std::string& name) {
  const auto address = Stack::current().macAddress(name);
  return address ? std::optional{WiFiAddress{*address}} : std::nullopt;
}

void NetworkInterfaces::setMACAddress(const std::string& name, const WiFiAddress& address) {
  setInterfaceValue(net::ioctls::setLinkAddress, name, net::BareLinkAddress{.address = address.address});
}

std::optional<IPv4Address> NetworkInterfaces::ipv4Address(const std::string& name) {
  const auto addresses = addressesOf<IPv4Address, net::IPv4Bytes>(name);
  return addresses.empty() ? std::nullopt : std::optional{addresses.front()};
}

void NetworkInterfaces::setIPv4Address(const std::string& name, const std::optional<IPv4Address>& address) {
  if (address) {
    setInterfaceValue(net::ioctls::setIPv4Address, name, net::IPv4SocketAddress{.address = address->address});
  } else {
    setInterfaceValue(net::ioctls::deleteIPv4Address, name, platform::zeroed<net::IPv4SocketAddress>());
  }
}

std::vector<IPv6Address> NetworkInterfaces::ipv6Addresses(const std::string& name) {
  return addressesOf<IPv6Address, net::IPv6Bytes>(name);
}

void NetworkInterfaces::setIPv6Addresses(const std::string& name, const std::vector<IPv6Address>& addresses) {
  interfaceIoctl(net::ioctls::stopLinkLocal, name, net::IPv6Request{});
  if (addresses.empty()) return;
  interfaceIoctl(net::ioctls::startLinkLocal, name,
                 net::IPv6AliasRequest{.address{.address = addresses.front().address}});
}

void NetworkInterfaces::addMulticastAddress(const std::string& name, const WiFiAddress& address) {
  setInterfaceValue(net::ioctls::addMulticast, name, groupAddress(address));
}

void NetworkInterfaces::removeMulticastAddress(const std::string& name, const WiFiAddress& address) {
  setInterfaceValue(net::ioctls::deleteMulticast, name, groupAddress(address));
}

std::optional<std::string> NetworkInterfaces::interfaceNameForIndex(std::uint32_t index) {
  return Stack::current().nameForIndex(index);
}

void NetworkInterfaces::addNeighbor(const std::string& name, const WiFiAddress& peer, const IPv6Address& address) {
  sendNeighborMessage(neighborMessage(NeighborMessage::Type::add, name, peer, address));
}

void NetworkInterfaces::removeNeighbor(const std::string& name, const WiFiAddress& peer, const IPv6Address& address) {
  sendNeighborMessage(neighborMessage(NeighborMessage::Type::remove, name, peer, address));
}

void NetworkInterfaces::removeAllNeighborEntries(const std::string& name) {
  const auto index = Stack::current().indexForName(name);
  if (index == 0) return;  // Index 0 would match every entry that has no scope.
  const auto ownAddress = macAddress(name);
  for (auto& entry : neighborEntriesIn(Stack::current().routeDump())) {
    if (!isOnLink(entry, index) || WiFiAddress::fromSocketAddress(entry.gateway) == ownAddress) continue;
    entry.type = NeighborMessage::Type::remove;
    try {
      sendNeighborMessage(entry);
    } catch (const WiFiError& error) {
      driverLogger.logError("Failed to remove from NDP entry for {} because {}", IPv6Address{entry.destination.address},
                            error);
    }
  }
}

void NetworkInterfaces::sendNeighborMessage(NeighborMessage message) {
  const std::lock_guard lock{mutex_};
  message.sequenceNumber = static_cast<std::int32_t>(++ndpSequenceNumber_);
  const auto status = ndpSocket_.write(message);
  while (const auto answer = ndpSocket_.read()) {
    if (answer->sequenceNumber == message.sequenceNumber) break;
  }
  const bool isAdding = message.type == NeighborMessage::Type::add;
  if (status != (isAdding ? platform::errors::exists : platform::errors::noSuchProcess)) throwIfFailed(status);
}

}  // namespace peerlink
