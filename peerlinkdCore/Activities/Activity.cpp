#include "peerlinkdCore/Activities/Activity.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "peerlinkdCore/Activities/ActivityLog.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"

namespace peerlink {
namespace {

/// A link that the daemon does not have is no obstacle to a client, so the operation then counts as a success.
template <class Interface>
ActivityOutcome perform(const LinkOperation<Interface>& operation, const auto& findInterface, std::string_view link) {
  try {
    Interface* interface = findInterface();
    if (interface == nullptr) {
      activityLogger.log("Did not {} because there is no {} interface", operation.attempt, link);
      return std::nullopt;
    }
    operation.run(*interface);
    activityLogger.log("Successfully {}", operation.done);
    return std::nullopt;
  } catch (const WiFiError& error) {
    if (!operation.mayBeRefused || !error.is(PeerlinkError::invalidRequest))
      activityLogger.write(operation.failureLevel, fmt::format("Failed to {} because {}", operation.attempt, error));
    return ActivityError{error};
  }
}

/// Runs `work` on a link's queue, and hands its outcome to `completion` on the peer-to-peer queue.
void runOnLink(const SerialQueue& queue, std::function<ActivityOutcome()> work, std::weak_ptr<Activity> activity,
               ActivityCompletion completion) {
  queue.async([work = std::move(work), activity = std::move(activity), completion = std::move(completion)]() mutable {
    p2pMain().async([outcome = work(), activity, completion = std::move(completion)] {
      if (const auto held = activity.lock()) completion(outcome);
    });
  });
}

}  // namespace

void Activity::deactivateAll(const ActivityClient& client) {
  if (const auto* holder = state_.findHolder(client))
    activityLogger.logError("{} invalidated with {} active count: {}", *client, description(), holder->count);
  apply(state_.deactivateAll(client));
}

void Activity::runOnFennel(LinkOperation<FennelActivityControls> operation, ActivityCompletion completion) {
  auto work = [operation = std::move(operation), fennel = context_.links.fennel] {
    return perform(operation, fennel, "Fennel");
  };
  runOnLink(fennelMain(), std::move(work), weak_from_this(), std::move(completion));
}

void Activity::apply(P2PActivityState::Effects effects) {
  using Action = P2PActivityState::ActionRequired;
  p2pMain().assertCurrent();
  const auto self = shared_from_this();  // The table lets go of an activity that is off.
  if (effects.action != Action::none) switchOnLinks(effects.action == Action::activate);
  for (const auto& [completion, outcome] : effects.answers) completion(outcome);
  context_.changed(*this);
}

void Activity::switchOnLinks(bool isOn) {
  using Link = P2PActivityState::Link;
  if (auto operation = nanOperation(isOn)) {
    auto work = [operation = *std::move(operation), nan = &context_.links.nan] {
      return perform(
          operation, [nan] { return nan; }, "NAN");
    };
    runOnLink(nanMain(), std::move(work), weak_from_this(), answeredBy(Link::nan));
  } else {
    // Fennel's answer alone decides. It is still to come, so this transition has no effects.
    std::ignore = state_.linkAnswered(Link::nan, ActivityError{PeerlinkError::invalidRequest});
  }
  runOnFennel(fennelOperation(isOn), answeredBy(Link::fennel));
}

ActivityCompletion Activity::answeredBy(P2PActivityState::Link link) {
  return [this, link](const ActivityOutcome& outcome) { apply(state_.linkAnswered(link, outcome)); };
}

}  // namespace peerlink
