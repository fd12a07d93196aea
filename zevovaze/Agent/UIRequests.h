#pragma once

#include "frameworks/wavekit/UIProxyMsgport.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

class CredstoreRequests;
struct Subjects;
struct UIClient;

/// Checks the rights of one UI client for each of its requests, and hands the request to the subject that serves it.
/// The client's connection owns this object.
class UIRequests final : public UIProxyRequests {
 public:
  UIRequests(Subjects& subjects, std::shared_ptr<UIClient> client);

  void startScanning(Reply<> reply) override;
  void stopScanning(Reply<> reply) override;
  void queryCachedScanResults(Reply<DisplayedScanResults> reply) override;
  void startMonitoringEvents(Reply<> reply) override;
  void stopMonitoringEvents(Reply<> reply) override;
  void queryWiFiUIState(Reply<UIStateBits> reply) override;

  void joinScanResult(std::optional<RdDisplayedScanResult> scanResult, JoinConfiguration configuration,
                      Reply<> reply) override;
  void userDidJoin(JoinConfiguration configuration, UUID uuid, Reply<> reply) override;
  void userDidConfirmJoin(bool isConfirmed, UUID uuid, Reply<> reply) override;
  void userDidDismissJoinUI(UUID uuid, Reply<> reply) override;
  void createIBSSNetwork(SSID networkName, std::uint8_t channel, Reply<> reply) override;

  void queryDiagnostics(Reply<RecommendationItems> reply) override;
  void createDiagnosticsReport(Reply<std::optional<std::string>> reply) override;
  void queryWiFiDebugLoggingEnabled(Reply<bool> reply) override;
  void setWiFiDebugLoggingEnabled(bool isEnabled, Reply<> reply) override;
  void displayWiFiRecommendationUI(Reply<> reply) override;
  void displayWiFiRecommendationItem(std::optional<RdRecommendationItem> item, Reply<> reply) override;

  void queryUserWiFiCredstorePassword(SSID ssid, Reply<std::optional<Password>> reply) override;
  void setUserWiFiCredstorePassword(SSID ssid, Password password, Reply<> reply) override;
  void deleteUserWiFiCredstorePassword(SSID ssid, Reply<> reply) override;

  void synchronizeCloudWiFiProfiles(Reply<> reply) override;
  void addCloudWiFiProfile(RdNetworkProfile profile, Reply<> reply) override;
  void updateCloudWiFiProfile(RdNetworkProfile profile, Reply<> reply) override;
  void removeCloudWiFiProfile(SSID ssid, Reply<> reply) override;
  void queryIsSkyshelfRunning(Reply<bool> reply) override;

 private:
  /// Each of the last three also needs the client to run as the agent's own user or as root.
  enum class Right {
    anyone,
    ownUser,
    association,  ///< It needs an administrator if the interface's configuration says so.
    administrator,
  };
  struct Request {
    std::string_view logName;
    Right right = Right::anyone;
    std::string_view purpose;  ///< This ends the log line "Failed authorization ...".
  };

  /// Logs the request. If it is refused, this answers it and returns false.
  template <class Result>
  bool admit(const Request& request, msgport::Reply<Result>& reply);
  Outcome refusalOf(const Request& request) const;
  bool mayDelegateJoins() const;

  void setScanning(bool isScanning, Reply<> reply);
  void displayRecommendations(RecommendationItems items, Reply<> reply);
  void putCloudProfile(RdNetworkProfile profile, Reply<> reply);

  Subjects& subjects_;
  const std::shared_ptr<UIClient> client_;
  const std::shared_ptr<CredstoreRequests> credstore_;
};

}  // namespace zevovaze
