/*
 * Plays driver events to a subscribe on simulated time and checks what its client is told. The
 * fixture subscribes before the test body runs, so a test starts with a running subscribe and no
 * unread news. Events go in through report() or the helpers built on it. The results are read from
 * the client's news, the follow-ups handed to the driver and the filter in the last subscribe it
 * was given. Several tests depend on exact simulated seconds, so a changed time limit in the
 * ageing or the requests shows up here.
 */
#include "peerlinkdCore/NANDiscovery/NANSubscribeInstance.h"

#include <gmock/gmock.h>

#include "peerlinkdCore/NANLink/NANPeerTable.h"
#include "peerlinkdCore/SonarOffload/AssistedDiscoveryOffloadDelegate.h"
#include "testing/ScriptedNAN.h"

namespace peerlink::NANSubscribe {
namespace {

using testing::ElementsAre, testing::IsEmpty;

struct NANSubscribeTest : testing::Test, ScriptedNAN {
  // The members are initialized before this body runs, so the subscribe has already started.
  // Reading the news here discards the line about the start.
  NANSubscribeTest() { news(); }

  // Reading empties the list: a second call returns only the lines told since the first.
  std::vector<std::string> news() const { return service.client->news(); }
  bool isFiltered() const { return driver->lastSubscribe->bloomFilter.has_value(); }

  // The indicator stands for the version of the publisher's information. Hearing 0 twice is a
  // repeat and tells the client nothing, while 0 followed by 1 is a change.
  void hear(std::uint8_t publishID, std::uint8_t indicator = 0, std::string name = "a", std::uint8_t subscribeID = 1) {
    report(NANDiscoveryResultEvent{
        subscribeID, publishID, peer, {}, announcement(publishID, indicator, {.instanceName = name})});
  }

  // The announcement only says that the information has to be requested, so the subscribe must
  // send a follow-up to get it.
  void hearLongService(std::uint8_t indicator) {
    constexpr auto control = NANServiceDescriptorExtensionFlag::furtherServiceDiscoveryRequired;
    report(NANDiscoveryResultEvent{1, 7, peer, {}, announcement(7, indicator, {}, control)});
  }

  // The follow-up carries a blob and no instance name. That difference decides in some tests
  // whether it passes for a message or for an answer.
  void say(std::uint8_t publishID, std::string_view text) {
    report(followUp(1, {publishID, peer}, {.blob = copyOf(asBytes(text))}));
  }

  /// The peer's beacons go on meanwhile.
  void runWithBeacons(int seconds) {
    // Each beacon comes before its second, so the clock stops one second after the last beacon.
    for (; seconds > 0; --seconds) {
      report(NANBeaconEvent{{.frameHeader = {.transmitterAddress = peer}}});
      simulation.runFor(1s);
    }
  }

  const WiFiAddress peer = peerAddress(1);
  const Service<Instance> service = subscribe();
};

TEST_F(NANSubscribeTest, ReportsAPublisherOnceAndListensOnlyToThoseReported) {
  // Publisher 8 has not been discovered, so its message is dropped. The empty message from 7 below
  // is not passed on either.
  say(8, "stranger");
  hear(7);
  hear(7);
  say(7, "hello");
  say(7, "");
  // This result carries no service descriptor, so there is nothing to report about publisher 9.
  report(NANDiscoveryResultEvent{1, 9, peer});
  EXPECT_THAT(news(), ElementsAre("found 7 a", "hello"));
  // The repeated announcement must not program the driver again: one publisher, one update.
  EXPECT_EQ(driver->count("updateSubscribe"), 1U);

  onQueue([&] { service.instance->cancel(); });
  hear(6);
  say(7, "too late");
  EXPECT_THAT(news(), IsEmpty());
}

TEST_F(NANSubscribeTest, EverySubscribeLearnsOfNewInformation) {
  // A client that is also this delegate hears of changed information in a single call. The
  // fixture's client is told of a loss and a new find instead.
  struct Offload : ToldClient, AssistedDiscoveryOffloadDelegate {
    void receivedAssistedDiscoveryResult(const hopkit::WiFiAwareDiscoveryResult& result) override {
      told.push_back("changed to " + *result.serviceSpecificInfo->instanceName);
    }
  };
  const auto offload = std::make_shared<Offload>();
  onQueue([&] { engine().createSubscribe(offload, {"chat"}); });
  for (const std::uint8_t subscribeID : {1, 2}) hear(7, 0, "old", subscribeID);
  // Both subscribes hear the same publisher. The change must reach the second although the first
  // has already heard of it, and the second round must add nothing for either.
  for (const std::uint8_t subscribeID : {1, 2, 1, 2}) hear(7, 1, "new", subscribeID);
  EXPECT_THAT(news(), ElementsAre("found 7 old", "lost 7", "found 7 new"));
  EXPECT_THAT(offload->news(), ElementsAre("started 2", "found 7 old", "changed to new"));
}

TEST_F(NANSubscribeTest, AsksForLongInformationAndTakesOnlyOneFollowUpForTheAnswer) {
  const NANFollowUpTransferCompleteEvent sent{1, 7, peer};
  hearLongService(0);
  report(sent);
  // After exactly 8 s the request still counts as pending, so the repeat sends nothing. One
  // millisecond later it is sent again, which is the second of the two follow-ups counted further
  // down.
  simulation.runFor(8s);
  hearLongService(0);
  ASSERT_EQ(driver->followUps.size(), 1U);
  EXPECT_TRUE(driver->followUps[0].message.hasCustomFlag(NANCustomAttributes::Flag::furtherServiceDiscoveryRequest));
  simulation.runFor(1ms);
  hearLongService(0);
  report(sent);
  // The publisher is not reported while its information is still awaited.
  EXPECT_THAT(news(), IsEmpty());

  report(followUp(1, {7, peer}, {.instanceName = "long"}));
  // The information for indicator 0 is now known, so this repeat asks for nothing and the count
  // stays at 2.
  hearLongService(0);
  EXPECT_EQ(driver->followUps.size(), 2U);
  hearLongService(1);
  report(followUp(1, {7, peer}, {.instanceName = "longer"}));
  // The request for indicator 1 has had its answer, so this follow-up is an ordinary message.
  say(7, "hello");
  EXPECT_THAT(news(), ElementsAre("found 7 long", "lost 7", "found 7 longer", "hello"));
}

TEST_F(NANSubscribeTest, AsksAgainIfShortInformationHasReplacedTheLongBeforeTheAnswer) {
  hearLongService(0);
  report(NANFollowUpTransferCompleteEvent{1, 7, peer});
  hear(7, 1);
  hearLongService(2);
  // The first request is still recent, but the short information heard in between has replaced
  // what it asked for, so it does not hold back the second.
  EXPECT_EQ(driver->followUps.size(), 2U);

  // The publisher has long information again before the first request arrives, and answers both.
  for (const auto* name : {"old", "long", "long"}) {
    // The first answer is reported at once. The second differs from it and replaces it, and the
    // third repeats known information, so it gives neither a find nor a message.
    report(followUp(1, {7, peer}, {.instanceName = name, .blob = ByteString{1}}));
  }
  EXPECT_THAT(news(), ElementsAre("found 7 a", "lost 7", "found 7 old", "lost 7", "found 7 long"));
}

TEST_F(NANSubscribeTest, AMessageThatCrossesTheRequestForLongInformationDoesNotReplaceTheAnswer) {
  const std::string crossing(200, 'm');
  hearLongService(0);
  report(followUp(1, {7, peer}, {.instanceName = "old"}));
  for (const std::uint8_t indicator : {1, 2}) {
    report(NANFollowUpTransferCompleteEvent{1, 7, peer});
    // Discards the find of "old" in the first pass. In the second pass there is nothing left to
    // discard.
    news();
    hearLongService(indicator);
    // The publisher has sent this before the request reached it. As it is already known and the
    // request is not yet acknowledged, the bare blob is passed on as a message.
    say(7, crossing);
    report(NANFollowUpTransferCompleteEvent{1, 7, peer});
    // After the acknowledgement the next follow-up is taken for the answer, so "one" becomes the
    // new information and "two" is a message again.
    say(7, "one");
    say(7, "two");
    EXPECT_THAT(news(), ElementsAre(crossing, "lost 7", "found 7 none", "two"));
  }
  // An answer with an instance name shows that "one" was a message after all. It is handed to the
  // client late, before the publisher is reported with its real information.
  report(followUp(1, {7, peer}, {.instanceName = "new"}));
  say(7, "three");
  EXPECT_THAT(news(), ElementsAre("one", "lost 7", "found 7 new", "three"));
}

TEST_F(NANSubscribeTest, AMessageOfTheClientDoesNotTakeThePlaceOfARequestForLongInformation) {
  hear(7);
  // The refusal meets the request for long information, which must still come first among the
  // follow-ups, ahead of the client's message.
  driver->refusals["transmitFollowUp"] = 1;
  hearLongService(1);
  answerTo([&](auto reply) { service.instance->sendMessage(ByteString{1}, peer.macAddressObject(), 7, reply); });
  report(NANFollowUpTransferCompleteEvent{1, 7, peer});
  ASSERT_EQ(driver->followUps.size(), 2U);
  EXPECT_TRUE(driver->followUps[0].message.hasCustomFlag(NANCustomAttributes::Flag::furtherServiceDiscoveryRequest));
}

TEST_F(NANSubscribeTest, TakesTheAnswerOnceAlsoIfTheAcknowledgementOfTheRequestIsLost) {
  hearLongService(0);
  // No acknowledgement arrives, yet the first blob is taken as the answer because the publisher
  // has not been reported before. The identical second one must not come out as a message.
  for (int answers = 0; answers < 2; ++answers) say(7, std::string(200, 'a'));
  EXPECT_THAT(news(), ElementsAre("found 7 none"));
}

TEST_F(NANSubscribeTest, ASilentDeviceIsLetThroughTheFilterAndThenLost) {
  hear(7);
  // The filter still holds at 9 s and is lifted by 14 s, which gives the device a chance to be
  // heard. With no answer by 15 s the publisher is lost.
  simulation.runFor(9s);
  EXPECT_TRUE(isFiltered());
  simulation.runFor(5s);
  EXPECT_FALSE(isFiltered());
  EXPECT_THAT(news(), ElementsAre("found 7 a"));
  simulation.runFor(1s);
  EXPECT_THAT(news(), ElementsAre("lost 7"));
  simulation.runFor(15s);
  // Without known publishers there is nothing left to age, so no timer may remain.
  EXPECT_EQ(simulation.pendingAlarms(), 0U);
}

TEST_F(NANSubscribeTest, ADeviceThatHasOnlyAnnouncedOneOfItsServicesMayAnswer) {
  // A bare descriptor is enough to report the publisher but not to filter out its device, which
  // may have more to tell. The fuller announcement from hear() brings the filter back.
  const NANAttribute::ServiceDescriptor announced{.serviceID = NANServiceName::validate("chat")->serviceID(),
                                                  .instanceID = 7};
  report(NANDiscoveryResultEvent{1, 7, peer, {}, {announced}});
  EXPECT_THAT(news(), ElementsAre("found 7 none"));
  EXPECT_FALSE(isFiltered());
  hear(7);
  EXPECT_TRUE(isFiltered());
}

TEST_F(NANSubscribeTest, AServiceThatAnswersStaysAndOneBesideItThatHasEndedIsLost) {
  hear(7);
  hear(8);
  news();
  // Seven rounds of 4 s make 28 s in which only 7 answers. Because the device's beacons go on, 8
  // is lost at 30 s and not at the 15 s that suffice for a silent device.
  for (int answers = 0; answers < 7; ++answers) {
    runWithBeacons(4);
    hear(7);
  }
  EXPECT_FALSE(isFiltered());  // beacons cannot tell the two apart
  runWithBeacons(1);
  EXPECT_THAT(news(), IsEmpty());
  runWithBeacons(1);
  EXPECT_THAT(news(), ElementsAre("lost 8"));
}

TEST_F(NANSubscribeTest, APublisherWhoseNumberHasGoneToASubscribeIsLost) {
  using Descriptor = NANAttribute::ServiceDescriptor;
  hear(7);
  Descriptor successor{.serviceID = NANServiceName::validate("chat")->serviceID(), .instanceID = 7};
  // Same service and same number 7, but the type is now subscribe, so the descriptor is no sign of
  // life from the publisher.
  successor.serviceControl.rawValue = rawValue(Descriptor::ControlType::subscribe);
  const auto ours = publish();
  // The device is heard every second, and still the publisher is lost within 10 s, sooner than
  // silence alone would bring it about.
  for (int seconds = 0; seconds < 10; ++seconds) {
    report(NANPublishRepliedEvent{ours.instance->instanceID(), 7, peer, {}, {successor}});
    simulation.runFor(1s);
  }
  EXPECT_THAT(news(), ElementsAre("found 7 a", "lost 7"));
}

TEST_F(NANSubscribeTest, APublisherWhoseNewInformationNeverCameIsLetThroughTheFilter) {
  hear(7);
  // The announced change is never followed by an answer. Lifting the filter lets a later
  // announcement through, which can lead to a new request.
  hearLongService(1);
  runWithBeacons(5);
  EXPECT_FALSE(isFiltered());
}

TEST_F(NANSubscribeTest, AKnownPublisherIsLetThroughTheFilterOnceAMinuteUntilItAnswers) {
  // A message every 5 s keeps the publisher from being lost, but it does not count as the
  // announcement that the filter waits for.
  const auto runWithFollowUps = [&](int seconds) {
    for (; seconds > 0; seconds -= 5) {
      say(7, "still here");
      simulation.runFor(5s);
    }
  };
  hear(7);
  runWithFollowUps(55);
  EXPECT_TRUE(isFiltered());
  // That makes 70 s in all, so the minute has passed although the messages did not stop.
  runWithFollowUps(15);
  EXPECT_FALSE(isFiltered());
  hear(7);
  EXPECT_TRUE(isFiltered());
}

TEST_F(NANSubscribeTest, AgesWithoutAFilterToo) {
  // With this preference off the driver gets no filter update, while the ageing has to run just
  // the same.
  components->preferences.subscribeFilterEnabled.set(false);
  hear(7);
  runWithBeacons(30);
  EXPECT_THAT(news(), ElementsAre("found 7 a", "lost 7"));
  EXPECT_EQ(driver->count("updateSubscribe"), 0U);
}

TEST_F(NANSubscribeTest, AFilterThatCouldNotBeLiftedIsTriedAgain) {
  hear(7);
  simulation.runFor(5s);
  // At 5 s the filter is still in place, so the refusals fall on the attempts to lift it, and a
  // later attempt has to succeed.
  driver->refusals["updateSubscribe"] = 2;
  simulation.runFor(15s);
  EXPECT_FALSE(isFiltered());
}

TEST_F(NANSubscribeTest, ACrowdDoesNotFillTheFilter) {
  // An address passes for a member of a Bloom filter when all of its bits are set, so clear bits
  // are what keeps strangers from matching. A byte with three bits set adds 5 to the count.
  const auto clearBits = [&] {
    int count = 0;
    for (const auto byte : driver->lastSubscribe->bloomFilter.value().data) count += 8 - std::popcount(byte);
    return count;
  };
  for (std::uint16_t number = 0; number < 1000; ++number)
    report(NANDiscoveryResultEvent{1, 7, peerAddress(number), {}, announcement(7)});
  EXPECT_EQ(news().size(), 1000U);
  // Addresses beyond this limit are left out of the filter, so they cause no further updates.
  EXPECT_LE(driver->count("updateSubscribe"), NANKnownPublishers::mostFilteredAddresses);
  EXPECT_GT(clearBits(), 100);
  simulation.runFor(5s);
  EXPECT_FALSE(isFiltered());  // any filter would silence some of the others by accident
}

TEST_F(NANSubscribeTest, AFloodIsAgedOutAtTheLimitWithoutWaitingForATick) {
  constexpr std::size_t limit = 2 * NANPeerTable::mostServices, servicesOfPeer = 16;
  // The whole flood runs as one block on the queue, so no timer can fire in between. Number 17,
  // for example, is service 2 of peer 1.
  onQueue([&nan = nan()] {
    for (std::size_t number = 0; number <= limit; ++number) {
      const auto id = static_cast<std::uint8_t>(1 + number % servicesOfPeer);
      const auto sender = peerAddress(static_cast<std::uint16_t>(number / servicesOfPeer));
      nan.handle(NANDiscoveryResultEvent{1, id, sender, {}, announcement(id)});
    }
  });
  const auto told = news();
  const std::size_t lost = std::ranges::count_if(told, [](const auto& line) { return line.starts_with("lost"); });
  // Every one of the limit + 1 services was found once. The other lines are losses, told when the
  // flood reached the limit.
  EXPECT_EQ(told.size() - lost, limit + 1);
  EXPECT_GT(lost, limit / 3);
}

}  // namespace
}  // namespace peerlink::NANSubscribe
