#include "WlanCtl/Morvane80211Status.h"
#include "platform/value/ValueRef.h"
#include "testing/LibraryHandle.h"
#include "testing/RadiantdTest.h"

namespace standins::radiantd {
namespace {

TEST_F(Radiantd, AUserWhoLeavesInALoopKeepsNobodyFromJoining) {
  Program visitor{machine, guest};
  for (int call = 0; call < 5000; ++call) visitor.ask(&RdWiFiClient::disassociate);
  simulation.runFor(1ms);
  EXPECT_EQ(join("Attic"), 0);
}

TEST_F(Radiantd, JoinsAndRemembersEveryKindOfNetwork) {
  const authentication::Enterprise account{ada()}, wrongAccount{ada("guess")};
  const auto wrong = withPassword("thirteen lung");
  const struct {
    Kind kind;
    Security heard, remembered;
    Authentication right;
    std::optional<Authentication> wrong;
  } rows[] = {
      {Kind::open, Security::none, Security::none, {}, account},
      {Kind::owe, Security::owe, Security::owe, withPassword(""), account},
      {Kind::wep, Security::wep, Security::wep, withPassword(), wrong},
      {Kind::wpaMixedPersonal, Security::wpa2Personal, Security::wpaPersonalMixed, withPassword(), wrong},
      {Kind::wpa3Transition, Security::wpa3Transition, Security::wpa3Transition, withPassword(), wrong},
      {Kind::wpa3Personal, Security::wpa3Personal, Security::wpa3Personal, withPassword(), wrong},
      {Kind::dynamicWEP, Security::wep, Security::dynamicWEP, account, wrongAccount},
      {Kind::wpa2Enterprise, Security::wpa2Enterprise, Security::wpa2Enterprise, account, Authentication{}},
      {Kind::wpa3Enterprise, Security::wpa3Enterprise, Security::wpa3Enterprise, account, wrongAccount},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(rawValue(row.kind));
    user.ask(&RdWiFiClient::disassociate);
    simulation.runFor(2s);
    radio.putNetwork(accessPoint("Attic", row.kind));
    EXPECT_EQ(scan().at(0).securityType(), row.heard);
    EXPECT_NE(join("Attic", *row.wrong), 0);
    EXPECT_EQ(joinedAfter(0s), "");
    EXPECT_EQ(join("Attic", row.right), 0);
    EXPECT_TRUE(interface().ipv4.isRoutable && !interface().isAuthenticating8021X);
    EXPECT_EQ(user.wifi.allNetworkProfiles().at(0).security, row.remembered);
  }
  EXPECT_EQ(join("Nowhere"), errors::networkUnreachable);
  EXPECT_EQ(joinedAfter(0s), "Attic");
}

TEST_F(Radiantd, TakesNoOpenNamesakeForTheNetworkOfAPassword) {
  ASSERT_EQ(join("Attic"), 0);
  auto impostor = accessPoint("Attic", Kind::open);
  impostor.bssid[2] = 1;
  impostor.signalStrength = attic.signalStrength + 10;
  auto request = requestFor("Attic");
  for (const auto kind : {Kind::open, Kind::owe}) {
    impostor.security = kind;
    radio.putNetwork(impostor);
    simulation.runFor(30s);
    request.network.securities = scan().at(1).securities;
    for (const auto& one : {requestFor("Attic"), request}) {
      EXPECT_EQ(perform(user, &RdWiFiClient::associate, one), 0);
      EXPECT_EQ(radio.network()->bssid, attic.bssid);
    }
  }
  radio.removeNetwork(attic.bssid);
  simulation.runFor(30s);
  EXPECT_EQ(join("Attic"), errors::networkUnreachable);
  EXPECT_EQ(user.wifi.allNetworkProfiles().at(0).security, Security::wpa2Personal);
  EXPECT_EQ(join("Attic", {}), 0);
}

TEST_F(Radiantd, JoinsAnotherAccessPointOfTheNetworkOnlyIfTheChosenOneHasGone) {
  auto nearest = attic;
  nearest.bssid[2] = 1;
  nearest.signalStrength = -30;
  radio.putNetwork(nearest);
  auto request = requestFor("Attic");
  request.network.bssid = attic.bssid;
  for (const auto& expected : {attic, nearest}) {
    EXPECT_EQ(perform(user, &RdWiFiClient::associate, request), 0);
    EXPECT_EQ(radio.network()->bssid, expected.bssid);
    radio.removeNetwork(attic.bssid);
    simulation.runFor(30s);
  }
}

TEST_F(Radiantd, AnswersAnInterruptedAssociationOnceAndLeavesNoLink) {
  auto slow = attic;
  slow.associationTime = 1s;
  radio.putNetwork(slow);
  const std::function<void(AssociationID)> interruptions[] = {
      [&](AssociationID association) { user.ask(&RdWiFiClient::cancelAssociation, association); },
      [&](AssociationID) { user.ask(&RdWiFiClient::disassociate); },
      [&](AssociationID) { EXPECT_EQ(join("Nowhere"), errors::networkUnreachable); },
      [&](AssociationID) { radio.setPower(false), simulation.settle(), radio.setPower(true); },
      [&](AssociationID) { radio.unplug(), radio.plugIn(); },
      [&](AssociationID) { daemon.reset(), simulation.runFor(5s), startDaemon(); },
      [&](AssociationID) {
        // The daemon cannot see the new link yet.
        radio.refuse({.status = errors::busy, .number = drvbus::Request::power});
        simulation.runFor(1s);
        EXPECT_TRUE(radio.network());
        radio.stopRefusing();
        startDaemon();
      },
  };
  for (const auto& interrupt : interruptions) {
    SCOPED_TRACE(&interrupt - interruptions);
    scan();
    const Codes codes;
    const auto association = user.ask(&RdWiFiClient::associate, requestFor("Attic"), codes.handler());
    simulation.runFor(500ms);
    interrupt(association);
    EXPECT_EQ(joinedAfter(1min), "");
    EXPECT_THAT(*codes.all, ElementsAre(Not(0)));
  }

  Program{machine, guest}.ask(&RdWiFiClient::associate, requestFor("Attic"), Completion{});
  EXPECT_EQ(joinedAfter(1min), "");

  // A cancellation holds at every moment of the join, and after its success.
  for (TimeInterval delay; delay < 2s; delay += 90ms) {
    const auto association = user.ask(&RdWiFiClient::associate, requestFor("Attic"), Completion{});
    simulation.runFor(delay);
    user.ask(&RdWiFiClient::cancelAssociation, association);
    EXPECT_EQ(joinedAfter(1min), "");
  }
  EXPECT_THAT(user.wifi.allNetworkProfiles(), IsEmpty());
  EXPECT_THAT(user.agent->notes, Not(Contains("add Attic")));
}

TEST_F(Radiantd, KeepsTheLinkOfAProgramThatJoinsAnotherNetworkMeanwhile) {
  radio.putNetwork(accessPoint("Cafe", Kind::open));
  radio.recordRequests();
  const Codes codes;
  user.ask(&RdWiFiClient::associate, requestFor("Attic"), codes.handler());
  ASSERT_TRUE(simulation.runUntil([&] {
    const auto requests = radio.requests();
    return std::ranges::count(requests, drvbus::Request::associate, &radio::ReceivedRequest::number) > 0;
  }));
  Process{machine, {"/usr/bin/wlanctl"}}.run([] {
    const wlanctl::LibraryHandle handle{"en0"};
    Value cafe = Dictionary{{"SSID", nameOf("Cafe")}};
    EXPECT_EQ(Morvane80211Associate(handle, borrowedRef(cafe), nullptr), 0);
  });
  EXPECT_EQ(await(codes), errors::notConnected);
  EXPECT_EQ(joinedAfter(1min), "Cafe");
}

TEST_F(Radiantd, LeavesANetworkAlsoIfTheDriverIsBusyForAMoment) {
  ASSERT_EQ(join("Attic"), 0);
  radio.refuse({.status = errors::busy, .number = drvbus::Request::disassociate, .times = 6});
  user.ask(&RdWiFiClient::disassociate);
  EXPECT_EQ(joinedAfter(1s), "");

  // A new daemon must first open the driver.
  ASSERT_EQ(join("Attic"), 0);
  startDaemon();
  radio.refuse({.status = errors::busy});
  user.ask(&RdWiFiClient::disassociate);
  simulation.runFor(500ms);
  radio.stopRefusing();
  EXPECT_EQ(joinedAfter(2s), "");
}

TEST_F(Radiantd, UsesAWPA3PasswordOnlyUnderWPA3) {
  auto network = accessPoint("Attic", Kind::wpa3Personal);
  radio.putNetwork(network);
  ASSERT_EQ(join("Attic"), 0);

  // A station prefers WPA2 where an access point announces the first WPA too.
  const ByteString wpaElement{0xDD, 22, 0, 0x50, 0xF2, 1, 1, 0, 0, 0x50, 0xF2, 2,
                              1,    0,  0, 0x50, 0xF2, 2, 1, 0, 0, 0x50, 0xF2, 2};
  network.security = Kind::wpa3Transition;
  for (const auto& element : {wpaElement, ByteString{}}) {
    user.ask(&RdWiFiClient::disassociate);
    network.furtherElements = element;
    radio.putNetwork(network);
    simulation.runFor(30s);
    EXPECT_EQ(join("Attic", authentication::System{}) == 0, element.empty());
  }
}

TEST_F(Radiantd, WaitsForTheWPSPinAndHandsThePasswordToTheUser) {
  auto router = attic;
  router.wps = radio::WPSMode::pin;
  radio.putNetwork(router);
  EXPECT_TRUE(scan().at(0).requiresWPSPin);
  EXPECT_EQ(join("Attic", authentication::WPS{"12345670"}), kM11TimeoutErr);
  EXPECT_EQ(joinedAfter(0s), "");

  const Codes codes;
  user.ask(&RdWiFiClient::associate, requestFor("Attic", authentication::WPS{"12345670"}), codes.handler());
  simulation.runFor(30s);
  router.wpsPIN = "12345670";
  radio.putNetwork(router);
  EXPECT_EQ(await(codes), 0);
  EXPECT_THAT(notesAfter(2s), ElementsAre("store thirteen long", "add Attic"));
}

}  // namespace
}  // namespace standins::radiantd
