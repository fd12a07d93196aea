#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <mutex>

#include "WlanCtl/Morvane80211Handle.h"
#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Handle/PendingWork.h"
#include "platform/drvbus/Connection.h"

namespace hopkit {
class FennelServiceDiscoveryManager;
}

namespace wlanctl {

class EventMonitor;

/// The interface that a handle is bound to, and the path that its requests take. Only what is pending changes: binding
/// again makes a new binding, so a request or event in progress finishes with the one it began with. The last holder
/// closes the user client (the process's connection to the driver).
struct Binding {
  enum class Path { ioctl, userClient, fennelBridge };

  std::string interfaceName;  ///< The name is empty while the handle is unbound.
  Path path = Path::ioctl;    ///< Requests take this path. Events may use the user client whatever the path is.
  drvbus::Connection userClient;
  std::array<std::uint8_t, 13> capabilities{};
  std::unique_ptr<PendingWorks> pending = std::make_unique<PendingWorks>();
};

using Handle = Morvane80211Handle;

}  // namespace wlanctl

/// This is what a `Morvane80211Ref` points to. It owns itself from open to close. A call that is running, or an event
/// that is being delivered, keeps it alive for longer.
struct Morvane80211Handle : std::enable_shared_from_this<Morvane80211Handle> {
  std::shared_ptr<const wlanctl::Binding> binding() const {
    const std::lock_guard lock{mutex_};
    return binding_;
  }
  void setBinding(wlanctl::Binding binding);

  /// Returns null while no events are monitored.
  std::shared_ptr<wlanctl::EventMonitor> monitor() const {
    const std::lock_guard lock{mutex_};
    return monitor_;
  }
  /// Returns the previous monitor, which the caller halts.
  [[nodiscard]] std::shared_ptr<wlanctl::EventMonitor> exchangeMonitor(std::shared_ptr<wlanctl::EventMonitor> next);

  std::shared_ptr<Morvane80211Handle> self;
  bool logsRequests = false;
  std::atomic<bool> sensingActive = false;  ///< Set from switching sensing on until it is switched off or reports.

  /// The first traffic registration over the Fennel bridge creates this manager. The daemon keeps the registrations for
  /// as long as the manager exists.
  mutable std::shared_ptr<hopkit::FennelServiceDiscoveryManager> fennelDiscoveryManager;
  mutable std::once_flag hasFennelDiscoveryManager;

 private:
  mutable std::mutex mutex_;
  std::shared_ptr<const wlanctl::Binding> binding_ = std::make_shared<wlanctl::Binding>();
  std::shared_ptr<wlanctl::EventMonitor> monitor_;
};
