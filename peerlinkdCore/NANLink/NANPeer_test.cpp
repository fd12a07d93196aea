#include <gtest/gtest.h>

#include "peerlinkdCore/NANLink/NANPeerTable.h"
#include "testing/ScriptedNAN.h"

namespace peerlink {
namespace {

using namespace NANAttribute;

struct NANPeerTest : testing::Test, ScriptedNAN {
  const NANServiceName::Hash chat = NANServiceName::validate("CHAT")->serviceID();
  NANPeer peer{peerAddress(1)};
};

TEST_F(NANPeerTest, AFollowUpRefreshesAServiceAndChangesNothingOfIt) {
  peer.update({ServiceDescriptorExtension{.instanceID = 7}});
  EXPECT_TRUE(peer.services.empty());
  peer.update(announcement(7, 40));
  EXPECT_EQ(peer.service(7, NANServiceName::validate("other")->serviceID()), nullptr);

  simulation.runFor(3s);
  auto attributes = followUp(1, {7, peer.macAddress}, {.blob = ByteString{1}}).attributes;
  attributes.push_back(ServiceDescriptorExtension{.instanceID = 7, .serviceUpdateIndicator = 41});
  peer.update(attributes);
  const auto* service = peer.service(7, chat);
  ASSERT_NE(service, nullptr);
  EXPECT_EQ(service->lastUpdated, now());
  EXPECT_EQ(service->infoMarker().updateIndicator, 40);
}

TEST_F(NANPeerTest, AnInstanceIDKeepsTheExtensionOfItsServiceButNotOfAFormerOne) {
  const ServiceDescriptor former{.instanceID = 7}, current{.serviceID = chat, .instanceID = 7};
  peer.update({former, ServiceDescriptorExtension{.instanceID = 7, .serviceInfo = NANServiceInfo{{}, {5}}}});
  peer.update({former});
  EXPECT_TRUE(peer.services.at(7).infoMarker().info);
  peer.update({current});
  EXPECT_FALSE(peer.services.at(7).infoMarker().info);
}

TEST(InfoMarker, AnEqualIndicatorCoversInformationThatIsLeftOutButNotOneThatDiffers) {
  using Marker = NANPeer::Service::InfoMarker;
  const Marker earlier{40, NANServiceInfo{{}, {5}}};
  EXPECT_FALSE(Marker{40}.differsFrom(earlier));
  EXPECT_TRUE(Marker{41}.differsFrom(earlier));
  EXPECT_TRUE((Marker{40, NANServiceInfo{{}, {6}}}.differsFrom(earlier)));
}

TEST_F(NANPeerTest, WithoutAnUpdateIndicatorTheInformationItselfTellsAChange) {
  const auto markerOf = [&](std::uint8_t inDescriptor, std::optional<NANServiceInfo> inExtension) {
    peer.update(
        {ServiceDescriptor{.serviceID = chat, .instanceID = 1, .serviceInfo = NANServiceInfo{{}, {inDescriptor}}},
         ServiceDescriptorExtension{.instanceID = 1, .serviceInfo = inExtension}});
    return peer.services.at(1).infoMarker();
  };
  EXPECT_TRUE(markerOf(1, {}).differsFrom(markerOf(2, {})));
  EXPECT_FALSE(markerOf(1, NANServiceInfo{{}, {5}}).differsFrom(markerOf(2, NANServiceInfo{{}, {5}})));
  EXPECT_TRUE(markerOf(1, NANServiceInfo{{}, {5}}).differsFrom(markerOf(1, NANServiceInfo{{}, {6}})));
}

TEST_F(NANPeerTest, TwoCommittedMapsInOneFrameMeanDualBand) {
  const auto map = [](NANAvailabilityEntry::ControlFlag flag) {
    return Availability{.availabilityEntries = {{{flag}}, {{flag}}}};
  };
  const auto committed = map(NANAvailabilityEntry::ControlFlag::committed);
  const auto potential = map(NANAvailabilityEntry::ControlFlag::potential);
  peer.update({committed, committed});
  peer.update({potential});
  EXPECT_TRUE(peer.supportsSimultaneousDualBand);
  peer.update({committed, potential});
  EXPECT_FALSE(peer.supportsSimultaneousDualBand);
}

TEST_F(NANPeerTest, ABeaconKeepsItsServicesFreshAndGivesTheAnchorMastersTime) {
  peer.update(announcement(7));
  peer.update({ServiceDescriptor{.instanceID = 8}});
  const auto before = now();
  simulation.runFor(3s);
  peer.update({.frameHeader = {.destinationAddress = peerAddress(9)},
               .beaconHeader = {0x1'0000'0007},
               .informationElement = {{Cluster{}, ServiceIDList{{chat}}}}},
              {.rssi = {-60}});
  EXPECT_EQ(peer.services.at(7).lastUpdated, now());
  EXPECT_EQ(peer.services.at(8).lastUpdated, before);
  EXPECT_EQ(peer.clusterID, peerAddress(9));
  EXPECT_EQ(peer.clusterAttribute->anchorMasterBeaconTransmissionTime, 7U);
  EXPECT_EQ(peer.lastBeacon->rssi.value, -60);
}

TEST_F(NANPeerTest, ABeaconRefreshesThoseInstancesOfAServiceThatWereAnnouncedTogetherLast) {
  const auto refreshed = [&] {
    simulation.runFor(3s);
    peer.update({ServiceIDList{{chat}}});
    return std::pair{peer.services.at(7).lastUpdated == now(), peer.services.at(8).lastUpdated == now()};
  };
  for (const std::uint8_t id : {7, 8}) peer.update(announcement(id));
  EXPECT_EQ(refreshed(), std::pair(true, true));
  peer.update(announcement(7));
  EXPECT_EQ(refreshed(), std::pair(true, false));
  peer.update(announcement(8));
  EXPECT_EQ(refreshed(), std::pair(false, true));
}

TEST_F(NANPeerTest, AFloodFillsTheTableOnlyToItsLimitsAndDrainsAway) {
  NANPeerTable table;
  List manyServices;
  for (std::uint8_t id = 0; id < 16; ++id) manyServices.push_back(ServiceDescriptor{.instanceID = id});
  for (const auto& frame : {List{}, manyServices}) {
    for (std::uint16_t number = 0; number < 2 * NANPeerTable::mostPeers; ++number) {
      ASSERT_EQ(table.update(peerAddress(number), frame).services.size(), frame.size());
      ASSERT_LE(table.size(), NANPeerTable::mostPeers);
      ASSERT_LE(table.serviceCount(), NANPeerTable::mostServices);
    }
  }

  simulation.runFor(29s);
  table.update(peerAddress(0), List{});
  simulation.runFor(1s);
  EXPECT_EQ(table.size(), 1U);
  EXPECT_EQ(table.update(peerAddress(9999), manyServices).services.size(), 16U);
  simulation.runFor(30s);
  EXPECT_EQ(table.size(), 0U);
  EXPECT_EQ(simulation.pendingAlarms(), 0U);
}

TEST_F(NANPeerTest, AFullTableDropsTheLongestSilentPeersThatNobodyDependsOn) {
  const auto search = subscribe();
  const auto chat = publish();
  const auto known = peerAddress(60'000), idle = peerAddress(60'001), newcomer = peerAddress(60'002);
  report(NANDiscoveryResultEvent{1, 7, known, {}, announcement(7)});
  report(NANPublishRepliedEvent{2, 7, idle});
  for (std::uint16_t number = 0; number < NANPeerTable::mostPeers + 200; ++number) {
    simulation.runFor(1ms);
    report(NANPublishRepliedEvent{2, 7, peerAddress(number)});
  }
  report(followUp(2, {7, newcomer}, {.blob = ByteString{1}}));
  answerTo([&](auto reply) { chat.instance->sendMessage({2}, newcomer.macAddressObject(), 7, reply); });

  EXPECT_EQ(driver->followUps.size(), 1U);
  EXPECT_NE(nan().peers().find(known), nullptr);
  EXPECT_EQ(nan().peers().find(idle), nullptr);
  EXPECT_NE(nan().peers().find(peerAddress(1000)), nullptr);
}

}  // namespace
}  // namespace peerlink
