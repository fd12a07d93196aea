#pragma once

#include "frameworks/wavekit/RejectedAccounts.h"
#include "standins/radiantd/Associator.h"
#include "standins/radiantd/JoinRecorder.h"
#include "standins/radiantd/Scanner.h"

namespace standins::radiantd {

/// Takes one join at a time through its steps: switch the phone's hotspot on, find the access point, fetch the secret,
/// associate, and have the user's agent authenticate. Each join is answered exactly once.
class Joiner {
 public:
  struct DaemonMembers {
    const Settings& settings;
    PublishedState& published;
    LinkMonitor& monitor;
    KnownNetworks& known;
    Scanner& scanner;
    const UserAgents& agents;
    JoinRecorder& recorder;
  };
  struct Handlers {
    std::function<void(const Join&)> willBegin;
    std::function<void(const Join&, const Outcome&)> ended;
    std::function<void()> revoked;  ///< It had ended with a success.
    std::function<void()> becameIdle;
  };

  Joiner(const SerialQueue& queue, DaemonMembers daemon, Handlers handlers);

  void endLeftoverAttempt(Associator::Done done) { associator_.endLeftoverAttempt(std::move(done)); }

  /// The join that is under way ends with `errors::cancelled`, also in the next two calls.
  void begin(Join join, Completion done);
  void leave();
  void startIBSS(SSID ssid, std::uint8_t channel, Completion done);

  /// Cancels the join that is under way if `isMeant` says so.
  void cancelIf(const std::function<bool(const Join&)>& isMeant);
  /// Cancels the join, or undoes it if it has succeeded and its link still stands.
  void revoke(JoinTicket ticket);
  /// Only the user whose agent has been asked for this association's account may give one.
  void authenticate(std::uint32_t userID, AssociationID association, Credentials account, Completion done);

  void linkChanged();

  bool isJoining() const { return current_ != nullptr; }
  /// While this is true, the present link may be one that a join still needs to finish, or that is about to go.
  bool isBusy() const { return isJoining() || departures_ > 0; }
  /// Tells whether the machine is on this network and joins no other.
  bool isSettledOn(const SSID& ssid) const { return !isBusy() && daemon_.monitor.link().isJoinedTo(ssid); }

 private:
  struct Run : Join {
    Completion done;
    std::shared_ptr<Associator::Attempt> attempt = std::make_shared<Associator::Attempt>();
    bool awaitsAccount = false;
    bool hasAddedProfile = false;
  };

  /// Returns a handler that calls `step` only if the join that is under way now is still under way then.
  template <class Step>
  auto whileCurrent(Step step);

  void enableHotspot();
  void findAccessPoint();
  void fetchSecret(const ScanCache::Entry& accessPoint);
  void useSystemSecret(const RdNetwork& network);
  void use8021X(const RdNetwork& network, std::optional<Credentials> account);
  void associate();
  void associated(std::int32_t status);
  void askForAccount();
  void succeed();
  void fail(std::int32_t status);
  void end(const Outcome& outcome);
  /// Returns what the associator calls after it has ended a link, or made one without an access point. `then` runs once
  /// `monitor` shows the change.
  Associator::Done departure(Associator::Done then = [](std::int32_t) {});

  const SerialQueue queue_;
  const DaemonMembers daemon_;
  const Handlers handlers_;
  Associator associator_;
  RejectedAccounts rejectedAccounts_;
  std::shared_ptr<Run> current_;
  Timer timeLimit_;
  int departures_ = 0;             ///< Counts the departures that `monitor` does not show yet.
  bool isLeaving_ = false;         ///< A leave waits for the radio, and no other link has been asked for since.
  std::shared_ptr<Run> standing_;  ///< The last successful join, as long as its link stands.
};

}  // namespace standins::radiantd
