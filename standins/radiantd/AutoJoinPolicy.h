#pragma once

#include <map>
#include <set>

#include "standins/radiantd/Join.h"
#include "standins/radiantd/LinkMonitor.h"

namespace standins::radiantd {

/// Decides when the machine looks for a known network, which one it joins, and whom it asks for a secret.
///
/// This is a pure value. Each event returns what the owner must do next.
class AutoJoinPolicy {
 public:
  enum class Phase {
    resting,    ///< The machine is joined, or is meant not to be.
    waiting,    ///< The next search begins at `searchAt`, or as soon after as nothing stands in its way.
    searching,  ///< The machine looks for known networks and tries them.
  };

  /// An access point of a known network.
  struct Candidate {
    RdNetwork network;
    RdNetworkProfile profile;
    std::optional<double> chosenAt;  ///< When a user has last chosen the network.

    bool needsAccount() const { return familyOf(profile.security) == SecurityFamily::enterprise; }
    /// Names what a user is asked about. Any number of network names may claim one Passpoint domain.
    SSID subject() const { return profile.isPasspoint ? copyOf(asBytes(profile.domainName)) : network.ssidData; }
  };

  struct Circumstances {
    TimePoint time;
    const Link& link;
    const std::optional<RdNetwork>& lastNetwork;  ///< The machine is on it, or was on it last.
    bool isJoinerBusy = false;
    bool maySearch = false;               ///< The settings allow it, and a network is known.
    std::optional<std::uint32_t> userID;  ///< The user at the machine, if they have an agent.
  };

  enum class Action {
    none,
    search,    ///< Find the known networks in range for `networksHeard`.
    join,      ///< Join the candidate with the secrets that are stored.
    ask,       ///< Ask the user for the candidate's password, for `userAnswered`.
    offer,     ///< Offer the user another way online.
    withdraw,  ///< Withdraw the offer.
    leave,     ///< Leave the network.
  };
  struct Decision {
    Action action = Action::none;
    std::optional<Candidate> candidate;
    bool mayAsk = false;       ///< The user may be asked if the 802.1X account for a join is missing or rejected.
    std::uint32_t userID = 0;  ///< The user to ask for a password.
  };

  /// Somebody wants the machine online, or the machine or its radio has come back.
  [[nodiscard]] Decision start(const Circumstances& now);
  /// A search may now find what the last one has not. This changes nothing for a machine that rests.
  [[nodiscard]] Decision retry(const Circumstances& now);
  /// Somebody wants the machine offline, or it sleeps.
  [[nodiscard]] Decision rest();
  /// The pause has ended, or the joiner has become idle.
  [[nodiscard]] Decision proceed(const Circumstances& now);
  [[nodiscard]] Decision linkChanged(const Link& before, const Circumstances& now);
  [[nodiscard]] Decision joinWillBegin(const Join& join, const Circumstances& now);
  [[nodiscard]] Decision joinEnded(const Join& join, const Outcome& outcome, const Circumstances& now);
  /// The last join has succeeded, and its client has then taken it back.
  [[nodiscard]] Decision joinRevoked(const Circumstances& now);
  /// There is no list if the radio has refused the search.
  [[nodiscard]] Decision networksHeard(std::optional<std::vector<Candidate>> networks, const Circumstances& now);
  /// This user has a new program that shows dialogs, and probably has just come to the machine.
  [[nodiscard]] Decision userCame(std::uint32_t userID, const Circumstances& now);
  [[nodiscard]] Decision userAnswered(std::uint32_t userID, const Outcome& outcome, const Circumstances& now);

  Phase phase() const { return phase_; }
  TimePoint searchAt() const { return searchAt_; }
  /// Tells whether this user has not answered yet for this network's password.
  bool isAsking(std::uint32_t userID, const SSID& ssid) const;

 private:
  void wait(TimePoint until);
  Decision tryNext(const Circumstances& now);
  void candidateFailed(const ErrorObject& failure, const Join& join, const Circumstances& now);
  Decision endSearch(const Circumstances& now);
  bool mayAsk(const Candidate& candidate, const Circumstances& now) const;

  Phase phase_ = Phase::resting;
  TimePoint searchAt_;
  int fruitlessSearches_ = 0;  ///< Counts from the last change.
  int shortLinks_ = 0;         ///< Counts the links in a row that were lost soon after their join.
  TimePoint joinedAt_;
  /// Counts how often in a row each network has refused the machine, or dropped it soon after the join. A try
  /// without the secret counts 0.
  std::map<SSID, int> failures_;
  /// What `failures_` gets if the present link is lost soon. It is empty unless the machine has chosen the network.
  std::pair<SSID, int> joined_;
  /// The machine was online, or on its way there, before the last join that somebody has asked for. It goes back if
  /// that join comes to nothing.
  bool isOnDetour_ = false;
  /// The machine has chosen its network, or is choosing it, without the accounts of the users, because nobody was
  /// logged in. A user who comes may change that choice, but not what somebody else has chosen.
  bool hasMissedUser_ = false;

  std::vector<Candidate> candidates_;                  ///< The last one is being tried.
  std::vector<Candidate> locked_;                      ///< Their passwords are missing or wrong. The best comes first.
  std::map<std::uint32_t, SSID> asked_;                ///< The open questions for passwords, by user.
  std::set<std::pair<std::uint32_t, SSID>> declined_;  ///< The users and what they were asked about.
};

}  // namespace standins::radiantd
