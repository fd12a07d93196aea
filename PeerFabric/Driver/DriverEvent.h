#pragma once

#include "PeerFabric/Driver/FennelEvents.h"
#include "PeerFabric/Driver/InfraEvents.h"
#include "PeerFabric/Driver/NANEvents.h"

namespace peerlink {

/// The driver reports the start and the end of a chip reset as the first two. The device layer raises the other two.
BOOST_DEFINE_ENUM_CLASS(WatchdogResetStatus, inProgress, complete, interfaceRemoved, interfaceRecreated)

struct MACAddressChangedEvent {
  static constexpr std::string_view name = "MAC Address changed";

  bool operator==(const MACAddressChangedEvent&) const = default;
};

struct CountryCodeChangedEvent {
  static constexpr std::string_view name = "Country Code changed";

  bool operator==(const CountryCodeChangedEvent&) const = default;
};

struct ChannelChangeEvent {
  static constexpr std::string_view name = "notifyChannelChange";

  bool operator==(const ChannelChangeEvent&) const = default;
};

/// The form in which every report of the driver reaches the daemon's logic, which never sees event codes. An event owns
/// its data. Each record of a family (NAN, Fennel, infrastructure) converts to it.
///
///     if (const auto* result = event.as<NANDiscoveryResultEvent>()) ...
///     if (const auto* nan = event.as<NANEvent>()) std::visit(..., *nan);
class DriverEvent {
 public:
  using Payload = std::variant<NANEvent, FennelEvent, InfraEvent, WatchdogResetStatus, MACAddressChangedEvent,
                               CountryCodeChangedEvent, ChannelChangeEvent>;

  template <class T>
    requires(!std::same_as<T, DriverEvent> && std::convertible_to<T, Payload>)
  DriverEvent(T payload) : payload_{std::move(payload)} {}

  // These are defined out of line, so that the code for all the alternatives is compiled only once.
  DriverEvent(const DriverEvent& other);
  DriverEvent(DriverEvent&& other) noexcept;
  DriverEvent& operator=(const DriverEvent& other);
  DriverEvent& operator=(DriverEvent&& other) noexcept;
  ~DriverEvent();
  bool operator==(const DriverEvent& other) const;

  const Payload& payload() const { return payload_; }

  /// Gives the family or the record of type `T`, or null when the event is of another kind.
  template <class T>
  const T* as() const {
    return find<T>(payload_);
  }

  /// Names the kind of the event without showing its data.
  std::string name() const;
  std::string description() const;

 private:
  template <class T, class Held>
  static const T* find(const Held& held) {
    if constexpr (std::same_as<T, Held>) {
      return &held;
    } else if constexpr (platform::isInstanceOf<Held, std::variant>) {
      return std::visit([](const auto& inner) { return find<T>(inner); }, held);
    } else {
      return nullptr;
    }
  }

  Payload payload_;
};

}  // namespace peerlink
