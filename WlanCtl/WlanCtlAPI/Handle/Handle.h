#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <mutex>

#include "WlanCtl/Morvane80211Handle.h"
#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Handle/PendingScan.h"
#include "platform/drvbus/Connection.h"

namespace hopkit {
class FennelServiceDiscoveryManager;
}

namespace wlanctl {

class EventMonitor;

/// The interface that a handle is bound to, and the way there. It never changes: binding anew makes another, so a
/// request or an event that is under way finishes with the one it began with. The last holder closes the user client.
struct Binding {
  enum class Path { ioctl, userClient, fennelBridge };

  std::string interfaceName;  ///< Empty: not bound.
  Path path = Path::ioctl;    ///< Of requests. Events may use the user client either way.
  drvbus::Connection userClient;
  std::array<std::uint8_t, 13> capabilities{};
};

using Handle = Morvane80211Handle;

}  // namespace wlanctl

/// What a `Morvane80211Ref` points to. It holds itself from open to close; an event under way holds it a bit longer.
struct Morvane80211Handle {
  std::shared_ptr<const wlanctl::Binding> binding() const {
    const std::lock_guard lock{mutex_};
    return binding_;
  }
  void setBinding(wlanctl::Binding binding);

  /// Null while no events are monitored.
  std::shared_ptr<wlanctl::EventMonitor> monitor() const {
    const std::lock_guard lock{mutex_};
    return monitor_;
  }
  /// Returns the previous monitor, which the caller halts.
  [[nodiscard]] std::shared_ptr<wlanctl::EventMonitor> exchangeMonitor(std::shared_ptr<wlanctl::EventMonitor> next);

  std::shared_ptr<Morvane80211Handle> self;
  bool logsRequests = false;
  std::atomic<bool> sensingActive = false;      ///< From switching sensing on until it is switched off or reports.
  std::atomic<bool> gasRequestPending = false;  ///< From an accepted request until its results are fetched.
  std::atomic<bool> rangingPending = false;     ///< Likewise.
  wlanctl::PendingScan pendingScan;

  /// Made by the first traffic registration that goes over the Fennel bridge. The registrations last as long as it
  /// does.
  mutable std::shared_ptr<hopkit::FennelServiceDiscoveryManager> fennelDiscoveryManager;
  mutable std::once_flag hasFennelDiscoveryManager;

 private:
  mutable std::mutex mutex_;
  std::shared_ptr<const wlanctl::Binding> binding_ = std::make_shared<wlanctl::Binding>();
  std::shared_ptr<wlanctl::EventMonitor> monitor_;
};
