#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANInterface/NANInterface.h"

namespace peerlink {
namespace {

/// How long the clock may differ from the cluster's after NAN has come up.
constexpr TimeInterval synchronizationGrace = 8s;

}  // namespace

void NANInterface::handle(const DriverEvent& event) {
  nanMain().assertCurrent();
  const auto toInfraManager = [&] {
    if (infraManager) infraManager->handleEvent(event);
  };
  std::visit(Overloaded{
                 [&](const NANEvent& nan) { handle(nan, event); },
                 [](const FennelEvent&) {},
                 [&](const InfraEvent&) { toInfraManager(); },
                 [&](ChannelChangeEvent) { toInfraManager(); },
                 [&](WatchdogResetStatus status) { handleWatchdogReset(status); },
                 [&](MACAddressChangedEvent) { handleMACAddressChanged(); },
                 [&](CountryCodeChangedEvent changed) {
                   countryCode.updateCachedValue(driver_.countryCode());
                   if (localeManager) localeManager->handle(changed);
                 },
             },
             event.payload());
}

void NANInterface::heard(const WiFiAddress& sender, const auto&... frame) {
  if (state_ != NANState::enabled) return;  // the event was on its way when NAN was switched off
  const auto* peer = peers_.update(sender, frame...);
  if (peer != nullptr && peer->countryCode && localeManager) localeManager->receivedPeerCountryCode(*peer->countryCode);
}

void NANInterface::handle(const NANEvent& nan, const DriverEvent& event) {
  if (const auto peer = peerAttributes(nan)) heard(peer->managementAddress, peer->attributes);
  std::visit(Overloaded{
                 [&](const NANClusterChangeEvent& change) { clusterID.updateCachedValue(change.clusterID); },
                 [&](const NANRoleChangeEvent& change) {
                   if (state_ == NANState::enabled) deviceRole_ = change;
                 },
                 [&](const NANOOBActionFrameTrasmitStatus&) {
                   if (outOfBoundActionFrameTransmitter) outOfBoundActionFrameTransmitter->handleEvent(event);
                 },
                 [&](const NANDiscoveryWindowStartEvent& start) {
                   discoveryEngine_->handleEvent(event);
                   logger.log("DW Start: {}", start);
                 },
                 [&](const NANBeaconEvent& received) {
                   heard(received.beacon.frameHeader.transmitterAddress, received.beacon, received.metadata);
                   checkSynchronization(received);
                 },
                 [&](const NANEventMetricsMetrics& metrics) { submitStatistics(metrics); },
                 [&](const auto&) { discoveryEngine_->handleEvent(event); },
             },
             nan);
}

void NANInterface::checkSynchronization(const NANBeaconEvent& event) const {
  if (std::min(timeSinceLastStateChange(), timeSinceLastWatchdogReset()) <= synchronizationGrace) return;
  const NANTimeSynchronizationFunction peer{event.beacon.beaconHeader.timestamp};
  const auto local = event.metadata.tsf;
  if (peer.schedulePeriodStart() == local.schedulePeriodStart()) return;  // also so within one discovery window
  logger.logError("Peer {} not synced.\nTSF: {}:{}\nDW TSF: {}:{}\nDW0 TSF: {}:{}\nDW Count: {}:{}\n(Peer:Local)",
                  event.beacon.frameHeader.transmitterAddress, peer, local, peer.truncatedToDiscoveryWindow(),
                  local.truncatedToDiscoveryWindow(), peer.schedulePeriodStart(), local.schedulePeriodStart(),
                  peer.discoveryWindowIndex(), local.discoveryWindowIndex());
}

void NANInterface::submitStatistics(NANEventMetricsMetrics metrics) {
  logger.log("Attempting to submit low latency statistics for {}", *this);
  const auto* peer = peers_.find(metrics.peerAddress);
  metrics.singleBandPeers = peer != nullptr && peer->supportsSimultaneousDualBand ? 0 : 1;
  if (internetSharingStatistics && !internetSharingStatistics->submitted) {
    metrics.internetSharingStatistics = internetSharingStatistics;
    internetSharingStatistics->submitted = true;
  }
  components->eventMetrics.sendNANStatistics(metrics);
}

}  // namespace peerlink
