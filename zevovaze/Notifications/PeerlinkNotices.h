#pragma once

#include "frameworks/hopkit/PeerlinkUIAgent.h"
#include "platform/desktop/NotificationCenter.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

/// Shows the notices of the peer-to-peer daemon, which has no desktop of its own. They have no buttons, and the daemon
/// never takes one back.
class PeerlinkNotices {
 public:
  explicit PeerlinkNotices(const Context& context);

  /// Leaves the daemon and takes the banners down before the agent ends.
  void invalidate();

 private:
  using Done = hopkit::PeerlinkUIAgent::Done;

  void showRequest(const hopkit::NotificationRequest& request, Done done);
  void showInfrastructureDisconnect(Done done);
  void show(Notification notification, Done done);

  NotificationCenter center_;
  hopkit::PeerlinkUIAgent peerlinkUIAgent_;
};

}  // namespace zevovaze
