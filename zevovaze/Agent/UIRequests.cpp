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
bool UIRequests::admit(const request::Row& row, msgport::Reply<Result>& reply) {
  logger.log("{} request received from pid {} ({})", row.logName, client_->connection->peer().processID,
             client_->processName);
  if (const auto refusal = refusalOf(row)) {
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

Outcome UIRequests::refusalOf(const request::Row& row) const {
  using request::Right;
  const auto& peer = client_->connection->peer();
  if (row.right != Right::anyone && peer.userID != currentUserID() && peer.userID != rootUserID) {
    return posixError(errors::notPermitted);
  }
  const bool needsAdministrator =
      row.right == Right::administrator ||
      (row.right == Right::association && subjects_.wifi.interface().requiresAdministrator());
  if (needsAdministrator && !authorization::isAdministrator(peer.userID)) {
    logger.log("Failed authorization {}", row.purpose);
    return statusError(authorization::denied);
  }
  return std::nullopt;
}

void UIRequests::startScanning(Reply<> reply) {
  if (admit(request::startScanning, reply)) setScanning(true, std::move(reply));
}

void UIRequests::stopScanning(Reply<> reply) {
  if (admit(request::stopScanning, reply)) setScanning(false, std::move(reply));
}

void UIRequests::setScanning(bool isScanning, Reply<> reply) {
  client_->isScanning = isScanning;
  subjects_.scanning.update();
  reply(std::nullopt);
}

void UIRequests::queryCachedScanResults(Reply<DisplayedScanResults> reply) {
  if (!admit(request::queryCachedScanResults, reply)) return;
  reply({std::nullopt, subjects_.scanning.cachedScanResults(client_->isBlockedFromBSSIDs())});
}

void UIRequests::startMonitoringEvents(Reply<> reply) {
  if (!admit(request::startMonitoring, reply)) return;
  client_->isMonitoring = true;
  reply(std::nullopt);
}

void UIRequests::stopMonitoringEvents(Reply<> reply) {
  if (!admit(request::stopMonitoring, reply)) return;
  if (std::exchange(client_->isMonitoring, false)) subjects_.joining.clientDidLeave(*client_);
  reply(std::nullopt);
}

void UIRequests::queryWiFiUIState(Reply<UIStateBits> reply) {
  if (admit(request::queryUIState, reply)) reply({std::nullopt, subjects_.uiState.published()});
}

void UIRequests::joinScanResult(std::optional<RdDisplayedScanResult> scanResult, JoinConfiguration configuration,
                                Reply<> reply) {
  if (!admit(request::join, reply)) return;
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
  if (!admit(request::userDidJoin, reply)) return;
  reply(subjects_.joining.userDidJoin(*client_, uuid, std::move(configuration)));
}

void UIRequests::userDidConfirmJoin(bool isConfirmed, UUID uuid, Reply<> reply) {
  if (admit(request::userDidConfirmJoin, reply))
    reply(subjects_.joining.userDidConfirmJoin(*client_, uuid, isConfirmed));
}

void UIRequests::userDidDismissJoinUI(UUID uuid, Reply<> reply) {
  if (admit(request::userDidDismissJoin, reply)) reply(subjects_.joining.userDidDismissJoinUI(*client_, uuid));
}

void UIRequests::createIBSSNetwork(SSID networkName, std::uint8_t channel, Reply<> reply) {
  if (!admit(request::createIBSS, reply)) return;
  subjects_.joining.createIBSSNetwork(std::move(networkName), channel, std::move(reply));
}

void UIRequests::queryDiagnostics(Reply<RecommendationItems> reply) {
  if (admit(request::queryDiagnostics, reply)) reply(subjects_.health.queryDiagnostics());
}

void UIRequests::createDiagnosticsReport(Reply<std::optional<std::string>> reply) {
  if (admit(request::createReport, reply)) subjects_.diagnostics.createReport(std::move(reply));
}

void UIRequests::queryWiFiDebugLoggingEnabled(Reply<bool> reply) {
  if (admit(request::queryDebugLogging, reply)) subjects_.diagnostics.queryDebugLogging(std::move(reply));
}

void UIRequests::setWiFiDebugLoggingEnabled(bool isEnabled, Reply<> reply) {
  if (admit(request::setDebugLogging, reply)) subjects_.diagnostics.setDebugLogging(isEnabled, std::move(reply));
}

void UIRequests::displayWiFiRecommendationUI(Reply<> reply) {
  if (!admit(request::displayRecommendations, reply)) return;
  displayRecommendations(subjects_.health.recommendationItems(), std::move(reply));
}

void UIRequests::displayWiFiRecommendationItem(std::optional<RdRecommendationItem> item, Reply<> reply) {
  if (!admit(request::displayRecommendation, reply)) return;
  displayRecommendations(item ? RecommendationItems{*item} : RecommendationItems{}, std::move(reply));
}

void UIRequests::displayRecommendations(RecommendationItems items, Reply<> reply) {
  subjects_.joining.cancel();
  if (!items.empty() && !subjects_.health.isDisabled()) subjects_.joining.showWiFiRecommendationsUI(std::move(items));
  reply(std::nullopt);
}

void UIRequests::queryUserWiFiCredstorePassword(SSID ssid, Reply<std::optional<Password>> reply) {
  if (admit(request::queryPassword, reply)) credstore_->queryPassword(ssid, std::move(reply));
}

void UIRequests::setUserWiFiCredstorePassword(SSID ssid, Password password, Reply<> reply) {
  if (admit(request::setPassword, reply)) credstore_->setPassword(ssid, std::move(password), std::move(reply));
}

void UIRequests::deleteUserWiFiCredstorePassword(SSID ssid, Reply<> reply) {
  if (admit(request::deletePassword, reply)) credstore_->setPassword(ssid, std::nullopt, std::move(reply));
}

void UIRequests::synchronizeCloudWiFiProfiles(Reply<> reply) {
  if (!admit(request::synchronizeCloud, reply)) return;
  if (subjects_.cloudSyncEngine) subjects_.cloudSyncEngine->synchronize();
  reply(std::nullopt);
}

void UIRequests::addCloudWiFiProfile(RdNetworkProfile profile, Reply<> reply) {
  if (admit(request::addCloudProfile, reply)) putCloudProfile(std::move(profile), std::move(reply));
}

void UIRequests::updateCloudWiFiProfile(RdNetworkProfile profile, Reply<> reply) {
  if (admit(request::updateCloudProfile, reply)) putCloudProfile(std::move(profile), std::move(reply));
}

void UIRequests::putCloudProfile(RdNetworkProfile profile, Reply<> reply) {
  if (subjects_.cloudSyncEngine) subjects_.cloudSyncEngine->addProfile(std::move(profile));
  reply(std::nullopt);
}

void UIRequests::removeCloudWiFiProfile(SSID ssid, Reply<> reply) {
  if (!admit(request::removeCloudProfile, reply)) return;
  if (subjects_.cloudSyncEngine) subjects_.cloudSyncEngine->removeProfile(ssid);
  subjects_.joining.removeNetworkNameFromLimitedNetworkFirstJoins(ssid);
  reply(std::nullopt);
}

void UIRequests::queryIsSkyshelfRunning(Reply<bool> reply) {
  if (!admit(request::queryCloudSyncRunning, reply)) return;
  reply({std::nullopt, subjects_.cloudSyncEngine && subjects_.cloudSyncEngine->isRunning()});
}

}  // namespace zevovaze
