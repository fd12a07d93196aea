/*
 * Drives the traffic registrations of a simulated machine, alice, from both sides: client calls
 * such as set and clear, and frames that neighbors seem to send through hear and lose. The outcome
 * is read from the requests that reached the driver, from the neighbor entries and from the
 * registration count. Reading the sent requests also takes them away, so each check covers what
 * was sent since the one before. Time passes as the simulation runs, which lets the tests cross
 * limits of several minutes.
 */
#include <gmock/gmock.h>

#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"
#include "frameworks/hopkit/PeerlinkUIAgent.h"
#include "standins/radio/Air/Air.h"
#include "testing/FennelTest.h"

namespace peerlink {
namespace {

namespace drvbus = platform::drvbus;
using platform::Dictionary;
using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;
using FennelRegistrations = FennelTest;

// The driver accepts the registration before the neighbor entry fails for want of the companion
// interface. The set must then withdraw it again, or the driver would hold a registration that the
// daemon does not count.
TEST_F(FennelRegistrations, AStreamWhosePeerCannotBePostedOnTheCompanionIsTakenBack) {
  switchOn();
  alice.radio().removeInterface(Role::fennelCompanion);
  EXPECT_NE(set(traffic("Vidcast", bob)), "");
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Vidcast 1", "-Vidcast 1"));
  EXPECT_EQ(alice.registrationCount(), 0);
}

// RemoteCamera reaches the driver under the name Tandem, so it meets the same conflicts with other
// streams as a Tandem would.
TEST_F(FennelRegistrations, ARemoteCameraRunsAsTandemAndKeepsOtherStreamsAway) {
  collectAnalytics();
  switchOn();
  ASSERT_EQ(set(traffic("RemoteCamera", bob)), "");
  const auto record = sent<TrafficRecord>(Request::fennelPeerTrafficRegistration).at(0);
  EXPECT_STREQ(record.unique_id, "Tandem");
  // The ifname field carries a hash of the network name and both addresses here, not the name of
  // an interface.
  EXPECT_EQ(platform::loadPrefix<WiFiAddress>(record.ifname), ssidHash(alice.ssid, alice.fennelAddress(), bob));
  EXPECT_THAT(alice.infrastructureHolds(), ElementsAre(sigbase::SgbActivity::Type::linkRecoveryDisabled));

  // The set, the reservation and the query all meet the conflict, yet two rejections are recorded
  // for the three calls. Nothing goes to the driver, because a conflict is found before it is
  // asked.
  EXPECT_THAT(set(traffic("Vidcast", carol)), HasSubstr("Cannot start Vidcast"));
  EXPECT_NE(call(&FennelInterface::reserveTrafficRegistrations, traffic("Vidcast")), "");
  EXPECT_EQ(alice.withFennel([](auto& fennel) { return fennel.queryVidcastConnectivity(carol); }), 16);
  EXPECT_THAT(sentRegistrations(), IsEmpty());
  EXPECT_EQ(analytics("ServiceRejection").size(), 2);

  // Neither a repetition nor other options make a second registration.
  ASSERT_EQ(set(traffic("RemoteCamera", bob)), "");
  EXPECT_EQ(neighborsOn("lowlat0"), 1);
  // The clear carries other options than the set did, and still finds the registration: the
  // service and the peer identify it, the options do not.
  ASSERT_EQ(clear(traffic("RemoteCamera", bob, 2)), "");
  EXPECT_EQ(neighborsOn("lowlat0"), 0);
  EXPECT_EQ(alice.withFennel([](auto& fennel) { return fennel.queryVidcastConnectivity(carol); }), 0);
  EXPECT_EQ(alice.registrationCount(), 0);
  EXPECT_THAT(alice.infrastructureHolds(), IsEmpty());
  EXPECT_EQ(analytics("TrafficRegistrationStop").size(), 1);
  EXPECT_EQ(analytics("LowLatencyStatistics").size(), 1);
}

TEST_F(FennelRegistrations, AParkedRegistrationReturnsWithItsPeerOrIsWithdrawn) {
  switchOn();
  hear(bob);
  set(traffic("Vidcast", bob));
  lose(bob);
  EXPECT_EQ(neighborsOn("lowlat0"), 0);
  // An update of a parked registration stays within the daemon. The driver hears of the
  // registration again when the peer does.
  call(&FennelInterface::updateTrafficRegistration, traffic("Vidcast", bob, 2));
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Vidcast 1"));

  // Four frames bring two requests: one is refused, the next is accepted. The remaining frames
  // bring none, because the registration is then no longer parked.
  alice.radio().refuse({.number = Request::fennelPeerTrafficRegistration, .times = 1});
  for (int frame = 0; frame < 4; ++frame) hear(bob);
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Vidcast 1", "+Vidcast 1"));
  EXPECT_EQ(neighborsOn("lowlat0"), 1);

  // A peer that indicates recovery has the active registration sent again. The plain frame after
  // it adds nothing, so two frames make one request.
  hear(bob, Indication::recovery);
  hear(bob);
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Vidcast 1"));

  // While the neighbor entry cannot be posted, the driver keeps the registration.
  lose(bob);
  alice.radio().removeInterface(Role::fennelCompanion);
  hear(bob);
  // No withdrawal follows here, unlike after a set that fails for the same reason. The
  // registration stays parked and can still return.
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Vidcast 1"));

  // Losing the peer sent no withdrawal to the driver, so clearing the parked registration has to
  // send it.
  lose(bob);
  clear(traffic("Vidcast", bob));
  EXPECT_THAT(sentRegistrations(), ElementsAre("-Vidcast 1"));
}

TEST_F(FennelRegistrations, AParkedRegistrationWaitsInSilenceForAConflictToEnd) {
  collectAnalytics();
  switchOn();
  hear(bob);
  set(traffic("Tandem", bob));
  lose(bob);
  hear(carol, Indication::realtimeVidcastStart);
  // This discards the requests made so far, so that the check below sees only those caused by the
  // frames of bob.
  sentRegistrations();
  // Each of these frames is an occasion to recover, and the vidcast of carol stands in the way. A
  // refused recovery must leave no trace, or a long conflict would fill the log and the analytics
  // at the pace of the frames.
  for (int frame = 0; frame < 3; ++frame) hear(bob);
  EXPECT_FALSE(log.contains("Rejecting") || log.contains("Failed to recover"));
  EXPECT_THAT(analytics("ServiceRejection"), IsEmpty());
  EXPECT_THAT(sentRegistrations(), IsEmpty());
  hear(carol, Indication::realtimeVidcastStop);
  hear(bob);
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Tandem 1"));
}

TEST_F(FennelRegistrations, NoNeighborCanParkARegistrationThatNamesNoPeer) {
  const auto monitor = watchTandem();
  set(traffic("Vidcast"));
  hear(WiFiAddress::zero);
  lose(WiFiAddress::zero);
  // The wait exceeds the 300 seconds after which a parked registration gives way in a later test.
  // If the loss of the zero address had parked this one, the news would get a further entry.
  simulation.runFor(301s);
  EXPECT_THAT(news, ElementsAre("yes", "no"));
}

TEST_F(FennelRegistrations, RecoveryWaitsForTheNetworkAfterAReset) {
  switchOn();
  hear(bob);
  set(traffic("Tandem", bob));
  lose(bob);
  alice.radio().leave();
  alice.radio().recordRequests();
  deliver(WatchdogResetStatus::inProgress);
  // At 14 seconds, 9 after the assumed end of the reset, a frame of the peer still recovers
  // nothing. At 15 seconds the wait is over even though the machine has not rejoined a network.
  simulation.runFor(14s);  // The end of the reset is assumed after 5 seconds.
  hear(bob);
  EXPECT_THAT(sentRegistrations(), IsEmpty());
  simulation.runFor(1s);
  hear(bob);
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Tandem 1"));
}

TEST_F(FennelRegistrations, TellsTheClientAndItsUserWhatThePeerHasDone) {
  platform::Process{alice.machine, {"/usr/bin/administrator"}}.run([] {
    const Dictionary rights{{hopkit::peerlinkEntitlement, true}, {hopkit::uiAgentEntitlement, true}};
    const Dictionary entry{{"Program", Node::Client::entitledProgram}, {"Entitlements", rights}};
    platform::writeConfigurationFile(platform::msgport::entitlementTablePath(), {{"Clients", platform::Array{entry}}});
  });
  const hopkit::PeerlinkUIAgent agent{
      alice.client.queue,
      {.showInfrastructureDisconnect = [&](const auto& service, auto) { news.push_back(service); }}};
  hopkit::FennelServiceDiscoveryManager client{alice.client.queue,
                                               {.invalidated = [&](const auto&) { news.emplace_back("ended"); }}};
  client.setTrafficRegistration(traffic("RemoteCamera", bob));
  simulation.runFor(1s);
  // Carol has no registration here, so her frame is not shown to the user. The second frame of bob
  // repeats the first, so the three frames give one entry in the news.
  for (const auto& peer : {carol, bob, bob}) hear(peer, Indication::disconnectedInfrastructureForRetroMode);

  // After 300 seconds of silence the parked RemoteCamera no longer keeps the Vidcast away. The new
  // registration ends it, and the client learns that through its invalidation handler.
  lose(bob);
  simulation.runFor(300s);
  EXPECT_EQ(set(traffic("Vidcast", carol)), "");
  EXPECT_THAT(news, ElementsAre("RemoteCamera", "ended"));
}

TEST_F(FennelRegistrations, ABusyDriverIsNotAskedWithEachFrameToHaveARegistrationAnnouncedAgain) {
  switchOn();
  // No number of times is given, so the refusal lasts until stopRefusing. A hundred frames then
  // cause one attempt, and another follows once 2 seconds have passed.
  alice.radio().refuse({.number = Request::fennelUMITransmitPeer});
  for (int frame = 0; frame < 100; ++frame) hear(bob);
  EXPECT_EQ(sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer).size(), 1);
  alice.radio().stopRefusing();
  simulation.runFor(2s);
  hear(bob);
  EXPECT_EQ(sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer).size(), 1);
}

TEST_F(FennelRegistrations, LearnsAgainOfASessionWhosePeerItHasNotHeardForMinutes) {
  FennelNode dave{simulation, "dave"};
  switchOn();
  dave.withFennel([&](auto& fennel) { fennel.setTrafficRegistration(traffic("Deskspan", alice.fennelAddress())); });
  simulation.runFor(1s);
  ASSERT_EQ(alice.registrationCount(), 1);

  auto& air = standins::radio::SimulatedAir::current();
  // The tap sets the loss anew for each frame according to its source: 1 for those of dave, 0 for
  // the others. Dave keeps his registration throughout, while alice stops hearing of it.
  air.tap = [&, unheard = dave.fennelAddress()](const auto& frame) {
    air.loss = WiFiAddress{frame.source} == unheard ? 1 : 0;
  };
  simulation.runFor(200s);
  hear(bob);  // A registration expires with the frame of another peer.
  EXPECT_EQ(alice.registrationCount(), 0);
  // The loss keeps the value set for the last frame, which may be 1, so removing the tap alone
  // could leave the air silent.
  air.tap = nullptr;
  air.loss = 0;
  simulation.runFor(15s);
  EXPECT_EQ(alice.registrationCount(), 1);
}

TEST_F(FennelRegistrations, AStreamThatReturnsDoesNotEndAnotherThatIsStillToReturn) {
  switchOn();
  for (const auto& peer : {bob, carol}) hear(peer, Indication::realtimeVidcastStart);
  for (const auto& peer : {bob, carol}) lose(peer);
  // Both streams are parked when the one of bob returns. It takes up its own entry again, and that
  // of carol must survive, which makes 2.
  hear(bob, Indication::realtimeVidcastStart);
  EXPECT_EQ(alice.registrationCount(), 2);
}

TEST_F(FennelRegistrations, LearnsOfATandemWhoseStartCameAsThePowerWent) {
  switchOn();
  simulation.runFor(30s);  // A new daemon asks every peer.
  call(&FennelInterface::updatedPowerState, false);
  hear(bob, Indication::tandemStart);
  call(&FennelInterface::updatedPowerState, true);
  // The start came while the power was off and was not taken in. Recording begins after the power
  // is back, so the single request counted below is the one by which alice asks bob to announce
  // his traffic again.
  alice.radio().recordRequests();
  hear(bob);
  const auto asked = sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer);
  ASSERT_EQ(asked.size(), 1);
  EXPECT_EQ(Indication{asked[0].umiOption}, Indication::recovery);
}

TEST_F(FennelRegistrations, NeighborsCannotFillTheTableOfRegistrationsForGood) {
  switchOn();
  for (std::size_t i = 0; i < ResponderRegistrations::mostRegistrations + 10; ++i) {
    hear(neighborAddress(100 + i), Indication::deskspanStart);
  }
  EXPECT_EQ(alice.registrationCount(), ResponderRegistrations::mostRegistrations);
  // Two entries of the full table become parked. The stream of bob takes the place of one, so the
  // count stays at the limit; the other expires within the 180 seconds, which leaves one less.
  lose(neighborAddress(100));
  lose(neighborAddress(101));
  hear(bob, Indication::realtimeVidcastStart);
  // The realtime vidcast of a neighbor conflicts with a Tandem, so this set is refused and must
  // not use up the second parked place.
  EXPECT_NE(set(traffic("Tandem", carol)), "");
  EXPECT_EQ(alice.registrationCount(), ResponderRegistrations::mostRegistrations);
  simulation.runFor(180s);
  hear(bob);
  EXPECT_EQ(alice.registrationCount(), ResponderRegistrations::mostRegistrations - 1);
}

}  // namespace
}  // namespace peerlink
