/*
 * Receives the requests of the Wi-Fi daemon and passes each to the part of the agent that does the
 * work, such as joining, scanning, 802.1X or cloud sync. The methods keep no state of their own.
 * Where a request has a reply, it is either moved along to be answered when the work ends, or
 * answered here at once.
 */
#include "zevovaze/Agent/DaemonRequests.h"

#include "platform/text/Displayable.h"
#include "zevovaze/Agent/CredstoreRequests.h"
#include "zevovaze/Agent/Subjects.h"

namespace zevovaze {
namespace {

// Callers pass fixed texts, so neither network names nor passwords get into these lines.
void logDaemonRequest(std::string_view name) { logger.log("{} event received from radiantd", name); }

}  // namespace

void DaemonRequests::setWiFiPasswordForUserCredstore(Password password, SSID ssid, Reply<> reply) {
  logDaemonRequest("SET WIFI PASSWORD IN USER CREDSTORE");
  // Calls the free function rather than `CredstoreRequests`, so the access check is not involved
  // and the user gets no question. As the password is not optional here, this request can store
  // one but not remove it.
  storePassword(agent_.context, std::move(ssid), std::move(password), std::move(reply));
}

// The three ways to start differ in what describes the login: a request with its SSID, a Passpoint
// domain name, or a profile. Each passes on the association it belongs to.
void DaemonRequests::startUserMode8021XWithSSID(AssociationID association, UserMode8021XRequest request,
                                                Reply<> reply) {
  logDaemonRequest("START USER MODE 802.1X");
  agent_.userMode8021X.startWithSSID(association, std::move(request), std::move(reply));
}

void DaemonRequests::startUserMode8021XWithPasspointDomainName(AssociationID association, std::string domainName,
                                                               std::string interfaceName, Reply<> reply) {
  logDaemonRequest("START PASSPOINT 802.1X");
  agent_.userMode8021X.startWithPasspointDomainName(association, domainName, interfaceName, std::move(reply));
}

void DaemonRequests::startUserMode8021XWithProfile(AssociationID association, ByteString profile,
                                                   std::string interfaceName, Reply<> reply) {
  logDaemonRequest("START USER MODE 802.1X WITH PROFILE");
  agent_.userMode8021X.startWithProfile(association, profile, interfaceName, std::move(reply));
}

// Takes no association and gives no reply, so the daemon does not learn from this call when the
// session has ended.
void DaemonRequests::stopUserMode8021X() { agent_.userMode8021X.stop(); }

void DaemonRequests::showAvailableWiFiNetworks() {
  logDaemonRequest("SHOW AVAILABLE NETWORKS");
  agent_.joining.showAvailableWiFiNetworks();
}

void DaemonRequests::showMICError(SSID network) {
  logDaemonRequest("SHOW MIC ERROR");
  // The network's name serves as the title and the localized text as the description.
  agent_.joining.showInfoUnlessJoining(displayName(network), localized("wpaIsFailureMIC"));
}

void DaemonRequests::showDHCPMessage(std::string message, SSID network) {
  logDaemonRequest("SHOW DHCP MESSAGE");
  // The message is a stranger's text, as the name is.
  agent_.joining.showInfoUnlessJoining(displayName(network), displayable(message));
}

void DaemonRequests::joinWiFiNetworkWithUserAgent(RdNetwork network, double timestamp, Reply<> reply) {
  logDaemonRequest("JOIN UI");
  agent_.joining.joinWiFiNetworkWithUserAgent(std::move(network), timestamp, std::move(reply));
}

void DaemonRequests::startBrowsingForTetherDevices(Reply<> reply) {
  logDaemonRequest("START BROWSING FOR TETHER DEVICES");
  agent_.scanning.setShouldBrowseForRemoteHotspots(true);
  // Success means only that browsing was asked for, not that a device was found.
  reply(std::nullopt);
}

void DaemonRequests::stopBrowsingForTetherDevices(Reply<> reply) {
  logDaemonRequest("STOP BROWSING FOR TETHER DEVICES");
  // This is a switch, not a count: after two starts, a single stop already passes false.
  agent_.scanning.setShouldBrowseForRemoteHotspots(false);
  reply(std::nullopt);
}

void DaemonRequests::enableTetherDevice(RdTetherDevice device, Reply<std::optional<HotspotInfo>> reply) {
  logDaemonRequest("ENABLE TETHER DEVICE");
  agent_.scanning.remoteHotspots().enableTetherDevice(
      device, [reply = std::move(reply)](Outcome outcome, std::optional<HotspotInfo> hotspot) mutable {
        // The callback delivers two values, but a reply takes one answer, so error and hotspot are
        // packed together.
        reply({std::move(outcome), std::move(hotspot)});
      });
}

void DaemonRequests::showAutoHotspotNotification(RdTetherDevice device, bool isRetry, std::string interfaceName) {
  // A retry first clears the mark of a join in progress, and then shows the notification. A first
  // attempt leaves the mark alone.
  if (isRetry) agent_.uiState.setJoinViaAutoHotspotInProgress(false);
  agent_.autoHotspotNotifications.showAutoHotspotNotification(device, isRetry, interfaceName);
}

void DaemonRequests::showLowBatteryNotification(RdTetherDevice device, std::string interfaceName) {
  agent_.autoHotspotNotifications.showLowBatteryNotification(device, interfaceName);
}

void DaemonRequests::dumpWiFiLogs(Reply<> reply) {
  // Without a sync engine there is nothing to dump, which counts as success. With one, the reply
  // waits until the dump has finished. Neither path reports an error.
  if (!agent_.cloudSyncEngine) return reply(std::nullopt);
  agent_.cloudSyncEngine->dumpCloudKVS([reply = std::move(reply)]() mutable { reply(std::nullopt); });
}

void DaemonRequests::addCloudProfile(RdNetworkProfile profile) {
  // Without a sync engine the profile is dropped, and the daemon is not told.
  if (agent_.cloudSyncEngine) agent_.cloudSyncEngine->addProfile(std::move(profile));
}

// An update takes the same path as an addition, so the engine cannot tell the two apart.
void DaemonRequests::updateCloudProfile(RdNetworkProfile profile) { addCloudProfile(std::move(profile)); }

}  // namespace zevovaze
