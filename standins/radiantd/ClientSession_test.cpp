#include "platform/desktop/SimulatedDesktop.h"
#include "testing/RadiantdTest.h"

namespace standins::radiantd {
namespace {

TEST_F(Radiantd, ChecksRightsItself) {
  using authorization::denied;
  Program visitor{machine, guest};
  simulation.settle();
  Program impostor{machine, guest, "/usr/bin/impostor"};
  ASSERT_EQ(join("Attic", withPassword(), &visitor), 0);
  std::vector<RdNetwork> shown{*impostor.wifi.interface().network, *impostor.wifi.interface().lastJoinedNetwork,
                               impostor.wifi.cachedNetworks({}).at(0)};
  impostor.ask(&RdWiFiClient::scan, ScanRequest{}, [&](const Outcome&, auto found) { shown.push_back(found.at(0)); });
  ASSERT_TRUE(simulation.runUntil([&] { return shown.size() == 4; }));
  EXPECT_THAT(shown, testing::Each(testing::Field(&RdNetwork::bssid, std::nullopt)));

  EXPECT_EQ(perform(impostor, &RdWiFiClient::queryANQPElements, RdNetwork{.bssid = attic.bssid}, TimeInterval{}),
            errors::notPermitted);

  const auto profile = user.wifi.allNetworkProfiles().at(0);
  EXPECT_EQ(perform(visitor, &RdWiFiClient::rememberWiFiProfile, profile, ProfileEvent::user), denied);
  EXPECT_EQ(perform(visitor, &RdWiFiClient::forgetWiFiProfile, profile.ssidData, ProfileEvent::user), denied);
  EXPECT_EQ(perform(visitor, &RdWiFiClient::setWiFiPasswordInSystemCredstore, profile.ssidData, secret("x")), denied);
  EXPECT_EQ(perform(user, &RdWiFiClient::rememberWiFiProfile, RdNetworkProfile{}, ProfileEvent::user),
            errors::invalidArgument);
  const auto hiddenName = nameOf({"\0Desk", 5});
  EXPECT_EQ(perform(visitor, &RdWiFiClient::startIBSSMode, hiddenName, 11), errors::invalidArgument);

  configure({{"RequireAdministratorForAssociation", true}});
  configure({{"RequireAdministratorForAssociation", "a mistake"}});
  EXPECT_TRUE(interface().requiresAdministrator());
  EXPECT_EQ(join("Attic", withPassword(), &visitor), denied);
  EXPECT_EQ(perform(visitor, &RdWiFiClient::startIBSSMode, nameOf("Desk"), 11), denied);
  EXPECT_EQ(perform(visitor, &RdWiFiClient::receivedAutoHotspotNotificationResponse, AutoHotspotResponse{}), denied);
  visitor.ask(&RdWiFiClient::disassociate);
  EXPECT_EQ(joinedAfter(2s), "Attic");
  user.ask(&RdWiFiClient::disassociate);
  visitor.ask(&RdWiFiClient::performAutoJoin, 1);
  EXPECT_EQ(joinedAfter(10min), "");
  user.ask(&RdWiFiClient::performAutoJoin, 1);
  EXPECT_EQ(joinedAfter(2s), "Attic");

  // The daemon's own request for a join permits that network, once.
  auto changed = attic;
  changed.password = "a new password";
  radio.putNetwork(changed);
  radio.putNetwork(accessPoint("Cellar"));
  SimulatedDesktop::of(machine).activeUser = guest;
  simulation.runFor(10min);
  EXPECT_THAT(visitor.agent->notes, ElementsAre("add Attic", "join Attic"));
  EXPECT_THAT(impostor.agent->notes, IsEmpty());
  EXPECT_EQ(join("Cellar", withPassword(), &visitor), denied);
  EXPECT_EQ(join("Attic", withPassword("a new password"), &visitor), 0);
  visitor.agent->held(std::nullopt);
  simulation.settle();
  EXPECT_EQ(join("Attic", withPassword("a new password"), &visitor), denied);
  EXPECT_EQ(join("Attic", authentication::System{}), 0);
}

}  // namespace
}  // namespace standins::radiantd
