/*
 * Asks the driver for virtual interfaces and waits until the registry learns their names. A
 * Creation reserves the role in creations_ under the registry's mutex; the request is then sent
 * without the mutex, and awaitName sleeps on changed_ until the reserved entry holds a name or the
 * timeout passes. Destroying the Creation frees the role and wakes the waiting callers. Roles in
 * the table go through the infrastructure interface, a low latency interface through its named
 * parent, whose answer may already give the name.
 */
#include "PeerFabric/Errors/TransientError.h"
#include "PeerFabric/MorvaneDevice/DeviceLog.h"
#include "PeerFabric/MorvaneDevice/InterfaceRegistry.h"
#include "platform/drvbus/InterfaceRecords.h"
#include "platform/net/Stack.h"

namespace peerlink {
namespace {

namespace drvbus = platform::drvbus;
using CreateRecord = drvbus::morvane80211_virt_if_create_data;
using CompanionRecord = drvbus::morvane80211_companion_Netlane_if_create;

constexpr TimeInterval creationTimeout = 30s;

struct Creatable {
  WiFiInterfaceRole role;
  CreateRecord::Role code;
  drvbus::Capability capability;
};

// Both NAN roles depend on the same capability. A role without a row is never requested:
// createInterface gives none for it.
constexpr Creatable creatables[] = {
    {WiFiInterfaceRole::fennel, CreateRecord::Role::fennel, drvbus::Capability::fennel},
    {WiFiInterfaceRole::nanManagement, CreateRecord::Role::nanManagement, drvbus::Capability::nan},
    {WiFiInterfaceRole::nanData, CreateRecord::Role::nanData, drvbus::Capability::nan},
};

void requestInterface(const InterfaceHandle& infra, const DeviceCapabilities& capabilities, const Creatable& kind,
                      const WiFiAddress& address) {
  if (!platform::isBitSetInBytes(capabilities, rawValue(kind.capability))) {
    driverLogger.logError("Cannot create {} interface because the device is missing the capability",
                          deviceRoleText(kind.role));
    throw WiFiError{Morvane80211Status::notSupported};
  }
  CreateRecord record{.version = 1, .mac = address.address, .role = kind.code};
  infra.set(drvbus::Request::virtualInterfaceCreate, platform::mutableBytesOf(record));
}

/// Gives the name of the new interface if it exists at once. That is the name in the driver's answer, or else the
/// default name for the parent's role.
std::optional<std::string> requestCompanion(const InterfaceHandle& parent) {
  CompanionRecord record{.code = CompanionRecord::Code::create};
  parent.set(drvbus::Request::companionInterface, platform::mutableBytesOf(record));

  const auto& stack = platform::net::Stack::current();
  // A name in the answer counts only if the network stack already knows a MAC address for it.
  if (auto name = platform::fixedFieldText(record.if_name); name && stack.macAddress(*name)) return name;
  if (parent.role == WiFiInterfaceRole::fennel && stack.indexForName("lowlat0") != 0) return "lowlat0";
  if (parent.role == WiFiInterfaceRole::nanManagement && stack.indexForName("lowlat1") != 0) return "lowlat1";
  return std::nullopt;
}

}  // namespace

/// The creation of one interface. It first waits until an earlier creation for the same role has ended.
class InterfaceRegistry::Creation {
 public:
  Creation(InterfaceRegistry& registry, WiFiInterfaceRole role)
      : lock{registry.mutex_}, registry_{registry}, role_{role} {
    // Creations for different roles can overlap, but one for the same role waits here, and so does
    // any creation while isAdding_ is set.
    registry_.changed_.wait(lock, [&] { return !registry_.isAdding_ && !registry_.creations_.contains(role); });
    // Reserved before the request goes out, so that a name reported early has an entry to land in.
    registry_.creations_.emplace(role, std::nullopt);
  }

  ~Creation() {
    // A creation may end with the mutex held or released. Locking a held unique_lock throws, while
    // erasing the entry without the mutex would race with other callers.
    if (!lock) lock.lock();
    registry_.creations_.erase(role_);
    registry_.changed_.notifyAll();
  }

  /// None when the registry reports no interface of the role in time.
  std::optional<std::string> awaitName() {
    if (!lock) lock.lock();
    const auto& name = registry_.creations_.at(role_);
    // The deadline is fixed before the wait, so wake-ups for other roles don't extend it.
    registry_.changed_.waitUntil(lock, platform::now() + creationTimeout, [&] { return name.has_value(); });
    return name;
  }

  std::unique_lock<std::mutex> lock;

 private:
  InterfaceRegistry& registry_;
  const WiFiInterfaceRole role_;
};

/// Skips an interface that has just been deleted, which stays in our table until the removal notification arrives.
std::shared_ptr<InterfaceHandle> InterfaceRegistry::findPublished(WiFiInterfaceRole role) const {
  for (const auto& [name, handle] : existingInterfaces_) {
    if (handle->role == role && drvbus::Registry::current().service(handle->service().id())) return handle;
  }
  return nullptr;
}

std::optional<std::string> InterfaceRegistry::createInterface(WiFiInterfaceRole role, const WiFiAddress& address) {
  Creation creation{*this, role};
  // Checked after the wait, so a caller that waited for the same role gets the interface that the
  // earlier creation made instead of asking for a second one.
  if (const auto existing = findPublished(role)) return existing->name;
  const auto infra = findPublished(WiFiInterfaceRole::infrastructure);
  const auto* kind = std::ranges::find(creatables, role, &Creatable::role);
  if (!infra || kind == std::end(creatables)) return std::nullopt;
  // The entry in creations_ keeps the role reserved while the driver works without the mutex.
  creation.lock.unlock();
  try {
    requestInterface(*infra, capabilities(), *kind, address);
    if (auto name = creation.awaitName()) return name;
    driverLogger.logError("Timed out while waiting for interface {}", deviceRoleText(role));
    // Caught just below, so a timeout gives none like other WiFiErrors and is logged twice.
    throw WiFiError{Morvane80211Status::timeout};
  } catch (const WiFiError& error) {
    driverLogger.logError("Failed to create interface {} with error {}", deviceRoleText(role), error);
    return std::nullopt;
  }
}

std::optional<std::string> InterfaceRegistry::createLowLatencyInterface(const std::string& parentName) {
  Creation creation{*this, WiFiInterfaceRole::lowLatency};
  creation.lock.unlock();
  const auto parent = find(parentName);
  if (!parent) {
    driverLogger.logError("Failed to create low latency interface because parent {} was not found", parentName);
    return std::nullopt;
  }
  try {
    if (auto name = requestCompanion(*parent)) return name;
  } catch (const WiFiError& error) {
    driverLogger.logError("Failed to create low latency interface for {} because {}", parentName, error);
    // Only a transient WiFiError goes on to the caller, which can thus tell it from a lasting
    // failure.
    if (isTransient(error)) throw;
    return std::nullopt;
  }
  auto name = creation.awaitName();
  if (!name) driverLogger.logError("Timed out while waiting for the low latency interface with parent {}", parentName);
  return name;
}

}  // namespace peerlink
