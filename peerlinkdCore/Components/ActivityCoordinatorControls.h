#pragma once

#include <memory>

#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"

namespace peerlink {

class MsgportSession;

/// Keeps what clients hold on the links: transactions, traffic registrations, a suspension.
class ActivityCoordinatorControls {
 public:
  virtual ~ActivityCoordinatorControls() = default;

  /// The absent coordinator refuses every responder, so clients never hold anything.
  static std::shared_ptr<ActivityCoordinatorControls> absent();

  /// Makes the responder that takes the session over. It is called on the session's queue.
  virtual void handle(const std::shared_ptr<MsgportSession>& session, hopkit::PeerlinkMsgportResponderType type,
                      hopkit::Reply<hopkit::PeerlinkError> reply) = 0;

  /// Both are called on the peer-to-peer queue.
  virtual std::vector<hopkit::FennelTrafficRegistrationConfiguration> activeTrafficRegistrations() const = 0;
  virtual void deactivateAllActivities() = 0;
};

}  // namespace peerlink
