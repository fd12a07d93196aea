/*
 * Answers diagnostic requests from the state of the joined network instead of sending packets.
 * `runDiagnostics` and `collectLogs` both move their work to the test queue and reply from there.
 * A run performs its requests in order on one `TestRun`, which gathers the results, and ends at
 * the first error. A collection builds its items through `wifiReport` and hands them to
 * `writeCollection`. The debug level lives in a settings store, from which the report reads it.
 */
#include "frameworks/tracewise/TqClient.h"

#include "frameworks/tracewise/LogCollection.h"
#include "frameworks/tracewise/Weaknesses.h"
#include "platform/base/Enumeration.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Process.h"
#include "platform/queue/Random.h"
#include "platform/queue/Timer.h"
#include "platform/radioport/JoinedNetwork.h"
#include "platform/radioport/RadioPort.h"
#include "platform/settings/SettingsStore.h"
#include "platform/system/System.h"

namespace tracewise {
namespace {

using namespace platform;
using radioport::AccessCategory;

constexpr auto errorDomain = "morvanesys.tracewise";
constexpr auto wifiLevelKey = "WiFiDebugLevel";
/// The address is one of those reserved for documentation (RFC 5737).
constexpr auto captiveServerAddress = "203.0.113.80";

struct TestQueue : SerialQueue {
  TestQueue() : SerialQueue{"tracewise"} {}
};

ErrorObject errorOf(std::int32_t status) {
  return {.domain = errorDomain, .code = status, .description = errorText(status)};
}

SettingsStore debugSettings() { return SettingsStore{"morvanesys.tracewise", stateDirectory()}; }

// A number that is not one of the four classes, such as 300, is treated as best effort and not
// refused.
AccessCategory categoryOf(int trafficClass) {
  switch (trafficClass) {
    case trafficClasses::background:
      return AccessCategory::background;
    case trafficClasses::video:
      return AccessCategory::video;
    case trafficClasses::voice:
      return AccessCategory::voice;
    default:
      return AccessCategory::bestEffort;
  }
}

/// One list of tests, all of which see the network as it was when the run began.
class TestRun {
 public:
  /// Returns 0 or one of `errors`.
  std::int32_t perform(const TqDiagnosticsTestRequest& request) {
    // A result starts as passed, so a case has to act only to fail it or to add information. It is
    // appended even if the request then ends in an error, in which case `runDiagnostics` discards
    // the whole list.
    auto& result = results.emplace_back(TqDiagnosticsTestResult{.testID = request.testID, .passed = true});
    switch (request.testID) {
      case TestID::lanPing:
      case TestID::wanPing:
        return ping(request.configuration, result);
      case TestID::resolveCaptiveServer:
        // Having no network is a failed test here and not an error, unlike in the ping and
        // weakness tests.
        result.passed = network_ && network_->dnsAnswers;
        if (result.passed) result.info.set(keys::dnsResolution, captiveServerAddress);
        return 0;
      case TestID::collectPeers:
        result.info.set(keys::peerDevicesInfo, Dictionary{{keys::timestamp, Date{referenceTime()}},
                                                          {keys::handwareDevices, 0U},
                                                          {keys::deskwareDevices, 0U},
                                                          {keys::loungewareDevices, 0U},
                                                          {keys::wristwareDevices, 0U}});
        return 0;
      case TestID::noSecurity:
      case TestID::wepSecurity:
      case TestID::wpaSecurity:
      case TestID::only11bRates:
      case TestID::commonNetworkName:
      case TestID::hiddenNetwork:
        if (!network_) return errors::networkUnreachable;
        // The request's own ID selects the row in the table of weaknesses, so these six cases need
        // no code of their own.
        result.passed = !hasWeakness(*network_, request.testID);
        return 0;
      case TestID::peerDiagnostics:
      case TestID::startPeerDiscovery:
        return 0;
    }
    // The switch has no default, so a number that was cast to `TestID` without matching a case
    // ends up here.
    return errors::notSupported;
  }

  std::vector<TqDiagnosticsTestResult> results;
  TimeInterval duration;

 private:
  std::int32_t ping(const Dictionary& context, TqDiagnosticsTestResult& result) {
    if (!network_ || !network_->hasAddresses) return errors::networkUnreachable;
    const bool isBeyondGateway = result.testID == TestID::wanPing;
    // The count is read as an 8-bit number, so a run sends at most 255 pings. A missing count
    // means one ping.
    const int count = context[keys::pingCount].integer<std::uint8_t>().value_or(1);
    // A count of 0 has to be refused, since the percentage below divides by it. A ping beyond the
    // gateway needs an address to be present, though its value does not affect the outcome.
    if (count == 0 || (isBeyondGateway && !context.contains(keys::ipAddress))) return errors::invalidArgument;

    const auto category = categoryOf(context[keys::pingTrafficClass].integer<int>().value_or(0));
    // A captive network loses every ping beyond the gateway, whatever its class, while pings to
    // the gateway keep the loss of their category. The category's raw value is the index, so the
    // enumeration and the array must keep the same order.
    const unsigned lossPercent =
        isBeyondGateway && network_->isCaptive ? 100 : network_->packetLoss[rawValue(category)];
    int lost = 0;
    // The remainder lies between 0 and 99. A loss of 0 percent thus never drops a ping, 100 always
    // does, and 40 drops those that draw 0 to 39.
    for (int sent = 0; sent < count; ++sent) lost += randomInFullRange<std::uint32_t>() % 100 < lossPercent ? 1 : 0;

    const TimeInterval timeout = std::chrono::seconds{context[keys::pingTimeout].integer<std::uint8_t>().value_or(1)};
    if (lost > 0) duration = std::max(duration, timeout);
    // The factor 100.0 keeps the division from truncating: 1 lost of 8 gives 12.5 and not 12.
    const Dictionary outcome{{keys::count, count}, {keys::packetLoss, 100.0 * lost / count}};
    // One ping that gets through is enough to pass, so 249 lost of 250 still counts as a success.
    result.passed = lost < count;
    if (isBeyondGateway) {
      // The result for this test is a list, here with a single element, whereas the gateway test
      // gives the bare dictionary. Callers look under different keys.
      result.info.set(keys::pingResults, Array{outcome});
    } else {
      result.info.set(keys::pingResult, outcome);
    }
    return 0;
  }

  const std::optional<radioport::JoinedNetwork> network_ = radioport::RadioPort::current().joinedNetwork();
};

}  // namespace

void TqClient::runDiagnostics(std::vector<TqDiagnosticsTestRequest> requests, Reply reply) const {
  const SerialQueue queue = Process::current().the<TestQueue>();
  queue.async([queue, requests = std::move(requests), reply = std::move(reply)] {
    // The run is created inside the queued block, so it sees the network as it is when its turn
    // comes and not as it was when the caller asked.
    TestRun run;
    for (const auto& request : requests) {
      // The first error ends the run. Later requests are not performed, earlier results are
      // dropped, and the return keeps `reply` from being called a second time.
      if (const auto status = run.perform(request)) return reply(errorOf(status), {});
    }
    Timer::scheduleOneShot(run.duration, queue,
                           [reply, results = std::move(run.results)] { reply(std::nullopt, results); });
  });
}

void TqClient::collectLogs(std::vector<TqLogItemRequest> requests, TqCollectionConfiguration configuration,
                           CollectionReply reply) const {
  Process::current().the<TestQueue>().async([requests = std::move(requests), configuration, reply = std::move(reply)] {
    Dictionary items;
    for (const auto& request : requests) {
      // An unknown item ends the collection before `writeCollection` is reached, so the previous
      // file survives.
      if (request.itemID != LogItemID::wifiReport) return reply(errorOf(errors::notSupported), std::nullopt);
      // A new client is used because the one that was called may be gone by now. The block
      // therefore must not capture `this`.
      items.set("WiFi", wifiReport(TqClient{}.queryDebugConfiguration()));
    }
    // The file is declared outside the `try` so that the successful reply can come after it.
    // Inside, a `FileError` thrown by the callback would be caught here and answered with a second
    // call.
    Path file;
    try {
      file = writeCollection(items, configuration);
    } catch (const FileError& error) {
      return reply(errorOf(error.number), std::nullopt);
    }
    reply(std::nullopt, file);
  });
}

TqDebugConfiguration TqClient::queryDebugConfiguration() const {
  // A level that was never stored reads as 0, which is `DebugLevel::unset`.
  return {.wifi = DebugLevel{debugSettings().get(wifiLevelKey).integer<int>().value_or(0)},
          .deepwatchProfile = deviceQuery("DeepwatchProfile").integer<int>().value_or(0)};
}

std::optional<ErrorObject> TqClient::setDebugConfiguration(const TqDebugConfiguration& configuration) const {
  // An unset level leaves the stored one as it is and counts as success, so it cannot be used to
  // clear the setting.
  if (configuration.wifi == DebugLevel::unset) return std::nullopt;
  auto settings = debugSettings();
  settings.set(wifiLevelKey, rawValue(configuration.wifi));
  if (settings.commit()) return std::nullopt;
  return errorOf(errors::inputOutput);
}

}  // namespace tracewise
