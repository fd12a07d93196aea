/*
 * Creates the two links' interfaces on demand, cleans up what an earlier daemon left in the radio,
 * and hands out the sharing policies. Everything starts from the infrastructure driver, which
 * makes a virtual interface for each role; a refusal there becomes a null that callers either pass
 * on or turn into an error for the client. Interface pointers are kept once made and are touched
 * only on their link's queue. The shared components are filled in by the constructor, before an
 * interface can be made from them.
 */
#include "peerlinkdCore/Controller/P2PController.h"

#include "PeerFabric/Driver/RadioDriver.h"
#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "peerlinkdCore/Activities/P2PActivityCoordinator.h"
#include "peerlinkdCore/FennelInterface/FennelInterface.h"
#include "peerlinkdCore/Infrastructure/InfrastructureWiFiInterface.h"
#include "peerlinkdCore/InternetSharing/LowLatencyInternetProviderPolicy.h"
#include "peerlinkdCore/InternetSharing/LowLatencyInternetRequesterPolicy.h"
#include "peerlinkdCore/NANInterface/NANInterface.h"
#include "peerlinkdCore/NANLink/NANDriverSettings.h"
#include "platform/drvbus/Registry.h"

namespace peerlink {
namespace {

constexpr auto logger = loggerFor(LogCategory::controller);

namespace roles = platform::drvbus::roles;

// A daemon may start in the middle of a chip reset, during which the driver refuses to hand out an interface.
constexpr int adoptionRetries = 3;
// With three retries there are four attempts in all, the last at least 15 seconds after the first.
constexpr TimeInterval adoptionRetryDelay = 5s;

// Asks the registry alone, so the check neither creates an interface nor needs a driver.
bool radioHasVirtualInterface(std::string_view role) {
  const platform::drvbus::Matching matching{.key = platform::drvbus::keys::virtualInterfaceRole,
                                            .value = std::string{role}};
  return !platform::drvbus::Registry::current().matchingServices(matching).empty();
}

}  // namespace

// Members are initialized in the order of their declaration. The driver is copied into the
// infrastructure interface, not moved, because its capabilities are read right afterwards. The
// coordinator comes last, as it refers to the activities inside the components and calls back into
// the infrastructure interface.
P2PController::P2PController(std::shared_ptr<InfrastructureWiFiDriver> driver, Preferences preferences)
    : components_{std::make_shared<Components>(std::move(preferences))},
      infraInterface_{InfrastructureWiFiInterface::make(driver, components_->preferences)},
      radioCapabilities_{driver->capabilities()},
      activityCoordinator_{std::make_shared<P2PActivityCoordinator>(
          ActivityLinks{.nan = components_->nanActivities, .fennel = [this] { return fennelForClient(); }},
          [this](bool isVidcasting) { infraInterface_->setVidcastingOverInfrastructure(isVidcasting); })} {
  // The coordinator needs the components in order to be built, so it can only be entered here.
  components_->activityCoordinator = activityCoordinator_;
  components_->infraInterface = infraInterface_;
  infraInterface_->powerChangeHandler = [this](bool) {
    fennelMain().async([this] {
      // The power may have changed again since the event that this follows.
      if (auto* fennel = fennelInterface()) fennel->updatedPowerState(infraInterface_->power());
    });
  };
}

// A null result is not remembered as a failure: the pointer stays empty and the next call tries
// again. The preference is read only while there is no interface, so turning it off later does not
// take an existing one away.
NANInterface* P2PController::nanInterface() {
  nanMain().assertCurrent();
  if (!nanInterface_ && components_->preferences.nan.get())
    nanInterface_ = NANInterface::make(createDriver(WiFiInterfaceRole::nanManagement), components_);
  return nanInterface_.get();
}

FennelInterface* P2PController::fennelInterface() {
  fennelMain().assertCurrent();
  if (!fennelInterface_ && components_->preferences.fennel.get())
    fennelInterface_ = FennelInterface::make(createDriver(WiFiInterfaceRole::fennel), components_);
  return fennelInterface_.get();
}

// The attempt has already been made when the null is judged. If the radio supports NAN and the
// preference is on, null means a failure that may pass, so it throws; if either is missing, the
// client gets null.
NANInterface* P2PController::nanForClient() {
  auto* nan = nanInterface();
  const bool isSupported = radioCapabilities_.supportsNAN() && components_->preferences.nan.get();
  if (nan == nullptr && isSupported) throw WiFiError{PeerlinkError::unavailable};
  return nan;
}

FennelInterface* P2PController::fennelForClient() {
  auto* fennel = fennelInterface();
  const bool isSupported = radioCapabilities_.supportsFennel() && components_->preferences.fennel.get();
  if (fennel == nullptr && isSupported) throw WiFiError{PeerlinkError::unavailable};
  return fennel;
}

void P2PController::endAbandonedFennelServices() {
  fennelMain().assertCurrent();
  // The role is looked up first, because creating the driver would otherwise bring a Fennel
  // interface into being merely to ask about its state.
  const auto driver = radioHasVirtualInterface(roles::fennel) ? createDriver(WiFiInterfaceRole::fennel) : nullptr;
  // Only a plain false counts as off. A suspended link is checked for separately, since it may
  // report that sync is off and still hold services.
  if (driver && (driver->isSyncEnabled() != false || driver->operatingMode() == FennelWiFiDriver::suspendedMode)) {
    fennelInterface();
  }
}

void P2PController::startNAN() {
  nanMain().assertCurrent();
  if (!components_->preferences.nan.get()) return;
  // The interface brings the network agent, whose clients would otherwise find none until a program asks for NAN.
  if (components_->preferences.createNetworkAgent.get()) return adoptSecondaryInterfaces(adoptionRetries);
  // The data interface stays when the driver loses the discovery interface.
  const bool hasData = radioHasVirtualInterface(roles::nanData);
  // The radio may offer discovery under either of two roles, so both are checked.
  const bool hasDiscovery =
      radioHasVirtualInterface(roles::nanDiscovery) || radioHasVirtualInterface(roles::nanDiscoveryAndData);
  if (!hasData && !hasDiscovery) return;
  const auto driver = createDriver(WiFiInterfaceRole::nanManagement);
  // A driver that could not be created counts as on too, so that the adoption below gets its
  // retries.
  const bool mayBeOn = !driver || driver->isNANEnabled() != false;  // The driver may be too busy to tell.
  // An earlier daemon may have been killed after it had switched NAN off, but before it could adopt these.
  const bool hasSecondary = hasData || radioHasVirtualInterface(roles::lowLatency);
  // For example, a discovery interface alone with NAN reported off needs nothing. The same
  // interface with a low-latency one beside it is adopted, even though NAN is off.
  if (mayBeOn || hasSecondary) adoptSecondaryInterfaces(adoptionRetries);
}

/// Adopting a secondary interface takes its link down and removes the neighbour entries of the old datapaths.
void P2PController::adoptSecondaryInterfaces(int retriesLeft) {
  try {
    auto* nan = nanInterface();  // Making it switches NAN off.
    if (nan == nullptr) throw WiFiError{PeerlinkError::unavailable};
    auto& interfaces = nan->secondaryInterfaces();
    if (radioHasVirtualInterface(roles::lowLatency)) interfaces.ensureNDI(NDIKind::lowLatency);
    // Without an old data interface there is nothing to share over, and the adoption ends here as
    // a success, with no retry.
    if (!radioHasVirtualInterface(roles::nanData)) return;
    interfaces.ensureNDI(NDIKind::sharing);
    nan->settings().reapplyInternetSharing();
  } catch (const WiFiError& error) {
    logger.logError("Failed to adopt the secondary NAN interfaces because {}", error);
    // The count goes 3, 2, 1, 0, and the failure at 0 is logged but not tried again.
    if (retriesLeft == 0) return;
    // A retry runs everything from the start, on the NAN queue, which `nanInterface` insists on.
    P2PTimer::scheduleOneShot(adoptionRetryDelay, nanMain(),
                              [this, retriesLeft] { adoptSecondaryInterfaces(retriesLeft - 1); });
  }
}

// The policy holds on to the discovery engine of the NAN interface, so that must exist first. A
// call that finds none leaves the policy empty for a later one to make.
std::shared_ptr<InternetSharingAutomaticRequesterPolicy> P2PController::lowLatencyInternetRequesterPolicy() {
  if (auto* nan = nanInterface(); nan != nullptr && !requesterPolicy_) {
    requesterPolicy_ = std::make_shared<LowLatencyInternetRequesterPolicy>(*infraInterface_, nan->discoveryEngine());
  }
  return requesterPolicy_;
}

std::shared_ptr<InternetSharingAutomaticProviderPolicy> P2PController::lowLatencyInternetProviderPolicy() {
  if (auto* nan = nanInterface(); nan != nullptr && !providerPolicy_) {
    providerPolicy_ = std::make_shared<LowLatencyInternetProviderPolicy>(*infraInterface_, nan->discoveryEngine());
  }
  return providerPolicy_;
}

// Turns the driver's refusal into a log entry and null, so callers must check the result. Errors
// of other types pass through.
std::shared_ptr<RadioDriver> P2PController::createDriver(WiFiInterfaceRole role) const {
  try {
    return infraInterface_->driver().createVirtualInterface(role);
  } catch (const WiFiError& error) {
    logger.logError("Failed to create the {} interface because {}", role, error);
    return nullptr;
  }
}

}  // namespace peerlink
