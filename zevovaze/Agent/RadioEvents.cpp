#include "zevovaze/Agent/RadioEvents.h"

#include "zevovaze/Agent/Subjects.h"

namespace zevovaze {

void RadioEvents::handle(const Event& event) {
  if (!std::exchange(hasHeardFromDaemon_, true) && !subjects_.wifi.interface().isDeviceAttached) {
    systemLog.logError("No Wi-Fi hardware detected");
  }
  updateNetworkPath();
  switch (event.type) {
    case EventType::supplicantState:
      subjects_.uiState.update();
      return withdrawOffers();
    case EventType::reachability:
    case EventType::link:
    case EventType::virtualInterfaceState:
    case EventType::autoJoinDidStart:
    case EventType::joinDidStart:
      return subjects_.uiState.update();
    case EventType::interfaceAdded:
      if (subjects_.cloudSyncEngine) subjects_.cloudSyncEngine->schedule();
      return updateUIStateAndScanning();
    case EventType::interfaceRemoved:
      return updateUIStateAndScanning();
    case EventType::networkService:
      logger.log("<{}> Updated network service state to {}", subjects_.wifi.interface().name,
                 int{subjects_.wifi.interface().isServiceActive});
      return updateUIStateAndScanning();
    case EventType::connectionLost:
      subjects_.scanning.setShouldBrowseForRemoteHotspots(false);
      // The next daemon counts its associations anew.
      subjects_.userMode8021X.stop();
      subjects_.joining.withdrawQuestionOfDaemon();
      // The daemon will never report the end of a join that it was making.
      return subjects_.uiState.setJoinViaAutoHotspotInProgress(false);
    case EventType::ipStatus:
      subjects_.uiState.update();
      return subjects_.health.runWiFiDiagnostics();
    case EventType::autoJoinDidComplete:
      subjects_.uiState.update();
      return subjects_.colocatedBanner.checkForColocatedNetworks();
    case EventType::power:
    case EventType::deviceAvailability:
      return powerStateDidChange();
    case EventType::ssid:
      return ssidDidChange();
    case EventType::bssid:
      return bssidDidChange();
    case EventType::linkQuality:
      return subjects_.uiState.addTransmitRateSample();
    case EventType::mode:
      return modeDidChange();
    case EventType::scanCacheUpdated:
      return subjects_.scanning.scanCacheUpdated();
    case EventType::joinDidComplete:
      return joinDidComplete(event.isAutoJoin);
    case EventType::realTimeModeDidStart:
      return realTimeModeDidChange(true);
    case EventType::realTimeModeDidEnd:
      return realTimeModeDidChange(false);
    case EventType::preferences:
      return preferencesDidChange();
  }
}

void RadioEvents::updateUIStateAndScanning() {
  subjects_.uiState.update();
  subjects_.scanning.update();
}

void RadioEvents::powerStateDidChange() {
  // A radio or a daemon that restarts seems off meanwhile, and must not take a dialog from the user who types in it.
  const auto& interface = subjects_.wifi.interface();
  if (interface.isDeviceAttached && !interface.isPowerOn) subjects_.joining.cancelAndCloseDialog();
  updateUIStateAndScanning();
  subjects_.autoHotspotNotifications.powerStateDidChange();
}

void RadioEvents::ssidDidChange() {
  subjects_.uiState.restartTransmitRateSamples();
  subjects_.recommendationBanner.ssidDidChange();
  subjects_.colocatedBanner.ssidDidChange();
  subjects_.health.runWiFiDiagnostics();
  withdrawOffers();
  if (subjects_.wifi.interface().network) subjects_.scanning.postDisplayedScanResults();
}

void RadioEvents::bssidDidChange() {
  subjects_.uiState.restartTransmitRateSamples();
  withdrawOffers();
  subjects_.health.runWiFiDiagnostics();
}

/// A link that still authenticates may come to nothing, and the user needs another way online then.
void RadioEvents::withdrawOffers() {
  const bool isJoined = subjects_.wifi.interface().isJoined();
  if (isJoined) subjects_.joining.closeAskToJoinDialog();
  subjects_.autoHotspotNotifications.bssidDidChange(isJoined);
}

void RadioEvents::modeDidChange() {
  updateUIStateAndScanning();
  subjects_.colocatedBanner.withdraw();
  subjects_.recommendationBanner.withdraw();
  subjects_.health.runWiFiDiagnostics();
}

void RadioEvents::joinDidComplete(bool isAutoJoin) {
  subjects_.uiState.setJoinViaAutoHotspotInProgress(false);
  subjects_.colocatedBanner.checkForColocatedNetworks();
  subjects_.joining.joinDidComplete(isAutoJoin);
  subjects_.userMode8021X.joinDidComplete();
}

void RadioEvents::realTimeModeDidChange(bool isInProgress) {
  updateUIStateAndScanning();
  subjects_.joining.fennelRealTimeModeDidChange();
  if (isInProgress) subjects_.colocatedBanner.checkForColocatedNetworks();
}

void RadioEvents::preferencesDidChange() {
  if (const auto& configuration = subjects_.wifi.interface().configuration) {
    subjects_.clients.broadcast<&UIProxyEvents::updatedWiFiConfiguration>(*configuration);
  }
}

// The machine's only way to the internet is its Wi-Fi link, so the network path follows from the interface's state.
void RadioEvents::updateNetworkPath() {
  const auto& interface = subjects_.wifi.interface();
  const bool isAvailable =
      interface.network && interface.hasDNS && (interface.ipv4.isRoutable || interface.ipv6.isRoutable);
  if (std::exchange(isNetworkPathAvailable_, isAvailable) || !isAvailable) return;
  logger.log("Network path is now available [{}]", interface.name);
  subjects_.autoHotspotNotifications.networkPathIsNowAvailable();
}

}  // namespace zevovaze
