/*
 * Finds the wireless interfaces and sorts them by role. wirelessInterfaceNames walks the system's
 * address list and asks for the medium of each new name; copyNames then looks the names up in the
 * driver registry and keeps those whose service passes a role test. The two exported calls differ
 * only in that test. Binding uses the same list and role tests to decide whether an interface may
 * be reached by IOCTL.
 */
#include "WlanCtl/WlanCtlAPI/Binding/InterfaceList.h"

#include <set>

#include "WlanCtl/Morvane80211Handle.h"
#include "WlanCtl/WlanCtlAPI/Requests/RequestStatus.h"
#include "platform/drvbus/Registry.h"
#include "platform/net/Stack.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

namespace net = platform::net;
namespace roles = drvbus::roles;

// A role added here also becomes bindable through the IOCTL path, since mayBindWithIOCTL relies on
// isVirtualInterface.
constexpr std::string_view virtualRoles[] = {roles::fennel, roles::nanDiscovery, roles::nanDiscoveryAndData,
                                             roles::nanData, roles::softAP};
constexpr std::string_view listFunction = "_getIfListCopy";

void logIfSlow(std::string_view name, std::string_view what, TimePoint start, TimeInterval threshold) {
  const auto elapsed = now() - start;
  // A duration equal to the threshold is already logged.
  if (elapsed < threshold) return;
  logger.log("_logTimeIfThresholdExceeded: ['{0}'] {1} : ioctl[{2:#010x}/{2}] [{3}] Exceeded threshold >= [{4}]", name,
             what, rawValue(net::ioctls::getMedia), LoggedTime{elapsed}, LoggedTime{threshold});
}

bool isWireless(const std::string& name) {
  net::MediaRequest media;
  platform::setFixedFieldText(media.name, name);
  const auto start = now();
  const auto error = net::Stack::current().ioctl(net::ioctls::getMedia, media);
  logIfSlow(name, "'SIOCGIFMEDIA'", start, 1s);
  // A powered-off interface gets a log line of its own, but like any other error it makes the
  // interface count as not wireless.
  if (error == errors::poweredOff) {
    logger.logError("{}: Skipped interface '{}' EDEVOFF, SIOCGIFMEDIA/bsdErr[-1], errno[{}]", listFunction, name,
                    error);
  }
  // The mask leaves only the type of the medium, so its other bits do not affect the answer.
  return error == 0 && (media.current & net::mediaTypeMask) == net::mediaIEEE80211;
}

// Hands out an array only on success. An empty result becomes kM11NotSupportedErr and leaves the
// caller's variable alone.
std::int32_t copyNames(std::string_view function, Handle* handle, bool (*isWanted)(const drvbus::Service&),
                       MorvaneValueRef* out) {
  return exported(handle, [&]() -> std::int32_t {
    if (handle == nullptr || out == nullptr) return kM11ParamErr;
    logger.log("{}: @[{}] enter", function, LoggedTime{});
    platform::Array names;
    for (auto& name : wirelessInterfaceNames()) {
      const auto service = drvbus::Registry::current().interfaceNamed(name);
      // A wireless interface that has no service in the registry is left out, as its role cannot
      // be known.
      if (service && isWanted(*service)) names.emplace_back(std::move(name));
    }
    const std::int32_t status = names.empty() ? kM11NotSupportedErr : 0;
    logger.log("{}: @[{}] exit {}, ifCount[{}]", function, LoggedTime{}, LoggedStatus{status}, names.size());
    if (status == 0) *out = platform::ownedRef(std::move(names));
    return status;
  });
}

}  // namespace

std::vector<std::string> wirelessInterfaceNames() {
  const auto start = now();
  logger.log("{}: enter @[{}]", listFunction, LoggedTime{});

  const auto addresses = net::Stack::current().addresses();
  // This set starts with names that are never asked and then collects those already seen. An
  // interface with three entries is therefore queried once. The views refer to the names in
  // addresses, which must stay unchanged while the set is in use.
  std::set<std::string_view> passedOver{"lo0", "gif0", "faith0", "stf0"};
  std::vector<std::string> names;
  for (const auto& address : addresses) {
    if (passedOver.insert(address.name).second && isWireless(address.name)) names.push_back(address.name);
  }

  logger.log("{}: @[{}] getifaddrs nInterfaces[{:3}], count[{:3}]", listFunction, LoggedTime{}, addresses.size(),
             names.size());
  logIfSlow("*", "total time", start, 3s);
  logger.log("{}: @[{}] exit {}, total time [{}], ifCount[{}]", listFunction, LoggedTime{},
             LoggedStatus{names.empty() ? kM11NotSupportedErr : 0}, LoggedTime{now() - start}, names.size());
  return names;
}

bool isInfrastructureInterface(const drvbus::Service& service) {
  // A service without this property compares unequal, so it does not count as infrastructure.
  return service.stringProperty(drvbus::keys::interfaceRole) == roles::infrastructure;
}

bool isVirtualInterface(const drvbus::Service& service) {
  const auto role = service.stringProperty(drvbus::keys::virtualInterfaceRole);
  return role && std::ranges::count(virtualRoles, *role) > 0;
}

extern "C" std::int32_t Morvane80211GetIfListCopy(Morvane80211Ref handle, MorvaneValueRef* names) {
  return copyNames("Morvane80211GetIfListCopy", handle, isInfrastructureInterface, names);
}

extern "C" std::int32_t Morvane80211GetVirtualIfListCopy(Morvane80211Ref handle, MorvaneValueRef* names) {
  return copyNames("Morvane80211GetVirtualIfListCopy", handle, isVirtualInterface, names);
}

}  // namespace wlanctl
