/*
 * Plays peers' Tandem sessions against alice, the machine under test, and watches when she leaves
 * her network and when she returns. Bob's and carol's indications are handed to her with `hear`,
 * while dave runs a daemon of his own that registers over the simulated radio. Timers run in
 * simulated time, so limits can be checked to the second. Two of them recur: five seconds until a
 * postponed decision is made, and 180 seconds of silence until a peer's hold on the network ends.
 */
#include <gmock/gmock.h>

#include "peerlinkdCore/Infrastructure/InfrastructureControls.h"
#include "testing/FennelTest.h"

namespace peerlink {
namespace {

namespace drvbus = platform::drvbus;
using FennelRetroMode = FennelTest;

TEST_F(FennelRetroMode, LeavesItsNetworkForAsLongAsAPeersTandemLasts) {
  collectAnalytics();
  switchOn();
  hear(bob, Indication::tandemStart);
  hear(bob, Indication::tandemStart);
  EXPECT_FALSE(alice.isOnNetwork());
  // Two starts still yield a single notice. `sent` hands over what has gone out since its last
  // call, so the later counts begin afresh.
  const auto told = sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer);
  ASSERT_EQ(told.size(), 2);
  EXPECT_EQ(Indication{told[0].umiOption}, Indication::recovery);  // Each peer of a new daemon is asked this once.
  EXPECT_EQ(Indication{told[1].umiOption}, Indication::disconnectedInfrastructureForRetroMode);
  EXPECT_EQ(analytics("TrafficRegistrationStart").at(0)["infraDisconnected"], true);
  const auto statistics = alice.withFennel([](auto& fennel) { return fennel.lowLatencyStatisticsDictionary(); });
  EXPECT_EQ(statistics["LL_STATS_INFRA_DISCONNECTED_FAILURE_COUNT"].integer<int>(), -1);
  EXPECT_EQ(statistics["LL_STATS_SAME_SSID"], false);

  // The peer is lost and comes back. It is asked every ten seconds to announce its registration again.
  lose(bob);
  hear(bob);
  hear(bob);
  EXPECT_EQ(sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer).size(), 1);
  simulation.runFor(10s);
  hear(bob);
  EXPECT_EQ(sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer).size(), 1);
  hear(bob, Indication::tandemStart);
  simulation.runFor(100s);
  // Hearing the peer after 100 seconds restarts the limit of 180 seconds of silence. Without this
  // frame, 200 silent seconds would have ended the registration.
  hear(bob);
  simulation.runFor(100s);
  EXPECT_FALSE(alice.isOnNetwork());

  hear(bob, Indication::tandemStop);
  EXPECT_TRUE(alice.isOnNetwork());
  EXPECT_EQ(alice.registrationCount(), 0);
}

TEST_F(FennelRetroMode, ABusyDriverDoesNotKeepAPeerFromHearingThatThisMachineHasLeftItsNetwork) {
  switchOn();
  hear(bob);
  alice.radio().recordRequests();
  // The `hear` above has used up the question for recovery before recording began, so the two
  // requests below are the refused notice and its repetition.
  alice.radio().refuse({.number = Request::fennelUMITransmitPeer, .times = 1});
  hear(bob, Indication::tandemStart);
  simulation.runFor(5s);
  const auto told = sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer);
  ASSERT_EQ(told.size(), 2);
  EXPECT_EQ(Indication{told[1].umiOption}, Indication::disconnectedInfrastructureForRetroMode);
}

TEST_F(FennelRetroMode, ANewDaemonLearnsOfTheSessionsThatPeersHadWithAKilledOne) {
  FennelNode dave{simulation, "dave", 149};
  switchOn();
  simulation.runFor(1s);
  const auto tandem = traffic("Tandem", alice.fennelAddress());
  dave.withFennel([&](FennelInterface& fennel) { fennel.setTrafficRegistration(tandem); });
  const auto leavesNetwork = [&] { return simulation.runUntil([&] { return !alice.isOnNetwork(); }, 3s); };
  EXPECT_TRUE(leavesNetwork());
  alice.startDaemon();
  EXPECT_TRUE(alice.isOnNetwork());
  const hopkit::PeerlinkFennelStateMonitor monitor{
      alice.client.queue,
      {.channelSequenceChanged = [&](const auto& slots) { news.push_back(textOf(slots.at(0).channelNumber)); }}};
  EXPECT_TRUE(leavesNetwork());
  EXPECT_EQ(news.at(0), "44");  // The link has been on all the time.
}

TEST_F(FennelRetroMode, StaysOffItsNetworkForEveryPeersTandem) {
  switchOn();
  for (const auto& leavesFirst : {bob, carol}) {
    for (const TimeInterval pause : {0s, 5s}) {
      SCOPED_TRACE(fmt::format("{} leaves first, {} after the start", leavesFirst, pause));
      hear(bob, Indication::tandemStart);
      simulation.runFor(pause);
      // Alice has already left for bob, so carol's start must take a hold of its own although
      // there is no network left to leave.
      hear(carol, Indication::tandemStart);
      hear(leavesFirst, Indication::tandemStop);
      simulation.runFor(5s);
      EXPECT_FALSE(alice.isOnNetwork());
      hear(bob, Indication::tandemStop);
      hear(carol, Indication::tandemStop);
      simulation.runFor(5s);
      EXPECT_TRUE(alice.isOnNetwork());
    }
  }
}

TEST_F(FennelRetroMode, APeersTandemKeepsTheMachineOffItsNetworkWhenInternetIsNoLongerShared) {
  const auto tellInfrastructure = [&](auto change) {
    alice.withFennel([&](FennelInterface& fennel) {
      // Stopping and restarting name the same reason, so the restart takes back that one alone.
      // The hold that bob's Tandem has taken in between must survive it.
      std::invoke(change, fennel.components->infraInterface, InfrastructureDisableReason::infrastructureRelayEnabled);
    });
  };
  switchOn();
  tellInfrastructure(&InfrastructureControls::stopInfrastructureConnectivity);
  simulation.runFor(1s);
  hear(bob, Indication::tandemStart);
  tellInfrastructure(&InfrastructureControls::restartInfrastructureConnectivity);
  simulation.runFor(5s);
  EXPECT_FALSE(alice.isOnNetwork());
  hear(bob, Indication::tandemStop);
  simulation.runFor(5s);
  EXPECT_TRUE(alice.isOnNetwork());
}

TEST_F(FennelRetroMode, WaitsForSteeringWhenThePeerIsOnTheSameNetwork) {
  switchOn();
  // Bob initiates, so his address goes first. With the two swapped the hash would not match, and
  // alice would leave at once.
  const auto hash = ssidHash(alice.ssid, bob, alice.fennelAddress());
  hear(bob, Indication::tandemStart, hash);
  simulation.runFor(3s);
  hear(bob, Indication::tandemStop);
  hear(bob, Indication::tandemStart, hash);
  // This is seven seconds after the first start but four after the second. A timer left over from
  // the first would have acted at five, so the stop must have cancelled it.
  simulation.runFor(4s);
  EXPECT_TRUE(alice.isOnNetwork());
  simulation.runFor(1s);
  EXPECT_FALSE(alice.isOnNetwork());
}

TEST_F(FennelRetroMode, JudgesATandemAgainThatStartsWhileTheMachineChangesItsNetwork) {
  const auto isOnNetworkAfter = [&](TimeInterval time) {
    simulation.runFor(time);
    return alice.isOnNetwork();
  };
  switchOn();
  for (const bool isSameNetwork : {false, true}) {
    SCOPED_TRACE(isSameNetwork);
    alice.radio().leave();
    hear(bob, Indication::tandemStart,
         isSameNetwork ? std::optional{ssidHash(alice.ssid, bob, alice.fennelAddress())} : std::nullopt);
    // The join at four seconds precedes the first judgement at five. Nine seconds after the start
    // a machine on another network has therefore left, while one on the peer's network waits until
    // ten, and has left by eleven.
    simulation.runFor(4s);
    alice.radio().join(alice.ssid);
    EXPECT_EQ(isOnNetworkAfter(5s), isSameNetwork);  // Both then have another five seconds to be steered.
    EXPECT_FALSE(isOnNetworkAfter(2s));
    hear(bob, Indication::tandemStop);
    simulation.runFor(1s);
  }
}

TEST_F(FennelRetroMode, AnalyticsCountATandemOfAMachineWithoutANetworkOnce) {
  collectAnalytics();
  switchOn();
  alice.radio().leave();
  hear(bob, Indication::tandemStart);
  // This leaves time for the start to be judged again, which must not send a second event.
  simulation.runFor(20s);
  EXPECT_EQ(analytics("TrafficRegistrationStart").size(), 1);
}

TEST_F(FennelRetroMode, JudgesATandemAgainThatStartsWhileThePeerChangesItsNetwork) {
  switchOn();
  auto event = fennelFrameFrom(bob);
  event.frame.attributes.push_back({FennelActionFrame::DataPathState{.unicastOptions = Indication::tandemStart}});
  deliver(event);
  hear(bob, Indication::tandemStart);  // It has joined another network by now.
  // The repeated start does not cut the wait short. The decision falls at its end, with the
  // network that the peer reports by then.
  EXPECT_TRUE(alice.isOnNetwork());
  simulation.runFor(5s);
  EXPECT_FALSE(alice.isOnNetwork());
}

TEST_F(FennelRetroMode, APeersTandemLeavesAMachineOnTheirCommon6GHzNetwork) {
  FennelNode dave{simulation, "dave"};
  for (auto* node : {&alice, &dave}) {
    node->radio().putNetwork({.ssid = "Attic", .bssid = {6}, .channel = 37, .is6GHz = true});
    node->radio().join("Attic");
  }
  switchOn();
  dave.withFennel([&](auto& fennel) { fennel.setTrafficRegistration(traffic("Tandem", alice.fennelAddress())); });
  simulation.runFor(6s);
  // Without this check the test would also pass if dave's start had not arrived at all.
  EXPECT_EQ(alice.registrationCount(), 1);
  EXPECT_TRUE(alice.isOnNetwork());
}

TEST_F(FennelRetroMode, TheNetworkComesBackHoweverRetroModeEnds) {
  // `wait` tells how long the network stays away after the happening. For 180 seconds it must be
  // absent up to 179 and back by 181, while 0 allows two seconds in all.
  const struct {
    std::function<void()> happening;
    TimeInterval wait;
  } endings[] = {
      {[&] { lose(bob); }, 180s},
      {[] {}, 180s},  // The peer falls silent, and the driver's report of that is dropped.
      {[&] { clear(traffic("Tandem", bob)); }, 0s},
      {[&] { alice.startDaemon(); }, 0s},
  };
  for (const auto& ending : endings) {
    SCOPED_TRACE(&ending - endings);
    switchOn();
    hear(bob, Indication::tandemStart);
    ASSERT_FALSE(alice.isOnNetwork());
    ending.happening();
    if (ending.wait > 0s) {
      EXPECT_FALSE(simulation.runUntil([&] { return alice.isOnNetwork(); }, ending.wait - 1s));
    }
    simulation.runFor(2s);
    ASSERT_TRUE(alice.isOnNetwork());
    EXPECT_EQ(alice.registrationCount(), 0);
  }
}

TEST_F(FennelRetroMode, TheNetworkComesBackWhileTheLinkIsSuspended) {
  switchOn();
  hear(bob, Indication::tandemStart);
  call(&FennelInterface::suspend);
  // A lost peer otherwise keeps its hold for 180 seconds. On a suspended link it cannot return, so
  // the hold ends at once.
  lose(bob);
  EXPECT_TRUE(alice.isOnNetwork());
}

TEST_F(FennelRetroMode, APeersTandemOutlivesARecreatedInterfaceWhoseDriverIsBusyAtFirst) {
  switchOn();
  hear(bob, Indication::tandemStart);
  const auto address = alice.fennelAddress();
  alice.radio().removeInterface(Role::fennel);
  simulation.settle();
  alice.radio().refuse({.number = Request::fennelPeerTrafficRegistration, .times = 1});
  alice.radio().restoreInterface(Role::fennel);
  // `runUntil` looks throughout the ten seconds, so even a brief return to the network would fail
  // here, which a single look at the end could miss.
  EXPECT_FALSE(simulation.runUntil([&] { return alice.isOnNetwork(); }, 10s));
  EXPECT_EQ(alice.fennelAddress(), address);
}

TEST_F(FennelRetroMode, APeersTandemOutlivesAMomentWithoutPower) {
  switchOn();
  hear(bob, Indication::tandemStart);
  call(&FennelInterface::updatedPowerState, false);
  simulation.runFor(2s);
  EXPECT_TRUE(alice.isOnNetwork());

  call(&FennelInterface::updatedPowerState, true);
  alice.radio().recordRequests();
  hear(bob);  // It has noticed nothing, and announces its registration again only when asked.
  const auto asked = sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer);
  ASSERT_EQ(asked.size(), 1);
  EXPECT_EQ(Indication{asked[0].umiOption}, Indication::recovery);
  hear(bob, Indication::tandemStart);
  EXPECT_FALSE(alice.isOnNetwork());
  hear(bob, Indication::tandemStop);
  EXPECT_TRUE(alice.isOnNetwork());
}

TEST_F(FennelRetroMode, APeersTandemReturnsWhenTheUserHasSwitchedWiFiOffAndOn) {
  FennelNode dave{simulation, "dave", 149};
  switchOn();
  simulation.runFor(1s);
  dave.withFennel([&](auto& fennel) { fennel.setTrafficRegistration(traffic("Tandem", alice.fennelAddress())); });
  // Each round first checks what the switching in the round before has led to. The third is there
  // to judge the second, in which dave was out of range while Wi-Fi went off and on, and came back
  // afterwards.
  for (const bool isPeerAway : {false, true, false}) {
    simulation.runFor(3s);
    EXPECT_FALSE(alice.isOnNetwork());
    dave.radio().configure([&](auto& radio) { radio.isInRange = !isPeerAway; });
    simulation.runFor(12s);
    for (const bool isOn : {false, true}) {
      alice.radio().setPower(isOn);
      simulation.runFor(1s);
    }
    dave.radio().configure([](auto& radio) { radio.isInRange = true; });
  }
}

}  // namespace
}  // namespace peerlink
