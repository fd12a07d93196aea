#pragma once

#include <map>

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/MorvaneDevice/InterfaceHandle.h"
#include "platform/drvbus/Registry.h"
#include "platform/queue/Condition.h"
#include "platform/queue/Timer.h"

namespace peerlink {

/// The radio's interfaces, by name. It follows the driver registry on that registry's queue: it binds new interfaces,
/// remembers removed ones, and re-creates those when the radio returns. Any queue may call. Its mutex is the device
/// lock, which is never held while a handler runs, a creation waits or the driver is asked.
class InterfaceRegistry : public std::enable_shared_from_this<InterfaceRegistry> {
 public:
  /// Gives null when there is no infrastructure interface or its capabilities cannot be read.
  static std::shared_ptr<InterfaceRegistry> make();

  /// Null when there is none.
  std::shared_ptr<InterfaceHandle> find(const std::string& name) const;
  /// The name of the latest infrastructure interface, which may have been removed since.
  std::string infraInterfaceName() const;
  DeviceCapabilities capabilities() const;

  /// Both block for up to 30 seconds until the registry reports the interface, and give its name. A failure is logged
  /// and gives none. `createInterface` creates nothing when an interface of that role already exists.
  std::optional<std::string> createInterface(WiFiInterfaceRole role, const WiFiAddress& address);
  /// Throws when the driver is only too busy.
  std::optional<std::string> createLowLatencyInterface(const std::string& parentName);

 private:
  using Service = platform::drvbus::Service;
  using NameAndRole = std::pair<std::string, WiFiInterfaceRole>;

  struct RemovedInterface {
    std::optional<WiFiAddress> macAddress;
    EventSubscription subscription;
    bool isBeingRecreated = false;
    platform::Timer nextAttempt;
  };

  class Creation;

  void handleInterfaceAdded(const Service& service);
  void handleInterfaceRemoved(const Service& service);
  /// A driver that makes no interface is asked again, after longer and longer pauses, because each attempt may take the
  /// role's queue for 30 seconds.
  void recreate(const NameAndRole& interface, const WiFiAddress& address, int attempt);

  /// Waits until no interface is being added, and returns with the lock held.
  std::unique_lock<std::mutex> lockWhenSettled();
  /// The caller has set `isAdding_`, and does not hold the lock.
  void addInterfaces(std::span<const Service> services);
  std::optional<NameAndRole> add(const Service& service);

  // These are called with the lock held.
  void registerHandle(const std::shared_ptr<InterfaceHandle>& handle);
  void recreateRemovedInterfaces();
  std::shared_ptr<InterfaceHandle> findPublished(WiFiInterfaceRole role) const;

  mutable std::mutex mutex_;
  std::map<std::string, std::shared_ptr<InterfaceHandle>> existingInterfaces_;
  std::map<NameAndRole, RemovedInterface> removedInterfaces_;
  std::string infraInterfaceName_;
  DeviceCapabilities capabilities_{};
  /// Binding takes driver requests, during which removals and creations wait but the known interfaces can be used. The
  /// first interfaces to be added are those that existed before the registry did.
  bool isAdding_ = true;

  /// The creations that are running, each with the name of its interface once that has been reported.
  std::map<WiFiInterfaceRole, std::optional<std::string>> creations_;
  platform::Condition changed_;  ///< It signals changes of `creations_` and `isAdding_`.

  /// A second attempt to bind runs here, because the links' queues may be waiting for that very interface.
  const platform::SerialQueue retryQueue_{"peerlinkd.interface-binding"};
  platform::drvbus::Registry::Watch watch_;
};

}  // namespace peerlink
