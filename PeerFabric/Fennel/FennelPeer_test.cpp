#include "PeerFabric/Fennel/FennelPeer.h"

#include <gtest/gtest.h>

#include "platform/queue/Simulation.h"

namespace peerlink {
namespace {

using namespace FennelActionFrame;
using namespace DNSRecords;

PTR named(std::string instance) { return {std::move(instance), Identifier::vidcast}; }
FennelAttribute ptr(std::string instance) { return {ServiceResponse{named(std::move(instance))}}; }
FennelAttribute txt(std::string instance) { return {ServiceResponse{TXT{named(std::move(instance)), {0}}}}; }
FennelAttribute srv(std::string instance) { return {ServiceResponse{SRV{named(std::move(instance)), 80, "den"}}}; }
FennelAttribute indicator(std::uint16_t value) { return {ServiceParameter{{}, 0, value, {1, {0xAA}}}}; }
FennelAttribute indicatorOfNothing(std::uint16_t value) { return {ServiceParameter{{}, 0, value, {}}}; }

class FennelPeerTest : public testing::Test {
 protected:
  /// Gives the services afterwards, as "name=identifier", with a plus for one that has a TXT record.
  std::string receive(std::vector<FennelAttribute> attributes) {
    peer.update({.attributes = std::move(attributes)}, {});
    std::vector<std::string> texts;
    for (const auto& one : peer.advertisedServices) {
      texts.push_back(
          fmt::format("{}={}{}", one.service.instanceName, one.instanceID, one.advertisementInfo ? "+" : ""));
    }
    return fmt::to_string(fmt::join(texts, " "));
  }

  void hearOn(ChannelInformation channel, std::int32_t rssi) { peer.update({}, {.channel = channel, .rssi = rssi}); }

  platform::Simulation simulation;
  FennelPeer peer{{{0x02, 0, 0, 0, 0, 0x0A}}};
};

TEST_F(FennelPeerTest, ReportsTheLastSignalOn5GHzOrElseOn2GHz) {
  hearOn(ChannelInformation{5, ChannelFlag::band6GHz}, -30);
  EXPECT_EQ(peer.averageRSSI(), std::nullopt);
  hearOn(ChannelInformation{6}, -40);
  EXPECT_EQ(peer.averageRSSI(), -40);
  hearOn(ChannelInformation{149}, -70);
  hearOn(ChannelInformation{6}, -45);
  EXPECT_EQ(peer.averageRSSI(), -70);
}

TEST_F(FennelPeerTest, NotesEveryFrame) {
  peer.update({.phyTransmissionTime = 1200, .targetTransmissionTime = 1000}, {});
  EXPECT_EQ(peer.syncContention, 200);
  simulation.runFor(3s);
  peer.update({.phyTransmissionTime = 1000, .targetTransmissionTime = 1200}, {.mactime = 9});
  EXPECT_EQ(peer.syncContention, std::nullopt);
  EXPECT_EQ(peer.mactime, 9);
  EXPECT_EQ(peer.numberOfActionFrames, 2);
  EXPECT_EQ(peer.lastUpdated, platform::now());
}

TEST_F(FennelPeerTest, KeepsTheLatestOfEachParameter) {
  EXPECT_EQ(peer.countryCode(), CountryCode::xz);
  EXPECT_EQ(peer.infrastructureChannel(), ChannelInformation::none);

  receive({{DataPathState{
      .countryCode = CountryCode::unitedStates, .infraChannel = Channel{52}, .supportsDFSProxy = true}}});
  receive({{Arpa{0, "old"}},
           {Arpa{0, "new"}},
           {ElectionParameter{}},
           {DeprecatedElectionParameter{}},
           {SynchronizationParameter{}},
           {NANSynchronization{}},
           {Version{}},
           {RealtimeGroup{}}});
  EXPECT_EQ(peer.arpa.value().hostname, "new");
  EXPECT_TRUE(peer.electionParameter && peer.deprecatedElectionParameter && peer.synchronizationParameter &&
              peer.nanSynchronization && peer.version && peer.realtimeGroup);
  EXPECT_EQ(peer.countryCode(), CountryCode::unitedStates);
  EXPECT_EQ(peer.infrastructureChannel(), ChannelInformation{52});
  EXPECT_TRUE(peer.supportsDFSProxy());
  EXPECT_FALSE(peer.supportsSimultaneousDualBand());

  receive({{PreferredChannels{ChannelInformation{6}}}});
  EXPECT_EQ(peer.infrastructureChannel(), ChannelInformation{6});
}

TEST_F(FennelPeerTest, ServicesKeepTheirIdentifiersWhileTheyAreAdvertised) {
  EXPECT_EQ(receive({indicator(7), srv("tv"), txt("tv"), ptr("Tv")}), "Tv=1+");
  EXPECT_EQ(receive({indicator(8), srv("TV")}), "TV=1+");
  EXPECT_EQ(receive({indicator(9), srv("radio")}), "radio=2");
  EXPECT_EQ(receive({indicator(10), srv("radio"), srv("clock")}), "clock=1 radio=2");
  EXPECT_EQ(receive({indicator(11), ptr("radio"), txt("radio"), srv("clock")}), "clock=1");
  EXPECT_EQ(receive({indicatorOfNothing(12)}), "");
}

TEST_F(FennelPeerTest, ServicesChangeOnlyBehindANewIndicator) {
  EXPECT_EQ(receive({srv("a")}), "a=1");
  EXPECT_EQ(receive({srv("b"), indicator(7)}), "b=2");
  EXPECT_EQ(receive({indicator(7), srv("c")}), "b=2");
  EXPECT_EQ(receive({srv("c"), indicator(8)}), "b=2");
  EXPECT_EQ(peer.lastProcessedServiceUpdateIndicator, 7);
  EXPECT_EQ(receive({indicator(8), srv("c")}), "c=1");
}

TEST_F(FennelPeerTest, HoldsAtMost255Services) {
  std::vector attributes{indicator(1)};
  for (int count = 0; count < 300; ++count) attributes.push_back(srv(std::to_string(count)));
  receive(attributes);
  EXPECT_EQ(peer.advertisedServices.size(), 255);
}

}  // namespace
}  // namespace peerlink
