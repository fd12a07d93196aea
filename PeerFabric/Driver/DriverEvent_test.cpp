#include "PeerFabric/Driver/DriverEvent.h"

#include <gtest/gtest.h>

#include "testing/Hex.h"

namespace peerlink {
namespace {

constexpr WiFiAddress peer{{2, 0, 0, 0, 0, 1}};
constexpr WiFiAddress other{{2, 0, 0, 0, 0, 2}};

TEST(DriverEvent, NamesAndDescriptions) {
  struct Example {
    DriverEvent event;
    std::string name;
    std::string description = name;
  };
  const Example examples[] = {
      {NANClusterChangeEvent{peer}, "NANClusterChangeEvent", "NANClusterChangeEvent(clusterID: 02:00:00:00:00:01)"},
      {NANPreferredChannelsEvent{{{36}, {149}}}, "Array<Channel>", "[36, 149]"},
      {FennelRealtimeModeEvent{false}, "realtimeMode", "realtimeMode(ended)"},
      {FennelSoftAPChannelChangedEvent{true, {6}}, "FennelSoftAPChannelChangedEvent",
       "FennelSoftAPChannelChangedEvent(FennelSoftAPChannelChangedEvent(enabled: true, channel: 6))"},
      {FennelLostPeerEvent{peer}, "lostPeer", "lostPeer(02:00:00:00:00:01)"},
      {FennelFailureEvent{{"Vidcast"}}, "Failure"},
      {InfraScanCompleteEvent{3}, "InfraScanCompleteEvent", "InfraScanCompleteEvent(scanStatus: 3)"},
      {InfraUpdatedChannelEvent{ChannelInformation{52}}, "ChannelInformation", "52[5 GHz, DFS]"},
      {InfraAssociationStatusEvent{}, "Association Status", "Association Status " + textOf(IEEE80211StatusAndReason{})},
      {WatchdogResetStatus::interfaceRecreated, "Watchdog Reset interfaceRecreated"},
      {MACAddressChangedEvent{}, "MAC Address changed"},
  };
  for (const auto& [event, name, description] : examples) {
    EXPECT_EQ(event.name(), name);
    EXPECT_EQ(event.description(), description);
  }
}

TEST(DriverEvent, IsFoundAsItsFamilyAndAsItsRecord) {
  const DriverEvent event = InfraAssociationStatusEvent{};
  EXPECT_TRUE(event.as<InfraEvent>());
  EXPECT_TRUE(event.as<InfraAssociationStatusEvent>());
  EXPECT_FALSE(event.as<NANEvent>());
  EXPECT_FALSE(event.as<InfraAuthenticationStatusEvent>());
  EXPECT_NE(event, DriverEvent{InfraAuthenticationStatusEvent{}});
}

TEST(NANEvent, AttributesComeWithTheManagementAddressOfTheirSender) {
  const NANAttribute::List attributes{NANAttribute::MasterIndication{1, 2}};
  const NANEvent fromPeer[] = {
      NANDiscoveryResultEvent{1, 2, peer, {}, attributes},
      NANPublishRepliedEvent{1, 2, peer, {}, attributes},
      NANFollowUpReceivedEvent{1, 2, peer, {}, attributes},
      NANDataRequestReceivedEvent{1, 2, peer, other, attributes},
      NANDataResponseReceivedEvent{1, 2, other, other, peer, attributes},
      NANDataConfirmReceivedEvent{1, {}, other, peer, attributes},
  };
  for (const auto& event : fromPeer) {
    const auto found = peerAttributes(event).value();
    EXPECT_EQ(found.managementAddress, peer) << textOf(event);
    EXPECT_EQ(found.attributes, attributes);
  }
  EXPECT_FALSE(peerAttributes(NANDataEstablishedEvent{1, peer}));
}

TEST(NANEvent, AFollowUpsMessageStandsInTheExtensionWhenThereIsOne) {
  using NANAttribute::ServiceDescriptor, NANAttribute::ServiceDescriptorExtension;
  const auto portIn = [](NANAttribute::List attributes) -> std::optional<std::uint16_t> {
    const auto message = NANFollowUpReceivedEvent{.attributes = std::move(attributes)}.genericServiceProtocol();
    return message ? message->port : std::nullopt;
  };
  const auto info = [](ByteString data) { return NANServiceInfo{NANServiceInfo::ServiceProtocolType::sonar, data}; };
  const ServiceDescriptor descriptor{.serviceInfo = info("00 0200 0100"_hex)};

  EXPECT_EQ(portIn({descriptor}), 1);
  EXPECT_EQ(portIn({descriptor, ServiceDescriptorExtension{.serviceInfo = info("00 0200 0200"_hex)}}), 2);
  EXPECT_EQ(portIn({descriptor, ServiceDescriptorExtension{}}), std::nullopt);
  EXPECT_EQ(portIn({ServiceDescriptor{.serviceInfo = info("00 0200 01"_hex)}}), std::nullopt);
  EXPECT_EQ(portIn({}), std::nullopt);
}

}  // namespace
}  // namespace peerlink
