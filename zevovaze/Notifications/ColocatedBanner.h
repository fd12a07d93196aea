#pragma once

#include <map>

#include "platform/desktop/NotificationCenter.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

class Joining;

/// Suggests a network that the joined access point runs on another band, one at a time. A network whose banner the user
/// has answered in either way is never suggested again.
class ColocatedBanner {
 public:
  ColocatedBanner(const Context& context, Joining& joining);

  void checkForColocatedNetworks();
  /// Withdraws the banner unless it is so young that it belongs to the join that has changed the name.
  void ssidDidChange();
  void withdraw() { center_.removeAll(); }
  /// Takes the banner down before the agent ends.
  void invalidate() { center_.invalidate(); }

 private:
  std::optional<RdNetwork> firstCandidateNotDismissed() const;
  bool show(const RdNetwork& candidate);
  void didReceiveResponse(const std::optional<std::string>& action);

  const Context& context_;
  Joining& joining_;
  NotificationCenter center_;
  RdNetwork suggested_;  ///< The network of the latest banner.
  /// When a banner was posted for each network's name. Only recent ones are kept.
  std::map<std::string, TimePoint> joinBannerDispatchTimestamps_;
};

}  // namespace zevovaze
