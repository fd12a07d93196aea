/*
 * Tests the coordinator against a Fennel link that only records its calls and can refuse them,
 * with queues run by a simulation. Most tests pass a step to `together`, which sends its requests
 * as one block, lets the simulation settle and gives back the calls that the link saw. The answers
 * to clients are collected beside them as short texts. The last test makes random requests
 * instead, and checks after each round that requests match answers and that the links match the
 * table.
 */
#include "peerlinkdCore/Activities/P2PActivityCoordinator.h"

#include <random>
#include <set>

#include <gmock/gmock.h>

#include "PeerFabric/Errors/WiFiError.h"
#include "peerlinkdCore/Components/FennelActivityControls.h"
#include "peerlinkdCore/Components/NANActivities.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"
#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"
#include "testing/Seeds.h"

namespace peerlink {
namespace {

using testing::ElementsAre, testing::IsEmpty, testing::UnorderedElementsAre;
using Traffic = hopkit::FennelTrafficRegistrationConfiguration;
using Transaction = hopkit::PeerlinkSPITransactionType;

// The client's error object keeps this status as its code, so a refusal by the link reads "=16" in
// the answers.
constexpr std::int32_t refusedByDriver = 16;

// Options are no part of an activity's key, so all of these are one registration. The tests use
// the number to tell which request's configuration reached the link.
Traffic tandem(std::uint64_t options = 0) { return {"Tandem", {{2, 0, 0, 0, 0, 1}}, options}; }

/// Notes each call, and what is in force as a result.
struct RecordingFennel final : FennelActivityControls {
  void reserveTrafficRegistrations(const Traffic& traffic) override { change("reserve", traffic.uniqueIdentifier); }
  void unreserveTrafficRegistrations(const Traffic& traffic) override { undo("unreserve", traffic.uniqueIdentifier); }
  void setTrafficRegistration(const Traffic& traffic) override { change(call("set", traffic), name(traffic)); }
  void updateTrafficRegistration(const Traffic& traffic) override { change(call("update", traffic), name(traffic)); }
  void clearTrafficRegistration(const Traffic& traffic) override { undo(call("clear", traffic), name(traffic)); }
  void beginTransaction(Transaction type) override { change("begin", hopkit::description(type)); }
  void endTransaction(Transaction type) override { undo("end", hopkit::description(type)); }
  void suspend() override { change("suspend", "suspension"); }
  void resume() override { undo("resume", "suspension"); }

  static std::string name(const Traffic& traffic) { return traffic.uniqueIdentifier + textOf(traffic.peerAddress); }
  static std::string call(std::string_view verb, const Traffic& traffic) {
    return fmt::format("{} {}", verb, traffic.options);
  }

  // The call is noted before it can throw, so refused calls show up in `calls` too. A refused
  // change adds nothing, and what an earlier call put in force stays.
  void change(const std::string& call, const std::string& activity) {
    calls.push_back(call);
    if (refuses(call)) throw WiFiError::morvane80211(refusedByDriver);
    inForce.insert(activity);
  }

  // The entry goes even if the call is then refused, because the coordinator also drops an
  // activity whose end was refused.
  void undo(const std::string& call, const std::string& activity) {
    inForce.erase(activity);
    calls.push_back(call);
    if (refuses(call)) throw WiFiError::morvane80211(refusedByDriver);
  }

  std::function<bool(const std::string&)> refuses = [](const std::string&) { return false; };
  std::vector<std::string> calls;
  std::set<std::string> inForce;
};

class Coordinator : public testing::Test {
 protected:
  explicit Coordinator(std::uint64_t seed = 1) : simulation{seed} {}

  /// All requests of `step` reach the coordinator before the link answers any. The result is what the link was asked.
  std::vector<std::string> together(const std::function<void()>& step) {
    // Both records start afresh, so expectations after a step concern that step alone.
    fennel.calls.clear();
    answers.clear();
    p2pMain().runAndWait(step);
    simulation.settle();
    return fennel.calls;
  }

  // Success is noted as 0: a request "a1" gives "a1=0" when it succeeds and "a1=16" when the
  // driver refuses it.
  auto noting(std::string request) {
    return [this, request](const std::optional<platform::ErrorObject>& error) {
      answers.push_back(fmt::format("{}={}", request, error ? error->code : 0));
    };
  }
  std::string nameOf(const ActivityClient& client) const { return client == a ? "a" : "b"; }
  void set(const ActivityClient& client, const Traffic& traffic) {
    coordinator.updateTrafficRegistration(traffic, client, noting(nameOf(client) + textOf(traffic.options)));
  }
  void clear(const ActivityClient& client, const Traffic& traffic = tandem()) {
    coordinator.clearTrafficRegistration(traffic, client, noting(nameOf(client) + "-"));
  }
  // Only a call with exactly this text is refused, for instance "set 1". The rule stays for later
  // steps until another one replaces it.
  void refuse(std::string refused) {
    fennel.refuses = [refused](const std::string& call) { return call == refused; };
  }

  platform::Simulation simulation;
  platform::LogCapture log;
  RecordingFennel fennel;
  bool hasFennel = true;
  std::vector<bool> vidcasting;
  std::vector<std::string> answers;
  const ActivityClient a = MsgportSession::internal("a"), b = MsgportSession::internal("b");
  NANActivities nan;
  // This comes last, so it is destroyed before the links and records that its callbacks refer to.
  P2PActivityCoordinator coordinator{{.nan = nan, .fennel = [this] { return hasFennel ? &fennel : nullptr; }},
                                     [this](bool isOn) { vidcasting.push_back(isOn); }};
};

// The clear has other options and no IPv6 address, yet finds the registration. The link is told
// only at the last clear, and gets the options in force, 1, not the 8 of the request.
TEST_F(Coordinator, AClearFindsItsRegistrationByServiceAndMACAddress) {
  EXPECT_THAT(together([&] { set(a, tandem(1)), set(b, tandem(1)); }), ElementsAre("set 1"));
  auto other = tandem(8);
  other.peerAddress.ipv6LinkLocalAddress = {};
  EXPECT_THAT(together([&] { clear(a, other), clear(b, other); }), ElementsAre("clear 1"));
  EXPECT_THAT(answers, ElementsAre("a-=0", "b-=0"));
  EXPECT_EQ(coordinator.activityCount(), 0);
}

// Deskspan without a peer succeeds and holds nothing. Clearing an unknown registration fails with
// 2 if it names a peer, and succeeds if it does not.
TEST_F(Coordinator, RequestsThatNeverReachTheLink) {
  EXPECT_THAT(together([&] { set(a, {"Deskspan"}), clear(a, tandem()), clear(b, {"Tandem"}); }), IsEmpty());
  EXPECT_THAT(answers, ElementsAre("a0=0", "a-=2", "b-=0"));
  // Without a Fennel link the request still succeeds, and only the log tells that nothing was
  // sent.
  hasFennel = false;
  together([&] { set(a, tandem()); });
  EXPECT_THAT(answers, ElementsAre("a0=0"));
  EXPECT_TRUE(log.contains("because there is no Fennel interface"));
}

TEST_F(Coordinator, ChangingOptionsGivesAHolderNoSecondReference) {
  together([&] { set(a, tandem(1)); });
  // Client a asks twice with different options and so still has one hold. One clear releases it,
  // and the link hears nothing because b holds on.
  EXPECT_THAT(together([&] { set(a, tandem(2)), set(b, tandem(1)); }), ElementsAre("update 2", "update 1"));
  EXPECT_THAT(together([&] { clear(a); }), IsEmpty());
  auto onOtherChannel = tandem(1);
  onOtherChannel.preferredChannel = 149;
  // Only the channel differs here. That is enough for an update, which reads "update 1" because
  // the recorded text has just the options.
  EXPECT_THAT(together([&] { set(b, onOtherChannel); }), ElementsAre("update 1"));
  EXPECT_THAT(together([&] { clear(b); }), ElementsAre("clear 1"));
}

TEST_F(Coordinator, AHoldCountsAlsoWhileItsOptionsAreStillOnTheirWay) {
  together([&] { set(a, tandem(1)); });
  // The first request changes a's options from 1 to 2. The second asks for what is already on its
  // way, so it counts as another hold, and two clears are needed.
  together([&] { set(a, tandem(2)), set(a, tandem(2)); });
  EXPECT_THAT(together([&] { clear(a); }), IsEmpty());
  EXPECT_THAT(together([&] { clear(a); }), ElementsAre("clear 2"));

  together([&] { set(a, tandem(1)); });
  // This refuses only the next call; the flag lives on inside the stored function.
  fennel.refuses = [isFirst = true](const std::string&) mutable { return std::exchange(isFirst, false); };
  // The refused request leaves b no hold, the second gives it one, and the third only changes that
  // hold's options. So b's second clear fails with 2.
  together([&] { set(b, tandem(2)), set(b, tandem(2)), set(b, tandem(3)); });
  EXPECT_THAT(answers, ElementsAre("b2=16", "b2=0", "b3=0"));
  together([&] { clear(b), clear(b), clear(a); });
  EXPECT_THAT(answers, ElementsAre("b-=0", "b-=2", "a-=0"));
}

TEST_F(Coordinator, AFailedChangeKeepsTheRegistrationAndTakesBackOnlyWhatItGained) {
  together([&] { set(a, tandem(1)); });
  refuse("update 2");
  // One refused update fails both requests that wait for it. Client a keeps the hold it had, with
  // options 1 in force, while b ends up with none.
  together([&] { set(a, tandem(2)), set(b, tandem(2)); });
  EXPECT_THAT(answers, ElementsAre("a2=16", "b2=16"));
  together([&] { EXPECT_EQ(coordinator.activeTrafficRegistrations().at(0).options, 1); });
  EXPECT_TRUE(coordinator.settingsHeldBy(a, tandem()));
  EXPECT_FALSE(coordinator.settingsHeldBy(b, tandem()));

  // Options 2 are still refused, but the failure does not spoil b's next request, which gets
  // through with 3. Hence b alone holds the registration once a has cleared it.
  together([&] { set(b, tandem(2)), set(b, tandem(3)), clear(a); });
  EXPECT_THAT(answers, ElementsAre("b2=16", "b3=0", "a-=0"));
  EXPECT_THAT(together([&] { clear(b); }), ElementsAre("clear 3"));
}

TEST_F(Coordinator, OptionsThatComeDuringTheActivationAreSentAfterIt) {
  EXPECT_THAT(together([&] { set(a, tandem(1)), set(b, tandem(2)), set(b, tandem(3)); }),
              ElementsAre("set 1", "update 2", "update 3"));
  EXPECT_THAT(answers, ElementsAre("a1=0", "b2=0", "b3=0"));
  // The clear carries the options in force, 3, and not the 9 that b names. The request that
  // follows waits for the clear to finish and then starts the registration anew.
  EXPECT_THAT(together([&] { clear(a), clear(b, tandem(9)), set(b, tandem(4)); }), ElementsAre("clear 3", "set 4"));
  together([&] { clear(b); });

  // Nothing revives what has been released.
  EXPECT_THAT(together([&] { set(a, tandem(1)), set(a, tandem(2)), clear(a); }),
              ElementsAre("set 1", "update 2", "clear 2"));
}

// The clear arrives while the start is still open. Nothing is on after the refusal, which is what
// the client wanted, so it gets 0.
TEST_F(Coordinator, AClearThatWaitsForARefusedStartSucceeds) {
  refuse("set 1");
  together([&] { set(a, tandem(1)), clear(a); });
  EXPECT_THAT(answers, ElementsAre("a1=16", "a-=0"));
}

// All 50,000 requests arrive before the link's first answer. Answering each one from within the
// one before would nest calls that deep.
TEST_F(Coordinator, AnyNumberOfRequestsMayWaitForOneSwitch) {
  constexpr std::size_t count = 50'000;
  together([&] {
    for (std::size_t request = 0; request < count; ++request) set(a, tandem());
  });
  EXPECT_EQ(std::ranges::count(answers, "a0=0"), count);
}

TEST_F(Coordinator, WhatAnotherClientAsksForDoesNotMakeAChangeOfOptionsASecondHold) {
  // When a asks for 2, that is already what b has requested, but a's own last request was for 1.
  // The comparison must be with a's own settings, or a would need two clears.
  together([&] { set(a, tandem(1)), set(b, tandem(2)), set(a, tandem(2)); });
  EXPECT_THAT(together([&] { clear(a), clear(b); }), ElementsAre("clear 2"));
}

TEST_F(Coordinator, ARegistrationThatTheLinkEndsIsClearedOnlyIfAnOperationCrossedTheEnd) {
  together([&] { set(a, tandem(1)); });
  // The link has already dropped the registration, so it is not asked to clear it.
  EXPECT_THAT(together([&] { coordinator.endActivity(tandem()); }), IsEmpty());
  together([&] { set(a, tandem(1)); });
  // The update may reach the link after its end and bring the registration back, so a clear has to
  // follow it. Only then does b's new registration start.
  EXPECT_THAT(together([&] { set(a, tandem(2)), coordinator.endActivity(tandem()), set(b, tandem(3)); }),
              ElementsAre("update 2", "clear 2", "set 3"));
  EXPECT_THAT(answers, ElementsAre("a2=3", "b3=0"));
}

TEST_F(Coordinator, AHoldThatFollowsTheEndAtOnceGetsItsOwnAnswer) {
  refuse("set 2");
  together([&] {
    // The end of the first registration runs this completion, which registers again while
    // `endActivity` is still at work. The new activity must get the refusal of "set 2", not the
    // answer to the first "set 1".
    coordinator.updateTrafficRegistration(tandem(1), a, [&](const auto&) { set(a, tandem(2)); });
    coordinator.endActivity(tandem());
  });
  EXPECT_THAT(answers, ElementsAre("a2=16"));
  EXPECT_EQ(coordinator.activityCount(), 0);
}

TEST_F(Coordinator, ClearingAssistedDiscoveryWithoutAPeerEndsAllOfItsRegistrations) {
  // The peer's last byte is also used as the options, so each recorded call tells which
  // registration it was for. A peer of 0 makes the address empty.
  const auto assisted = [](std::uint8_t peer) { return Traffic{"AssistedDiscovery", {{0, 0, 0, 0, 0, peer}}, peer}; };
  together([&] { set(a, assisted(1)), set(b, assisted(2)), set(b, tandem(9)); });
  // The clear by a also ends b's registration of this service, but b's Tandem stays. The order of
  // the calls is that of the keys in the table.
  EXPECT_THAT(together([&] { clear(a, assisted(0)); }), ElementsAre("clear 1", "clear 2"));
  EXPECT_THAT(answers, ElementsAre("a-=0"));
}

TEST_F(Coordinator, TheInfrastructureLinkHearsOfEachVidcastStreamOnce) {
  const auto stream = [](std::uint64_t options) { return Traffic{"Vidcast", {}, options}; };
  refuse("set 1");
  // A start that fails must not be reported at all.
  together([&] { set(a, stream(1)); });
  EXPECT_THAT(vidcasting, IsEmpty());
  refuse("clear 5");
  together([&] { set(a, stream(3)); });
  // The stream goes on with other options, so there is no second report.
  together([&] { set(a, stream(5)); });
  // After a refused clear the link is asked once more. When that is refused too, the stream still
  // counts as ended, and the next one is reported as new.
  EXPECT_THAT(together([&] { clear(a, stream(0)); }), ElementsAre("clear 5", "clear 5"));
  together([&] { set(a, stream(1)); });
  together([&] { coordinator.endActivity(stream(1)); });
  EXPECT_THAT(vidcasting, ElementsAre(true, false, true, false));
}

TEST_F(Coordinator, NANAloneCarriesTheRelayTransactionAndFennelAllOthers) {
  refuse("begin");
  std::vector<PeerlinkError> codes;
  EXPECT_THAT(together([&] {
                for (const auto type : {Transaction::meetwire, Transaction::infraRelayMACAddressInUse})
                  coordinator.beginTransaction(type, a, [&](PeerlinkError code) { codes.push_back(code); });
              }),
              ElementsAre("begin"));
  // The refusal hits only the Fennel transaction, whose client gets `unavailable`. The order is
  // left open because the two links answer independently.
  EXPECT_THAT(codes, UnorderedElementsAre(PeerlinkError::unavailable, PeerlinkError::success));
  EXPECT_TRUE(nan.isDataAddressInUse());
}

TEST_F(Coordinator, TerminationAndTheEndOfAClientSwitchEveryKindOffAndAnswerNobody) {
  const auto holdAll = [&] {
    coordinator.beginTransaction(Transaction::meetwire, a, [](PeerlinkError) {});
    set(a, tandem());
    coordinator.reserveTrafficRegistrations({"Tandem"}, a, noting("reserve"));
    coordinator.setFennelSuspendedState(true, a, noting("suspend"));
  };
  together(holdAll);
  // The suspension goes first here, while `releaseAll` below starts with the registration. Each
  // expected list follows the order of kinds in the method it tests.
  EXPECT_THAT(together([&] { coordinator.deactivateAllActivities(); }),
              ElementsAre("resume", "unreserve", "clear 0", "end"));
  EXPECT_THAT(answers, IsEmpty());

  together(holdAll);
  EXPECT_THAT(together([&] { coordinator.releaseAll(a); }), ElementsAre("clear 0", "resume", "unreserve", "end"));
  EXPECT_THAT(answers, IsEmpty());
}

TEST_F(Coordinator, RefusesWhatTheDriverWouldReadDifferently) {
  // The second name has a NUL inside, so a reader of C strings would take it for "Tandem". A
  // channel of 65536 would turn into 0 in 16 bits.
  for (const auto& traffic : std::vector<Traffic>{{std::string(128, 'x')},
                                                  {std::string{"Tandem\0x", 8}},
                                                  {.uniqueIdentifier = "Tandem", .preferredChannel = 65536},
                                                  {.uniqueIdentifier = "Tandem", .secondaryPreferredChannel = 65536}}) {
    EXPECT_THAT(together([&] { set(a, traffic); }), IsEmpty());
    EXPECT_THAT(answers, ElementsAre("a0=2"));
  }
}

// One seed drives both the simulation's queues and the test's random choices.
struct RandomActivities : Coordinator, testing::WithParamInterface<std::uint64_t> {
  RandomActivities() : Coordinator{GetParam()} {}
};

TEST_P(RandomActivities, EveryRequestIsAnsweredOnceAndNothingIsLeft) {
  std::mt19937_64 random{GetParam()};
  // About one call in four is refused, clears and resumes included.
  fennel.refuses = [&](const std::string&) { return random() % 4 == 0; };
  const auto doomed = MsgportSession::internal("doomed");
  std::size_t requests = 0, answered = 0;

  const auto act = [&] {
    const auto client = std::array{a, b, doomed}[random() % 3];
    const auto traffic = random() % 2 == 0 ? tandem(random() % 3) : Traffic{"Vidcast", {}, random() % 3};
    const auto counting = [&] {
      // This client may go at any moment, after which its completions need not run. Its requests
      // therefore weigh 0 in both sums.
      const std::size_t weight = client == doomed ? 0 : 1;
      requests += weight;
      return [&answered, weight](const auto&) { answered += weight; };
    };
    const auto transaction = random() % 2 == 0 ? Transaction::meetwire : Transaction::infraRelayMACAddressInUse;
    switch (random() % 10) {
      case 0:
        return coordinator.setFennelSuspendedState(random() % 2 == 0, client, counting());
      case 1:
        return coordinator.releaseAll(doomed);
      case 2:
        // The link ends the registration on its own queue and tells the coordinator afterwards, so
        // that other requests can cross the news. The traffic is copied because `act` has returned
        // by then.
        return fennelMain().async([&, traffic] {
          fennel.inForce.erase(RecordingFennel::name(traffic));
          p2pMain().async([&, traffic] { coordinator.endActivity(traffic); });
        });
      case 3:
      case 4:
        return coordinator.clearTrafficRegistration(traffic, client, counting());
      case 5:
        return coordinator.beginTransaction(transaction, client, counting());
      case 6:
        return coordinator.endTransaction(transaction, client, counting());
      default:
        return coordinator.updateTrafficRegistration(traffic, client, counting());
    }
  };
  for (int round = 0; round < 30; ++round) {
    // Each step is queued on its own, unlike in `together`, so link answers may arrive between
    // them.
    for (auto steps = random() % 12; steps > 0; --steps) p2pMain().async(act);
    simulation.settle();
    ASSERT_EQ(answered, requests);
    // Each activity in the table must have its counterpart on a link. The relay transaction is
    // held by NAN and not by Fennel, so it is added as 1.
    ASSERT_EQ(fennel.inForce.size() + (nan.isDataAddressInUse() ? 1 : 0), coordinator.activityCount());
  }
  together([&] { coordinator.releaseAll(a), coordinator.releaseAll(b), coordinator.releaseAll(doomed); });
  EXPECT_THAT(fennel.inForce, IsEmpty());
  EXPECT_FALSE(nan.isDataAddressInUse());
  EXPECT_EQ(coordinator.activityCount(), 0);
  // Reports are made only on a change and start from off, so equal counts mean that the last one
  // said off.
  EXPECT_EQ(std::ranges::count(vidcasting, true), std::ranges::count(vidcasting, false));
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomActivities, seeds(20));

}  // namespace
}  // namespace peerlink
