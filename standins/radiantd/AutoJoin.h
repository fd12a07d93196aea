#pragma once

#include "standins/radiantd/ANQPCache.h"
#include "standins/radiantd/AutoJoinPolicy.h"
#include "standins/radiantd/HotspotOffers.h"

namespace standins::radiantd {

/// Gets the machine onto a known network, as `AutoJoinPolicy` decides.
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

  // The policy tells what each of these events means.
  void start() { carryOut(policy_.start(circumstances())); }
  void retry() { carryOut(policy_.retry(circumstances())); }
  void rest() { carryOut(policy_.rest()); }
  void proceed() { carryOut(policy_.proceed(circumstances())); }
  void linkChanged(const Link& before) { carryOut(policy_.linkChanged(before, circumstances())); }
  void joinWillBegin(const Join& join) { carryOut(policy_.joinWillBegin(join, circumstances())); }
  void joinEnded(const Join& join, const Outcome& outcome) {
    carryOut(policy_.joinEnded(join, outcome, circumstances()));
  }
  void joinRevoked() { carryOut(policy_.joinRevoked(circumstances())); }
  void userCame(std::uint32_t userID) { carryOut(policy_.userCame(userID, circumstances())); }

  /// Tells whether the daemon waits for this user's agent to join this network.
  bool hasInvited(std::uint32_t userID, const SSID& ssid) const { return policy_.isAsking(userID, ssid); }

 private:
  using Policy = AutoJoinPolicy;

  Policy::Circumstances circumstances() const;
  void carryOut(const Policy::Decision& decision);

  void search();
  /// Gives the strongest networks that only their operators can show to be known ones. They are asked from the end, so
  /// that a full cache loses the answers of the weakest first.
  std::vector<RdNetwork> withUnknownOperator(std::vector<RdNetwork> networks) const;
  void queryOperators(std::vector<RdNetwork> networks, std::vector<RdNetwork> unasked);
  std::vector<Policy::Candidate> knownAmong(const std::vector<RdNetwork>& networks) const;
  void join(const Policy::Candidate& candidate, bool mayAsk);
  void ask(std::uint32_t userID, const RdNetwork& network);

  const SerialQueue queue_;
  const DaemonMembers daemon_;
  Policy policy_;
  Timer pause_;
  std::uint64_t stepCount_ = 0;  ///< Numbers the searches and the joins.
};

}  // namespace standins::radiantd
