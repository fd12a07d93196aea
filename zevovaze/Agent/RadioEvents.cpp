#include "zevovaze/Agent/RadioEvents.h"

#include "zevovaze/Agent/Subjects.h"

namespace zevovaze {

void RadioEvents::handle(const Event& event) {
  if (!std::exchange(hasHeardFromDaemon_, true) && !agent_.wifi.interface().isDeviceAttached) {
    systemLog.logError("No Wi-Fi hardware detected");
  }
  updateNetworkPath();
  if (agent_.cloudSyncEngine) agent_.cloudSyncEngine->radioDidChange();
  switch (event.type) {
    case EventType::supplicantState:
    case EventType::reachability:
    case EventType::link:
    case EventType::virtualInterfaceState:
    case EventType::autoJoinDidStart:
    case EventType::joinDidStart:
      return agent_.uiState.update();
    case EventType::deviceAvailability:
    case EventType::interfaceAdded:
    case EventType::interfaceRemoved:
      return updateUIStateAndScanning();
    case EventType::networkService:
      logger.log("<{}> Updated network service state to {}", agent_.wifi.interface().name,
                 int{agent_.wifi.interface().isServiceActive});
      return updateUIStateAndScanning();
    case EventType::connectionLost:
      agent_.scanning.setShouldBrowseForRemoteHotspots(false);
      // The next daemon counts its associations anew.
      agent_.userMode8021X.stop();
      // The daemon will never report the end of a join that it was making.
      return agent_.uiState.setJoinViaAutoHotspotInProgress(false);
    case EventType::ipStatus:
      agent_.uiState.update();
      return agent_.health.runWiFiDiagnostics();
    case EventType::autoJoinDidComplete:
      agent_.uiState.update();
      return agent_.colocatedBanner.checkForColocatedNetworks();
    case EventType::power:
      return powerStateDidChange();
    case EventType::ssid:
      return ssidDidChange();
    case EventType::bssid:
      return bssidDidChange();
    case EventType::linkQuality:
      return agent_.uiState.addTransmitRateSample();
    case EventType::mode:
      return modeDidChange();
    case EventType::scanCacheUpdated:
      return agent_.scanning.scanCacheUpdated();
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
  agent_.uiState.update();
  agent_.scanning.update();
}

void RadioEvents::powerStateDidChange() {
  if (!agent_.wifi.interface().isPowerOn) agent_.joining.cancelAndCloseDialog();
  updateUIStateAndScanning();
  agent_.autoHotspotNotifications.powerStateDidChange();
}

void RadioEvents::ssidDidChange() {
  agent_.uiState.restartTransmitRateSamples();
  agent_.recommendationBanner.ssidDidChange();
  agent_.colocatedBanner.ssidDidChange();
  agent_.health.runWiFiDiagnostics();
  if (!agent_.wifi.interface().network) return;
  agent_.joining.closeAskToJoinDialog();
  agent_.scanning.postDisplayedScanResults();
}

void RadioEvents::bssidDidChange() {
  agent_.uiState.restartTransmitRateSamples();
  agent_.autoHotspotNotifications.bssidDidChange();
  agent_.health.runWiFiDiagnostics();
}

void RadioEvents::modeDidChange() {
  updateUIStateAndScanning();
  agent_.colocatedBanner.withdraw();
  agent_.recommendationBanner.withdraw();
  agent_.health.runWiFiDiagnostics();
}

void RadioEvents::joinDidComplete(bool isAutoJoin) {
  agent_.uiState.setJoinViaAutoHotspotInProgress(false);
  agent_.colocatedBanner.checkForColocatedNetworks();
  agent_.joining.joinDidComplete(isAutoJoin);
}

void RadioEvents::realTimeModeDidChange(bool isInProgress) {
  updateUIStateAndScanning();
  agent_.joining.setFennelRealTimeMode(isInProgress);
  if (isInProgress) agent_.colocatedBanner.checkForColocatedNetworks();
}

void RadioEvents::preferencesDidChange() {
  if (const auto& configuration = agent_.wifi.interface().configuration) {
    agent_.clients.broadcast<&UIProxyEvents::updatedWiFiConfiguration>(*configuration);
  }
}

// The machine's only way to the internet is its Wi-Fi link, so the network path follows from the interface's state.
void RadioEvents::updateNetworkPath() {
  const auto& interface = agent_.wifi.interface();
  const bool isAvailable =
      interface.network && interface.hasDNS && (interface.ipv4.isRoutable || interface.ipv6.isRoutable);
  if (std::exchange(isNetworkPathAvailable_, isAvailable) || !isAvailable) return;
  logger.log("Network path is now available [{}]", interface.name);
  agent_.autoHotspotNotifications.networkPathIsNowAvailable();
}

}  // namespace zevovaze
