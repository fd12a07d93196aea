#pragma once

#include "platform/drvbus/Registry.h"
#include "platform/queue/Process.h"
#include "standins/radio/Chip/RequestTable.h"

namespace platform::radioport {
struct RadioObserver;
struct RadioProtocol;
}  // namespace platform::radioport

namespace standins::radio {

class Chip;
class Station;
struct Frame;

/// The radio of one machine, which stands where a kernel driver and its chip would. It runs as a process of its own
/// and outlives the programs that use it through `drvbus` and `net`. This class is its other side: what the
/// surroundings, the user or a test do to it. Any thread may call.
class VirtualRadio {
 public:
  using Refusal = RequestTable::Refusal;

  /// Gives the current machine its radio, which must happen before a process of the machine first uses the driver.
  /// If the machine has a radio already, that one is returned and `configuration` is ignored.
  static VirtualRadio& start(RadioConfiguration configuration);
  /// Returns the radio of the current machine, and starts an ordinary one if there is none.
  static VirtualRadio& current() { return start({}); }

  explicit VirtualRadio(RadioConfiguration configuration);  ///< Use `start`.

  /// Makes the object that answers the calls of one process. It must go before the radio does.
  std::unique_ptr<radioport::RadioProtocol> openSession(std::shared_ptr<radioport::RadioObserver> observer);

  /// `change` must not call the radio.
  void configure(const std::function<void(RadioConfiguration&)>& change);

  /// Returns all zeros if there is no such interface.
  MACAddress address(Role role) const;
  /// Gives an interface the addresses that it would learn from its network.
  void assignAddresses(Role role, std::optional<net::IPv4Bytes> ipv4, std::vector<net::IPv6Bytes> routable);

  // The access points in range
  std::vector<Network> networks() const;
  /// Adds an access point, or changes the one with that BSSID.
  void putNetwork(const Network& network);
  void removeNetwork(const MACAddress& bssid);

  // The station, which reports each change on the infrastructure interface
  void setPower(bool isOn);
  std::vector<Network> scan();
  /// Returns 0, or `errors::poweredOff`, `networkUnreachable` or `accessDenied`.
  std::int32_t join(std::string_view ssid, std::string_view password = {});
  void leave();
  std::optional<Network> network() const;

  // Faults
  /// For example `refuse({.status = errors::busy, .number = Request::nanPublish, .times = 1})`.
  void refuse(const Refusal& refusal);
  void stopRefusing();
  /// From now on `handler` answers in place of the radio, on every interface. It must not call the radio.
  void script(drvbus::Request number, Direction direction, RequestTable::Handler handler);
  /// Replaces the fault of the network with that SSID: `setFault("Attic", {.isDNSDead = true, .isCuredByReset =
  /// true})`.
  void setFault(std::string_view ssid, const Fault& fault);
  /// Reports a reset as in progress and, after its duration, as complete. NAN takes no commands in between.
  void reset();
  /// The interface forgets all that it was told. It comes back, under its name, when the host creates it again or
  /// with `restoreInterface`.
  void removeInterface(Role role);
  void restoreInterface(Role role);
  /// To clients these two look like the death and the restart of the driver: all registry entries go, and those that
  /// the radio has by itself come back with new entry ids.
  void unplug();
  void plugIn();
  /// The peer with this NAN or Fennel address is out of range from now on, and the radio notices at once.
  void losePeer(const MACAddress& address);

  void injectEvent(Role interface, drvbus::Event code, ByteView payload = {});
  /// The radio takes the frame as if it had come over the air.
  void injectFrame(const Frame& frame);
  /// Begins a new list of `requests`.
  void recordRequests();
  std::vector<ReceivedRequest> requests() const;

 private:
  Process process_;
  Chip& chip_;  // It is a singleton of `process_`, so it goes when the queues have stopped.
  Station& station_;
};

}  // namespace standins::radio
