/*
 * Opens, binds and closes the handles of the C interface. Binding by name looks the interface up
 * first and may choose the Fennel bridge; otherwise bindHandle tries a user client and then falls
 * back to IOCTLs. On both of these paths a new Binding is built aside and given to the handle once
 * the driver has reported its capabilities through it. Monitoring is halted and the old user
 * client released before either attempt, so a failed attempt leaves the handle unbound and not on
 * its former interface.
 */
#include "WlanCtl/WlanCtlAPI/Binding/InterfaceList.h"
#include "WlanCtl/WlanCtlAPI/Bridge/FennelBridge.h"
#include "WlanCtl/WlanCtlAPI/Events/EventMonitoring.h"
#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"
#include "WlanCtl/WlanCtlAPI/Requests/RequestStatus.h"
#include "WlanCtl/WlanCtlAPI/Requests/Transport.h"
#include "platform/drvbus/Registry.h"
#include "platform/system/System.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

constexpr std::string_view bindFunction = "Morvane80211BindToInterfaceWithService";

// Fills the capabilities of a binding that the handle does not hold yet, so a failure here costs
// the handle nothing.
Reply readCapabilities(const Handle& handle, Binding& binding) {
  return transact(handle, binding, Direction::get, Request::cardCapabilities, binding.capabilities);
}

/// Tests whether the user client works, by asking for the driver's version.
bool passesSanityTest(const Binding& binding) {
  drvbus::RequestBlock block{.command = drvbus::getCommand, .request{.type = rawValue(Request::driverVersion)}};
  platform::setFixedFieldText(block.request.interfaceName, binding.interfaceName);
  char version[257]{};
  // The driver may fill 256 of the 257 bytes. The last one stays zero and ends the text for the
  // log line below.
  const auto output = platform::mutableBytesOf(version).first(sizeof version - 1);
  if (const auto status =
          binding.userClient.call(drvbus::selectors::request, platform::bytesOf(block), output).status) {
    logger.log("{}: {} Driver version query failed with {}", bindFunction, binding.interfaceName, LoggedStatus{status});
    return false;
  }
  logger.log("{}: {} Sanity test passed. Version - {}", bindFunction, binding.interfaceName, version);
  return true;
}

// Returns false at the first step that fails and leaves the handle untouched, so that bindHandle
// can go on to the IOCTL path. The local binding is then simply dropped with its user client.
bool bindWithUserClient(Handle& handle, const std::optional<drvbus::Service>& service, const std::string& name) {
  Binding binding{name};
  // With no service there is nothing to open, and noDevice stands in as the status so that this
  // case is logged like a failed open.
  if (const auto status =
          service ? service->open(drvbus::ConnectionType::requests, binding.userClient) : platform::kernel::noDevice) {
    logger.log("{}: {} DrvServiceOpen failed with {}", bindFunction, name, LoggedStatus{status});
    return false;
  }
  if (!passesSanityTest(binding)) return false;

  std::uint8_t isPreferred = 0;
  if (const auto status = binding.userClient.call(drvbus::selectors::prefersUserClient, {}, {&isPreferred, 1}).status) {
    logger.log("{}: {} useDrvUCWhenPossible query failed with {}", bindFunction, name, LoggedStatus{status});
    return false;
  }
  // The path is set before the capabilities are read, so that readCapabilities already passes on
  // the final choice. The user client stays in the binding even if the driver does not prefer it.
  if (isPreferred != 0) binding.path = Binding::Path::userClient;
  if (readCapabilities(handle, binding).status != 0) return false;

  logger.log("{}: {} useDrvUCWhenPossible {}", bindFunction, name, isPreferred != 0 ? "TRUE" : "FALSE");
  handle.setBinding(std::move(binding));
  return true;
}

/// If the system lists no wireless interface at all, any name is tried and the driver decides.
bool mayBindWithIOCTL(std::optional<drvbus::Service> service, const std::string& name) {
  const auto names = wirelessInterfaceNames();
  if (names.empty()) return true;
  // A caller that gave a service ID without a match may still name an interface that the registry
  // knows.
  if (!service) service = drvbus::Registry::current().interfaceNamed(name);
  // The name must be among the wireless ones and its service must have a known role. An interface
  // with the role "Monitor" is refused, for example.
  return std::ranges::count(names, name) > 0 && service &&
         (isVirtualInterface(*service) || isInfrastructureInterface(*service));
}

Reply bindWithIOCTL(Handle& handle, const std::optional<drvbus::Service>& service, const std::string& name) {
  if (!mayBindWithIOCTL(service, name)) return Reply::failure(kM11ParamErr);
  Binding binding{name};
  const auto reply = readCapabilities(handle, binding);
  // This is logged whatever the outcome, so a status of 0 in the line means that the fallback
  // worked.
  logger.log(
      "Morvane80211BindToInterfaceWithIOCTL: @[{0}] WARNING: {1} Falling back to IOCTL path, ifname['{1}'] err {2}",
      LoggedTime{}, name, LoggedStatus{reply.status});
  if (reply.status == 0) handle.setBinding(std::move(binding));
  return reply;
}

/// Closes the old user client first. Until the new binding is in place, other threads' requests are refused.
void releaseUserClient(Handle& handle) {
  const auto old = handle.binding();
  if (!old->userClient) return;
  logger.log("{}: Free previous DrvUC session", bindFunction);
  // The replacement carries the name and path alone. Without the client and the capabilities it is
  // just a placeholder until bindHandle sets the final binding.
  handle.setBinding({old->interfaceName, old->path});
}

std::int32_t bindHandle(Handle& handle, const std::optional<drvbus::Service>& service, const std::string& name) {
  haltMonitoring(handle);
  releaseUserClient(handle);
  // A name that fills the whole field would leave no room for its terminating zero, so it is
  // refused before either path is tried.
  const bool fits = name.size() < drvbus::interfaceNameSize;
  if (fits && bindWithUserClient(handle, service, name)) return 0;

  const auto reply = fits ? bindWithIOCTL(handle, service, name) : Reply::failure(kM11ParamErr);
  if (reply.status != 0) {
    // The placeholder from releaseUserClient, or an earlier binding, must not survive a failure.
    // With an empty binding, Morvane80211GetInterfaceNameCopy reports kM11NotBoundErr.
    handle.setBinding({});
    logger.logError("{}: FAILED to bind to interface {} - {}", bindFunction, name, LoggedStatus{reply.status});
  }
  return reply.status;
}

// Both conditions are needed: a Fennel interface in a process without the compatibility support is
// bound like any other.
bool takesFennelBridge(const drvbus::Service& service) {
  return service.stringProperty(drvbus::keys::virtualInterfaceRole) == drvbus::roles::fennel &&
         processSupportsFennelCompatibility();
}

// Asks nothing of the driver, so there is no capability check that could fail. Replacing the
// binding also drops the handle's hold on an earlier user client.
std::int32_t bindToFennelBridge(Handle& handle, const std::string& name) {
  logger.log("Morvane80211BindToInterface: {} using compatibility mode", name);
  haltMonitoring(handle);
  handle.setBinding({name, Binding::Path::fennelBridge});
  return 0;
}

}  // namespace

extern "C" std::int32_t Morvane80211Open(Morvane80211Ref* handle) {
  // The result is cleared before anything can throw, so a caller that ignores the status finds
  // null and not a stale handle.
  if (handle == nullptr) return kM11ParamErr;
  *handle = nullptr;
  return exported([&] {
    const auto opened = std::make_shared<Handle>();
    // Bit 0 of the boot argument counts: 1 and 3 turn the logging on, 2 does not.
    opened->logsRequests = (platform::bootArgument("wlanctl.drvuc.logging").value_or(0) & 1) != 0;
    // The C caller holds a bare pointer, so the handle owns itself until Morvane80211Close resets
    // this reference. Without it the handle would be destroyed when this body returns.
    opened->self = opened;
    *handle = opened.get();
    return 0;
  });
}

extern "C" std::int32_t Morvane80211Close(Morvane80211Ref handle) {
  return exported(handle, [&]() -> std::int32_t {
    if (handle == nullptr) return kM11ParamErr;
    haltMonitoring(*handle);
    handle->setBinding({});  // Other calls that are still running can send nothing more.
    // Gives up the reference that Morvane80211Open set. Whoever else still shares the handle keeps
    // it alive until done with it.
    handle->self.reset();
    return 0;
  });
}

extern "C" std::int32_t Morvane80211GetInterfaceNameCopy(Morvane80211Ref handle, MorvaneValueRef* name) {
  return exported(handle, [&]() -> std::int32_t {
    if (handle == nullptr || name == nullptr) return kM11ParamErr;
    const auto binding = handle->binding();
    // Covers a handle that was never bound and one whose last binding failed. The result is then
    // left as it was.
    if (binding->interfaceName.empty()) return kM11NotBoundErr;
    *name = platform::ownedRef(binding->interfaceName);
    return 0;
  });
}

extern "C" std::int32_t Morvane80211BindToInterface(Morvane80211Ref handle, const char* name) {
  return exported(handle, [&]() -> std::int32_t {
    if (handle == nullptr || name == nullptr) return kM11ParamErr;
    // The lookup comes before anything is torn down: for an unknown name the handle keeps its
    // present binding and its monitoring.
    const auto service = drvbus::Registry::current().interfaceNamed(name);
    if (service)
      return takesFennelBridge(*service) ? bindToFennelBridge(*handle, name) : bindHandle(*handle, service, name);
    logger.log("Morvane80211BindToInterface: {} Failed to find matching service in DrvRegistry", name);
    return kM11UnknownErr;
  });
}

extern "C" std::int32_t Morvane80211BindToInterfaceWithService(Morvane80211Ref handle, std::uint32_t service,
                                                               const char* name, std::int32_t /*reserved*/) {
  return exported(handle, [&]() -> std::int32_t {
    if (handle == nullptr || name == nullptr) return kM11ParamErr;
    // Unlike binding by name, this does not consider the Fennel bridge, and a missing service is
    // no error yet, because bindHandle may still succeed through IOCTLs.
    return bindHandle(*handle, drvbus::Registry::current().service(service), name);
  });
}

}  // namespace wlanctl
