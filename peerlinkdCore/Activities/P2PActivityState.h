#pragma once

#include <deque>
#include <vector>

#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"
#include "peerlinkdCore/Activities/ActivityError.h"

namespace peerlink {

class MsgportSession;

using ActivityClient = std::shared_ptr<MsgportSession>;

/// A client asks to hold an activity, or to release one reference to it.
struct ActivityRequest {
  ActivityClient client;
  ActivityCompletion completion;
  /// Only a traffic registration has one. A holder that asks again with other settings changes them, and gains no
  /// reference.
  hopkit::FennelTrafficRegistrationConfiguration configuration{};
};

/// Counts the holders of one activity, so that the first switches it on and the last switches it off. Requests that
/// come while the link is at work wait for its answer, and are then taken in turn.
///
/// This is a pure value. A transition calls nothing; it returns what its owner must do.
class P2PActivityState {
 public:
  using Configuration = hopkit::FennelTrafficRegistrationConfiguration;

  enum class Phase {
    deactivated,             ///< The activity is off, and nobody waits for it.
    activationInProgress,    ///< The link is switching it on.
    activated,               ///< It is on, and has at least one holder.
    updateInProgress,        ///< It is on, and the link is being given other settings for it.
    deactivationInProgress,  ///< The link is switching it off.
  };
  enum class ActionRequired { none, activate, deactivate };  ///< `activate` also gives the link other settings.

  struct Effects {
    ActionRequired action = ActionRequired::none;  ///< The link must answer it.
    std::vector<std::pair<ActivityCompletion, ActivityOutcome>> answers;
  };

  struct Holder {
    ActivityClient client;
    Configuration::Settings settings{};  ///< These are the last that it has asked for.
    std::size_t count = 0;
  };

  [[nodiscard]] Effects activate(ActivityRequest request);
  [[nodiscard]] Effects deactivate(ActivityRequest request);
  /// Drops the references and the waiting requests of a client that has gone.
  [[nodiscard]] Effects deactivateAll(const ActivityClient& client);
  /// Switches the activity off whoever holds it. Waiting holds fail with `invalidHandle`, and waiting releases succeed.
  [[nodiscard]] Effects forceDeactivate();
  /// Does the same for an activity that the link has already ended by itself.
  [[nodiscard]] Effects end();
  [[nodiscard]] Effects linkAnswered(const ActivityOutcome& outcome);

  Phase phase() const { return phase_; }
  bool isOn() const { return phase_ == Phase::activated || phase_ == Phase::updateInProgress; }
  bool isInProgress() const { return phase_ != Phase::activated && phase_ != Phase::deactivated; }
  /// The holders in the order in which they came. Only an activity that is on has any.
  const std::vector<Holder>& holders() const { return holders_; }
  /// Gives null for a client that does not hold the activity.
  const Holder* findHolder(const ActivityClient& client) const;
  /// Gives what the link has, or is being given.
  const Configuration& configuration() const { return current_.isHold ? current_.configuration : configuration_; }

 private:
  struct Request : ActivityRequest {
    bool isHold = false;
  };

  void enter(Phase next, Request request, Effects& effects);
  Effects takeRequests(Effects effects);
  void hold(Request request, Effects& effects);
  void release(Request request, Effects& effects);
  /// Tells whether a hold waits, so that an activity that goes off now would come on again at once.
  bool isWantedAgain() const;
  void count(const Request& request);
  Effects abandonRequests();

  Phase phase_ = Phase::deactivated;
  std::vector<Holder> holders_;
  std::deque<Request> waiting_;
  Request current_;  // The link is at work for it. It has no client if that has gone, or if nobody has asked.
  Configuration configuration_;
};

}  // namespace peerlink
