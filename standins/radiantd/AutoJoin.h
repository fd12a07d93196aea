#pragma once

#include <map>
#include <set>

#include "standins/radiantd/ANQPCache.h"
#include "standins/radiantd/HotspotOffers.h"

namespace standins::radiantd {

/// Gets the machine onto a known network. A round scans and tries the known networks in range, and rounds follow each
/// other ever more slowly. It never undoes a departure that a user or another program has chosen.
class AutoJoin {
 public:
  struct DaemonMembers {
    const Settings& settings;
    PublishedState& published;
    const Link& link;
    const KnownNetworks& known;
    Scanner& scanner;
    ANQPCache& anqp;
    const UserAgents& agents;
    Joiner& joiner;
    HotspotOffers& offers;
  };

  AutoJoin(SerialQueue queue, DaemonMembers daemon) : queue_{std::move(queue)}, daemon_{daemon} {}

  void start();
  /// Joins nothing until the next `start`.
  void rest();
  /// Starts over unless it rests, because a round may now find what the last one has not.
  void retry();
  /// A join of the user's own has ended. They may be reading why, and are asked nothing for a moment.
  void userJoinEnded();
  /// The user's agent has come, or a program that draws its dialogs.
  void userCanBeAsked(std::uint32_t userID);

  void linkChanged(const Link& before);
  void joinWillBegin(Join& join);
  void joinEnded(const Join& join, const Outcome& outcome);
  void joinRevoked(const Join& join);
  /// Call this when the joiner has become idle, for which a round may have waited.
  void beginRoundIfDue();

  /// Tells whether the daemon waits for this user's agent to join this network.
  bool hasInvited(std::uint32_t userID, const SSID& ssid) const {
    const auto found = invitations_.find(userID);
    return found != invitations_.end() && found->second == ssid;
  }

 private:
  enum class State {
    resting,    ///< The machine is joined, or is meant not to be.
    due,        ///< A round begins as soon as nothing stands in its way.
    searching,  ///< A round is under way.
    pausing,    ///< The next round is due when the timer fires.
  };
  struct Candidate {
    RdNetwork network;
    RdNetworkProfile profile;

    /// Names what a user is asked about. Any number of network names may claim one Passpoint domain.
    SSID subject() const { return profile.isPasspoint ? copyOf(asBytes(profile.domainName)) : network.ssidData; }
  };

  void enter(State next);
  void pause(TimeInterval duration);
  void backOff();
  bool isLastJoinStable() const;
  void recoverLostLink(const RdNetwork& lost);
  /// Returns a handler that calls `step` only while the present round lasts.
  template <class Step>
  auto inThisRound(Step step);

  void queryOperators(std::vector<RdNetwork> networks, std::size_t from);
  void chooseCandidates(const std::vector<RdNetwork>& networks);
  void tryNextCandidate();
  bool isQuietRound() const;
  void endRound();
  void invite(std::uint32_t userID, const RdNetwork& network);

  const SerialQueue queue_;
  const DaemonMembers daemon_;
  State state_ = State::resting;
  std::uint64_t stateCount_ = 0;
  std::uint64_t joinCount_ = 0;
  Timer pause_;
  TimeInterval backOff_;
  TimePoint joinedAt_;
  TimePoint roundBeganAt_;
  TimePoint quietSince_;         ///< A round that begins within a moment from then on asks and offers nothing.
  TimeInterval pauseAfterLoss_;  ///< It grows with each link in a row that is lost soon after its join.
  std::optional<MACAddress> unstableAccessPoint_;  ///< It has dropped the machine soon after a join.
  /// A round has passed over a network for which only a user has an account, because nobody was logged in.
  bool hasMissedUser_ = false;

  std::vector<Candidate> candidates_;       ///< The best comes last.
  std::vector<RdNetwork> withoutPassword_;  ///< Those of this round that a user could unlock. The best comes first.
  /// The users who have been asked for the secret of a known network and have not given it.
  std::set<std::pair<std::uint32_t, SSID>> askedAbout_;
  std::map<std::uint32_t, SSID> invitations_;  ///< By the users whose agents have not answered.
};

}  // namespace standins::radiantd
