/*
 * Checks and logs a client's traffic calls and passes them on with the client's session, under
 * which the coordinator holds what it grants. Vidcast registrations go through a translator that
 * is kept until the client goes; the other calls go to the coordinator directly. When the client
 * goes, the translator is dropped first, and then all that the session holds is released.
 */
#include "peerlinkdCore/Responders/P2PTrafficPolicyResponder.h"

#include "peerlinkdCore/Activities/ActivityLog.h"
#include "peerlinkdCore/Responders/VidcastActivityTranslator.h"

namespace peerlink {

void P2PTrafficPolicyResponder::reserveTrafficRegistrations(Configuration configuration, bool isEnabled,
                                                            Reply<Outcome> reply) {
  // A reservation is for a service and not for a peer, so the address must be zero. Otherwise the
  // client gets invalidRequest and the coordinator hears nothing.
  if (const auto peer = WiFiAddress::fromMacAddress(configuration.peerAddress); peer != WiFiAddress{}) {
    activityLogger.logError("{} incorrectly trying to {} traffic registrations for {} to a specific peer: {}",
                            *session(), isEnabled ? "reserve" : "unreserve", configuration.uniqueIdentifier, peer);
    return reply(ActivityError{PeerlinkError::invalidRequest}.object);
  }
  activityLogger.logInfo("{} {} traffic registrations for {}", *session(), isEnabled ? "reserving" : "unreserving",
                         configuration.uniqueIdentifier);
  if (isEnabled) {
    coordinator_.reserveTrafficRegistrations(configuration, session(), std::move(reply));
  } else {
    coordinator_.unreserveTrafficRegistrations(configuration, session(), std::move(reply));
  }
}

void P2PTrafficPolicyResponder::trafficRegistration(Configuration configuration, bool isEnabled, Reply<Outcome> reply) {
  activityLogger.logInfo("{} {} traffic registration for {} to {}", *session(), isEnabled ? "starting" : "stopping",
                         configuration.uniqueIdentifier, configuration.peerAddress);
  if (configuration.uniqueIdentifier == hopkit::services::vidcast) {
    // Made for a stop as well as for a start, and then kept, so that later Vidcast calls meet the
    // state that earlier ones left.
    if (!vidcastTranslator_) vidcastTranslator_ = std::make_shared<VidcastActivityTranslator>(coordinator_, session());
    vidcastTranslator_->trafficRegistration(std::move(configuration), isEnabled, std::move(reply));
  } else if (isEnabled) {
    coordinator_.updateTrafficRegistration(configuration, session(), std::move(reply));
  } else {
    coordinator_.clearTrafficRegistration(configuration, session(), std::move(reply));
  }
}

void P2PTrafficPolicyResponder::setFennelSuspendedState(bool isSuspended, Reply<Outcome> reply) {
  activityLogger.logInfo("{} {} Fennel", *session(), isSuspended ? "suspending" : "resuming");
  // Held under the session, so that a client that dies while Fennel is suspended does not leave it
  // so.
  coordinator_.setFennelSuspendedState(isSuspended, session(), std::move(reply));
}

void P2PTrafficPolicyResponder::clientHasGone() {
  vidcastTranslator_.reset();  // The calls that wait in the translator must not reach the coordinator any more.
  ActivityResponder::clientHasGone();
}

}  // namespace peerlink
