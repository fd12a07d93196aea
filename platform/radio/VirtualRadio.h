#pragma once

#include "platform/drvbus/Registry.h"
#include "platform/radio/RequestTable.h"

namespace platform::radio {

class Chip;
class Station;
struct Frame;

/// The radio of this process, which stands where a kernel driver and its chip would. Programs reach it through
/// `drvbus` and `net`, whose first use brings it up. This is its other side: what the surroundings, the user or a test
/// do to it. Any thread may call; events follow later, on their usual roads.
class VirtualRadio {
 public:
  using Refusal = RequestTable::Refusal;

  explicit VirtualRadio(RadioConfiguration configuration = RadioConfiguration::fromFile());

  static VirtualRadio& current();
  /// Brings it up as another kind of radio. Nothing in the process may have used it before.
  static VirtualRadio& start(RadioConfiguration configuration);
  /// `change` must not call the radio.
  void configure(const std::function<void(RadioConfiguration&)>& change);

  /// All zero without such an interface.
  MACAddress address(Role role) const;

  // The station. Each change is reported on the infrastructure interface.
  void setPower(bool isOn);
  std::vector<Network> scan();
  /// 0, or `errors::poweredOff`, `networkUnreachable` or `accessDenied`.
  std::int32_t join(std::string_view ssid, std::string_view password = {});
  void leave();
  std::optional<Network> network() const;

  // Faults
  /// As in `refuse({.status = errors::busy, .number = Request::nanPublish, .times = 1})`.
  void refuse(const Refusal& refusal);
  void stopRefusing();
  /// From now on `handler` answers in place of the radio, on every interface. It must not call the radio.
  void script(drvbus::Request number, Direction direction, RequestTable::Handler handler);
  /// Reports a reset as in progress and, after its duration, as complete. NAN takes no commands in between.
  void reset();
  /// The interface forgets all that it was told. It comes back, under its name, when the host creates it again or
  /// with `restoreInterface`.
  void removeInterface(Role role);
  void restoreInterface(Role role);
  /// All interfaces go; those that the radio has by itself come back.
  void unplug();
  void plugIn();
  /// The peer with this NAN or Fennel address is out of range from now on, and the radio notices at once.
  void losePeer(const MACAddress& address);
  void findPeer(const MACAddress& address);

  void injectEvent(Role interface, drvbus::Event code, ByteView payload = {});
  /// As if it came over the air.
  void injectFrame(const Frame& frame);
  /// Begins a new list of `requests`.
  void recordRequests();
  std::vector<ReceivedRequest> requests() const;

 private:
  template <class F>
  auto locked(F work) const;

  const std::shared_ptr<Chip> chip_;
  Station& station_;
};

}  // namespace platform::radio
