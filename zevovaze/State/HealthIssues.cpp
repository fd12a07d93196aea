/*
 * Keeps one table of network problems and answers questions about them by looking a row up. Issues
 * travel as bare IssueType values: a test is turned into a type, and a type into a priority or
 * into localized texts. A user default can also force a type, with no test involved. The functions
 * keep no state of their own, so they can be called in any order.
 */
#include "zevovaze/State/HealthIssues.h"

#include "platform/settings/UserDefaults.h"

namespace zevovaze {
namespace {

using tracewise::TestID;

// Every member has a default, and findIssue() relies on it: a value-initialized issue has type
// none, priority 0 and no test.
struct HealthIssue {
  IssueType type = IssueType::none;
  int priority = 0;
  std::optional<TestID> test;
  std::string_view forcingDefault;  ///< It follows "morvanesys.wifi_health.".
  // These are the keys of its texts.
  std::string_view title, description, recommendation, troubleshootingStep;
};

// The rows are not in order of urgency: their priorities run 7, 6, 5, 4, 1, 2, 3. A new row needs
// a type of its own, and a test of its own if it has one, because a lookup stops at the first
// match.
constexpr HealthIssue healthIssues[] = {
    {.type = IssueType::noInternet,
     .priority = 7,
     .forcingDefault = "no_internet",
     .title = "kWiFiLocNoInternetTitle",
     .description = "kWiFiLocNoInternetDescription",
     .recommendation = "kWiFiLocNoInternetRecommendation",
     .troubleshootingStep = "kWiFiLocNoInternetTroubleshoot"},
    {.type = IssueType::noSecurity,
     .priority = 6,
     .test = TestID::noSecurity,
     .forcingDefault = "no_security",
     .title = "kWiFiLocNoSecurityTitle",
     .description = "kWiFiLocNoSecurityDescription",
     .recommendation = "kWiFiLocNoSecurityRecommendation",
     .troubleshootingStep = "kWiFiLocNoSecurityTroubleshoot"},
    {.type = IssueType::wepSecurity,
     .priority = 5,
     .test = TestID::wepSecurity,
     .forcingDefault = "wep_security",
     .title = "kWiFiLocWEPSecurityTitle",
     .description = "kWiFiLocWEPSecurityDescription",
     .recommendation = "kWiFiLocWEPSecurityRecommendation",
     .troubleshootingStep = "kWiFiLocWEPSecurityTroubleshoot"},
    {.type = IssueType::wpaSecurity,
     .priority = 4,
     .test = TestID::wpaSecurity,
     .forcingDefault = "wpa_security",
     .title = "kWiFiLocWPASecurityTitle",
     .description = "kWiFiLocWPASecurityDescription",
     .recommendation = "kWiFiLocWPASecurityRecommendation",
     .troubleshootingStep = "kWiFiLocWPASecurityTroubleshoot"},
    {.type = IssueType::rates80211b,
     .priority = 1,
     .test = TestID::only11bRates,
     .forcingDefault = "11b_rates",
     .title = "kWiFiLoc80211bRatesTitle",
     .description = "kWiFiLoc80211bRatesDescription",
     .recommendation = "kWiFiLoc80211bRatesRecommendation",
     .troubleshootingStep = "kWiFiLoc80211bRatesTroubleshoot"},
    {.type = IssueType::commonNetworkName,
     .priority = 2,
     .test = TestID::commonNetworkName,
     .forcingDefault = "common_network_name",
     .title = "kWiFiLocAmbiguousNameTitle",
     .description = "kWiFiLocAmbiguousNameDescription",
     .recommendation = "kWiFiLocAmbiguousNameRecommendation",
     .troubleshootingStep = "kWiFiLocAmbiguousNameTroubleshoot"},
    {.type = IssueType::hiddenNetwork,
     .priority = 3,
     .test = TestID::hiddenNetwork,
     .forcingDefault = "hidden_network",
     .title = "kWiFiLocHiddenNetworkTitle",
     .description = "kWiFiLocHiddenNetworkDescription",
     .recommendation = "kWiFiLocHiddenNetworkRecommendation",
     .troubleshootingStep = "kWiFiLocHiddenNetworkRecommendation"},
};

/// Without a match, the result is an issue that has no texts.
HealthIssue findIssue(const auto& value, auto member) {
  // The member pointer picks the column to compare, so one search serves lookups by type and by
  // test.
  const auto* issue = std::ranges::find(healthIssues, value, member);
  return issue != std::end(healthIssues) ? *issue : HealthIssue{};
}

}  // namespace

std::vector<tracewise::TqDiagnosticsTestRequest> healthTests() {
  std::vector<tracewise::TqDiagnosticsTestRequest> requests;
  for (const auto& issue : healthIssues) {
    // An issue without a test, such as noInternet, adds no request.
    if (issue.test) requests.push_back({.testID = *issue.test});
  }
  return requests;
}

// The optional matches the column's type. It is never empty here, so it cannot match a row that
// has no test.
IssueType issueTypeForTest(TestID test) { return findIssue(std::optional{test}, &HealthIssue::test).type; }

std::vector<IssueType> forcedIssues(const UserDefaults& defaults) {
  std::vector<IssueType> forced;
  for (const auto& issue : healthIssues) {
    if (defaults.get<bool>(fmt::format("morvanesys.wifi_health.{}", issue.forcingDefault)) == true)
      forced.push_back(issue.type);
  }
  return forced;
}

RdRecommendationItem recommendationFor(IssueType type) {
  const auto issue = findIssue(type, &HealthIssue::type);
  // The type comes from the argument and not from the row, so the item keeps it even if no row
  // matches.
  return {.title = localized(issue.title),
          .description = localized(issue.description),
          .recommendation = localized(issue.recommendation),
          .externalLink = localized("kWiFiLocLearnMoreLinkURL"),
          .issueType = type};
}

// A type that is not in the table gets 0, below the 1 of the least urgent row.
int priorityOf(IssueType type) { return findIssue(type, &HealthIssue::type).priority; }

std::string localizedTroubleshootingStep(IssueType type) {
  return localized(findIssue(type, &HealthIssue::type).troubleshootingStep);
}

}  // namespace zevovaze
