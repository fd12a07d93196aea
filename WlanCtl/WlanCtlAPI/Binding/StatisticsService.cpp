/*
 * Finds the driver service that holds the statistics legend and returns its registry ID. The
 * controllers are searched first, by the driver's class name; only if none fits are the user-space
 * services tried, which must also show the legend property. Both searches go by tables, so another
 * driver of either kind needs just a new row.
 */
#include "WlanCtl/Morvane80211Handle.h"
#include "WlanCtl/WlanCtlAPI/Base.h"
#include "platform/drvbus/Registry.h"

namespace wlanctl {
namespace {

namespace keys = drvbus::keys;

// A driver is recognised when the property under key equals className. The logText serves the log
// alone.
struct KnownDriver {
  std::string_view key;
  std::string_view className;
  std::string_view logText;
};

/// In these drivers the controller service holds the statistics legend itself.
constexpr KnownDriver controllerDrivers[] = {
    {keys::driverClass, "Halyard", "Halyard"},
    {keys::driverClass, "Radiant_BrcmNIC", "Radiant_BrcmNIC"},
    {keys::driverClass, "MorvaneBCMWLANCore", "MorvaneBCMWLANCore (drvbus)"},
    {keys::userClass, "MorvaneBCMWLANCore", "MorvaneBCMWLANCore"},
};

/// These drivers run outside the kernel, and one of their several services holds the legend.
constexpr KnownDriver userSpaceDrivers[] = {
    {keys::userClass, "MorvaneBCMWLANCore", "dk MorvaneBCMWLANCore"},
    {keys::userClass, "WlanCtlReporterProxy", "WlanCtlReporterProxy"},
};

std::optional<drvbus::Service> findController() {
  const auto controllers = drvbus::Registry::current().matchingServices({drvbus::classes::controller});
  // The order of the controllers decides before that of the table: the first controller that fits
  // any row is returned.
  for (const auto& controller : controllers) {
    for (const auto& driver : controllerDrivers) {
      if (controller.inheritedStringProperty(driver.key) != driver.className) continue;
      logger.log("Found wlan driver {}", driver.logText);
      logger.log("Found WLAN");
      return controller;
    }
  }
  // The two messages tell apart a registry without controllers and one whose controllers belong to
  // unknown drivers.
  logger.log("{}", controllers.empty() ? "No Matches for WlanCtlController, trying dk matching"
                                       : "Zero driver match with nonzero WlanCtlController match");
  return std::nullopt;
}

std::optional<drvbus::Service> findUserSpaceService() {
  // Here the table's order comes first, so a reporter proxy is considered only after every service
  // of the first class has turned out to lack the legend.
  for (const auto& driver : userSpaceDrivers) {
    const drvbus::Matching matching{drvbus::classes::userService, driver.key, std::string{driver.className}};
    for (const auto& service : drvbus::Registry::current().matchingServices(matching)) {
      // The presence of the property is enough; its content is not looked at.
      if (service.hasProperty(keys::countertapLegend)) {
        logger.log("Found wlan driver {}", driver.logText);
        return service;
      }
      logger.log("Property CountertapLegend not found in {}", driver.className);
    }
  }
  return std::nullopt;
}

}  // namespace

extern "C" std::int32_t Morvane80211GetCountertapingService(std::uint32_t* service) {
  if (service == nullptr) return kM11ParamErr;
  return exported([&]() -> std::int32_t {
    auto found = findController();
    if (!found) found = findUserSpaceService();
    // The caller's variable is written on success only.
    if (!found) return kM11ParamErr;
    *service = found->id();
    return 0;
  });
}

}  // namespace wlanctl
