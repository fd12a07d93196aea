#pragma once

#include <memory>

#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"
#include "platform/base/UniqueFunction.h"
#include "platform/value/ErrorObject.h"

namespace peerlink {

class MsgportSession;

/// Keeps what clients hold on the links: transactions, traffic registrations, a suspension.
class ActivityCoordinatorControls {
 public:
  using Registration = hopkit::FennelTrafficRegistrationConfiguration;
  using Completion = platform::UniqueFunction<void(const std::optional<platform::ErrorObject>&)>;

  virtual ~ActivityCoordinatorControls() = default;

  /// The absent coordinator refuses every responder, so clients never hold anything.
  static std::shared_ptr<ActivityCoordinatorControls> absent();

  /// Makes the responder that takes the session over. It is called on the session's queue.
  virtual void handle(const std::shared_ptr<MsgportSession>& session, hopkit::PeerlinkMsgportResponderType type,
                      hopkit::Reply<hopkit::PeerlinkError> reply) = 0;

  // All other calls are made on the peer-to-peer queue.
  virtual std::vector<Registration> activeTrafficRegistrations() const = 0;
  virtual void deactivateAllActivities() = 0;

  /// These take and give back the hold of `client` on a registration.
  virtual void updateTrafficRegistration(const Registration& registration,
                                         const std::shared_ptr<MsgportSession>& client, Completion completion) = 0;
  virtual void clearTrafficRegistration(const Registration& registration, const std::shared_ptr<MsgportSession>& client,
                                        Completion completion) = 0;
  /// The Fennel link has given up a registration whose peer stayed away, and has withdrawn it from the driver.
  virtual void endActivity(const Registration& registration) = 0;
  /// Lets the UI agent, if there is one, tell the user that the peer has left its Wi-Fi network for this service.
  virtual void showInfrastructureDisconnectOnRetroMode(const hopkit::FennelTrafficRegistrationService& service) = 0;
};

}  // namespace peerlink
