#include "zevovaze/Agent/UIRequests.h"

#include "platform/desktop/Authorization.h"
#include "platform/msgport/Entitlements.h"
#include "platform/system/Users.h"
#include "zevovaze/Agent/CredstoreRequests.h"
#include "zevovaze/Agent/Subjects.h"

namespace zevovaze {

UIRequests::UIRequests(Subjects& subjects, std::shared_ptr<UIClient> client)
    : subjects_{subjects},
      client_{std::move(client)},
      credstore_{std::make_shared<CredstoreRequests>(subjects.context, subjects.window, client_->connection->peer())} {}

template <class Result>
bool UIRequests::admit(const Request& request, msgport::Reply<Result>& reply) {
  logger.log("{} request received from pid {} ({})", request.logName, client_->connection->peer().processID,
             client_->processName);
  if (const auto refusal = refusalOf(request)) {
    Result result{};
    if constexpr (std::same_as<Result, Outcome>) {
      result = refusal;
    } else {
      std::get<0>(result) = refusal;
    }
    reply(std::move(result));
    return false;
  }
  return true;
}

Outcome UIRequests::refusalOf(const Request& request) const {
  const auto& peer = client_->connection->peer();
  if (request.right != Right::anyone && peer.userID != currentUserID() && peer.userID != rootUserID) {
    return posixError(errors::notPermitted);
  }
  const bool needsAdministrator =
      request.right == Right::administrator ||
      (request.right == Right::association && subjects_.wifi.interface().requiresAdministrator());
  if (needsAdministrator && !authorization::isAdministrator(peer.userID)) {
    logger.log("Failed authorization {}", request.purpose);
    return statusError(authorization::denied);
  }
  return std::nullopt;
}

void UIRequests::startScanning(Reply<> reply) {
  if (admit({"START SCANNING"}, reply)) setScanning(true, std::move(reply));
}

void UIRequests::stopScanning(Reply<> reply) {
  if (admit({"STOP SCANNING"}, reply)) setScanning(false, std::move(reply));
}

void UIRequests::setScanning(bool isScanning, Reply<> reply) {
  client_->isScanning = isScanning;
  subjects_.scanning.update();
  reply(std::nullopt);
}

void UIRequests::queryCachedScanResults(Reply<DisplayedScanResults> reply) {
  if (!admit({"QUERY CACHED SCAN RESULTS"}, reply)) return;
  reply({std::nullopt, subjects_.scanning.cachedScanResults(client_->isBlockedFromBSSIDs())});
}

void UIRequests::startMonitoringEvents(Reply<> reply) {
  if (!admit({"START MONITORING"}, reply)) return;
  client_->isMonitoring = true;
  reply(std::nullopt);
}

void UIRequests::stopMonitoringEvents(Reply<> reply) {
  if (!admit({"STOP MONITORING"}, reply)) return;
  if (std::exchange(client_->isMonitoring, false)) subjects_.joining.clientDidLeave(*client_);
  reply(std::nullopt);
}

void UIRequests::queryWiFiUIState(Reply<UIStateBits> reply) {
  if (admit({"QUERY UI STATE"}, reply)) reply({std::nullopt, subjects_.uiState.published()});
}

/// A join uses and stores the user's secrets. Its answers need no right, because only its owner's count.
void UIRequests::joinScanResult(std::optional<RdDisplayedScanResult> scanResult, JoinConfiguration configuration,
                                Reply<> reply) {
  if (!admit({"JOIN", Right::association, "for association"}, reply)) return;
  if (configuration.isDelegated && !mayDelegateJoins()) {
    logger.log("{} delegates a join without the entitlement {}", client_->processName, joinDelegateEntitlement);
    return reply(posixError(errors::notPermitted));
  }
  subjects_.joining.join(
      {.scanResult = std::move(scanResult), .configuration = std::move(configuration), .client = client_},
      std::move(reply));
}

bool UIRequests::mayDelegateJoins() const {
  const auto& peer = client_->connection->peer();
  return msgport::isEntitled(peer, joinDelegateEntitlement) ||
         msgport::isEntitled(peer, "morvanesys.wifi.priority.internal");
}

void UIRequests::userDidJoin(JoinConfiguration configuration, UUID uuid, Reply<> reply) {
  if (!admit({"USER DID JOIN UI"}, reply)) return;
  reply(subjects_.joining.userDidJoin(*client_, uuid, std::move(configuration)));
}

void UIRequests::userDidConfirmJoin(bool isConfirmed, UUID uuid, Reply<> reply) {
  if (!admit({"USER DID CONFIRM JOIN UI"}, reply)) return;
  reply(subjects_.joining.userDidConfirmJoin(*client_, uuid, isConfirmed));
}

void UIRequests::userDidDismissJoinUI(UUID uuid, Reply<> reply) {
  if (admit({"USER DID DISMISS JOIN UI"}, reply)) reply(subjects_.joining.userDidConfirmJoin(*client_, uuid, false));
}

void UIRequests::createIBSSNetwork(SSID networkName, std::uint8_t channel, Reply<> reply) {
  if (!admit({"CREATE IBSS", Right::association, "for association"}, reply)) return;
  subjects_.joining.createIBSSNetwork(std::move(networkName), channel, std::move(reply));
}

void UIRequests::queryDiagnostics(Reply<RecommendationItems> reply) {
  if (admit({"QUERY DIAGNOSTICS"}, reply)) reply(subjects_.health.queryDiagnostics());
}

void UIRequests::createDiagnosticsReport(Reply<std::optional<std::string>> reply) {
  if (!admit({"CREATE DIAGNOSTICS REPORT", Right::administrator, "to create diagnostics report"}, reply)) return;
  subjects_.diagnostics.createReport(std::move(reply));
}

void UIRequests::queryWiFiDebugLoggingEnabled(Reply<bool> reply) {
  if (admit({"QUERY WIFI DEBUG LOGGING"}, reply)) subjects_.diagnostics.queryDebugLogging(std::move(reply));
}

void UIRequests::setWiFiDebugLoggingEnabled(bool isEnabled, Reply<> reply) {
  if (!admit({"SET WIFI DEBUG LOGGING", Right::administrator, "to set WiFi debug logging"}, reply)) return;
  subjects_.diagnostics.setDebugLogging(isEnabled, std::move(reply));
}

void UIRequests::displayWiFiRecommendationUI(Reply<> reply) {
  if (!admit({"DISPLAY WIFI RECOMMENDATION UI", Right::ownUser}, reply)) return;
  displayRecommendations(subjects_.health.recommendationItems(), std::move(reply));
}

void UIRequests::displayWiFiRecommendationItem(std::optional<RdRecommendationItem> item, Reply<> reply) {
  if (!admit({"DISPLAY WIFI RECOMMENDATION ITEM", Right::ownUser}, reply)) return;
  displayRecommendations(item ? RecommendationItems{*item} : RecommendationItems{}, std::move(reply));
}

void UIRequests::displayRecommendations(RecommendationItems items, Reply<> reply) {
  subjects_.joining.cancel();
  if (!items.empty() && !subjects_.health.isDisabled()) subjects_.joining.showWiFiRecommendationsUI(std::move(items));
  reply(std::nullopt);
}

void UIRequests::queryUserWiFiCredstorePassword(SSID ssid, Reply<std::optional<Password>> reply) {
  if (!admit({"QUERY USER CREDSTORE PASSWORD", Right::ownUser}, reply)) return;
  credstore_->queryPassword(ssid, std::move(reply));
}

void UIRequests::setUserWiFiCredstorePassword(SSID ssid, Password password, Reply<> reply) {
  if (!admit({"SET USER CREDSTORE PASSWORD", Right::ownUser}, reply)) return;
  credstore_->setPassword(ssid, std::move(password), std::move(reply));
}

void UIRequests::deleteUserWiFiCredstorePassword(SSID ssid, Reply<> reply) {
  if (!admit({"DELETE USER CREDSTORE PASSWORD", Right::ownUser}, reply)) return;
  credstore_->setPassword(ssid, std::nullopt, std::move(reply));
}

void UIRequests::synchronizeCloudWiFiProfiles(Reply<> reply) {
  if (!admit({"SYNCHRONIZE CLOUD", Right::ownUser}, reply)) return;
  if (subjects_.cloudSyncEngine) subjects_.cloudSyncEngine->synchronize();
  reply(std::nullopt);
}

void UIRequests::addCloudWiFiProfile(RdNetworkProfile profile, Reply<> reply) {
  if (!admit({"ADD CLOUD WIFI PROFILE", Right::administrator, "to update cloud KVS entry"}, reply)) return;
  putCloudProfile(std::move(profile), std::move(reply));
}

void UIRequests::updateCloudWiFiProfile(RdNetworkProfile profile, Reply<> reply) {
  if (!admit({"UPDATE CLOUD WIFI PROFILE", Right::administrator, "to update cloud KVS entry"}, reply)) return;
  putCloudProfile(std::move(profile), std::move(reply));
}

void UIRequests::putCloudProfile(RdNetworkProfile profile, Reply<> reply) {
  if (subjects_.cloudSyncEngine) subjects_.cloudSyncEngine->addProfile(std::move(profile));
  reply(std::nullopt);
}

void UIRequests::removeCloudWiFiProfile(SSID ssid, Reply<> reply) {
  if (!admit({"REMOVE CLOUD WIFI PROFILE", Right::administrator, "to remove cloud KVS entry"}, reply)) return;
  if (subjects_.cloudSyncEngine) subjects_.cloudSyncEngine->removeProfile(ssid);
  subjects_.joining.removeNetworkNameFromLimitedNetworkFirstJoins(ssid);
  reply(std::nullopt);
}

void UIRequests::queryIsSkyshelfRunning(Reply<bool> reply) {
  if (!admit({"QUERY WIFI CLOUD SYNC RUNNING"}, reply)) return;
  reply({std::nullopt, subjects_.cloudSyncEngine && subjects_.cloudSyncEngine->isRunning()});
}

}  // namespace zevovaze
