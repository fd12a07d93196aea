#pragma once

#include "frameworks/wavekit/UserAgent.h"
#include "zevovaze/Base/Base.h"
#include "zevovaze/State/HealthIssues.h"

namespace zevovaze {

class UIClients;
class UIState;

/// What the user has seen or done, as the health metric reports it.
enum class HealthUIEvent : std::uint32_t { shown = 1, itemDisplayed = 2, linkSelected = 3 };

/// Checks the joined network for problems, and turns them into recommendations.
class Health {
 public:
  /// `onFindings` runs after each check whose findings go to a notification and not to the clients.
  Health(const Context& context, const UIClients& clients, const UIState& uiState, std::function<void()> onFindings);

  void runWiFiDiagnostics();
  /// Returns when the last check began or, once it has ended, when it ended.
  TimePoint diagnosticsTimestamp() const { return diagnosticsTimestamp_; }
  /// The most urgent comes first.
  RecommendationItems recommendationItems() const;
  /// Tells whether the user's defaults switch the assistant and the metrics off. The checks run all the same.
  bool isDisabled() const { return isDisabled_; }
  /// Tells whether the joined network is one that the user can improve: no enterprise network and no phone.
  bool isNetworkWorthAdvice() const;

  /// Answers a client's query, and reports that it was shown. If the last check has failed and there is nothing to
  /// recommend, the answer is that failure.
  std::tuple<Outcome, RecommendationItems> queryDiagnostics();
  void submitMetric(HealthUIEvent event, IssueType issues);
  /// Reports what the user does in the assistant, unless the findings are not real ones.
  void submitAssistantMetric(HealthUIEvent event, IssueType issue);

 private:
  void didRunDiagnostics(Outcome failure, std::vector<IssueType> foundIssues);
  bool wantsUserNotifications() const;
  bool areFindingsReal() const { return !isDisabled_ && forcedIssues_.empty(); }

  const Context& context_;
  const UIClients& clients_;
  const UIState& uiState_;
  const std::function<void()> onFindings_;
  const bool isDisabled_;
  const std::vector<IssueType> forcedIssues_;
  Outcome checkFailure_;                ///< Why the last check has found nothing out.
  std::vector<IssueType> foundIssues_;  ///< One for each test that failed in the last check.
  TimePoint diagnosticsTimestamp_;
};

}  // namespace zevovaze
