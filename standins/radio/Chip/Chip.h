#pragma once

#include <set>

#include "platform/net/Stack.h"
#include "platform/queue/Process.h"
#include "platform/queue/Timer.h"
#include "standins/radio/Air/Air.h"
#include "standins/radio/Chip/RequestTable.h"
#include "standins/radio/Packets/DataPeer.h"

namespace platform::radioport {
struct RadioObserver;
}

namespace standins::radio {

class KernelInterfaces;

/// One area of the chip's work, such as scanning or NAN. A subject enters its requests into the request table when it
/// is made, lives as long as the chip, and is only ever called with the chip's lock held.
class Subject {
 public:
  virtual ~Subject() = default;

  virtual void hear(const Frame&) {}
  /// The power, or the flags or addresses of an interface, may have changed.
  virtual void conditionsChanged() {}
  /// The state of the station's link or of Fennel has changed in a way that the statistics show.
  virtual void linkChanged() {}
  virtual void interfaceRemoved(Role) {}
  virtual void resetBegan() {}
  virtual void peerLost(const MACAddress&) {}
  /// The process that sent requests under this identifier has ended.
  virtual void clientRemoved(ClientID) {}
};

/// What the subjects of a virtual radio share: its interfaces, its clients, its request table, its timers and its
/// antenna. One lock guards all of it, and every call from outside goes through `locked`. Nothing waits under the lock.
class Chip {
 public:
  /// Work for later, which runs under the lock. Once the job is destroyed under the lock, the work never runs again.
  struct Job {
    std::shared_ptr<Task> work;
    Timer timer;

    explicit operator bool() const { return work != nullptr; }
  };

  /// The chip belongs to the current process.
  explicit Chip(RadioConfiguration configuration);
  ~Chip();

  template <std::derived_from<Subject> T, class... Argument>
  T& add(Argument&... arguments) {
    return static_cast<T&>(*subjects_.emplace_back(std::make_unique<T>(*this, arguments...)));
  }

  /// Runs `work` under the lock and as the chip's process, on the caller's thread.
  template <class F>
  auto locked(F work) {
    const std::lock_guard lock{mutex_};
    return process_.run(std::move(work));
  }

  Job after(TimeInterval delay, Task work, TimeInterval repeat = TimeInterval::never());

  // Interfaces
  bool hasInterface(Role role) const { return entryIDs_.contains(role); }
  /// Does nothing if the interface exists. Without an address, the interface gets the one that it had last.
  void addInterface(Role role, std::optional<MACAddress> address = std::nullopt);
  /// Removes the interface and its companion.
  void removeInterface(Role role);
  void plugIn();
  void unplug();
  MACAddress address(Role role) const { return stack_.macAddress(interfaceName(role)).value_or(MACAddress{}); }
  bool isUp(Role role) const { return stack_.isUp(interfaceName(role)); }
  /// The true state of the interfaces, of which each client has a copy.
  const net::Stack& stack() const { return stack_; }
  /// Returns the status of `change`. If that is 0, the clients get the new table.
  std::int32_t changeStack(const std::function<std::int32_t(net::Stack&)>& change);
  void assignAddresses(Role role, std::optional<net::IPv4Bytes> ipv4, std::vector<net::IPv6Bytes> routable);

  // Clients
  ClientID newClientID() { return ++lastClientID_; }
  void addClient(ClientID id, radioport::RadioObserver& observer) { clients_[id] = &observer; }
  void removeClient(ClientID id);
  radioport::InterfaceTable interfaceTable() const;
  /// Sends the table to all clients. Every change of the interfaces ends here.
  void publishInterfaces();

  // Requests and events
  std::int32_t perform(Call& call);
  void post(Role role, drvbus::Event code, ByteView payload = {});
  void postOnAllInterfaces(drvbus::Event code, ByteView payload = {});

  // The air
  /// The radio stays off the air until NAN or Fennel first needs it.
  void raiseAntenna();
  void transmit(Frame frame);
  void hear(const Frame& frame);
  void losePeer(const MACAddress& address);

  // Packets
  /// Names all peers with which `link` (`nan` or `fennel`) exchanges packets from now on. No others get or send any.
  void setDataPeers(Role link, std::vector<DataPeer> peers);

  bool has(drvbus::Capability capability) const;
  bool isPowered() const { return isPowered_; }
  void setPower(bool isOn);
  void reset();
  bool isResetting() const { return static_cast<bool>(endOfReset_); }
  void announceLinkChange();

  RadioConfiguration configuration;
  RequestTable requests;
  ByteString logPipeLegend;

 private:
  bool reaches(const MACAddress& peer) const;
  void updatePackets();

  Process& process_ = Process::current();
  std::mutex mutex_;
  const SerialQueue queue_{"radio.chip"};
  net::Stack stack_;
  net::Stack::Watch stackWatch_;

  std::uint64_t lastEntryID_;
  std::optional<std::uint64_t> controllerEntryID_;  // The controller is there while the radio is plugged in.
  std::uint64_t logPipeEntryID_ = 0;
  std::map<Role, std::uint64_t> entryIDs_;
  std::map<Role, MACAddress> lastAddresses_;

  ClientID lastClientID_ = 0;
  std::map<ClientID, radioport::RadioObserver*> clients_;

  std::set<MACAddress> lostPeers_;
  bool isPowered_ = true;
  Job endOfReset_;

  std::unique_ptr<Antenna> antenna_;
  std::map<Role, std::vector<DataPeer>> dataPeers_;
  std::unique_ptr<KernelInterfaces> kernelInterfaces_;  // It is null unless the radio carries packets.
  std::vector<std::unique_ptr<Subject>> subjects_;
};

/// The timing synchronization function (TSF) that beacons and frames show, in microseconds. All radios share it.
inline std::uint64_t synchronizedTime() { return (now() - TimePoint{}).microseconds(); }

}  // namespace standins::radio
