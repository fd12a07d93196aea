#include "peerlinkdCore/FennelMonitors/StateMonitors.h"

#include <gmock/gmock.h>

#include "testing/FennelTest.h"

namespace peerlink {
namespace {

using platform::Dictionary;
using testing::ElementsAre;
using FennelMonitors = FennelTest;

TEST_F(FennelMonitors, AMonitorHearsAfterASuspensionThatThePowerHasGone) {
  const hopkit::PeerlinkFennelStateMonitor monitor{
      alice.client.queue, {.updatedState = [&](const auto& state) { news.push_back(state.isEnabled ? "on" : "off"); }}};
  switchOn();
  call(&FennelInterface::suspend);
  alice.radio().setPower(false);
  simulation.runFor(1s);
  call(&FennelInterface::resume);
  simulation.runFor(1s);
  EXPECT_THAT(news, ElementsAre("on", "off"));
}

TEST_F(FennelMonitors, AWatcherHearsOnlyWhenAvailabilityFlips) {
  switchOn();
  const auto monitor = watchTandem();
  hear(bob);
  set(traffic("Vidcast", bob));
  call(&FennelInterface::updateTrafficRegistration, traffic("Vidcast", bob, 2));
  hear(carol, Indication::realtimeVidcastStart);
  lose(carol);
  lose(bob);
  simulation.runFor(299s);
  EXPECT_THAT(news, ElementsAre("yes", "no"));

  alice.radio().recordRequests();
  simulation.runFor(2s);
  EXPECT_THAT(news, ElementsAre("yes", "no", "yes"));
  EXPECT_THAT(sentRegistrations(), ElementsAre("-Vidcast 1"));
  EXPECT_EQ(alice.registrationCount(), 0);
}

TEST_F(FennelMonitors, AMonitorWatchesAtMost64Services) {
  for (const std::size_t count : {64, 65}) {
    std::size_t answers = 0;
    const hopkit::PeerlinkFennelStateMonitor monitor{
        alice.client.queue,
        {.availabilityUpdated = [&](const auto&, const auto&) { ++answers; }},
        std::vector<hopkit::FennelTrafficRegistrationService>(count, "Tandem")};
    simulation.runFor(1s);
    EXPECT_EQ(answers, count == 64 ? count : 0);
  }
}

TEST_F(FennelMonitors, AMonitorGetsWhatItAskedFor) {
  {
    const hopkit::PeerlinkFennelStateMonitor monitor{
        alice.client.queue,
        {.updatedState = [&](const auto& state) { news.push_back(state.isEnabled ? "on" : "off"); },
         .updatedRealtimeMode = [&](bool isOn) { news.push_back(fmt::format("realtime {}", isOn)); },
         .softAPChannelChanged = [&](bool, std::uint16_t channel) { news.push_back(fmt::format("AP {}", channel)); },
         .channelSequenceChanged = [&](const auto& slots) { news.push_back(textOf(slots.at(0).channelNumber)); }}};
    simulation.runFor(10ms);
    EXPECT_THAT(std::exchange(news, {}), ElementsAre("off", "0", "realtime false"));
    set(traffic("Deskspan", bob));
    deliver(FennelRealtimeModeEvent{true});
    deliver(FennelSoftAPChannelChangedEvent{true, {0x10006}});
    deliver(FennelSoftAPChannelChangedEvent{true, {11}});
    alice.radio().refuse({.number = Request::fennelSyncChannelSequence, .times = 2});
    deliver(FennelChannelSequenceEvent{{ChannelInformation{149}}});
    EXPECT_THAT(news, ElementsAre("44", "on", "realtime true", "AP 11", "149"));
  }
  simulation.settle();
  EXPECT_EQ(alice.withFennel([](auto& fennel) { return fennel.stateMonitors().size(); }), 0);
}

TEST_F(FennelMonitors, ADriverThatIsBusyOnceDoesNotHideThePreferredChannelFromAMonitor) {
  alice.radio().refuse({.number = Request::fennelPreferredChannels, .times = 1});
  const hopkit::PeerlinkFennelStateMonitor monitor{alice.client.queue, {.updatedState = [&](const auto& state) {
                                                     news.push_back(textOf(state.peerMasterChannel.channelNumber));
                                                   }}};
  simulation.runFor(10ms);
  EXPECT_THAT(news, ElementsAre("6"));
}

TEST_F(FennelMonitors, AMonitorHearsWhatAThreadRadioMustKnowToShareTheBand) {
  std::vector<Dictionary> events;
  const hopkit::PeerlinkFennelStateMonitor monitor{
      alice.client.queue, {.threadCoexistenceEvent = [&](const auto& event) { events.push_back(event); }}};
  simulation.runFor(10ms);
  deliver(FennelThreadCoexistenceEvent{.channelSequenceWith2GHz = 2, .realTimeTrafficStarted = 1});
  EXPECT_THAT(events, ElementsAre(Dictionary{{"FENNEL_2pt4GHZ_IN_CHAN_SEQ", 2}, {"FENNEL_REALTIME_TRAFFIC_START", 1}}));
}

}  // namespace
}  // namespace peerlink
