#include "peerlinkdCore/NANInfra/NANInfraManager.h"

#include <gmock/gmock.h>

#include "peerlinkdCore/NANLink/NANDriverSettings.h"
#include "platform/log/Log.h"
#include "testing/Node.h"
#include "testing/ScriptedNAN.h"

namespace peerlink {
namespace {

using Priority = RadioSchedulePriority;
using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::SizeIs;

constexpr ChannelInformation channel6{6, ChannelFlag::width20MHz}, channel44{44, ChannelFlag::width20MHz};

/// Spells the first four groups of a schedule's slots.
std::string groupsOf(const std::optional<TimeBitmap>& slots) {
  return slots ? fmt::format("{:02x}", fmt::join(slots->encoded({}, NANTimeUnit{512}), "")) : "none";
}

struct NANInfraManagerTest : testing::Test, ScriptedNAN {
  NANInfraManagerTest() {
    driver->limits.supportedBands = {NANBitmap::BandFlag::band2_4GHz, NANBitmap::BandFlag::band5GHz};
    infraDriver->network = WiFiNetwork{"home"};
    search = subscribe();
  }

  void join(const ChannelInformation& channel) {
    report(InfraUpdatedChannelEvent{channel});
    report(InfraAssociationReadyEvent{});
  }

  /// Lets one sample pass in which this many voice packets are sent, and returns the link's slots.
  std::string slotsAfterVoice(std::uint64_t packets) {
    driver->infraTotals.voOutputPackets += packets;
    simulation.runFor(1024ms);
    return linkSlots();
  }

  std::string linkSlots() {
    const auto schedule = resources.requests(Priority::infra);
    EXPECT_THAT(schedule, SizeIs(1));
    return groupsOf(schedule.at(0).availableSlotBitmap);
  }

  std::optional<std::pair<int, int>> announcedClassAndChannel() {
    for (const auto& [type, attribute] : nan().settings().customAttributes.get()) {
      const auto& channel = attribute.as<NANAttribute::ExtendedWLANInfrastructure>()->operatingChannelInformation;
      return std::pair{channel.globalOperatingClass, channel.channelNumber};
    }
    return std::nullopt;
  }

  platform::LogCapture log;
  RadioResourceManager& resources = components->radioResourceManager;
  Service<NANSubscribe::Instance> search;
};

TEST_F(NANInfraManagerTest, AScanHoldsItsSlotsOnceAndLeavesTheLinkItsOwn) {
  join(channel44);
  report(InfraScanStartEvent{});
  simulation.runFor(20s);
  report(InfraScanStartEvent{});
  simulation.runFor(20s);
  const auto scan = resources.requests(Priority::scan);
  ASSERT_THAT(scan, SizeIs(2));
  EXPECT_EQ(groupsOf(scan[0].availableSlotBitmap) + ' ' + groupsOf(scan[1].availableSlotBitmap), "00fff000 00000fff");
  report(InfraScanCompleteEvent{});
  EXPECT_THAT(resources.requests(Priority::scan), IsEmpty());
  EXPECT_EQ(linkSlots(), "000000ff");
}

TEST_F(NANInfraManagerTest, AnAssociationHoldsAllSlotsUntilItFailsOrHasAnAddress) {
  constexpr IEEE80211StatusAndReason refusal{IEEE80211Status::apFull};
  const std::pair<InfraEvent, bool> cases[] = {{InfraAuthenticationStatusEvent{}, true},
                                               {InfraAssociationStatusEvent{}, true},
                                               {InfraAssociationJoinStatus{}, true},
                                               {InfraAuthenticationStatusEvent{refusal}, false},
                                               {InfraAssociationStatusEvent{refusal}, false},
                                               {InfraAssociationJoinStatus{.ieeeStatus = 1}, false},
                                               {InfraAssociationReadyEvent{.status = 1}, false}};
  for (const auto& [event, staysOpen] : cases) {
    report(InfraAssociationStartEvent{channel6});
    report(event);
    EXPECT_EQ(resources.requests(Priority::infraAssociation),
              std::vector<ChannelSchedule>(staysOpen ? 1 : 0, {channel6, TimeBitmap::full}));
  }
  EXPECT_FALSE(log.contains("Starting to monitor"));
}

TEST_F(NANInfraManagerTest, WhileNANIsOffWindowsTimeOutAndNothingElseHappens) {
  join(channel44);
  report(InfraScanStartEvent{});
  report(InfraAssociationStartEvent{channel6});
  cancel(search);
  report(InfraUpdatedChannelEvent{channel6});
  simulation.runFor(25s);
  EXPECT_THAT(resources.requests(Priority::scan), IsEmpty());
  EXPECT_THAT(resources.requests(Priority::infraAssociation), IsEmpty());
  EXPECT_EQ(announcedClassAndChannel(), std::pair(115, 44));
  EXPECT_EQ(simulation.pendingAlarms(), 0U);

  search = subscribe();
  EXPECT_EQ(slotsAfterVoice(50), "ff0fffff");

  std::vector<std::string> scanLines;
  for (const auto& entry : log.entries()) {
    if (entry.message.starts_with("Infra scan")) scanLines.push_back(entry.message);
  }
  EXPECT_THAT(scanLines, ElementsAre(HasSubstr("started"), HasSubstr("complete"), HasSubstr("timed out")));
}

TEST_F(NANInfraManagerTest, FollowsTheLinkAndLeavesNothingWhenItIsLost) {
  for (const bool isNetworkGone : {false, true}) {
    for (const auto& channel : {channel44, channel44, channel6}) join(channel);
    EXPECT_EQ(announcedClassAndChannel(), std::pair(81, 6));
    ASSERT_THAT(resources.infraPreferredChannels(), SizeIs(1));
    EXPECT_EQ(linkSlots(), "000000ff");

    if (isNetworkGone) infraDriver->network.reset();
    report(InfraUpdatedChannelEvent{isNetworkGone ? channel6 : ChannelInformation::none});
    report(ChannelChangeEvent{});
    driver->infraTotals.voOutputPackets += 50;
    simulation.runFor(3s);
    EXPECT_EQ(announcedClassAndChannel(), std::nullopt);
    EXPECT_THAT(resources.infraPreferredChannels(), IsEmpty());
    EXPECT_THAT(resources.requests(Priority::infra), IsEmpty());
  }
}

TEST_F(NANInfraManagerTest, TheTierFollowsTheTrafficAndTheDemandOfNAN) {
  join(channel6);
  EXPECT_EQ(slotsAfterVoice(50), "0fffffff");
  EXPECT_EQ(groupsOf(resources.requests(Priority::infra).at(0).inflexibleSlotBitmap), "000fffff");
  driver->qosType = NANQoSType::tier3;
  EXPECT_EQ(slotsAfterVoice(50), "0000ffff");
  driver->qosType = NANQoSType::tier2;
  EXPECT_EQ(slotsAfterVoice(50), "0fffffff");
  EXPECT_EQ(slotsAfterVoice(0), "0fffffff");
  EXPECT_EQ(slotsAfterVoice(0), "000000ff");

  driver->infraTotals.voOutputPackets = 0;
  EXPECT_EQ(slotsAfterVoice(1), "000000ff") << "the counter has started again";

  join(ChannelInformation{1, {ChannelFlag::band6GHz, ChannelFlag::width20MHz}});
  EXPECT_EQ(slotsAfterVoice(50), "none");
}

TEST_F(NANInfraManagerTest, ASampleThatCannotBeReadRepeatsTheLastAndAnUnknownDemandCountsAsHalf) {
  join(channel6);
  EXPECT_EQ(slotsAfterVoice(50), "0fffffff");
  driver->failsTrafficQueries = true;
  for (int sample = 0; sample < 3; ++sample) EXPECT_EQ(slotsAfterVoice(0), "0000ffff");
}

TEST_F(NANInfraManagerTest, NANStaysOnTheLinksChannelOnlyWhileBothAreBusyAndThereIsNoRadar) {
  const struct {
    ChannelInformation channel = channel44;
    bool hasDatapath = true;
    NANQoSType demand = NANQoSType::realtime;
    std::uint64_t voicePackets = 50;
    bool isShared = false;
  } cases[] = {{.isShared = true},
               {.channel = ChannelInformation{52}},
               {.hasDatapath = false},
               {.demand = NANQoSType::tier2},
               {.voicePackets = 0}};
  for (const auto& one : cases) {
    InfraTrafficMonitor monitor{nan(), [&] { return one.hasDatapath; }};
    driver->qosType = one.demand;
    driver->infraTotals.voOutputPackets = one.voicePackets;
    onQueue([&] {
      monitor.linkCameUp(one.channel);
      monitor.startMonitoring();
    });
    simulation.runFor(1024ms);
    EXPECT_EQ(resources.requests(Priority::infra).at(0).channel, one.isShared ? one.channel : ChannelInformation::none)
        << &one - cases;
  }
}

TEST(InfraTraffic, IsClassifiedByItsCounters) {
  const struct {
    InfraStatistics sample;
    ChannelInformation channel;
    TrafficType type;
  } cases[] = {
      {{}, channel6, TrafficType::none},
      {{.voOutputPackets = 8, .ctlOutputPackets = 2}, channel6, TrafficType::realTime},
      {{.voOutputPackets = 7, .ctlOutputPackets = 2}, channel6, TrafficType::none},
      {{.voOutputPackets = 1, .ctlOutputPackets = 2}, channel6, TrafficType::none},
      {{.viOutputPackets = 6, .inputPackets = 10, .inputBytes = 15000}, channel6, TrafficType::streaming},
      {{.viOutputPackets = 6, .inputPackets = 10, .inputBytes = 14009}, channel6, TrafficType::bulkData},
      {{.viOutputPackets = 6}, channel6, TrafficType::none},
      {{.beOutputBytes = 2'500'000, .effectiveDataRate = 100}, channel6, TrafficType::bulkData},
      {{.beOutputBytes = 2'500'000, .effectiveDataRate = 100}, channel44, TrafficType::none},
  };
  for (const auto& one : cases) EXPECT_EQ(classifyInfraTraffic(one.sample, one.channel), one.type) << &one - cases;
}

TEST(NANInfraManagerOnARadio, SeesTheStationJoinAndLeave) {
  platform::Simulation simulation;
  platform::LogCapture log;
  Node alice{simulation, "alice", {.radio = {.networks = {{.ssid = "home", .bssid = {2}, .channel = 36}}}}};
  const Publication chat{{.serviceName = "chat"}, alice.client.queue};
  simulation.runUntil([&] { return chat.isRunning(); });
  const auto& resources =
      *alice.daemon().run([] { return &P2PMain::current()->controller().components().radioResourceManager; });

  alice.radio().scan();
  alice.radio().join("home");
  simulation.runFor(2500ms);
  EXPECT_TRUE(log.contains("Infra scan complete"));
  EXPECT_TRUE(log.contains("New channel sequence: [36, 36,"));
  EXPECT_EQ(log.count("Current infra traffic type: NONE"), 2U);
  EXPECT_THAT(resources.plans().at(NANBitmap::BandFlag::band5GHz).finalSchedule, SizeIs(1));

  alice.radio().leave();
  simulation.runFor(3s);
  EXPECT_EQ(log.count("Current infra traffic type"), 2U);
  EXPECT_THAT(resources.plans().at(NANBitmap::BandFlag::band5GHz).finalSchedule, IsEmpty());
}

}  // namespace
}  // namespace peerlink
