#pragma once

#include <map>

#include "platform/desktop/NotificationCenter.h"
#include "platform/value/Value.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

class Health;
class Joining;

/// Shows the most urgent finding of the health check that the user has neither dismissed lately nor chosen to ignore.
/// A finding's key, "<network>.<issue type>", names its banner and the user's choice.
class RecommendationBanner {
 public:
  RecommendationBanner(const Context& context, Health& health, Joining& joining);

  void healthDidReportFindings();
  /// Withdraws the banner, and ends the hiding that the user asked for on the previous network.
  void ssidDidChange();
  void withdraw() { center_.removeAll(); }
  /// Takes the banner down before the agent ends.
  void invalidate() { center_.invalidate(); }

 private:
  void showNextFinding();
  void show(const RdRecommendationItem& item, const std::string& key);
  Array ignoredKeys() const;
  bool isUnwanted(const std::string& key) const;
  void didReceiveResponse(const Notification& notification, const std::optional<std::string>& action);

  const Context& context_;
  Health& health_;
  Joining& joining_;
  NotificationCenter center_;
  Timer delay_;
  /// The calendar time of each dismissal, since a day's pause must go on while the machine sleeps.
  std::map<std::string, std::chrono::system_clock::time_point> dismissedRecommendations_;
  bool hideAllRecommendationsUntilNextJoin_ = false;
};

}  // namespace zevovaze
