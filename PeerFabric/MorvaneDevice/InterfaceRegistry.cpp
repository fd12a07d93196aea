#include "PeerFabric/MorvaneDevice/InterfaceRegistry.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/MorvaneDevice/DeviceLog.h"
#include "PeerFabric/MorvaneDevice/NetworkServices.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "platform/net/Stack.h"
#include "platform/queue/Timer.h"

namespace peerlink {
namespace {

namespace drvbus = platform::drvbus;
namespace net = platform::net;

// A driver that has only just returned, or is being reset, may refuse to bind or to create an interface.
constexpr auto retryDelay = 5s;

constexpr std::pair<std::string_view, WiFiInterfaceRole> driverRoles[] = {
    {drvbus::roles::infrastructure, WiFiInterfaceRole::infrastructure},
    {drvbus::roles::fennel, WiFiInterfaceRole::fennel},
    {drvbus::roles::nanDiscovery, WiFiInterfaceRole::nanManagement},
    {drvbus::roles::nanDiscoveryAndData, WiFiInterfaceRole::nanManagement},
    {drvbus::roles::nanData, WiFiInterfaceRole::nanData},
    {drvbus::roles::lowLatency, WiFiInterfaceRole::lowLatency},
};

bool isWiFiInterface(const std::string& name) {
  net::MediaRequest media;
  platform::setFixedFieldText(media.name, name);
  if (net::Stack::current().ioctl(net::ioctls::getMedia, media) != 0 ||
      (media.current & net::mediaTypeMask) != net::mediaIEEE80211) {
    driverLogger.logInfo("Ignoring {} because its not a WiFi interface", name);
    return false;
  }
  if (net::Stack::current().indexForName(name) == 0) {
    driverLogger.logError("Ignoring {} because no interface index found", name);
    return false;
  }
  return true;
}

/// Gives none for an interface that the daemon does not use.
std::optional<WiFiInterfaceRole> roleOf(const drvbus::Service& service, const std::string& name) {
  auto text = service.stringProperty(drvbus::keys::virtualInterfaceRole);
  if (!text) text = service.stringProperty(drvbus::keys::interfaceRole);
  for (const auto& [known, role] : driverRoles) {
    if (text == known) return role;
  }
  if (text != drvbus::roles::softAP) driverLogger.logError("Unable to find role for interface: {}", name);
  return std::nullopt;
}

std::string label(const std::pair<std::string, WiFiInterfaceRole>& interface) {
  return fmt::format("{}[{}]", interface.first, deviceRoleText(interface.second));
}

}  // namespace

std::shared_ptr<InterfaceRegistry> InterfaceRegistry::make() {
  auto registry = std::make_shared<InterfaceRegistry>();
  auto [watch, existing] = drvbus::Registry::current().watch(
      {.key = drvbus::keys::interfaceName}, weakly(std::weak_ptr{registry}, &InterfaceRegistry::handleInterfaceAdded),
      weakly(std::weak_ptr{registry}, &InterfaceRegistry::handleInterfaceRemoved));
  registry->watch_ = std::move(watch);
  registry->addInterfaces(existing);

  const auto infra = registry->find(registry->infraInterfaceName());
  if (!infra) return nullptr;
  try {
    DeviceCapabilities capabilities{};
    infra->get(drvbus::Request::cardCapabilities, capabilities);
    const std::lock_guard lock{registry->mutex_};
    registry->capabilities_ = capabilities;
    return registry;
  } catch (const WiFiError&) {
    return nullptr;
  }
}

std::shared_ptr<InterfaceHandle> InterfaceRegistry::find(const std::string& name) const {
  const std::lock_guard lock{mutex_};
  const auto found = existingInterfaces_.find(name);
  return found != existingInterfaces_.end() ? found->second : nullptr;
}

std::string InterfaceRegistry::infraInterfaceName() const {
  const std::lock_guard lock{mutex_};
  return infraInterfaceName_;
}

DeviceCapabilities InterfaceRegistry::capabilities() const {
  const std::lock_guard lock{mutex_};
  return capabilities_;
}

std::unique_lock<std::mutex> InterfaceRegistry::lockWhenSettled() {
  std::unique_lock lock{mutex_};
  changed_.wait(lock, [&] { return !isAdding_; });
  return lock;
}

void InterfaceRegistry::handleInterfaceAdded(const Service& service) {
  {
    const auto lock = lockWhenSettled();
    if (!drvbus::Registry::current().service(service.id())) return;
    isAdding_ = true;
  }
  addInterfaces({&service, 1});
}

void InterfaceRegistry::addInterfaces(std::span<const Service> services) {
  std::vector<NameAndRole> added;
  for (const auto& service : services) {
    if (auto interface = add(service)) added.push_back(*std::move(interface));
  }
  {
    const std::lock_guard lock{mutex_};
    for (const auto& [name, role] : added) {
      if (creations_.contains(role)) creations_[role] = name;
    }
    isAdding_ = false;
    changed_.notifyAll();
  }
  for (const auto& [name, role] : added) {
    if (role == WiFiInterfaceRole::fennel) removeLegacyServices(name);
  }
}

std::optional<InterfaceRegistry::NameAndRole> InterfaceRegistry::add(const Service& service) {
  const auto name = service.stringProperty(drvbus::keys::interfaceName);
  if (!name) {
    driverLogger.logError("Matched a service but unable to query its interface name");
    return std::nullopt;
  }
  if (const auto known = find(*name)) {
    known->setService(service);
    driverLogger.logInfo("Already discovered {}", *name);
    return std::nullopt;
  }
  const auto role = isWiFiInterface(*name) ? roleOf(service, *name) : std::nullopt;
  if (!role) return std::nullopt;

  // The low-latency interface takes no requests and gets no handle; only the creation that waits for it is told.
  const auto interface = NameAndRole{*name, *role};
  if (role == WiFiInterfaceRole::lowLatency) return interface;

  driverLogger.log("Found new interface {} with role {}", *name, deviceRoleText(*role));
  try {
    const auto handle = std::make_shared<InterfaceHandle>(*name, *role, service);
    const std::lock_guard lock{mutex_};
    registerHandle(handle);
    return interface;
  } catch (const WiFiError& error) {
    driverLogger.logError("Failed to bind to {}: {}", label(interface), error);
    platform::Timer::scheduleOneShot(
        retryDelay, retryQueue_,
        std::bind_front(weakly(weak_from_this(), &InterfaceRegistry::handleInterfaceAdded), service));
    return std::nullopt;
  }
}

void InterfaceRegistry::registerHandle(const std::shared_ptr<InterfaceHandle>& handle) {
  const NameAndRole interface{handle->name, handle->role};
  existingInterfaces_.emplace(handle->name, handle);
  const auto removed = removedInterfaces_.extract(interface);
  if (handle->role == WiFiInterfaceRole::infrastructure) {
    infraInterfaceName_ = handle->name;
    recreateRemovedInterfaces();
  } else if (removed && !removed.mapped().isBeingRecreated) {
    driverLogger.logError("Failed while initially recovering {} but discovered now", label(interface));
  }
  if (removed) handle->recover(removed.mapped().subscription);
}

void InterfaceRegistry::handleInterfaceRemoved(const Service& service) {
  const auto name = service.stringProperty(drvbus::keys::interfaceName);
  if (!name) return driverLogger.logError("Unable to query interface name from service that was removed");
  driverLogger.log("Removed interface {}", *name);

  const auto lock = lockWhenSettled();
  const auto entry = existingInterfaces_.extract(*name);
  if (!entry) return driverLogger.logInfo("No handle found for {}", *name);
  auto& handle = *entry.mapped();
  const auto address = service.dataProperty(drvbus::keys::macAddress).value_or(ByteString{});
  removedInterfaces_[{*name, handle.role}] = {platform::loadPrefix<WiFiAddress>(address), handle.signalRemoval()};
}

/// An entry stays in `removedInterfaces_` until its interface is registered again, whether by us or by the driver.
void InterfaceRegistry::recreateRemovedInterfaces() {
  for (auto& [interface, removed] : std::exchange(removedInterfaces_, {})) {
    const auto role = interface.second;
    if (role != WiFiInterfaceRole::nanManagement && role != WiFiInterfaceRole::fennel) {
      driverLogger.log("Cannot immediately recover the interface for {}", label(interface));
      continue;
    }
    const auto address = removed.macAddress ? *removed.macAddress : WiFiAddress::randomLocallyAdministered();
    driverLogger.log("Attempting recovery for {} with {}", label(interface), address);
    removed.isBeingRecreated = true;
    removed.nextAttempt = {};
    removedInterfaces_.emplace(interface, std::move(removed));
    mainQueueForRole(role).async(
        std::bind_front(weakly(weak_from_this(), &InterfaceRegistry::recreate), interface, address, 1));
  }
}

void InterfaceRegistry::recreate(const NameAndRole& interface, const WiFiAddress& address, int attempt) {
  const auto name = createInterface(interface.second, address);
  if (name == interface.first) return;
  driverLogger.logError("Failed to recover the interface for {} because {}", label(interface),
                        name ? "name mismatch with " + *name : "creation failed");
  const std::lock_guard lock{mutex_};
  const auto removed = removedInterfaces_.find(interface);
  if (removed == removedInterfaces_.end()) return;
  removed->second.isBeingRecreated = false;
  if (name) return;
  removed->second.nextAttempt = {
      retryDelay * attempt, mainQueueForRole(interface.second),
      std::bind_front(weakly(weak_from_this(), &InterfaceRegistry::recreate), interface, address, attempt + 1)};
}

}  // namespace peerlink
