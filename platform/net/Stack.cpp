/*
 * Keeps the list of interfaces under one mutex and serves ioctls, neighbour messages, lookups and
 * driver events from it. A request is checked for size, then goes to the interface's driver, to
 * its owner, or to `perform`, which edits the entry in place. Drivers and owners are called with
 * the mutex released, because they may call back into the stack. Watchers are told through their
 * queues, whereas event receivers are called directly under the mutex.
 */
#include "platform/net/Stack.h"

#include "platform/drvbus/Registry.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Process.h"

namespace platform::net {
namespace {

// These limits hold for each interface.
constexpr std::size_t mostNeighbors = 1024;
constexpr std::size_t mostMulticastAddresses = 1024;

/// An ioctl code tells the size of its record.
constexpr std::size_t argumentSize(std::uint32_t code) { return code >> 16 & 0x1FFF; }

// The result of `loadPrefix` is used unchecked, so this relies on `control` having compared the
// buffer's size with the ioctl code.
template <class Value>
Value valueOf(ByteView request) {
  return *loadPrefix<Value>(request.subspan(interfaceNameSize));
}

std::int32_t changeMulticast(Interface& interface, bool joins, const MulticastAddress& group) {
  if (group.nameLength != 0 || group.addressLength != sizeof(MACAddress)) return errors::invalidArgument;
  const auto address = *loadPrefix<MACAddress>(group.data);
  // The lowest bit of the first byte marks an Ethernet group address: 0x33 has it, 0x02 does not.
  if ((address[0] & 1) == 0) return errors::addressNotAvailable;
  if (joins) {
    // The multiset holds one entry for each join, so repeated joins of one group count towards the
    // limit as well.
    if (interface.multicastAddresses.size() >= mostMulticastAddresses) return errors::noBufferSpace;
    interface.multicastAddresses.insert(address);
    return 0;
  }
  // `extract` takes out a single entry, where `erase` by key would remove all equal ones. A group
  // joined twice must therefore be left twice.
  return interface.multicastAddresses.extract(address) ? 0 : errors::addressNotAvailable;
}

std::int32_t perform(Interface& interface, std::uint32_t code, MutableBytes argument) {
  switch (code) {
    case ioctls::getMedia:
      if (interface.media == 0) return errors::operationNotSupported;
      // Only the `current` field is written; the rest of the record stays as the caller filled it.
      copyPrefix(argument.subspan(offsetof(MediaRequest, current)), bytesOf(interface.media));
      return 0;
    case ioctls::setFlags:
      interface.flags = valueOf<std::uint16_t>(argument);
      return 0;
    case ioctls::setLinkAddress:
      if (valueOf<BareLinkAddress>(argument).length != sizeof(MACAddress)) return errors::invalidArgument;
      interface.macAddress = valueOf<BareLinkAddress>(argument).address;
      return 0;
    case ioctls::setIPv4Address:
      interface.ipv4Address = valueOf<IPv4SocketAddress>(argument).address;
      return 0;
    case ioctls::deleteIPv4Address:
      interface.ipv4Address.reset();
      return 0;
    case ioctls::startLinkLocal:
      interface.linkLocalAddress = valueOf<IPv6SocketAddress>(argument).address;
      return 0;
    case ioctls::stopLinkLocal:
      interface.linkLocalAddress.reset();
      return 0;
    case ioctls::addMulticast:
    case ioctls::deleteMulticast:
      return changeMulticast(interface, code == ioctls::addMulticast, valueOf<MulticastAddress>(argument));
    default:
      return errors::inappropriateRequest;
  }
}

/// The members whose changes watchers are told of.
auto watchedPart(const Interface& one) {
  // The tuple holds references, so it must be compared while both interfaces still exist. A new
  // driver, owner or neighbour table alone does not wake watchers.
  return std::tie(one.macAddress, one.flags, one.ipv4Address, one.linkLocalAddress, one.routableAddresses);
}

// Writes the index into the third and fourth bytes, high byte first: fe80::9 with index 5 becomes
// fe80:5::9. Index 0 clears the two bytes again.
IPv6Bytes withLinkIndex(IPv6Bytes address, std::uint16_t index) {
  address[2] = static_cast<std::uint8_t>(index >> 8);
  address[3] = static_cast<std::uint8_t>(index);
  return address;
}

}  // namespace

// Being the first name attached, lo0 receives index 1.
Stack::Stack() {
  attach({.name = "lo0",
          .flags = interfaceFlags::up | interfaceFlags::loopback | interfaceFlags::running,
          .ipv4Address = IPv4Bytes{127, 0, 0, 1}});
}

Stack& Stack::current() {
  drvbus::startDrivers();
  return Process::current().the<Stack>();
}

std::int32_t Stack::control(std::uint32_t code, MutableBytes argument) {
  // Bits 16 to 28 of the code give the size, so a code of 0x80200000 demands exactly 32 bytes. The
  // later unchecked loads depend on this test.
  if (argument.size() != argumentSize(code) || argument.size() < interfaceNameSize) return errors::invalidArgument;
  const auto name = fixedFieldText(asText(argument.first(interfaceNameSize))).value_or("");
  // This must come before the lock is taken, because `askDriver` locks the same mutex, which is
  // not recursive.
  if (code == drvbus::getCommand || code == drvbus::setCommand) return askDriver(name, code, argument);

  std::unique_lock lock{mutex_};
  const auto found = std::ranges::find(interfaces_, name, &Interface::name);
  if (found == interfaces_.end()) return errors::deviceNotConfigured;
  // The shared pointer keeps the owner alive during the call. The lock is released first, since
  // the owner updates this stack's copy before it returns, and `found` must not be used after
  // that. Media queries are answered from the copy.
  if (const auto owner = found->owner.lock(); owner && code != ioctls::getMedia) {
    lock.unlock();
    return owner->control(code, argument);
  }
  const auto status = perform(*found, code, argument);
  // Multicast changes wake watchers too, although they alter nothing that `watchedPart` lists.
  if (status == 0 && code != ioctls::getMedia) notifyWatchers();
  return status;
}

std::int32_t Stack::askDriver(const std::string& name, std::uint32_t command, MutableBytes argument) {
  // Works on a copy of the interface, so the driver runs without the lock and may call `attach` or
  // `postEvent` meanwhile.
  const auto found = interface(name);
  if (!found) return errors::deviceNotConfigured;
  if (!found->driver) return errors::operationNotSupported;
  auto record = *loadPrefix<drvbus::RequestRecord>(argument);
  const auto status = found->driver(command, record);
  // The record is copied back even when the driver reports an error.
  copyPrefix(argument, bytesOf(record));
  return status;
}

std::vector<InterfaceAddress> Stack::addresses() const {
  const std::lock_guard lock{mutex_};
  std::vector<InterfaceAddress> list;
  for (const auto& one : interfaces_) {
    // The link entry comes first for each interface and is present even when it has no address.
    list.push_back({one.name, one.flags, LinkAddress{one.index, one.macAddress}});
    if (one.ipv4Address) list.push_back({one.name, one.flags, *one.ipv4Address});
    if (one.linkLocalAddress) list.push_back({one.name, one.flags, *one.linkLocalAddress});
    for (const auto& address : one.routableAddresses) list.push_back({one.name, one.flags, address});
  }
  return list;
}

std::uint32_t Stack::indexForName(std::string_view name) const {
  const std::lock_guard lock{mutex_};
  const auto found = std::ranges::find(interfaces_, name, &Interface::name);
  return found != interfaces_.end() ? found->index : 0;
}

std::optional<std::string> Stack::nameForIndex(std::uint32_t index) const {
  const std::lock_guard lock{mutex_};
  const auto found = std::ranges::find(interfaces_, index, &Interface::index);
  return found != interfaces_.end() ? std::optional{found->name} : std::nullopt;
}

std::optional<Interface> Stack::interface(std::string_view name) const {
  const std::lock_guard lock{mutex_};
  const auto found = std::ranges::find(interfaces_, name, &Interface::name);
  return found != interfaces_.end() ? std::optional{*found} : std::nullopt;
}

std::optional<MACAddress> Stack::macAddress(std::string_view name) const {
  const std::lock_guard lock{mutex_};
  const auto found = std::ranges::find(interfaces_, name, &Interface::name);
  return found != interfaces_.end() ? found->macAddress : std::nullopt;
}

bool Stack::isUp(std::string_view name) const {
  const std::lock_guard lock{mutex_};
  const auto found = std::ranges::find(interfaces_, name, &Interface::name);
  return found != interfaces_.end() && (found->flags & interfaceFlags::up) != 0;
}

Stack::Watch Stack::watch(SerialQueue queue, std::function<void()> handler) {
  auto watch = std::make_shared<const std::function<void()>>(std::move(handler));
  const std::lock_guard lock{mutex_};
  // The list holds weak references, so dropping the returned watch ends the calls. Its leftover
  // entry is swept out here, at the next registration.
  std::erase_if(watchers_, [](const auto& known) { return known.second.expired(); });
  watchers_.emplace_back(std::move(queue), watch);
  return watch;
}

// The caller must hold the mutex, which guards `watchers_`. Handlers are only queued here, so they
// can call the stack themselves without a deadlock.
void Stack::notifyWatchers() {
  for (const auto& [queue, watcher] : watchers_) queue.async(weakly(watcher, [](const auto& handler) { handler(); }));
}

void Stack::assignAddresses(std::string_view name, std::optional<IPv4Bytes> ipv4, std::vector<IPv6Bytes> routable) {
  const std::lock_guard lock{mutex_};
  const auto found = std::ranges::find(interfaces_, name, &Interface::name);
  if (found == interfaces_.end()) return;
  found->ipv4Address = ipv4;
  found->routableAddresses = std::move(routable);
  notifyWatchers();
}

ByteString Stack::routeDump() const {
  const std::lock_guard lock{mutex_};
  ByteString dump;
  for (const auto& one : interfaces_) {
    for (const auto& [address, macAddress] : one.neighbors) {
      // Neighbour keys are stored without the link index, so it is put back here. `changeNeighbor`
      // strips it again, which lets a dumped message be sent back to delete its entry.
      NeighborMessage message{
          .index = one.index, .destination{.address = withLinkIndex(address, one.index)}, .gateway{.index = one.index}};
      copyPrefix(message.gateway.data, macAddress);
      append(dump, bytesOf(message));
    }
  }
  return dump;
}

std::int32_t Stack::changeNeighbor(const NeighborMessage& message) {
  std::unique_lock lock{mutex_};
  const auto found = std::ranges::find(interfaces_, message.gateway.index, &Interface::index);
  // As in `control`, the lock is released before the owner is called.
  if (const auto owner = found != interfaces_.end() ? found->owner.lock() : nullptr) {
    lock.unlock();
    return owner->changeNeighbor(message);
  }
  // Clears the embedded index, so that fe80:5::9 and fe80::9 name the same entry.
  const auto address = withLinkIndex(message.destination.address, 0);
  if (message.type == NeighborMessage::Type::remove) {
    // Removal from an unknown interface counts as a missing entry, while adding to one reports an
    // unreachable network.
    return found != interfaces_.end() && found->neighbors.erase(address) > 0 ? 0 : errors::noSuchProcess;
  }
  if (message.type != NeighborMessage::Type::add) return errors::operationNotSupported;
  if (message.gateway.nameLength != 0 || message.gateway.addressLength != sizeof(MACAddress)) {
    return errors::invalidArgument;
  }
  if (found == interfaces_.end()) return errors::networkUnreachable;
  // Tested before the limit, so that adding a known entry to a full table still reports `exists`.
  if (found->neighbors.contains(address)) return errors::exists;
  if (found->neighbors.size() >= mostNeighbors) return errors::noBufferSpace;
  found->neighbors.emplace(address, *loadPrefix<MACAddress>(message.gateway.data));
  return 0;
}

void Stack::attach(Interface interface) {
  const std::lock_guard lock{mutex_};
  // `detach` leaves `indices_` alone, so a returning name finds its old number, and a new name
  // gets one more than the count of names so far.
  if (interface.index == 0) interface.index = indices_.try_emplace(interface.name, indices_.size() + 1).first->second;
  const auto known = std::ranges::find(interfaces_, interface.name, &Interface::name);
  const bool isNew = known == interfaces_.end();
  // Notifying before the assignment is fine because the mutex is held: a handler that queries the
  // stack waits until the new state is in place. The assignment replaces the entire entry,
  // including neighbours and multicast groups.
  if (isNew || watchedPart(*known) != watchedPart(interface)) notifyWatchers();
  (isNew ? interfaces_.emplace_back() : *known) = std::move(interface);
}

void Stack::detach(std::string_view name) {
  const std::lock_guard lock{mutex_};
  std::erase_if(interfaces_, [&](const auto& one) { return one.name == name; });
  notifyWatchers();
}

void Stack::postEvent(std::string_view interfaceName, std::uint32_t code, ByteView payload) {
  constexpr std::uint32_t platformVendor = 1, ieee80211Class = 6, driverSubclass = 1;

  const std::lock_guard lock{mutex_};
  std::erase_if(eventReceivers_, [](const auto& receiver) { return receiver.expired(); });
  // An event that is not delivered uses up no event number.
  if (eventReceivers_.empty() || payload.size() > drvbus::largestEventPayload) return;

  // The size covers header and payload: 40 bytes and a payload of 2 make 42.
  const auto size = static_cast<std::uint32_t>(sizeof(drvbus::KernelEventHeader) + payload.size());
  drvbus::KernelEventHeader header{size, platformVendor, ieee80211Class, driverSubclass, ++lastEventID_, code};
  setFixedFieldText(header.interfaceName, interfaceName);
  auto message = copyOf(bytesOf(header));
  append(message, payload);
  for (const auto& receiver : eventReceivers_) {
    // Receivers run under the mutex, so they must not call the stack.
    if (const auto receive = receiver.lock()) (*receive)(message);
  }
}

}  // namespace platform::net
