/*
 * Receives the radio daemon's requests and passes each to the part of the agent that does the
 * work: the credential store, 802.1X, joining, scanning, notifications or cloud sync. Little is
 * decided here. Where a request carries a reply, it is either answered on the spot or moved along
 * with the work, so that whoever finishes the work answers. The cloud sync engine may be absent,
 * and the requests that need it test for that first.
 */
#include "zevovaze/Agent/UserAgentRequests.h"

#include "platform/text/Displayable.h"
#include "zevovaze/Agent/CredstoreRequests.h"
#include "zevovaze/Agent/Subjects.h"

namespace zevovaze {
namespace {

void logDaemonRequest(std::string_view name) { logger.log("{} event received from radiantd", name); }

}  // namespace

// The request names the password first, but storePassword() takes the network first, so the two
// change places here.
void UserAgentRequests::setWiFiPasswordForUserCredstore(Password password, SSID ssid, Reply<> reply) {
  logDaemonRequest("SET WIFI PASSWORD IN USER CREDSTORE");
  storePassword(subjects_.context, std::move(ssid), std::move(password), std::move(reply));
}

// This start and the two below pass on the daemon's association ID together with the reply, so the
// answer comes from `userMode8021X`.
void UserAgentRequests::startUserMode8021XWithSSID(AssociationID association, UserMode8021XRequest request,
                                                   Reply<> reply) {
  logDaemonRequest("START USER MODE 802.1X");
  subjects_.userMode8021X.startWithSSID(association, std::move(request), std::move(reply));
}

void UserAgentRequests::startUserMode8021XWithPasspointDomainName(AssociationID association, std::string domainName,
                                                                  std::string interfaceName, Reply<> reply) {
  logDaemonRequest("START PASSPOINT 802.1X");
  subjects_.userMode8021X.startWithPasspointDomainName(association, domainName, interfaceName, std::move(reply));
}

void UserAgentRequests::startUserMode8021XWithProfile(AssociationID association, ByteString profile,
                                                      std::string interfaceName, Reply<> reply) {
  logDaemonRequest("START USER MODE 802.1X WITH PROFILE");
  subjects_.userMode8021X.startWithProfile(association, profile, interfaceName, std::move(reply));
}

// Unlike the starts, this takes no association ID and has no reply, so the daemon is not told when
// the session has ended.
void UserAgentRequests::stopUserMode8021X() { subjects_.userMode8021X.stop(); }

void UserAgentRequests::showAvailableWiFiNetworks() {
  logDaemonRequest("SHOW AVAILABLE NETWORKS");
  subjects_.joining.showAvailableWiFiNetworks();
}

void UserAgentRequests::showMICError(SSID network) {
  logDaemonRequest("SHOW MIC ERROR");
  subjects_.joining.showInfoUnlessJoining(displayName(network), localized("wpaIsFailureMIC"));
}

void UserAgentRequests::showDHCPMessage(std::string message, SSID network) {
  logDaemonRequest("SHOW DHCP MESSAGE");
  // The message is a stranger's text, as the name is.
  subjects_.joining.showInfoUnlessJoining(displayName(network), displayable(message));
}

void UserAgentRequests::joinWiFiNetworkWithUserAgent(RdNetwork network, double timestamp, Reply<> reply) {
  logDaemonRequest("JOIN UI");
  subjects_.joining.joinWiFiNetworkWithUserAgent(std::move(network), timestamp, std::move(reply));
}

void UserAgentRequests::startBrowsingForTetherDevices(Reply<> reply) {
  logDaemonRequest("START BROWSING FOR TETHER DEVICES");
  subjects_.scanning.setShouldBrowseForRemoteHotspots(true);
  // The answer goes out as soon as the setter returns and says nothing about whether a device was
  // found.
  reply(std::nullopt);
}

void UserAgentRequests::stopBrowsingForTetherDevices(Reply<> reply) {
  logDaemonRequest("STOP BROWSING FOR TETHER DEVICES");
  subjects_.scanning.setShouldBrowseForRemoteHotspots(false);
  reply(std::nullopt);
}

void UserAgentRequests::enableTetherDevice(RdTetherDevice device, Reply<std::optional<HotspotInfo>> reply) {
  logDaemonRequest("ENABLE TETHER DEVICE");
  // The reply goes along with the device, because the hotspot details it has to carry are not
  // known here.
  subjects_.scanning.remoteHotspots().enableTetherDevice(device, std::move(reply));
}

void UserAgentRequests::showAutoHotspotNotification(RdTetherDevice device, bool isRetry, std::string interfaceName) {
  // Only a retry clears this flag, and it does so before the notification is requested. A first
  // notification leaves the flag as it is.
  if (isRetry) subjects_.uiState.setJoinViaAutoHotspotInProgress(false);
  subjects_.autoHotspotNotifications.showAutoHotspotNotification(device, isRetry, interfaceName);
}

void UserAgentRequests::showLowBatteryNotification(RdTetherDevice device, std::string interfaceName) {
  subjects_.autoHotspotNotifications.showLowBatteryNotification(device, interfaceName);
}

void UserAgentRequests::dumpWiFiLogs(Reply<> reply) {
  // Without an engine there is nothing to dump, but the caller still gets its answer.
  if (!subjects_.cloudSyncEngine) return reply(std::nullopt);
  // The callback owns the reply, so the daemon hears back when the dump reports its end, not when
  // this method returns.
  subjects_.cloudSyncEngine->dumpCloudKVS([reply = std::move(reply)]() mutable { reply(std::nullopt); });
}

void UserAgentRequests::addCloudProfile(RdNetworkProfile profile) {
  // Without an engine the profile is dropped, and as the request has no reply, the daemon does not
  // learn of it.
  if (subjects_.cloudSyncEngine) subjects_.cloudSyncEngine->addProfile(std::move(profile));
}

// An update takes the same path as an addition, so addProfile() receives both new and known
// networks.
void UserAgentRequests::updateCloudProfile(RdNetworkProfile profile) { addCloudProfile(std::move(profile)); }

}  // namespace zevovaze
