/*
 * Carries out what P2PActivityState decides. apply starts the link operation that the state asks
 * for, answers the waiting clients and reports the change. runLinkOperation does the work on the
 * queue of the link and brings the outcome back to p2pMain, where linkAnswered turns it into the
 * effects of the next apply.
 */
#include "peerlinkdCore/Activities/Activity.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "peerlinkdCore/Activities/ActivityLog.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"

namespace peerlink {
namespace {

/// A link that the daemon does not have is no obstacle to a client, so the operation then counts as a success.
ActivityOutcome perform(const LinkOperation& operation, const ActivityLinks& links) {
  try {
    if (const auto* runOnNAN = std::get_if<LinkOperation::OnNAN>(&operation.run)) {
      (*runOnNAN)(links.nan);
    } else if (auto* fennel = links.fennel()) {
      std::get<LinkOperation::OnFennel>(operation.run)(*fennel);
    } else {
      activityLogger.log("Did not {} because there is no Fennel interface", operation.attempt);
      return std::nullopt;
    }
    activityLogger.log("Successfully {}", operation.done);
    return std::nullopt;
  } catch (const WiFiError& error) {
    activityLogger.write(operation.failureLevel, fmt::format("Failed to {} because {}", operation.attempt, error));
    return ActivityError{error};
  }
}

}  // namespace

void Activity::deactivateAll(const ActivityClient& client) {
  // Reads the count before deactivateAll changes the state. A client that holds nothing is not
  // logged.
  if (const auto* holder = state_.findHolder(client))
    activityLogger.logError("{} invalidated with {} active count: {}", *client, description(), holder->count);
  apply(state_.deactivateAll(client));
}

void Activity::runLinkOperation(bool isOn) {
  auto operation = linkOperation(isOn);
  const auto& queue = std::holds_alternative<LinkOperation::OnNAN>(operation.run) ? nanMain() : fennelMain();
  queue.async([self = weak_from_this(), links = context_.links, operation = std::move(operation)] {
    // The capture is evaluated first, so perform runs here on the link's queue and only its
    // outcome travels to p2pMain. The activity is held weakly: if it has gone, the operation still
    // runs, and just the answer is dropped.
    p2pMain().async(weakly(self, [outcome = perform(operation, links)](Activity& activity) {
      activity.apply(activity.state_.linkAnswered(outcome));
    }));
  });
}

void Activity::apply(P2PActivityState::Effects effects) {
  using Action = P2PActivityState::ActionRequired;
  p2pMain().assertCurrent();
  const auto self = shared_from_this();  // The table lets go of an activity that is off.
  // This only queues the work, so the link's answer comes in a later apply.
  if (effects.action != Action::none) runLinkOperation(effects.action == Action::activate);
  for (const auto& [completion, outcome] : effects.answers) completion(outcome);
  context_.changed(*this);
}

}  // namespace peerlink
