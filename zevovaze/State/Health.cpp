/*
 * Tests the health of the current Wi-Fi network and turns the failed tests into recommendations. A
 * run passes through other queues and ends in didRunDiagnostics on the context's queue, which
 * stores the findings and then either calls the notification callback or broadcasts to the
 * clients. The recommendations are put together anew at each request from the stored findings, the
 * published menu state and the issues forced by the user defaults. If findings go to user
 * notifications, clients that ask get an empty answer.
 */
#include "zevovaze/State/Health.h"

#include "frameworks/wavekit/Functions.h"
#include "platform/base/Enumeration.h"
#include "platform/settings/UserDefaults.h"
#include "platform/value/JSON.h"
#include "zevovaze/Clients/UIClients.h"
#include "zevovaze/State/HealthAsset.h"
#include "zevovaze/State/UIState.h"

namespace zevovaze {
namespace {

constexpr std::uint32_t healthMetricID = 589862;

/// `Security::enterprise` is not among these, so such a network does get advice.
constexpr Security managedSecurities[] = {Security::dynamicWEP, Security::wpaEnterprise, Security::wpaEnterpriseMixed,
                                          Security::wpa2Enterprise, Security::wpa3Enterprise};

}  // namespace

// The disabling switch and the forced issues are read from the defaults here, while the choice of
// user notifications is looked up at each use.
Health::Health(const Context& context, const UIClients& clients, const UIState& uiState,
               std::function<void()> onFindings)
    : context_{context},
      clients_{clients},
      uiState_{uiState},
      onFindings_{std::move(onFindings)},
      isDisabled_{context.defaults.get<bool>("morvanesys.wifi_health.disable") == true},
      forcedIssues_{forcedIssues(context.defaults)} {}

void Health::runWiFiDiagnostics() {
  diagnosticsTimestamp_ = now();
  context_.runBlocking(isHealthDisabledByAsset, [this](bool isDisabled) {
    // Nobody must keep the findings about a network that the machine has left.
    if (!context_.wifi.interface().network) return didRunDiagnostics(std::nullopt, {});
    // The earlier findings stay as they are in this case, and nobody is notified.
    if (isDisabled) return;
    tracewise::TqClient{}.runDiagnostics(healthTests(), [this](const Outcome& failure, const auto& results) {
      std::vector<IssueType> issues;
      for (const auto& result : results) {
        if (!result.passed) issues.push_back(issueTypeForTest(result.testID));
      }
      // The results do not arrive on the context's queue, so they are handed over to it before any
      // member changes.
      context_.queue.async([this, failure, issues] { didRunDiagnostics(failure, issues); });
    });
  });
}

RecommendationItems Health::recommendationItems() const {
  RecommendationItems items;
  const auto add = [&](IssueType issue) {
    // An issue can come from several sources but is listed once, and the first source to add it
    // wins.
    if (std::ranges::count(items, issue, &RdRecommendationItem::issueType) > 0) return;
    auto& item = items.emplace_back(recommendationFor(issue));
    if (issue == IssueType::noInternet) item.externalLink.reset();
  };
  // Both bits are masked, and the result must be noInternet alone. With ibss set as well the
  // comparison fails, so a network without an access point gets no such advice.
  if ((uiState_.published() & (uiState::noInternet | uiState::ibss)) == uiState::noInternet) add(IssueType::noInternet);
  std::ranges::for_each(foundIssues_, add);
  std::ranges::for_each(forcedIssues_, add);
  // The highest priority comes first. Items of equal priority keep the order in which they were
  // added: missing internet, findings, forced issues.
  std::ranges::stable_sort(items, std::greater{}, [](const auto& item) { return priorityOf(item.issueType); });
  return items;
}

bool Health::isNetworkWorthAdvice() const {
  const auto& interface = context_.wifi.interface();
  return interface.network && std::ranges::count(managedSecurities, interface.security) == 0 &&
         !interface.isLastJoinedPocketshare;
}

std::tuple<Outcome, RecommendationItems> Health::queryDiagnostics() {
  if (wantsUserNotifications()) return {};
  auto items = recommendationItems();
  // A failed check is reported only when there is nothing to recommend.
  if (items.empty() && checkFailure_) return {checkFailure_, {}};
  if (areFindingsReal() && isNetworkWorthAdvice()) {
    std::uint32_t issues = 0;
    // The issues are merged as bits, so values of 2 and 8 would be sent as 10. An empty list is
    // submitted too, with 0.
    for (const auto& item : items) issues |= rawValue(item.issueType);
    submitMetric(HealthUIEvent::shown, IssueType{issues});
  }
  return {std::nullopt, std::move(items)};
}

void Health::submitMetric(HealthUIEvent event, IssueType issues) {
  const auto& network = context_.wifi.interface().network;
  Dictionary metric{
      {"eventType", rawValue(event)}, {"healthIssues", rawValue(issues)}, {"timestamp", RdCurrentTimestamp()}};
  // The network's name goes out only as a hash, and without a network the key is missing.
  if (network) metric.set("hashCode", RdHashedSSIDUsingDeviceID(network->ssidData));
  // The JSON text is a temporary, so the call gets a copy of its bytes.
  context_.wifi.submitTelemMetric(copyOf(asBytes(jsonText(metric))), healthMetricID, [event](const Outcome& error) {
    logger.log("submitted Wi-Fi Health Telem metric with type {}, returned error {}", rawValue(event),
               error ? error->description : "(null)");
  });
}

void Health::submitAssistantMetric(HealthUIEvent event, IssueType issue) {
  if (!context_.isRescueimage && areFindingsReal()) submitMetric(event, issue);
}

void Health::didRunDiagnostics(Outcome failure, std::vector<IssueType> foundIssues) {
  if (failure) logger.log("The check of the network's health has failed: {}", failure->description);
  // Each run replaces both the failure and the issues, so a success clears an earlier failure, and
  // leaving the network clears everything.
  checkFailure_ = std::move(failure);
  foundIssues_ = std::move(foundIssues);
  diagnosticsTimestamp_ = now();
  if (wantsUserNotifications()) return onFindings_();
  clients_.broadcast<&UIProxyEvents::didCompleteDiagnostics>(recommendationItems());
}

bool Health::wantsUserNotifications() const {
  // A setting that is absent compares unequal to true and so counts as off.
  return context_.defaults.get<bool>("morvanesys.wifi_health.user_notifications") == true;
}

}  // namespace zevovaze
