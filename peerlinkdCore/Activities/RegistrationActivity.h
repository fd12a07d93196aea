#pragma once

#include <deque>

#include "peerlinkdCore/Activities/Activity.h"

namespace peerlink {

/// A Fennel traffic registration. Its holders share one set of options, and a request with other options changes them
/// while the registration stays on. Requests are taken one at a time, so each finds what those before it have achieved.
class RegistrationActivity final : public Activity {
 public:
  using Configuration = hopkit::FennelTrafficRegistrationConfiguration;

  using Activity::Activity;
  std::string description() const override;

  /// The configuration that the link has been given.
  const Configuration& configuration() const { return given_; }

  /// Holds the registration with these options. A client that only changes its options gains no second reference.
  void activate(const Configuration& configuration, const ActivityClient& client, ActivityCompletion completion);
  void deactivate(ActivityRequest request) override;
  void deactivateAll(const ActivityClient& client) override;
  void forceDeactivate() override;
  /// Tells the holders that they have lost the registration, and switches it off.
  void revoke();
  /// Does the same for a registration that the link has already given up.
  void endedByLink();

 private:
  struct Request : ActivityRequest {
    std::optional<Configuration> wanted;  ///< It is none for a release.
  };

  LinkOperation<FennelActivityControls> fennelOperation(bool isOn) override;
  std::optional<P2PActivityState::Effects> takeRequest(P2PActivityState& state) override;

  void update(Request request);
  void finishUpdate(const ActivityOutcome& outcome);
  void abandonRequests();
  void notifyHolders() const;

  Configuration given_;
  std::deque<Request> requests_;   // These wait while the registration is switched or updated.
  std::optional<Request> update_;  // The link is being given its options. It has no client if that has gone meanwhile.
};

/// Tells a client that it no longer holds a registration. A client without the delegate for that is skipped.
void notifyInvalidatedTrafficRegistration(const RegistrationActivity::Configuration& configuration,
                                          const MsgportSession& client);

}  // namespace peerlink
