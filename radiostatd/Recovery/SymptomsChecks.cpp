/*
 * Looks for a reason to leave DNS symptoms without a recovery. `checkSymptoms` goes through the
 * evidence in a fixed order and returns at the first reason, so the peers' results are examined
 * only when the checks before them have passed. A peer counts against a recovery when its link is
 * good and its scores are low nevertheless. `checkFennelActivity` stands apart: it reads a
 * snapshot and writes its reason straight into a message.
 */
#include "radiostatd/Recovery/SymptomsChecks.h"

#include <algorithm>

#include "radiostatd/Recovery/QuickResetChecks.h"
#include "radiostatd/Recovery/Tunables.h"

namespace radiostatd {
namespace {

bool isScoreBelowThreshold(const Value& linkQuality) {
  const auto netScore = linkQuality["NetScore"].number<std::uint32_t>().value_or(0);
  const auto dataStallScore = linkQuality["DataStallScore"].number<std::uint32_t>().value_or(0);
  logger.log("PeerDiagnostics: netScore:{} dataStallScore:{}", netScore, dataStallScore);
  // The worse score decides: with a threshold of 25, scores of 80 and 20 count as low. A missing
  // score reads as 0 and so is low too.
  return std::min(netScore, dataStallScore) <= RecommendationPreferences::sharedObject().reset_score_threshold();
}

bool isGoodWiFiCondition(const Value& linkQuality) {
  const auto& preferences = RecommendationPreferences::sharedObject();
  const auto rssi = linkQuality["RSSI"].number<std::int32_t>().value_or(0);
  const auto cca = linkQuality["CCA"].number<std::uint32_t>().value_or(0);
  logger.log("PeerDiagnostics: RSSI:{} CCA:{}", rssi, cca);
  // Both limits are inclusive. With the defaults, an RSSI of -70 and a CCA of 50 still make a good
  // link, while an RSSI of -71 does not.
  return rssi >= preferences.reset_pd_rssi_threshold() && cca <= preferences.reset_pd_cca_threshold();
}

/// When another device has the symptoms on a good link, the fault is the network's.
bool isSufferingPeer(const Value& device) {
  if (!device.get<Dictionary>()) return false;
  logger.log("PeerDiagnostics: parsing results...peer:{}", device);
  const auto& linkQuality = device["LQMSummary"];
  // Only the exact string "YES" marks this device; with any other value, or none, the entry is
  // treated as a peer.
  if (device["LocalDevice"] == Value{"YES"}) {
    logger.log("PeerDiagnostics: self...");
    isScoreBelowThreshold(linkQuality);  // This device's own scores are only logged.
    return false;
  }
  logger.log("PeerDiagnostics: peer...");
  // The scores of a peer with a poor link are neither read nor logged here.
  return isGoodWiFiCondition(linkQuality) && isScoreBelowThreshold(linkQuality);
}

bool hasSufferingPeer(const Array& devices) {
  logger.log("PeerDiagnostics: all:{}", Value{devices});
  // The search stops at the first suffering peer, so the log may lack details of those after it.
  return std::ranges::any_of(devices, isSufferingPeer);
}

}  // namespace

std::optional<SymptomsDnsSuppression> checkSymptoms(const SymptomsEvidence& evidence) {
  using enum SymptomsDnsSuppression;
  // When several reasons apply, the order of these checks settles which one is reported.
  if (evidence.isCriticalAppInUse) {
    logger.logError("critical App In Use");
    return kSymptomsDnsCriticalAppInUse;
  }
  if (!evidence.areConditionsPoor) {
    logger.logError("DNS symptoms Condition recovered");
    return kSymptomsDnsSymptomsConditionsRecovered;
  }
  // An average equal to the threshold still passes: with the default of 35, suppression starts at
  // 36.
  if (evidence.averageCCA > RecommendationPreferences::sharedObject().dps_symptoms_average_cca_threshold()) {
    logger.logError("DNS symptoms Average CCA greater than threshold");
    return kSymptomsDnsAverageCcaAboveThreshold;
  }
  // Absent peer results suppress nothing, and the Fennel check below still runs.
  if (!evidence.peerDiagnostics) {
    logger.log("PeerDiagnostics: Data not received from peerDiagnostics");
  } else if (hasSufferingPeer(*evidence.peerDiagnostics)) {
    logger.log("PeerDiagnostics: Peer Devices are also experiencing issues");
    return kSymptomsDnsPeerDiagnosticsStudy;
  }
  if (evidence.isFennelActivitySuspected) {
    logger.log("PeerDiagnostics: DNS symptoms recovery suppressed due to Fennel activity");
    return kSymptomsDnsFennelActivitySuspected;
  }
  return std::nullopt;
}

bool checkFennelActivity(const Message& snapshot, Message& statistics) {
  // Without recent use `statistics` stays untouched, so a reason set earlier remains in it.
  if (recentFennelUse(snapshot, "fennel activity detected") == 0) return false;
  statistics.set("RSTTELEMRSSDS_suppressedReason", SymptomsDnsSuppression::kSymptomsDnsFennelActivitySuspected);
  logger.log("Fennel Activity suspected!");
  return true;
}

}  // namespace radiostatd
