#pragma once

#include <mutex>

#include "PeerFabric/MorvaneDevice/EventSlotClient.h"
#include "WlanCtl/Morvane80211Handle.h"
#include "platform/drvbus/DriverCodes.h"

namespace peerlink {

/// A weak reference to the handler that a running event source owns. When an interface goes and returns, the new handle
/// takes it over from the old one. It expires when the source stops.
using EventSubscription = std::weak_ptr<const RawEventHandler>;

/// One registered interface with its open library handle. Callers hold a `shared_ptr` to it, so that a running request
/// outlasts the interface's removal. Any thread may call.
class InterfaceHandle : public std::enable_shared_from_this<InterfaceHandle> {
 public:
  /// Throws `WiFiError` when the library cannot bind to it.
  InterfaceHandle(std::string name, WiFiInterfaceRole role, platform::drvbus::Service service);

  /// Both throw `WiFiError`. The driver answers some sets in `record`.
  void get(platform::drvbus::Request request, MutableBytes buffer) const;
  void set(platform::drvbus::Request request, MutableBytes record) const;

  platform::drvbus::Service service() const;
  void setService(platform::drvbus::Service service);

  /// Replaces an earlier subscription. Events come through the library, or else through a user client. Throws
  /// `WiFiError`.
  void startEventMonitoring(const EventSubscription& subscription);
  /// Does nothing when `subscription` has already been replaced.
  void stopEventMonitoring(const EventSubscription& subscription);

  /// Tells the subscriber, on its queue, that the interface has gone, and gives the subscription.
  EventSubscription signalRemoval();
  /// Takes over the subscription of an earlier handle. Event monitoring then restarts on the role's queue, and the
  /// subscriber is told that the interface is back.
  void recover(const EventSubscription& subscription);

  const std::string name;
  const WiFiInterfaceRole role;

 private:
  struct Closer {
    void operator()(Morvane80211Ref reference) const { Morvane80211Close(reference); }
  };

  void startLibraryMonitoring(const EventSubscription& subscription) const;
  void startUserClient(const EventSubscription& subscription);

  std::unique_ptr<Morvane80211Handle, Closer> reference_;

  mutable std::mutex mutex_;
  platform::drvbus::Service service_;
  EventSubscription subscription_;
  std::shared_ptr<EventSlotClient> userClient_;
};

}  // namespace peerlink
