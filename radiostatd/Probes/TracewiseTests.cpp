/*
 * Runs single diagnostics through the tracewise client and turns their answers into an address,
 * counts in a message, or a log line. The tests that wait share one blocking helper, which gives
 * an empty list when no answer comes in time, so callers need only test for emptiness. The peer
 * search takes two calls: one starts it without waiting, and a later one collects what was found
 * and counts it if it is recent enough.
 */
#include "radiostatd/Probes/TracewiseTests.h"

#include <cmath>

#include "frameworks/tracewise/TqClient.h"
#include "platform/queue/WaitForResult.h"
#include "platform/system/System.h"
#include "radiostatd/Probes/LinkChecks.h"
#include "radiostatd/Recovery/Tunables.h"

namespace radiostatd {
namespace {

using tracewise::TestID;
using TestResults = std::vector<tracewise::TqDiagnosticsTestResult>;

/// Gives no results after an error, or when `limit` has passed.
TestResults runTest(TestID test, TimeInterval limit, std::string_view logName) {
  using Answer = std::pair<std::optional<ErrorObject>, TestResults>;
  // When the wait ends without an answer, `value_or` supplies neither an error nor results, so the
  // log below reads "no answer".
  auto [error, results] =
      waitForResult<Answer>(limit, [&](auto done) {
        // The callback holds its own copy of `done`, since it may run after the enclosing lambda
        // has returned and its parameter is gone.
        tracewise::TqClient{}.runDiagnostics({{test}}, [done](auto failure, auto given) { done({failure, given}); });
      }).value_or(Answer{});
  if (results.empty()) {
    logger.logError("{}: Data collection failed with err:{}", logName, error ? error->description : "no answer");
  }
  return results;
}

bool isInternalScenario() {
  // The device is queried only when the profile is not 1, and an answer that is missing or not a
  // boolean counts as no.
  return tracewise::TqClient{}.queryDebugConfiguration().deepwatchProfile == 1 ||
         deviceQuery("morvane-internal-install").as<bool>().value_or(false);
}

bool isStillAssociated() {
  if (isWiFiAssociatedToNetwork()) return true;
  logger.logError("WiFi disassociated during study so not continuing...");
  return false;
}

}  // namespace

std::optional<std::string> resolveMorvaneCaptiveServer() {
  if (!isWiFiInterfacePrimary()) {
    logger.logError("WiFi interface not primary...aborting DNS resolution");
    return std::nullopt;
  }
  logger.log("DNSResolution: enqueuing");
  const auto results = runTest(TestID::resolveCaptiveServer, 6s, "DNSResolution");
  if (results.empty()) return std::nullopt;
  const auto& address = results.back().info[tracewise::keys::dnsResolution];
  logger.log("DNSResolution: result : {}", address);
  // An answer that is not text gives no address, just as a failed test does.
  return address.as<std::string>();
}

void triggerPeerDiagnosticsStudy(PeerDiagnosticsType type, DPSQuickRecoveryRecommendationEngine& budgets,
                                 const std::function<void()>& persist) {
  logger.log("PeerDiagnostics: triggerPeerDiagnosticsStudy with type:{}", rawValue(type));
  if (!isInternalScenario()) return logger.log("PeerDiagnostics: peerDiagnosticsStudy disabled");
  // The budget is asked last because asking spends it: a lost association must not use up the
  // interval.
  if (!isStillAssociated() || !budgets.isPeerDiagnosticsTriggerAllowed(type)) return;
  // The charge is handed on before the test, which can block for six seconds, so it does not
  // depend on how the test ends.
  persist();
  runTest(TestID::peerDiagnostics, 6s, "PeerDiagnostics");
}

void triggerPeerDiscovery() {
  if (!isStillAssociated()) return;
  tracewise::TqClient{}.runDiagnostics({{TestID::startPeerDiscovery}}, [](const auto& error, const TestResults&) {
    logger.log("PeerDiscovery: Initiate Study.. error:{}", error ? error->description : "none");
  });
}

void gatherDiscoveredPeerInfo(Message& discoveredPeers) {
  if (!isStillAssociated()) return;
  const auto results = runTest(TestID::collectPeers, 5s, "PeerDiscovery");
  if (!results.empty()) countDiscoveredPeers(results.front().info[tracewise::keys::peerDevicesInfo], discoveredPeers);
}

void countDiscoveredPeers(const Value& info, Message& discoveredPeers) {
  namespace keys = tracewise::keys;
  logger.log("PeerDiscovery: parsed result:{}", info);

  const auto* updated = info[keys::timestamp].get<Date>();
  const std::chrono::duration<std::uint64_t> study{RecommendationPreferences::sharedObject().dps_report_sent_after()};
  // The limit is rounded down to whole minutes, but the age is not. With a study of 150 s the
  // limit is 2 min, so figures 119 s old are counted and those 120 s old are dropped.
  const auto oldest = std::chrono::floor<std::chrono::minutes>(study);
  if (!updated) return;
  const Date today{referenceTime()};
  const std::chrono::duration<double> age{today.referenceTime - updated->referenceTime};
  logger.log("PeerDiscovery: current_time:{} update_time:{} minutesBetweenDates:{:.0f}", today, *updated,
             std::trunc(age / 1min));
  if (age >= oldest) return;

  const auto devices = [&](const char* kind) { return info[kind].number<std::uint32_t>().value_or(0); };
  discoveredPeers.set("RSTTELEMRSPDI_HandwarePeers", devices(keys::handwareDevices));
  discoveredPeers.set("RSTTELEMRSPDI_LoungewarePeers", devices(keys::loungewareDevices));
  discoveredPeers.set("RSTTELEMRSPDI_DeskwarePeers", devices(keys::deskwareDevices));
  // The total includes the wristware devices, which get no field of their own: 2 handware, 1
  // loungeware and 1 wristware make 4.
  discoveredPeers.set("RSTTELEMRSPDI_numPeersDiscovered",
                      devices(keys::handwareDevices) + devices(keys::loungewareDevices) +
                          devices(keys::deskwareDevices) + devices(keys::wristwareDevices));
}

}  // namespace radiostatd
