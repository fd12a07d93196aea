/*
 * Carries requests about the user's Wi-Fi connection to the driver, and news from the driver to
 * the monitors. The controls are queued by perform, so they act later, in the order of the calls,
 * and their errors end in the log. The count behind link recovery is therefore touched on the p2p
 * queue alone and needs no lock, while the monitors may be changed from any queue and have a
 * mutex.
 */
#include "peerlinkdCore/Infrastructure/InfrastructureWiFiInterface.h"

#include "PeerFabric/Driver/DriverEvent.h"
#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {
namespace {

constexpr auto logger = loggerFor(LogCategory::interface);

}  // namespace

// The handlers are bound to a weak pointer, which exists only once a shared pointer owns the
// object, so the constructor cannot install them. Each has its own try block: if the driver
// refuses one, the other is still installed and the interface is still made.
std::shared_ptr<InfrastructureWiFiInterface> InfrastructureWiFiInterface::make(
    const std::shared_ptr<InfrastructureWiFiDriver>& driver, const Preferences& preferences) {
  // The constructor is private, which rules out std::make_shared.
  std::shared_ptr<InfrastructureWiFiInterface> made{
      new InfrastructureWiFiInterface{driver, preferences.enableUserspaceP2POptions.get()}};
  try {
    driver->setPowerChangeHandler(weakly(made->weak_from_this(), &InfrastructureWiFiInterface::powerChanged));
  } catch (const WiFiError&) {
    logger.logError("Failed to start monitoring for power changes");
  }
  try {
    driver->startMonitoringEvents(weakly(made->weak_from_this(), &InfrastructureWiFiInterface::handle));
  } catch (const WiFiError& error) {
    logger.logError("Failed to start monitoring for resets: {}", error);
  }
  return made;
}

// The connection is the user's: a setting that cannot be read must not be overwritten with a default.
InfrastructureWiFiInterface::InfrastructureWiFiInterface(const std::shared_ptr<InfrastructureWiFiDriver>& driver,
                                                         PreferenceDefaults::EnableUserspaceP2POptions options)
    : WiFiInterface{"InfrastructureWiFiInterface", driver, Defaults::onlyCached},
      driver_{*driver},
      userspaceP2POptions_{"EnableUserspaceP2POptions", std::nullopt, options,
                           std::bind_front(&InfrastructureWiFiDriver::setUserspaceP2POptions, driver)} {}

// The prefix is held as a view until the work runs, so it must outlive the call; the callers pass
// string literals.
void InfrastructureWiFiInterface::perform(std::string_view failure, std::function<void()> work) {
  p2pMain().async(weakly(weak_from_this(), [failure, work = std::move(work)](auto&) {
    try {
      work();
    } catch (const WiFiError& error) {
      logger.logError("{}: {}", failure, error);
    }
  }));
}

void InfrastructureWiFiInterface::stopInfrastructureConnectivity(InfrastructureDisableReason reason) {
  perform("Failed to disable infrastructure Wi-Fi", [this, reason] { driver_.disableInfrastructure(reason); });
}

void InfrastructureWiFiInterface::restartInfrastructureConnectivity(InfrastructureDisableReason reason) {
  perform("Failed to enable infrastructure Wi-Fi", [this, reason] { driver_.enableInfrastructure(reason); });
}

void InfrastructureWiFiInterface::updateDisableLinkRecovery(bool disable) {
  perform("Failed to update disable link recovery", [this, disable] {
    auto& count = disableLinkRecoveryCount_;
    // The driver is told only of the first hold and of the last release: true, true, false, false
    // counts 1, 2, 1, 0 and makes two calls. A false at 0 is ignored, because the unsigned count
    // would wrap around.
    const bool isChange = disable ? ++count == 1 : count > 0 && --count == 0;
    if (isChange) driver_.setLinkRecoveryDisabled(disable);
  });
}

// The first driver call is made at once and may throw to the caller, in which case the count stays
// as it was. The change of link recovery is queued and follows later.
void InfrastructureWiFiInterface::setVidcastingOverInfrastructure(bool isVidcasting) {
  p2pMain().assertCurrent();
  driver_.setVidcastingOverInfrastructure(isVidcasting);
  updateDisableLinkRecovery(isVidcasting);
}

auto InfrastructureWiFiInterface::addNetworkMonitor(NetworkMonitor monitor) -> MonitorToken {
  const std::lock_guard lock{monitorsMutex_};
  try {
    // The driver needs one handler however many monitors there are. If it refuses, the monitor is
    // still stored and its token is valid for removal.
    if (monitors_.empty()) {
      driver_.setNetworkChangeHandler(weakly(weak_from_this(), &InfrastructureWiFiInterface::networkChanged));
    }
  } catch (const WiFiError&) {
    logger.logError("{} failed to start monitoring network changes", *this);
  }
  monitors_.emplace(nextMonitorToken_, std::move(monitor));
  return nextMonitorToken_++;
}

void InfrastructureWiFiInterface::removeNetworkMonitor(std::optional<MonitorToken> token) {
  const std::lock_guard lock{monitorsMutex_};
  // An unknown or already removed token erases nothing, so it cannot remove the handler a second
  // time.
  if (token && monitors_.erase(*token) > 0 && monitors_.empty()) driver_.removeNetworkChangeHandler();
}

void InfrastructureWiFiInterface::handle(const DriverEvent& event) {
  const auto* reset = event.as<WatchdogResetStatus>();
  if (reset != nullptr && *reset == WatchdogResetStatus::interfaceRecreated) userspaceP2POptions_.reapply();
}

void InfrastructureWiFiInterface::powerChanged(bool isOn) const {
  if (powerChangeHandler) powerChangeHandler(isOn);
}

void InfrastructureWiFiInterface::networkChanged(const std::optional<WiFiNetwork>& network) {
  std::unique_lock lock{monitorsMutex_};
  // Monitors are called from a copy without the lock, because one that adds or removes a monitor
  // would otherwise lock the mutex twice. A monitor removed during the round may thus still be
  // called once.
  const auto monitors = monitors_;
  lock.unlock();
  for (const auto& [token, monitor] : monitors) monitor(network);
}

}  // namespace peerlink
