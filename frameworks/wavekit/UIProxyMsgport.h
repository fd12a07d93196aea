#pragma once

#include "frameworks/wavekit/UIProxy.h"
#include "frameworks/wavekit/UserAgent.h"
#include "platform/value/UUID.h"

namespace platform {
BOOST_DESCRIBE_STRUCT(UUID, (), (bytes))  // No other protocol sends one.
}

namespace wavekit {

/// Each user's agent offers a service of this name.
inline constexpr std::string_view agentServiceName = "morvanesys.wifi.zevovaze";

/// What a UI client asks of the user's agent. Where a request needs an administrator, the client's user counts.
/// The connection is in `platform/msgport/Connection.h`.
///
///     const auto agent = msgport::Connection::open(msgport::Endpoint::ofThisUser(agentServiceName), queue);
///     agent->resume();
///     agent->call<&UIProxyRequests::joinScanResult>(row, JoinConfiguration{}, [](const msgport::Answer<Outcome>&) {});
struct UIProxyRequests {
  static constexpr std::string_view protocolName = "RdWiFiUIProxyRequest";
  virtual ~UIProxyRequests() = default;

  virtual void startScanning(Reply<> reply) = 0;
  virtual void stopScanning(Reply<> reply) = 0;
  /// Without `startScanning` the list may stay empty.
  virtual void queryCachedScanResults(Reply<DisplayedScanResults> reply) = 0;
  virtual void startMonitoringEvents(Reply<> reply) = 0;
  virtual void stopMonitoringEvents(Reply<> reply) = 0;
  virtual void queryWiFiUIState(Reply<UIStateBits> reply) = 0;

  /// The reply comes when the join has ended, however it ends. Without a scan result the user is asked for a network.
  /// A delegated join gets its dialogs only while the client monitors events.
  virtual void joinScanResult(std::optional<RdDisplayedScanResult> scanResult, JoinConfiguration configuration,
                              Reply<> reply) = 0;
  // These answer the dialogs of a delegated join.
  virtual void userDidJoin(JoinConfiguration configuration, platform::UUID uuid, Reply<> reply) = 0;
  virtual void userDidConfirmJoin(bool isConfirmed, platform::UUID uuid, Reply<> reply) = 0;
  virtual void userDidDismissJoinUI(platform::UUID uuid, Reply<> reply) = 0;

  virtual void queryDiagnostics(Reply<RecommendationItems> reply) = 0;
  /// The result is the report's file URL.
  virtual void createDiagnosticsReport(Reply<std::optional<std::string>> reply) = 0;
  virtual void queryWiFiDebugLoggingEnabled(Reply<bool> reply) = 0;
  virtual void setWiFiDebugLoggingEnabled(bool isEnabled, Reply<> reply) = 0;
  virtual void displayWiFiRecommendationUI(Reply<> reply) = 0;
  virtual void displayWiFiRecommendationItem(std::optional<RdRecommendationItem> item, Reply<> reply) = 0;

  virtual void createIBSSNetwork(SSID networkName, std::uint8_t channel, Reply<> reply) = 0;

  virtual void queryUserWiFiCredstorePassword(SSID ssid, Reply<std::optional<Password>> reply) = 0;
  virtual void setUserWiFiCredstorePassword(SSID ssid, Password password, Reply<> reply) = 0;
  virtual void deleteUserWiFiCredstorePassword(SSID ssid, Reply<> reply) = 0;

  virtual void synchronizeCloudWiFiProfiles(Reply<> reply) = 0;
  virtual void addCloudWiFiProfile(RdNetworkProfile profile, Reply<> reply) = 0;
  virtual void updateCloudWiFiProfile(RdNetworkProfile profile, Reply<> reply) = 0;
  virtual void removeCloudWiFiProfile(SSID ssid, Reply<> reply) = 0;
  virtual void queryIsSkyshelfRunning(Reply<bool> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(UIProxyRequests, (),
                      (startScanning, stopScanning, queryCachedScanResults, startMonitoringEvents, stopMonitoringEvents,
                       queryWiFiUIState, joinScanResult, userDidJoin, userDidConfirmJoin, userDidDismissJoinUI,
                       queryDiagnostics, createDiagnosticsReport, queryWiFiDebugLoggingEnabled,
                       setWiFiDebugLoggingEnabled, displayWiFiRecommendationUI, displayWiFiRecommendationItem,
                       createIBSSNetwork, queryUserWiFiCredstorePassword, setUserWiFiCredstorePassword,
                       deleteUserWiFiCredstorePassword, synchronizeCloudWiFiProfiles, addCloudWiFiProfile,
                       updateCloudWiFiProfile, removeCloudWiFiProfile, queryIsSkyshelfRunning))

/// What the agent tells the clients that monitor its events. A client overrides those that it cares about.
struct UIProxyEvents {
  static constexpr std::string_view protocolName = "RdWiFiUIProxyEvent";
  virtual ~UIProxyEvents() = default;

  virtual void didUpdateUIState(UIStateBits /*state*/, UIStateBits /*previous*/) {}
  virtual void didFindScanResults(DisplayedScanResults /*results*/) {}
  virtual void didCompleteDiagnostics(RecommendationItems /*items*/) {}
  virtual void updatedWiFiConfiguration(RdConfiguration /*configuration*/) {}

  // These go only to the client that owns the join with that UUID.
  virtual void didReceiveSharedPassword(Password /*password*/, platform::UUID /*uuid*/) {}
  virtual void showJoinUI(JoinPrompt /*prompt*/, platform::UUID /*uuid*/) {}
  virtual void showSecurityMismatchUI(RdDisplayedScanResult /*scanResult*/, platform::UUID /*uuid*/) {}
  virtual void showLimitedNetworkOptionUI(RdDisplayedScanResult /*joined*/, DisplayedScanResults /*candidates*/,
                                          platform::UUID /*uuid*/) {}
  virtual void showWPSUI(RdDisplayedScanResult /*scanResult*/, std::string /*pin*/, platform::UUID /*uuid*/) {}
  virtual void showErrorUI(RdDisplayedScanResult /*scanResult*/, platform::UUID /*uuid*/) {}
  virtual void showInfoUI(std::string /*title*/, std::string /*description*/, platform::UUID /*uuid*/) {}
  virtual void dismissUI(platform::UUID /*uuid*/) {}
};
BOOST_DESCRIBE_STRUCT(UIProxyEvents, (),
                      (didUpdateUIState, didFindScanResults, didCompleteDiagnostics, updatedWiFiConfiguration,
                       didReceiveSharedPassword, showJoinUI, showSecurityMismatchUI, showLimitedNetworkOptionUI,
                       showWPSUI, showErrorUI, showInfoUI, dismissUI))

}  // namespace wavekit
