#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <variant>
#include <vector>

#include "platform/net/Layouts.h"
#include "platform/queue/SerialQueue.h"

namespace platform::net {

class EventSocket;

struct LinkAddress {
  std::uint16_t index = 0;
  std::optional<MACAddress> address;  ///< The loopback interface has none.
};

/// One entry of the address list. An interface has one with a `LinkAddress` and one for each IP address.
struct InterfaceAddress {
  std::string name;
  std::uint16_t flags = 0;
  std::variant<LinkAddress, IPv4Bytes, IPv6Bytes> address;
};

/// Holds the true state of an interface of which a stack has only a copy. The stack passes changes on to it without
/// holding its lock, and the owner updates the copy before it returns.
class InterfaceOwner {
 public:
  virtual ~InterfaceOwner() = default;
  virtual std::int32_t control(std::uint32_t code, ByteView argument) = 0;
  virtual std::int32_t changeNeighbor(const NeighborMessage& message) = 0;
};

struct Interface {
  std::string name;
  std::optional<MACAddress> macAddress;
  std::uint32_t media = 0;
  std::uint16_t flags = 0;
  /// Answers the 802.11 ioctls with 0 or an error number. It is called without the stack's lock.
  std::function<std::int32_t(std::uint32_t command, drvbus::RequestRecord&)> driver;
  std::weak_ptr<InterfaceOwner> owner;  ///< Without one, the stack makes changes itself.

  std::uint16_t index = 0;  ///< For 0 the stack chooses one, which a name keeps when it goes and comes back.
  std::optional<IPv4Bytes> ipv4Address;
  std::optional<IPv6Bytes> linkLocalAddress;
  std::vector<IPv6Bytes> routableAddresses;
  std::multiset<MACAddress> multicastAddresses;
  std::map<IPv6Bytes, MACAddress> neighbors;  ///< The keys lack the link index that routing messages embed.
};

/// The network interfaces as this process sees them, with their addresses and neighbour entries. The host's interfaces
/// are never touched. Any thread may call, and only what goes to a driver or an owner waits. Statuses are 0 or one of
/// `errors`.
class Stack {
 public:
  /// Once a watch is destroyed no further call begins, but one that is under way may finish.
  using Watch = std::shared_ptr<const std::function<void()>>;

  Stack();

  /// Returns the stack of this process, after connecting to the driver if that has not happened yet.
  static Stack& current();

  /// Performs one of `ioctls`, or an 802.11 ioctl on a `drvbus::RequestRecord`.
  template <PlainData Record>
  std::int32_t ioctl(std::uint32_t code, Record& record) {
    return control(code, mutableBytesOf(record));
  }
  std::int32_t control(std::uint32_t code, MutableBytes argument);
  /// Adds or deletes a neighbour entry. Programs use a `RoutingSocket`.
  std::int32_t changeNeighbor(const NeighborMessage& message);

  std::vector<InterfaceAddress> addresses() const;
  std::uint32_t indexForName(std::string_view name) const;  ///< 0 when there is no such interface.
  std::optional<std::string> nameForIndex(std::uint32_t index) const;
  /// Returns a copy of the interface's state.
  std::optional<Interface> interface(std::string_view name) const;
  /// Returns the link address of an interface, whether the interface is up or not.
  std::optional<MACAddress> macAddress(std::string_view name) const;
  bool isUp(std::string_view name) const;

  /// Calls `handler` on `queue` after an interface has come or gone, or its flags or addresses have changed.
  Watch watch(SerialQueue queue, std::function<void()> handler);

  /// Gives an interface that has no owner the addresses that it would learn from its network.
  void assignAddresses(std::string_view name, std::optional<IPv4Bytes> ipv4, std::vector<IPv6Bytes> routable);

  /// Returns all routes as a series of routing messages.
  ByteString routeDump() const;

  // The rest is for drivers, which may hold their own lock.

  /// Adds the interface, or replaces the one of that name.
  void attach(Interface interface);
  void detach(std::string_view name);
  void postEvent(std::string_view interfaceName, std::uint32_t code, ByteView payload);

 private:
  friend class EventSocket;
  using EventReceiver = std::function<void(const ByteString&)>;

  void notifyWatchers();
  std::int32_t askDriver(const std::string& name, std::uint32_t command, MutableBytes argument);

  mutable std::mutex mutex_;
  std::vector<Interface> interfaces_;
  std::map<std::string, std::uint16_t> indices_;
  std::uint32_t lastEventID_ = 0;
  std::vector<std::weak_ptr<const EventReceiver>> eventReceivers_;
  std::vector<std::pair<SerialQueue, Watch::weak_type>> watchers_;
};

}  // namespace platform::net
