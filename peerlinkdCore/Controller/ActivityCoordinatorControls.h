#pragma once

#include <memory>

#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"

namespace peerlink {

class MsgportSession;

/// Keeps what clients hold on the links: transactions, traffic registrations, a suspension.
class ActivityCoordinatorControls {
 public:
  virtual ~ActivityCoordinatorControls() = default;

  /// Has no responders to give, so that nothing is ever held.
  static std::shared_ptr<ActivityCoordinatorControls> absent();

  /// Makes the responder that takes the session over. On the session's queue.
  virtual void handle(const std::shared_ptr<MsgportSession>& session, hopkit::PeerlinkMsgportResponderType type,
                      hopkit::Reply<hopkit::PeerlinkError> reply) = 0;

  /// Both on the peer-to-peer queue.
  virtual std::vector<hopkit::FennelTrafficRegistrationConfiguration> activeTrafficRegistrations() const = 0;
  virtual void deactivateAllActivities() = 0;
};

}  // namespace peerlink
