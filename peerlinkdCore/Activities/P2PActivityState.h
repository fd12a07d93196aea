#pragma once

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
  /// Only a traffic registration has settings. A holder that asks again with others changes them, and gains no
  /// reference.
  hopkit::FennelTrafficRegistrationConfiguration::Settings settings{};
};

/// Counts the holders of one activity, so that the first switches it on and the last switches it off. Requests that
/// come while the links are at work wait for their answer.
///
/// This is a pure value. A transition calls nothing; it returns what its owner must do.
class P2PActivityState {
 public:
  enum class Phase {
    deactivated,             ///< The activity is off, and nobody waits for it.
    activationInProgress,    ///< The links are switching it on.
    activated,               ///< It is on, and has at least one holder.
    deactivationInProgress,  ///< The links are switching it off.
  };
  enum class ActionRequired { none, activate, deactivate };
  enum class Link { nan, fennel };

  struct Effects {
    ActionRequired action = ActionRequired::none;  ///< Both links must answer this action.
    std::vector<std::pair<ActivityCompletion, ActivityOutcome>> answers;
  };

  [[nodiscard]] Effects activate(ActivityRequest request);
  [[nodiscard]] Effects deactivate(ActivityRequest request);
  /// Drops the references and the waiting requests of a client that has gone.
  [[nodiscard]] Effects deactivateAll(const ActivityClient& client);
  /// Switches the activity off whoever holds it. Waiting holds fail with `invalidHandle`.
  [[nodiscard]] Effects forceDeactivate();
  /// The link has ended the activity by itself. Waiting holds fail with `invalidHandle`, and waiting releases succeed.
  [[nodiscard]] Effects end();
  /// An action has succeeded if it did on either link. If both links failed, Fennel's error counts.
  [[nodiscard]] Effects linkAnswered(Link link, ActivityOutcome outcome);

  Phase phase() const { return phase_; }
  bool isOn() const { return phase_ == Phase::activated; }
  bool isInProgress() const { return phase_ != Phase::activated && phase_ != Phase::deactivated; }
  /// The holders in the order in which they came. Only an activity that is on has any.
  std::vector<ActivityClient> holders() const;
  /// Counts the references that the client has, or will have once its waiting requests have succeeded.
  std::size_t references(const ActivityClient& client) const;

 private:
  using Requests = std::vector<ActivityRequest>;

  struct Holder {
    ActivityClient client;
    hopkit::FennelTrafficRegistrationConfiguration::Settings settings{};
    std::size_t count = 0;
  };

  struct InProgressStatus {
    Requests holds;
    Requests releasesOfHolds;  // Each gives back one of `holds`, and so must be replayed after them.
    Requests otherReleases;    // These wait for the activity to be off.
    std::optional<ActivityOutcome> nanResult, fennelResult;
  };

  void enter(Phase next, Effects& effects);
  void hold(ActivityRequest request, Effects& effects);
  void release(ActivityRequest request, Effects& effects);
  void failWaitingHolds(Effects& effects);
  void finishActivation(InProgressStatus waiting, const ActivityOutcome& outcome, Effects& effects);
  void finishDeactivation(InProgressStatus waiting, const ActivityOutcome& outcome, Effects& effects);
  void replay(InProgressStatus& waiting, Effects& effects);

  Phase phase_ = Phase::deactivated;
  std::vector<Holder> holders_;
  InProgressStatus status_;
};

}  // namespace peerlink
