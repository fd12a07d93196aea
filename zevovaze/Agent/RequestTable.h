#pragma once

#include <string_view>

/// What the agent knows of each request of its UI clients, apart from how to serve it.
namespace zevovaze::request {

/// Each of the last three also needs the client to run as the agent's own user or as root.
enum class Right {
  anyone,
  ownUser,
  association,  ///< It needs an administrator if the interface's configuration says so.
  administrator,
};

struct Row {
  std::string_view logName;
  Right right = Right::anyone;
  std::string_view purpose;  ///< This ends the log line "Failed authorization ...".
};

inline constexpr Row startScanning{.logName = "START SCANNING"};
inline constexpr Row stopScanning{.logName = "STOP SCANNING"};
inline constexpr Row queryCachedScanResults{.logName = "QUERY CACHED SCAN RESULTS"};
inline constexpr Row startMonitoring{.logName = "START MONITORING"};
inline constexpr Row stopMonitoring{.logName = "STOP MONITORING"};
inline constexpr Row queryUIState{.logName = "QUERY UI STATE"};

// A join uses and stores the user's secrets. Its answers need no right, because only its owner's count.
inline constexpr Row join{.logName = "JOIN", .right = Right::association, .purpose = "for association"};
inline constexpr Row userDidJoin{.logName = "USER DID JOIN UI"};
inline constexpr Row userDidConfirmJoin{.logName = "USER DID CONFIRM JOIN UI"};
inline constexpr Row userDidDismissJoin{.logName = "USER DID DISMISS JOIN UI"};
inline constexpr Row createIBSS{.logName = "CREATE IBSS", .right = Right::association, .purpose = "for association"};

inline constexpr Row queryDiagnostics{.logName = "QUERY DIAGNOSTICS"};
inline constexpr Row createReport{
    .logName = "CREATE DIAGNOSTICS REPORT", .right = Right::administrator, .purpose = "to create diagnostics report"};
inline constexpr Row queryDebugLogging{.logName = "QUERY WIFI DEBUG LOGGING"};
inline constexpr Row setDebugLogging{
    .logName = "SET WIFI DEBUG LOGGING", .right = Right::administrator, .purpose = "to set WiFi debug logging"};
inline constexpr Row displayRecommendations{.logName = "DISPLAY WIFI RECOMMENDATION UI", .right = Right::ownUser};
inline constexpr Row displayRecommendation{.logName = "DISPLAY WIFI RECOMMENDATION ITEM", .right = Right::ownUser};

inline constexpr Row queryPassword{.logName = "QUERY USER CREDSTORE PASSWORD", .right = Right::ownUser};
inline constexpr Row setPassword{.logName = "SET USER CREDSTORE PASSWORD", .right = Right::ownUser};
inline constexpr Row deletePassword{.logName = "DELETE USER CREDSTORE PASSWORD", .right = Right::ownUser};

inline constexpr Row synchronizeCloud{.logName = "SYNCHRONIZE CLOUD", .right = Right::ownUser};
inline constexpr Row addCloudProfile{
    .logName = "ADD CLOUD WIFI PROFILE", .right = Right::administrator, .purpose = "to update cloud KVS entry"};
inline constexpr Row updateCloudProfile{
    .logName = "UPDATE CLOUD WIFI PROFILE", .right = Right::administrator, .purpose = "to update cloud KVS entry"};
inline constexpr Row removeCloudProfile{
    .logName = "REMOVE CLOUD WIFI PROFILE", .right = Right::administrator, .purpose = "to remove cloud KVS entry"};
inline constexpr Row queryCloudSyncRunning{.logName = "QUERY WIFI CLOUD SYNC RUNNING"};

}  // namespace zevovaze::request
