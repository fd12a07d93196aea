#pragma once

#include <functional>

#include "WlanCtl/Morvane80211Events.h"
#include "platform/drvbus/DriverCodes.h"
#include "platform/radioport/Role.h"
#include "standins/radiantd/Base.h"

namespace standins::radiantd {

/// A handle of the radio library that follows one interface through its removal and return. Calls may block.
class RadioHandle {
 public:
  using EventHandler = std::function<void(drvbus::Event, void* data)>;
  /// One of the library's calls that start monitoring with a block.
  using MonitoringCall = std::int32_t (*)(Morvane80211Ref, MorvaneQueueRef, Morvane80211EventBlock);

  explicit RadioHandle(radioport::Role role = radioport::Role::infrastructure) : name_{interfaceName(role)} {}

  /// Returns true if it has bound the handle to an interface that is new, which ends any monitoring.
  bool follow();
  bool isBound() const { return handle_ != nullptr; }
  /// The library refuses the calls on a handle that is not bound.
  Morvane80211Ref get() const { return handle_.get(); }
  const std::string& name() const { return name_; }

  /// Returns null if the driver does not answer.
  Value copyValue(std::int32_t request) const;
  /// If this fails, the handle is unbound until the next `follow`.
  void monitor(MonitoringCall start, const SerialQueue& queue, std::initializer_list<drvbus::Event> events,
               EventHandler handler);

 private:
  struct Close {
    void operator()(Morvane80211Ref handle) const { Morvane80211Close(handle); }
  };

  const std::string name_;
  std::unique_ptr<Morvane80211Handle, Close> handle_;
  std::uint32_t serviceID_ = 0;
};

}  // namespace standins::radiantd
