#pragma once

#include <deque>

#include "peerlinkdCore/Activities/Activity.h"

namespace peerlink {

/// A Fennel traffic registration. Its holders share one set of options, and a request with other options changes them
/// while the registration stays on.
class RegistrationActivity final : public Activity {
 public:
  using Configuration = hopkit::FennelTrafficRegistrationConfiguration;

  using Activity::Activity;
  std::string description() const override;

  /// The configuration that the link has been given.
  const Configuration& configuration() const { return given_; }

  /// Holds the registration with these options. A client that only changes its options gains no second reference.
  void activate(const Configuration& configuration, const ActivityClient& client, ActivityCompletion completion);
  /// Tells the holders that they have lost the registration, and switches it off.
  void revoke();
  /// Does the same for a registration that the link has already given up.
  void endedByLink();

 private:
  /// A hold that has been counted, and that is answered when the link has taken its options.
  struct OptionChange {
    Configuration configuration;
    ActivityClient client;
    ActivityCompletion completion;
    bool hasGainedReference = false;
  };
  /// The changes that share one call to the link, which is given the options of the last.
  using Update = std::vector<OptionChange>;

  LinkOperation<FennelActivityControls> fennelOperation(bool isOn) override;
  void answersWereGiven() override;

  const Configuration& expected() const;
  bool needsUpdate(const OptionChange& change) const;
  void finishUpdate(const ActivityOutcome& outcome);
  void takeReferenceBack(const ActivityClient& client);
  void notifyHolders() const;

  Configuration wanted_;  // It is that of the latest request to hold.
  Configuration given_;
  Update nextUpdate_;  // It is collected while the answers of one transition are given.
  std::deque<Update> runningUpdates_;
};

/// Tells a client that it no longer holds a registration. A client without the delegate for that is skipped.
void notifyInvalidatedTrafficRegistration(const RegistrationActivity::Configuration& configuration,
                                          const MsgportSession& client);

}  // namespace peerlink
