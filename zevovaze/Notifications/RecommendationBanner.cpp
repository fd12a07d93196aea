#include "zevovaze/Notifications/RecommendationBanner.h"

#include "platform/desktop/Workspace.h"
#include "platform/settings/UserDefaults.h"
#include "zevovaze/Joining/Joining.h"
#include "zevovaze/Notifications/Banners.h"
#include "zevovaze/State/Health.h"

namespace zevovaze {
namespace {

constexpr char diagnosticsBundle[] = "morvanesys.wifi.usernotifications.diagnostics";
constexpr char recommendationCategory[] = "morvanesys.wifi.usernotifications.diagnostics.category.recommendation";
constexpr char ignoredFindingsKey[] = "morvanesys.wifi_health.ignore";

// The misspelling in these names is known outside this program.
constexpr char moreAction[] = "morvanesys.wifi.usernoticiations.diagnostics.actions.more";
constexpr char diagnoseAction[] = "morvanesys.wifi.usernoticiations.diagnostics.actions.diagnose";
constexpr char ignoreAction[] = "morvanesys.wifi.usernoticiations.diagnostics.actions.ignore";

/// A join causes several checks in a row, so findings are shown only once no check has run for this long.
constexpr TimeInterval findingsSettle = 10s;
constexpr auto quietAfterDismissal = 24h;

std::string keyOf(const RdNetwork& network, const RdRecommendationItem& item) {
  return fmt::format("{}.{}", network.ssid().value_or(hexString(network.ssidData)), rawValue(item.issueType));
}

}  // namespace

RecommendationBanner::RecommendationBanner(const Context& context, Health& health, Joining& joining)
    : context_{context},
      health_{health},
      joining_{joining},
      center_{diagnosticsBundle, context.queue, std::bind_front(&RecommendationBanner::didReceiveResponse, this)} {}

void RecommendationBanner::healthDidReportFindings() {
  // The finding of the present banner may be over while others last.
  const auto network = context_.wifi.interface().network.value_or(RdNetwork{});
  const auto isShown = [&](const auto& item) { return center_.contains(keyOf(network, item)); };
  if (std::ranges::none_of(health_.recommendationItems(), isShown)) withdraw();
  delay_ = Timer{findingsSettle, context_.queue, [this] {
                   if (now() - health_.diagnosticsTimestamp() >= findingsSettle) showNextFinding();
                 }};
}

void RecommendationBanner::ssidDidChange() {
  hideAllRecommendationsUntilNextJoin_ = false;
  withdraw();
}

void RecommendationBanner::showNextFinding() {
  const auto& network = context_.wifi.interface().network;
  if (!center_.isEmpty() || hideAllRecommendationsUntilNextJoin_) return;
  if (!network || network->ssidData.empty() || !health_.isNetworkWorthAdvice()) return;

  for (const auto& item : health_.recommendationItems()) {
    const auto key = keyOf(*network, item);
    if (!isUnwanted(key)) return show(item, key);
  }
}

void RecommendationBanner::show(const RdRecommendationItem& item, const std::string& key) {
  center_.add({.identifier = key,
               .category = recommendationCategory,
               .title = item.title,
               .body = localizedTroubleshootingStep(item.issueType),
               .icon = wifiIcon,
               .actions = {{moreAction, localized("kWiFiLocMoreButton")},
                           {diagnoseAction, localized("kWiFiLocDiagnoseButton")},
                           {ignoreAction, localized("kWiFiLocIgnoreButton")}}},
              [this, issue = item.issueType](const std::optional<std::string>& error) {
                if (error) return logFailureToAdd(error);
                health_.submitMetric(HealthUIEvent::shown, issue);
              });
}

Array RecommendationBanner::ignoredKeys() const {
  return context_.defaults.get<Array>(ignoredFindingsKey).value_or(Array{});
}

bool RecommendationBanner::isUnwanted(const std::string& key) const {
  const auto dismissal = dismissedRecommendations_.find(key);
  // If the dismissal lies in the future by more than that, the clock was wrong then.
  if (dismissal != dismissedRecommendations_.end() &&
      std::chrono::abs(wallClock() - dismissal->second) < quietAfterDismissal) {
    return true;
  }
  return std::ranges::count(ignoredKeys(), Value{key}) != 0;
}

void RecommendationBanner::didReceiveResponse(const Notification& notification,
                                              const std::optional<std::string>& action) {
  const auto& key = notification.identifier;
  if (!action) {
    dismissedRecommendations_[key] = wallClock();
    showNextFinding();
  } else if (action == ignoreAction) {
    auto ignored = ignoredKeys();
    if (std::ranges::count(ignored, Value{key}) == 0) ignored.emplace_back(key);
    context_.defaults.set(ignoredFindingsKey, std::move(ignored));
    showNextFinding();
  } else if (action == moreAction) {
    hideAllRecommendationsUntilNextJoin_ = true;
    if (auto items = health_.recommendationItems(); !items.empty())
      joining_.showWiFiRecommendationsUI(std::move(items));
  } else if (action == diagnoseAction) {
    hideAllRecommendationsUntilNextJoin_ = true;
    workspace::launchApplication(diagnosticsApplication);
  }
}

}  // namespace zevovaze
