#include "peerlinkdCore/NANDiscovery/NANFollowUpTransmitter.h"

#include <gtest/gtest.h>

#include "testing/ScriptedNAN.h"

namespace peerlink {
namespace {

using enum NANTransferCompleteStatus;

struct NANFollowUpTest : testing::Test, ScriptedNAN {
  /// From a publish, to a peer that has just been heard.
  PeerlinkError send(char letter, std::uint16_t peer = 1, std::uint8_t peerID = 7) {
    if (!service.instance) service = publish();
    report(NANPublishRepliedEvent{1, peerID, peerAddress(peer)});
    const ByteString message{static_cast<std::uint8_t>(letter)};
    return answerTo([&](auto reply) {
      service.instance->sendMessage(message, peerAddress(peer).macAddressObject(), peerID, reply);
    });
  }

  void status(NANTransferCompleteStatus status, std::uint16_t peer = 1, std::uint8_t peerID = 7) {
    report(NANFollowUpTransferCompleteEvent{1, peerID, peerAddress(peer), status});
  }

  std::string sent() const {
    std::string letters;
    for (const auto& followUp : driver->followUps) letters += asText(*followUp.message.blob);
    return letters;
  }

  Service<NANPublish::Instance> service;
};

TEST_F(NANFollowUpTest, OneIsInTransitAndTheNewestWaits) {
  for (const char letter : {'a', 'b', 'c'}) send(letter);
  EXPECT_EQ(sent(), "a");
  status(success);
  send('d');
  status(dropped);
  status(success);
  EXPECT_EQ(sent(), "acd");
  EXPECT_EQ(census().followUps, 0U);
}

TEST_F(NANFollowUpTest, TenMayBeInTransitToEachPeer) {
  for (std::uint8_t id = 0; id <= 10; ++id) send(static_cast<char>('a' + id), 1, id);
  send('z', 2);
  EXPECT_EQ(sent(), "abcdefghijz");
  status(success, 1, 3);
  EXPECT_EQ(sent(), "abcdefghijzk");
}

TEST_F(NANFollowUpTest, ASingleBandRadioTakesFourInAllAndTheQueueHasAnEnd) {
  driver->features = WiFiDriverCapability::flag01;
  for (std::uint16_t peer = 0; peer < 4 + NANFollowUpTransmitter::mostQueued; ++peer)
    ASSERT_EQ(send('a', peer), PeerlinkError::success);
  EXPECT_EQ(sent(), "aaaa");
  EXPECT_EQ(send('b', 2000), PeerlinkError::insufficientResources);
  EXPECT_EQ(send('b', 4), PeerlinkError::success);
  status(success, 0);
  EXPECT_EQ(sent(), "aaaab");
}

TEST_F(NANFollowUpTest, AServiceThatFillsTheQueueDoesNotSilenceAnother) {
  driver->features = WiFiDriverCapability::flag01;
  for (std::uint16_t peer = 0; peer < 4 + NANFollowUpTransmitter::mostQueued; ++peer) send('a', peer);
  service = publish();
  for (std::uint8_t id = 0; id < NANFollowUpTransmitter::leastQueuedPerService; ++id)
    EXPECT_EQ(send('b', 1, id), PeerlinkError::success);
  EXPECT_EQ(send('b', 2), PeerlinkError::insufficientResources);
}

TEST_F(NANFollowUpTest, FailuresAreRepeatedForSeventeenSeconds) {
  send('a');
  for (int i = 0; i < 6; ++i) {
    simulation.runFor(4s);
    status(retriesExceeded);
  }
  EXPECT_EQ(sent(), "aaaaa");
  EXPECT_EQ(census().followUps, 0U);
}

TEST_F(NANFollowUpTest, OneThatTheDriverRefusesIsOfferedAgainWithoutAnyEvent) {
  driver->refusals["transmitFollowUp"] = 2;
  send('a');
  simulation.runFor(10s);
  EXPECT_EQ(sent(), "a");
  status(success);

  driver->refusals["transmitFollowUp"] = 100;
  send('b');
  simulation.runFor(20s);
  EXPECT_EQ(driver->count("transmitFollowUp"), 3U + 4U);
  EXPECT_EQ(census().followUps, 0U);
}

TEST_F(NANFollowUpTest, LostStatusesCostOneLogCaptureAndSendNothingTwice) {
  send('a', 1);
  send('b', 2);
  simulation.runFor(4s);
  send('c', 1);
  send('d', 2);
  simulation.runFor(1s);
  EXPECT_EQ(sent(), "abcd");
  EXPECT_EQ(census().followUps, 2U);
  simulation.runFor(5s);
  EXPECT_EQ(sent(), "abcd");
  EXPECT_EQ(census().followUps, 0U);
  EXPECT_EQ(driver->count("writeDriverLogMessage"), 1U);
}

TEST_F(NANFollowUpTest, NothingGoesToAStrangerAndAMessageWaitsForTheEndOfAReset) {
  send('a');
  answerTo([&](auto reply) { service.instance->sendMessage({'x'}, peerAddress(9).macAddressObject(), 7, reply); });
  report(WatchdogResetStatus::inProgress);
  send('b', 2);
  EXPECT_EQ(sent(), "a");
  report(WatchdogResetStatus::complete);
  EXPECT_EQ(sent(), "ab");
  EXPECT_EQ(census().followUps, 1U);
}

TEST_F(NANFollowUpTest, AServiceDoesNotInheritTheMessagesOfItsNumber) {
  send('a');
  send('b');
  subscribe();
  driver->refusals["cancelPublish"] = 1;
  onQueue([&] { service.instance->cancel(); });
  ASSERT_EQ(publish().instance->instanceID(), 1);
  status(dropped);
  simulation.runFor(10s);
  EXPECT_EQ(sent(), "a");
}

}  // namespace
}  // namespace peerlink
