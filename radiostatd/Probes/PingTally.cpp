/*
 * Turns samples into ping requests and their answers into health percentages. queue() counts pings
 * as it builds the requests, count() adds the successes, and summarize() relates one to the other.
 * The sample index picks the phase on both paths, so an answer that comes late still lands beside
 * its own request.
 */
#include "radiostatd/Probes/PingTally.h"

#include "radiostatd/Events/EventValues.h"

namespace radiostatd {
namespace {

Dictionary probeContext(int trafficClass, const std::optional<std::string>& captiveServer) {
  namespace keys = tracewise::keys;
  Dictionary context{{keys::pingCount, 1},
                     {keys::pingDataLength, 1300},
                     {keys::pingTimeout, 1},
                     {keys::pingTrafficClass, trafficClass}};
  // Both batches use this context, so LAN requests carry the address too when it is known.
  if (captiveServer) context.set(keys::ipAddress, *captiveServer);
  return context;
}

std::uint32_t successesIn(const Value& pingResult, std::string_view reach, std::uint64_t sample) {
  const auto sent = pingResult[tracewise::keys::count].number<double>().value_or(0);
  const auto lossPercent = pingResult[tracewise::keys::packetLoss].number<double>().value_or(0);
  // One ping with 25 percent loss gives 0.75, which ends up as 0 successes; with 0 percent loss it
  // gives 1.
  const auto successes = Value{sent - lossPercent / 100 * sent}.number<std::uint32_t>().value_or(0);
  logger.log("{}PingResults: instanceId:{} pingCount:{} successCount:{}", reach, sample, sent, successes);
  return successes;
}

}  // namespace

std::vector<tracewise::TqDiagnosticsTestRequest> PingTally::queue(std::uint64_t sample,
                                                                  const std::optional<std::string>& captiveServer) {
  logger.log("Ping: instanceId:{} enqueueing...  CaptiveServerIP:{}", sample, captiveServer.value_or("none"));
  // An address that turns up at a later sample does not change this.
  if (sample == 0) isCaptiveServerIPResolved_ = captiveServer.has_value();

  std::vector<tracewise::TqDiagnosticsTestRequest> requests;
  const auto addBatch = [&](tracewise::TestID test, Pings& pings) {
    using namespace tracewise::trafficClasses;
    for (const auto trafficClass : {bestEffort, background, voice, video}) {
      requests.push_back({test, probeContext(trafficClass, captiveServer)});
      ++pings.queued;
    }
  };
  addBatch(tracewise::TestID::lanPing, phaseOf(sample).lan);
  // Without an address no WAN ping is counted as queued either, so WAN health does not drop for
  // pings that were not sent.
  if (captiveServer) addBatch(tracewise::TestID::wanPing, phaseOf(sample).wan);
  return requests;
}

void PingTally::count(std::uint64_t sample, const std::optional<ErrorObject>& error,
                      std::span<const tracewise::TqDiagnosticsTestResult> results) {
  if (error) {
    logger.log("Ping: instanceId:{} error:{}", sample, error->description);
    // The pings of this sample stay queued without successes and so lower the health; the flag is
    // not reset by later good answers.
    isPingEnqueueFailing_ = true;
    return;
  }
  auto& [lan, wan] = phaseOf(sample);
  for (const auto& result : results) {
    // A LAN result holds one ping result, a WAN result an array of them; results of other tests
    // are ignored.
    if (result.testID == tracewise::TestID::lanPing) {
      lan.answered += successesIn(result.info[tracewise::keys::pingResult], "LAN", sample);
    } else if (result.testID == tracewise::TestID::wanPing) {
      for (const auto& ping : result.info[tracewise::keys::pingResults].as<Array>().value_or(Array{})) {
        wan.answered += successesIn(ping, "WAN", sample);
      }
    }
  }
}

void PingTally::summarize(Message& statistics) const {
  const auto health = [](const Pings& pings) {
    // The cast drops the fraction: 1 answer to 8 pings is 12.5 percent and is reported as 12,
    // while the log shows two decimals.
    return static_cast<std::uint32_t>(percentOf(pings.answered, pings.queued));
  };
  const auto logSummary = [](std::string_view reach, const Pings& before, const Pings& after) {
    logger.log(
        "{0}PingResultSummary: {0}Health-before-trap:{1:.2f}% {0}Health-after-trap:{2:.2f}% totalPingsBeforeTrap:{3} "
        "totalPingsAfterTrap:{4}",
        reach, percentOf(before.answered, before.queued), percentOf(after.answered, after.queued), before.queued,
        after.queued);
  };
  logSummary("LAN", before_.lan, after_.lan);
  logSummary("WAN", before_.wan, after_.wan);
  statistics.set("RSTTELEMRSSDS_lanHealthBeforeDecision", health(before_.lan));
  statistics.set("RSTTELEMRSSDS_wanHealthBeforeDecision", health(before_.wan));
  statistics.set("RSTTELEMRSSDS_lanHealthAfterDecision", health(after_.lan));
  statistics.set("RSTTELEMRSSDS_wanHealthAfterDecision", health(after_.wan));
  statistics.set("RSTTELEMRSSDS_isCaptiveServerIPResolved", isCaptiveServerIPResolved_);
  statistics.set("RSTTELEMRSSDS_isPingEnqueueFailing", isPingEnqueueFailing_);
}

}  // namespace radiostatd
