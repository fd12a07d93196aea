/*
 * Decides when the radio scans and browses for phones, and delivers the resulting list to the
 * clients and to the agent's dialog. update() derives both decisions from the interface's state
 * and from who wants a list, so it has to run after either changes. Changes of the scan cache are
 * gathered by a timer and posted to monitoring clients, while the end of a pass posts at once to
 * those that are also scanning. Each posting builds its list anew from the radio client's caches.
 */
#include "zevovaze/State/Scanning.h"

#include <algorithm>

#include "frameworks/wavepanes/DialogWindow.h"
#include "platform/settings/UserDefaults.h"
#include "zevovaze/Clients/UIClients.h"
#include "zevovaze/State/UIState.h"

namespace zevovaze {
namespace {

constexpr auto firstScanUIFlip = 200ms;
constexpr auto scanUIPhase = 3s;
constexpr auto postingDelayWhileScanning = 1s;
constexpr auto postingDelayOtherwise = 10s;
/// A network leaves the list once it has not been heard for this long.
constexpr auto maxDisplayedAge = 300s;

/// Returns null if nothing stands in the way.
const char* obstacleToScanning(const RdInterface& interface) {
  if (!interface.isPowerOn) return "power is OFF";
  if (!interface.isServiceActive) return "network service is inactive";
  if (interface.mode == InterfaceMode::hostAP) return "running hostap mode";
  return interface.isMonitorMode ? "running monitor mode" : nullptr;
}

// Without the default, all networks stay. With it, a network that yields no name goes too, and an
// empty array removes everything.
void applyScanWhitelist(std::vector<RdNetwork>& networks, const UserDefaults& defaults) {
  const auto names = defaults.get<Array>("morvanesys.wifi.scan_whitelist");
  if (!names) return;
  std::erase_if(networks, [&](const RdNetwork& network) {
    const auto name = network.ssid();
    return !name || std::ranges::count(*names, Value{*name}) == 0;
  });
}

}  // namespace

Scanning::Scanning(const Context& context, const UIClients& clients, UIState& uiState, wavepanes::DialogWindow& window)
    : context_{context},
      clients_{clients},
      uiState_{uiState},
      window_{window},
      scanManager_{context, [this] { passDidEnd(); }},
      remoteHotspots_{context, [this] {
                        if (isScanAllowed()) postDisplayedScanResults();
                      }} {}

void Scanning::setShouldScanForWiFiNetworks(bool shouldScan) {
  shouldScanForWiFiNetworks_ = shouldScan;
  update();
}

void Scanning::setShouldBrowseForRemoteHotspots(bool shouldBrowse) {
  // A browse that is already running is not started again by update(), so what it has found is
  // reported now.
  if (shouldBrowse) remoteHotspots_.reportToDaemon();
  shouldBrowseForRemoteHotspots_ = shouldBrowse;
  update();
}

void Scanning::update() {
  const bool isAllowed = isScanAllowed();
  const bool isWanted = shouldScanForWiFiNetworks_ || std::ranges::any_of(clients_.all(), &UIClient::isScanning);
  // Both are read before the calls below change them, to recognise a list opened while a browse
  // was already running.
  const bool wasScanning = scanManager_.isRunning();
  const bool wasBrowsing = remoteHotspots_.isBrowsing();
  setScanning(isAllowed && isWanted);
  remoteHotspots_.setBrowsing(isAllowed && (isWanted || shouldBrowseForRemoteHotspots_));
  // A browse that is already running will not report the phones again for the list that has just been opened.
  if (wasBrowsing && !wasScanning && scanManager_.isRunning()) {
    remoteHotspots_.reportToDaemon();
    postDisplayedScanResults();
  }
}

bool Scanning::isScanAllowed() const {
  const auto& interface = context_.wifi.interface();
  const auto* obstacle = obstacleToScanning(interface);
  if (obstacle != nullptr) logger.log("<{}> Scan not allowed, {}", interface.name, obstacle);
  return obstacle == nullptr;
}

void Scanning::setScanning(bool isScanning) {
  if (isScanning == scanManager_.isRunning()) return;
  logger.log("Updated scanning state to {}", int{isScanning});
  if (isScanning) {
    scanManager_.start();
    flipScanUI(firstScanUIFlip, true);
  } else {
    // One more pass may still run, but the indicator goes now. Dropping its timer first keeps a
    // pending flip from bringing it back.
    scanManager_.stopAfterNextPass();
    scanUITimer_ = {};
    showScanUI(false);
  }
}

void Scanning::flipScanUI(TimeInterval delay, bool isShowing) {
  // Each flip schedules the opposite one. If scanning starts at 0 s, the indicator appears at 0.2
  // s, goes at 3.2 s and returns at 6.2 s, until setScanning(false) drops the timer.
  scanUITimer_ = {delay, context_.queue, [this, isShowing] {
                    showScanUI(isShowing);
                    flipScanUI(scanUIPhase, !isShowing);
                  }};
}

void Scanning::showScanUI(bool isShowing) {
  window_.updateScanUI(isShowing);
  uiState_.setShowingScanUI(isShowing);
}

void Scanning::scanCacheUpdated() {
  const TimeInterval delay = scanManager_.isRunning() ? postingDelayWhileScanning : postingDelayOtherwise;
  // A waiting posting with the same delay is kept, so updates at 0, 0.4 and 0.9 s while scanning
  // give one posting at 1 s. A different delay restarts the timer: an update during a scan need
  // not wait for the 10 s of an earlier one.
  if (std::exchange(pendingPosting_, delay) != delay) schedulePosting(delay);
}

void Scanning::schedulePosting(TimeInterval delay) {
  // pendingPosting_ is empty when the 300-second posting fires, so that one schedules no other. An
  // update before then replaces its timer.
  postingTimer_ = {delay, context_.queue, [this] {
                     // One more posting takes the networks off the clients' lists when they have grown too old.
                     if (std::exchange(pendingPosting_, std::nullopt)) schedulePosting(maxDisplayedAge);
                     postDisplayedScanResults();
                   }};
}

DisplayedScanResults Scanning::cachedScanResults(bool noBSSID) const {
  const auto& wifi = context_.wifi;
  auto networks = wifi.cachedNetworks({.maxAge = maxDisplayedAge, .maxMissCount = 1, .isSinceLastWake = true});
  applyScanWhitelist(networks, context_.defaults);
  return displayedScanResults({.networks = networks,
                               .anqpElements = wifi.cachedANQPElements(),
                               .tetherDevices = remoteHotspots_.cachedTetherDevices(),
                               .profiles = wifi.allNetworkProfiles(),
                               .interface = wifi.interface()},
                              noBSSID);
}

void Scanning::postDisplayedScanResults() const { post(Audience::monitoringClients); }

void Scanning::post(Audience audience) const {
  // Each variant is built at most once, and only when a client needs it.
  std::optional<DisplayedScanResults> withBSSIDs;
  std::optional<DisplayedScanResults> withoutBSSIDs;
  for (const auto& client : clients_.all()) {
    if (!client->isMonitoring || (audience == Audience::scanningClients && !client->isScanning)) continue;
    const bool noBSSID = client->isBlockedFromBSSIDs();
    auto& results = noBSSID ? withoutBSSIDs : withBSSIDs;
    if (!results) results = cachedScanResults(noBSSID);
    client->connection->call<&UIProxyEvents::didFindScanResults>(*results);
  }
}

void Scanning::passDidEnd() const {
  // A pass that ends after scanning was stopped posts nothing from here.
  if (!scanManager_.isRunning()) return;
  post(Audience::scanningClients);
  if (window_.displayedDialog() != nullptr) window_.updateWithScanResults(cachedScanResults(false));
}

}  // namespace zevovaze
