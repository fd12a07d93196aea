/*
 * Checks what a successful join leaves in the known networks and what the agents are told for the
 * cloud. The record is mostly read through its effects: a join with `authentication::System`
 * succeeds only if the stored password still fits, and an automatic join only if the stored
 * security does. Access points are swapped under one name between joins to show which user's join
 * may change which part of the record.
 */
#include "platform/desktop/SimulatedDesktop.h"
#include "testing/RadiantdTest.h"

namespace standins::radiantd {
namespace {

// In the first two rows a WPA2 access point of the same router is in view at the first join, so
// the network is remembered as `wpa3Transition`. "Pure" is first joined without one and remembered
// as `wpa3Personal`, which a WPA2 access point that turns up later must not loosen.
TEST_F(Radiantd, GoesFromTheWPA3OfOneBandToTheWPA2OfAnotherUnlessThatMayBeForged) {
  auto guestNetwork = accessPoint("Guests");
  guestNetwork.device = "router";
  radio.putNetwork(guestNetwork);  // It tells of the 6 GHz band.
  const std::pair<std::string, Kind> rows[] = {
      {"Mixed", Kind::wpa2Personal}, {"Both on one band", Kind::wpa3Transition}, {"Pure", Kind::wpa2Personal}};
  for (const auto& [ssid, lowSecurity] : rows) {
    SCOPED_TRACE(ssid);
    auto low = accessPoint(ssid, lowSecurity), high = accessPoint(ssid, Kind::wpa3Personal);
    high.is6GHz = true;
    high.channel = 5;
    high.bssid[2] = 6;
    // The stronger signal makes the daemon choose the 6 GHz band, which the loop below asserts.
    high.signalStrength = -30;
    low.device = high.device = "router";
    radio.putNetwork(high);
    if (ssid != "Pure") radio.putNetwork(low);
    for (int joins = 0; joins < 2; ++joins) {
      scan();
      ASSERT_EQ(join(ssid), 0);
      ASSERT_EQ(radio.network()->bssid, high.bssid);
      // For "Pure" the WPA2 access point appears only now, so the second join sees it when the
      // network is already known for WPA3.
      radio.putNetwork(low);
      simulation.runFor(10s);
    }
    // From here on the name is offered with WPA2 alone, also in the row that began with both on
    // one band.
    low.security = Kind::wpa2Personal;
    radio.putNetwork(low);
    radio.removeNetwork(high.bssid);
    EXPECT_EQ(joinedAfter(1min), ssid != "Pure" ? ssid : "");
    radio.removeNetwork(low.bssid);
  }
}

TEST_F(Radiantd, TellsTheCloudOnlyOfJoinsThatAUserHasWished) {
  ASSERT_EQ(join("Attic"), 0);
  EXPECT_THAT(notesAfter(2s), ElementsAre("add Attic"));
  radio.setPower(false), radio.setPower(true);
  EXPECT_EQ(joinedAfter(5s), "Attic");
  EXPECT_THAT(notesAfter(2s), IsEmpty());
  ASSERT_EQ(join("Attic"), 0);
  // A known network is told of at once. A new one waits 1 s for a cancellation, hence the 2 s
  // further up.
  EXPECT_THAT(notesAfter(0s), ElementsAre("update Attic"));
}

TEST_F(Radiantd, TellsTheCloudOnceOfAJoinWhoseUserHasLeftRightAfter) {
  std::optional<Program> visitor{std::in_place, machine, guest};
  radio.putNetwork(accessPoint("Cafe"));
  ASSERT_EQ(join("Cafe", withPassword(), &*visitor), 0);
  // The agent leaves within the second that a new network waits, so there is nobody to tell and
  // the news must be kept.
  visitor.reset();
  simulation.runFor(1h);
  visitor.emplace(machine, guest);
  simulation.runFor(2s);
  // News that has been delivered must not be delivered again by a new daemon.
  startDaemon();
  simulation.runFor(2s);
  EXPECT_THAT(visitor->agent->notes, ElementsAre("add Cafe"));
}

TEST_F(Radiantd, FindsAHiddenAccessPointAlsoAfterAVisibleOneOfItsName) {
  auto hidden = attic;
  hidden.isClosed = true;
  hidden.bssid[2] = 1;
  radio.removeNetwork(attic.bssid);
  radio.putNetwork(hidden);
  ASSERT_EQ(join("Attic"), 0);
  // The visible access point is joined in between. If that visit cleared `isHidden`, the hidden
  // one would not be sought by name in the second round.
  for (const auto& [gone, present] : {std::pair{hidden, attic}, {attic, hidden}}) {
    radio.removeNetwork(gone.bssid);
    radio.putNetwork(present);
    EXPECT_EQ(joinedAfter(10min), "Attic");
  }
  // With the same BSSID now announcing its name, no hidden access point is left and the mark must
  // go.
  hidden.isClosed = false;
  radio.putNetwork(hidden);
  ASSERT_EQ(join("Attic"), 0);
  EXPECT_FALSE(user.wifi.allNetworkProfiles().at(0).mayBeHidden());
}

TEST_F(Radiantd, ReplacesAPasswordOnlyByThatOfTheUserAtTheMachineOrOfAnAdministrator) {
  // With nobody or a stranger at the machine the guest's agent is asked too, but its answer does
  // not replace the administrator's password. Only the guest who is at the machine counts as
  // invited.
  const struct {
    std::optional<std::uint32_t> activeUser;
    bool isGuestAsked, isReplaced;
  } cases[] = {
      {std::nullopt, true, false}, {guest + 1, true, false}, {administrator, false, false}, {guest, true, true}};
  for (const auto& [activeUser, isGuestAsked, isReplaced] : cases) {
    SCOPED_TRACE(activeUser.value_or(0));
    SimulatedDesktop::of(machine).activeUser = activeUser;
    startDaemon();  // A daemon asks only once for each network.
    radio.putNetwork(attic);
    ASSERT_EQ(join("Attic"), 0);
    Program visitor{machine, guest};

    auto evilTwin = attic;
    evilTwin.password = "another password";
    radio.putNetwork(evilTwin);
    simulation.runFor(10min);
    EXPECT_EQ(visitor.agent->notes == std::vector<std::string>{"join Attic"}, isGuestAsked);
    configure({{"RequireAdministratorForAssociation", true}});
    // With this setting a guest needs the invitation to get past authorization. An invited guess
    // fails for another reason than `denied`.
    EXPECT_EQ(join("Attic", withPassword("a guess"), &visitor) == authorization::denied, !isReplaced);
    configure({});
    // The join itself succeeds in each row. What differs is whether the password is stored, which
    // the original access point then shows.
    EXPECT_EQ(join("Attic", withPassword("another password"), &visitor), 0);
    radio.putNetwork(attic);
    EXPECT_EQ(join("Attic", authentication::System{}) != 0, isReplaced);
  }
}

TEST_F(Radiantd, KeepsTheWPA3OfANetworkWhenItsOnlyUserGivesANewPassword) {
  Program visitor{machine, guest};
  auto loft = accessPoint("Loft", Kind::wpa3Personal);
  radio.putNetwork(loft);
  ASSERT_EQ(join("Loft", withPassword(), &visitor), 0);
  loft.security = Kind::wpa3Transition;
  loft.password = "another password";
  radio.putNetwork(loft);
  simulation.runFor(30s);
  ASSERT_EQ(join("Loft", withPassword("another password"), &visitor), 0);
  // The guest owns the network, so the new password is stored. The security stays, as only a new
  // network, an administrator or an invited user's stronger choice changes it.
  EXPECT_EQ(user.wifi.allNetworkProfiles().at(0).security, Security::wpa3Personal);
  EXPECT_EQ(join("Loft", authentication::System{}, &visitor), 0);
}

TEST_F(Radiantd, ReturnsToTheWPA2OfANetworkWhoseOnlyUserHasChosenItWithWPA3) {
  Program visitor{machine, guest};
  auto loft = accessPoint("Loft");
  // The second join uses WPA3, but the guest was not invited to it, so the record stays at WPA2.
  // Were it raised, the WPA2 access point below would no longer match.
  for (const auto kind : {Kind::wpa2Personal, Kind::wpa3Personal}) {
    loft.security = kind;
    radio.putNetwork(loft);
    simulation.runFor(30s);
    ASSERT_EQ(join("Loft", withPassword(), &visitor), 0);
  }
  radio.removeNetwork(loft.bssid);
  loft.security = Kind::wpa2Personal;
  radio.removeNetwork(attic.bssid);
  radio.putNetwork(loft);
  EXPECT_EQ(joinedAfter(1min), "Loft");
}

TEST_F(Radiantd, KeepsAKnownNetworkFromAGuestsNamesakeUnlessItIsTheirsAlone) {
  Program visitor{machine, guest};
  const auto replaceBy = [&](const Network& network) {
    user.ask(&RdWiFiClient::disassociate);
    simulation.runFor(30s);
    radio.putNetwork(network);
  };
  const auto userJoins = [&] { EXPECT_EQ(join("Attic"), 0); };
  const auto guestJoins = [&] { EXPECT_EQ(join("Attic", withPassword(), &visitor), 0); };
  // With the administrator active, a join by the guest no longer counts as one of their own
  // network.
  const auto userComes = [&] { SimulatedDesktop::of(machine).activeUser = administrator; };
  // This profile has no owner. When the guest joins it, `ownerAfter` gives it to `rootUserID`, so
  // it does not become the guest's.
  const auto cloudAdds = [&] {
    const RdNetworkProfile profile{.ssidData = nameOf("Attic"), .security = Security::wpa2Personal};
    perform(user, &RdWiFiClient::rememberWiFiProfile, profile, ProfileEvent::addedInCloud);
    perform(user, &RdWiFiClient::setWiFiPasswordInSystemCredstore, nameOf("Attic"), secret("thirteen long"));
  };
  // The last row must stay last, because `userComes` is not undone and the row before it needs the
  // administrator not to be active.
  const std::tuple<const char*, std::vector<std::function<void()>>, bool> rows[] = {
      {"the administrator's", {userJoins}, false},
      {"that of both", {guestJoins, userJoins}, false},
      {"the machine's", {cloudAdds, guestJoins}, false},
      {"the guest's", {guestJoins}, true},
      {"the guest's, who is not at the machine", {guestJoins, userComes}, false},
  };
  for (const auto& [owner, history, isGuestsAlone] : rows) {
    SCOPED_TRACE(owner);
    replaceBy(attic);
    perform(user, &RdWiFiClient::forgetWiFiProfile, nameOf("Attic"), ProfileEvent::user);
    for (const auto& event : history) event();
    // Open and WEP do not match the known WPA2, so even the sole owner's join changes nothing in
    // the record. WPA2 and WPA3 match, and there the owner's password replaces the old one.
    for (const auto kind : {Kind::open, Kind::wep, Kind::wpa2Personal, Kind::wpa3Personal}) {
      SCOPED_TRACE(rawValue(kind));
      auto namesake = accessPoint("Attic", kind);
      if (kind != Kind::open) namesake.password = "thirteen lung";
      replaceBy(namesake);
      const auto password = kind == Kind::open ? authentication::Personal{} : withPassword("thirteen lung");
      EXPECT_EQ(join("Attic", password, &visitor), 0);
      replaceBy(attic);
      const bool isReplaced = isGuestsAlone && kind >= Kind::wpa2Personal;
      EXPECT_EQ(join("Attic", authentication::System{}, &visitor) != 0, isReplaced);
    }
  }
}

}  // namespace
}  // namespace standins::radiantd
