/*
 * Runs the daemon against a simulated radio, clock and desktop, and checks what it tells each
 * user's agent while the machine is stranded. An agent keeps a note such as "browse", "list" or
 * "offer" for what it is told. `notesAfter` lets time pass and hands over the notes since its last
 * call, so an expectation covers just that stretch. The tests also play the agent's part: they
 * report phones and answer offers. Who is active at the machine decides which agent is addressed.
 */
#include "platform/desktop/SimulatedDesktop.h"
#include "platform/queue/EdgeFaults.h"
#include "testing/RadiantdTest.h"

namespace standins::radiantd {
namespace {

// Leads one machine through loss, offer, join, restart, power cycle and refusal. The steps build
// on each other, so a change to the networks or the phone in one of them reaches those below it.
TEST_F(Radiantd, OffersAPhoneWhenNoKnownNetworkIsInRange) {
  ASSERT_EQ(join("Attic"), 0);
  notesAfter(2s);
  radio.removeNetwork(attic.bssid);
  EXPECT_THAT(notesAfter(10min), ElementsAre("browse")) << "The list would be empty";
  radio.putNetwork(accessPoint("Neighbour"));
  EXPECT_THAT(notesAfter(2min), ElementsAre("list"));

  RdTetherDevice phone{.deviceIdentifier = "Phone", .batteryLife = 80};
  const auto report = [&] { user.ask(&RdWiFiClient::foundTetherDevices, std::vector{phone}); };
  const auto accept = [&] {
    perform(user, &RdWiFiClient::receivedAutoHotspotNotificationResponse, AutoHotspotResponse{true, {}, phone});
  };
  report();
  EXPECT_THAT(notesAfter(1s), ElementsAre("offer"));
  // A hotspot with a password is sought with a personal security. This open namesake does not
  // match, so the accepted join fails and the agent hears "retry".
  radio.putNetwork(accessPoint("Phone", Kind::open));
  accept();
  EXPECT_THAT(notesAfter(5s), ElementsAre("retry"));
  radio.putNetwork(accessPoint("Phone"));
  accept();
  EXPECT_EQ(joinedAfter(5s), "Phone");
  EXPECT_TRUE(interface().isLastJoinedPocketshare);

  // No access point has this name, so even the scan finds nothing to join.
  const RdTetherDevice remotePhone{.deviceIdentifier = "Remote phone"};
  EXPECT_EQ(perform(user, &RdWiFiClient::connectToTetherDevice, remotePhone, false), errors::networkUnreachable);
  startDaemon();
  EXPECT_TRUE(interface().isLastJoinedPocketshare);
  phone.batteryLife = 10;
  // The new daemon has the agent browse again, and the second report of the low battery brings no
  // second warning.
  report(), report();
  EXPECT_THAT(notesAfter(1s), ElementsAre("browse", "battery"));

  // The daemon does not rejoin the hotspot by itself after the power cycle. That takes a new offer
  // and a new acceptance.
  radio.setPower(false), radio.setPower(true);
  EXPECT_THAT(notesAfter(10s), ElementsAre("stop", "browse"));
  report();
  EXPECT_EQ(joinedAfter(5s), "") << "Nobody has accepted yet";
  EXPECT_THAT(notesAfter(0s), Contains("offer"));

  auto changed = attic;
  changed.password = "fourteen long";
  radio.putNetwork(changed);
  EXPECT_THAT(notesAfter(1min), Contains("join Attic"));
  // The user turns the question about the network down. The machine is still stranded, so the
  // phone is offered again.
  user.agent->held(posixError(errors::cancelled));
  // The agent may have held an offer back, or lost its banner.
  EXPECT_THAT(notesAfter(10min), IsSupersetOf({"offer", "offer"}));
  radio.removeNetwork(changed.bssid);
  perform(user, &RdWiFiClient::receivedAutoHotspotNotificationResponse, AutoHotspotResponse{false, {}, phone});
  EXPECT_THAT(notesAfter(1h), ElementsAre("stop"));
  // A refusal is kept by user and not by agent, so another program of the same user is not told to
  // browse.
  const Program newAgent{machine, administrator};
  simulation.runFor(10min);
  EXPECT_THAT(newAgent.agent->notes, IsEmpty());
}

TEST_F(Radiantd, OffersPhonesAndWarnsOfTheirBatteriesWhoeverIsAtTheMachine) {
  radio.putNetwork(accessPoint("Neighbour"));
  ASSERT_EQ(join("Attic"), 0);
  SimulatedDesktop::of(machine).activeUser = guest;
  Program visitor{machine, guest};
  // While joins need an administrator, the guest at the machine may accept no phone, and the
  // administrator is not there to be asked.
  configure({{"RequireAdministratorForAssociation", true}});
  notesAfter(0s);
  radio.removeNetwork(attic.bssid);
  EXPECT_THAT(notesAfter(1min), IsEmpty());
  SimulatedDesktop::of(machine).activeUser = administrator;
  EXPECT_THAT(notesAfter(10min), ElementsAre("browse", "list"));
  SimulatedDesktop::of(machine).activeUser = guest;
  EXPECT_THAT(notesAfter(10min), ElementsAre("stop"));
  EXPECT_THAT(visitor.agent->notes, IsEmpty());  // The guest could accept nothing.
  configure({});
  simulation.runFor(10min);
  EXPECT_THAT(std::exchange(visitor.agent->notes, {}), ElementsAre("browse", "list"));

  const RdTetherDevice phone{.deviceIdentifier = "Phone", .batteryLife = 10};
  const auto reportTo = [&](Program& agent) {
    agent.ask(&RdWiFiClient::foundTetherDevices, std::vector{phone});
    simulation.runFor(1s);
  };
  radio.putNetwork(accessPoint("Phone"));
  perform(visitor, &RdWiFiClient::receivedAutoHotspotNotificationResponse, AutoHotspotResponse{true, {}, phone});
  ASSERT_EQ(joinedAfter(5s), "Phone");
  reportTo(visitor);
  SimulatedDesktop::of(machine).activeUser = administrator;
  // The visitor's agent is no longer the one that browses, so this report brings no warning. The
  // warning is counted for each browsing agent, which is why the administrator's still gives its
  // own below.
  reportTo(visitor);
  EXPECT_THAT(visitor.agent->notes, ElementsAre("battery", "stop"));
  reportTo(user);
  EXPECT_THAT(notesAfter(1s), ElementsAre("browse", "battery"));
}

TEST_F(Radiantd, KeepsANetworkWhoseNameAPhoneHas) {
  ASSERT_EQ(join("Attic"), 0);
  Program visitor{machine, guest};
  // The guest is no administrator and Attic belongs to another user, so `Joiner` does not enter
  // the name as a hotspot.
  perform(visitor, &RdWiFiClient::connectToTetherDevice, RdTetherDevice{.deviceIdentifier = "Attic"}, true);
  ASSERT_EQ(join("Attic"), 0);
  EXPECT_FALSE(interface().isLastJoinedPocketshare);

  // Here the owner picks the phone. The record of Attic exists already and keeps `isPocketshare`
  // false, so the network is still joined automatically.
  ASSERT_EQ(perform(user, &RdWiFiClient::connectToTetherDevice, RdTetherDevice{.deviceIdentifier = "Attic"}, true), 0);
  radio.setPower(false), radio.setPower(true);
  EXPECT_EQ(joinedAfter(5s), "Attic");
}

TEST_F(Radiantd, PrefersTheNetworkAtHomeToAPhoneThatWasPickedAfterIt) {
  radio.putNetwork(accessPoint("Phone"));
  ASSERT_EQ(join("Phone"), 0) << "With its password, a hotspot is a network like others";
  ASSERT_EQ(join("Attic"), 0);
  // Picking a phone sets `joinedBySystemAt` and leaves `joinedByUserAt` alone. Attic therefore
  // stays the latest choice of the user, although the phone was joined after it.
  ASSERT_EQ(perform(user, &RdWiFiClient::connectToTetherDevice, RdTetherDevice{.deviceIdentifier = "Phone"}, true), 0);
  radio.setPower(false), radio.setPower(true);
  EXPECT_EQ(joinedAfter(5s), "Attic");
}

TEST_F(Radiantd, ShowsTheListOfNetworksOnceInEachSessionUnlessTheNetworkOnlyBlinks) {
  radio.putNetwork(accessPoint("Neighbour"));
  auto distant = accessPoint("Barn");
  radio.putNetwork(distant);
  ASSERT_EQ(join("Barn"), 0);
  // The attempt at Barn takes 6 s and fails, while Attic is gone for just 3 s. The first search
  // thus ends in vain when Attic is back, and the list must wait for a second one.
  distant.deniesAssociation = true;
  distant.associationTime = 6s;
  radio.putNetwork(distant);
  ASSERT_EQ(join("Attic"), 0);
  notesAfter(1min);
  radio.removeNetwork(attic.bssid);
  simulation.runFor(3s);
  radio.putNetwork(attic);
  EXPECT_THAT(notesAfter(1min), IsEmpty()) << "The first search has ended late";
  radio.removeNetwork(distant.bssid);
  radio.removeNetwork(attic.bssid);
  const Program visitor{machine, guest};
  const auto comeBack = [&] {
    for (const auto active : {guest, administrator}) {
      SimulatedDesktop::of(machine).activeUser = active;
      simulation.runFor(10min);
    }
  };
  comeBack();
  EXPECT_THAT(notesAfter(0s), Contains("list").Times(1));
  comeBack();
  EXPECT_THAT(notesAfter(0s), Not(Contains("list")));
  // The daemon remembers the agents that have shown the list, not their users, so a new session of
  // the administrator gets it once more.
  const Program nextSession{machine, administrator};
  comeBack();
  EXPECT_THAT(nextSession.agent->notes, Contains("list").Times(1));
}

TEST_F(Radiantd, LetsAnAgentThatHasMissedTheDaemonBrowseForPhonesAgain) {
  ASSERT_EQ(join("Attic"), 0);
  radio.removeNetwork(attic.bssid);
  EXPECT_THAT(notesAfter(1min), Contains("browse"));
  auto& faults = EdgeFaults::current();
  faults.setRate(EdgeFault::connectionIsDropped, 1);
  // This request gives the fault a connection to drop. The first "browse" has been taken from the
  // notes above, so the one expected below must be new.
  user.ask(&RdWiFiClient::performAutoJoin, 1);
  ASSERT_TRUE(simulation.runUntil([&] { return faults.count(EdgeFault::connectionIsDropped) > 0; }));
  faults.setRate(EdgeFault::connectionIsDropped, 0);
  EXPECT_THAT(notesAfter(1s), Contains("browse"));
}

TEST_F(Radiantd, OffersNoPhoneOnceTheLinkStands) {
  ASSERT_EQ(join("Attic"), 0);
  radio.removeNetwork(attic.bssid);
  simulation.runFor(1min);
  radio.putNetwork(attic);
  ASSERT_TRUE(simulation.runUntil([&] { return interface().ipv4.hasAddresses; }, 10min));
  const RdTetherDevice phone{.deviceIdentifier = "Phone"};
  // The agent may report a phone that it found before the link came back. Neither this report nor
  // a late acceptance may start anything.
  user.ask(&RdWiFiClient::foundTetherDevices, std::vector{phone});
  EXPECT_THAT(notesAfter(1min), Not(Contains("offer")));
  // No access point is called Phone, so an attempt to join it would fail and show as "retry".
  perform(user, &RdWiFiClient::receivedAutoHotspotNotificationResponse, AutoHotspotResponse{true, {}, phone});
  EXPECT_THAT(notesAfter(1min), Not(Contains("retry")));
}

}  // namespace
}  // namespace standins::radiantd
