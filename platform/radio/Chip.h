#pragma once

#include <set>

#include "platform/drvbus/Registry.h"
#include "platform/net/Stack.h"
#include "platform/queue/Timer.h"
#include "platform/radio/Air.h"
#include "platform/radio/RequestTable.h"

namespace platform::radio {

/// One of the things that the chip does. It enters its requests into the table when it is made, lives as long as the
/// chip, and is only ever called with the chip's lock held.
class Subject {
 public:
  virtual ~Subject() = default;

  virtual void hear(const Frame&) {}
  /// Power, or the flags or addresses of an interface, may have changed.
  virtual void conditionsChanged() {}
  virtual void interfaceRemoved(Role) {}
  virtual void resetBegan() {}
  virtual void peerLost(const MACAddress&) {}
};

/// Takes the events of one interface to one client.
class EventRoad {
 public:
  virtual ~EventRoad() = default;
  virtual void deliver(std::string_view interfaceName, drvbus::Event code, ByteView payload) = 0;
};

/// One life of an interface, from its publication to its removal.
struct ChipInterface {
  Role role{};
  std::optional<drvbus::Service> service;
  std::vector<EventRoad*> roads;
};

/// What the subjects of a virtual radio share: its interfaces, its request table, its timers and its antenna. One
/// lock guards all of it. Whoever comes from outside takes that lock; under it nothing waits and no client is called.
class Chip : public std::enable_shared_from_this<Chip> {
 public:
  /// Work for later, done under the lock. Destroyed under the lock, on whichever thread, it never runs again.
  struct Job {
    std::shared_ptr<Task> work;
    Timer timer;

    explicit operator bool() const { return work != nullptr; }
  };

  explicit Chip(RadioConfiguration configuration);

  template <std::derived_from<Subject> T, class... Argument>
  T& add(Argument&... arguments) {
    return static_cast<T&>(*subjects_.emplace_back(std::make_unique<T>(*this, arguments...)));
  }

  Job after(TimeInterval delay, Task work, TimeInterval repeat = TimeInterval::never());

  // Interfaces
  bool hasInterface(Role role) const { return interfaces_.contains(role); }
  /// Does nothing when there is one. Without an address it takes the one that it had last.
  void addInterface(Role role, std::optional<MACAddress> address = std::nullopt);
  /// Its companion goes with it.
  void removeInterface(Role role);
  void plugIn();
  void unplug();
  MACAddress address(Role role) const { return stack_.macAddress(interfaceName(role)).value_or(MACAddress{}); }
  bool isUp(Role role) const { return stack_.isUp(interfaceName(role)); }

  // Requests and events
  std::int32_t perform(Call& call);
  void post(Role role, drvbus::Event code, ByteView payload = {});
  void postOnAllInterfaces(drvbus::Event code, ByteView payload = {});

  // The air
  /// Until then the radio stays off the air, as most programs have no use for it.
  void raiseAntenna();
  void transmit(Frame frame);
  void hear(const Frame& frame);
  void losePeer(const MACAddress& address);
  void findPeer(const MACAddress& address) { lostPeers_.erase(address); }

  bool has(drvbus::Capability capability) const;
  bool isPowered() const { return isPowered_; }
  void setPower(bool isOn);
  void reset();

  std::mutex mutex;
  RadioConfiguration configuration;
  RequestTable requests;

 private:
  drvbus::Service::Description describe(const std::shared_ptr<ChipInterface>& interface, const MACAddress& address);
  std::int32_t answerIoctl(Role role, std::uint32_t command, drvbus::RequestRecord& record);
  bool reaches(const MACAddress& peer) const;

  drvbus::Registry& registry_;
  net::Stack& stack_;
  const SerialQueue queue_{"radio.chip"};
  net::Stack::Watch stackWatch_;

  std::optional<drvbus::Service> controller_;
  std::map<Role, std::shared_ptr<ChipInterface>> interfaces_;
  std::map<Role, MACAddress> lastAddresses_;
  std::set<MACAddress> lostPeers_;
  bool isPowered_ = true;
  Job endOfReset_;

  std::unique_ptr<Antenna> antenna_;
  std::vector<std::unique_ptr<Subject>> subjects_;
};

/// The clock that beacons and frames show, in microseconds. All radios share it.
inline std::uint64_t synchronizedTime() { return (now() - TimePoint{}).microseconds(); }

}  // namespace platform::radio
