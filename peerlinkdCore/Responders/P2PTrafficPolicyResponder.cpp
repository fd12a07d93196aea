#include "peerlinkdCore/Responders/P2PTrafficPolicyResponder.h"

#include "peerlinkdCore/Activities/ActivityLog.h"
#include "peerlinkdCore/Responders/VidcastActivityTranslator.h"

namespace peerlink {

void P2PTrafficPolicyResponder::reserveTrafficRegistrations(Configuration configuration, bool isEnabled,
                                                            Reply<Outcome> reply) {
  if (const auto peer = WiFiAddress::fromMacAddress(configuration.peerAddress); peer != WiFiAddress{}) {
    activityLogger.logError("{} incorrectly trying to {} traffic registrations for {} to a specific peer: {}",
                            *session(), isEnabled ? "reserve" : "unreserve", configuration.uniqueIdentifier, peer);
    return reply(ActivityError{PeerlinkError::invalidRequest}.object);
  }
  activityLogger.logInfo("{} {} traffic registrations for {}", *session(), isEnabled ? "reserving" : "unreserving",
                         configuration.uniqueIdentifier);
  auto completion = admit(std::move(reply));
  if (!completion) return;
  if (isEnabled) {
    coordinator_.reserveTrafficRegistrations(configuration, session(), std::move(completion));
  } else {
    coordinator_.unreserveTrafficRegistrations(configuration, session(), std::move(completion));
  }
}

void P2PTrafficPolicyResponder::trafficRegistration(Configuration configuration, bool isEnabled, Reply<Outcome> reply) {
  activityLogger.logInfo("{} {} traffic registration for {} to {}", *session(), isEnabled ? "starting" : "stopping",
                         configuration.uniqueIdentifier, configuration.peerAddress);
  auto completion = admit(std::move(reply));
  if (!completion) return;
  if (configuration.uniqueIdentifier == hopkit::services::vidcast) {
    if (!vidcastTranslator_) vidcastTranslator_ = std::make_shared<VidcastActivityTranslator>(coordinator_, session());
    vidcastTranslator_->trafficRegistration(std::move(configuration), isEnabled, std::move(completion));
  } else if (isEnabled) {
    coordinator_.updateTrafficRegistration(configuration, session(), std::move(completion));
  } else {
    coordinator_.clearTrafficRegistration(configuration, session(), std::move(completion));
  }
}

void P2PTrafficPolicyResponder::setFennelSuspendedState(bool isSuspended, Reply<Outcome> reply) {
  activityLogger.logInfo("{} {} Fennel", *session(), isSuspended ? "suspending" : "resuming");
  if (auto completion = admit(std::move(reply)))
    coordinator_.setFennelSuspendedState(isSuspended, session(), std::move(completion));
}

P2PActivityCoordinator::Completion P2PTrafficPolicyResponder::admit(Reply<Outcome> reply) {
  return ActivityResponder::admit<const Outcome&>(std::move(reply),
                                                  ActivityError{PeerlinkError::insufficientResources}.object);
}

void P2PTrafficPolicyResponder::clientHasGone() {
  vidcastTranslator_.reset();  // The calls that wait in the translator must not reach the coordinator any more.
  ActivityResponder::clientHasGone();
}

}  // namespace peerlink
