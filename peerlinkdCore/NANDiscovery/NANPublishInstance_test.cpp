/*
 * Drives a publish as its client and its subscribers would, against a scripted driver and a
 * simulated clock. The tests look at the last configuration that reached the driver, at the
 * follow-ups it was given and at the news the client heard. They cover the unsolicited window,
 * refused changes and the limit above which information is given on request.
 */
#include "peerlinkdCore/NANDiscovery/NANPublishInstance.h"

#include <gmock/gmock.h>

#include "testing/ScriptedNAN.h"

namespace peerlink::NANPublish {
namespace {

using testing::ElementsAre;
using Info = hopkit::WiFiAwarePublishServiceSpecificInfo;

struct NANPublishTest : testing::Test, ScriptedNAN {
  // Returns the code with which the publish answers the client.
  static PeerlinkError update(const Service<Instance>& service, std::optional<Info> info) {
    return answerTo([&](auto reply) { service.instance->updateServiceSpecificInfo(info, reply); });
  }
};

TEST_F(NANPublishTest, AnnouncesItselfForFourSecondsAfterEachChange) {
  const auto service = publish();
  simulation.runFor(3s);
  const auto indicator = driver->lastPublish->serviceUpdateIndicator();
  EXPECT_EQ(update(service, Info{"Kitchen"}), PeerlinkError::success);
  EXPECT_NE(driver->lastPublish->serviceUpdateIndicator(), indicator);
  // This is second 6. The first window would have ended at second 4, but the update at second 3
  // started a new one, which ends at second 7.
  simulation.runFor(3s);
  EXPECT_EQ(driver->lastPublish->type, PublishType::unsolicited);
  simulation.runFor(1s);
  EXPECT_EQ(driver->lastPublish->type, PublishType::solicited);

  const auto newIndicator = driver->lastPublish->serviceUpdateIndicator();
  const hopkit::WiFiAwarePublishDatapathServiceSpecificInfo port{.servicePort = 8080};
  // There is no responder yet, so the port changes and a window opens while the indicator stays.
  answerTo([&](auto reply) { service.instance->updateDatapathServiceSpecificInfo(port, reply); });
  EXPECT_EQ(driver->lastPublish->serviceUpdateIndicator(), newIndicator);  // Nobody has been told another port.
  EXPECT_EQ(driver->lastPublish->type, PublishType::unsolicited);
  EXPECT_EQ(driver->lastPublish->datapathConfiguration.serviceSpecificInfo.port, 8080);

  components->preferences.unsolicitedPublishOnUpdate.set(false);
  publish();
  EXPECT_EQ(driver->lastPublish->type, PublishType::solicited);
}

TEST_F(NANPublishTest, AWindowOfNoLengthThatCannotBeClosedIsTriedOnceASecond) {
  components->preferences.unsolicitedPublishSeconds.set(0);
  driver->refusals["updatePublish"] = 3;
  publish();
  // The attempts at 0, 1 and 2 s use up the three refusals. The fourth, at 3 s, succeeds.
  simulation.runFor(2500ms);
  EXPECT_EQ(driver->count("updatePublish"), 3U);
  simulation.runFor(500ms);
  EXPECT_EQ(driver->lastPublish->type, PublishType::solicited);
}

TEST_F(NANPublishTest, AFailedUpdateChangesNothing) {
  const auto service = publish({"chat", Info{"Hall"}});
  const auto before = service.instance->configuration();
  // Too long for one request, so it fails inside the change and does not depend on the driver. The
  // next two updates fit and fail for the driver's refusal and for the reset in progress.
  EXPECT_EQ(update(service, Info{.blob = ByteString(3000)}), PeerlinkError::invalidRequest);
  driver->refusals["updatePublish"] = 1;
  EXPECT_EQ(update(service, Info{"Kitchen"}), PeerlinkError::unavailable);
  report(WatchdogResetStatus::inProgress);
  EXPECT_EQ(update(service, Info{"Kitchen"}), PeerlinkError::unavailable);
  report(WatchdogResetStatus::complete);
  // After the reset the driver must have the publish with "Hall", with no trace of the refused
  // "Kitchen".
  EXPECT_TRUE(driver->lastPublish == before);

  EXPECT_EQ(update(service, std::nullopt), PeerlinkError::success);
  EXPECT_EQ(driver->lastPublish->serviceSpecificInfo().instanceName, std::nullopt);
  // The public key is not the client's to clear.
  EXPECT_TRUE(driver->lastPublish->serviceSpecificInfo().customAttributes().publicKey);
}

TEST_F(NANPublishTest, InformationOfAHundredBytesIsGivenOnRequest) {
  const auto service = publish({"chat", Info{.blob = ByteString(1)}});
  // Measures what the encoding adds to the blob. If one byte of blob gave a length of 30, then 1 +
  // 99 - 30 = 70 bytes would give 99 in all, and 71 would give 100.
  const auto length = driver->lastPublish->serviceSpecificInfo()
                          .encodedAttributes(NANGenericServiceProtocol::AttributeFilter::all)
                          ->size();
  NANGenericServiceProtocol request{.blob = copyOf(asBytes("hello"))};
  request.setCustomFlag(NANCustomAttributes::Flag::furtherServiceDiscoveryRequest, true);

  update(service, Info{.blob = ByteString(1 + 99 - length)});
  // At 99 bytes the request gets no answer, and its text goes to the client as a message. The
  // empty blob after it is dropped.
  report(followUp(1, {7, peerAddress(1)}, request));
  report(followUp(1, {7, peerAddress(1)}, {.blob = ByteString{}}));
  EXPECT_TRUE(driver->followUps.empty());

  const ByteString blob(1 + 100 - length);
  update(service, Info{.blob = blob});
  report(followUp(1, {7, peerAddress(1)}, request));
  ASSERT_EQ(driver->followUps.size(), 1U);
  EXPECT_EQ(driver->followUps[0].message, NANGenericServiceProtocol{.blob = blob});
  // "hello" appears once though it was sent twice, because the second request was answered instead
  // of being passed on.
  EXPECT_THAT(service.client->news(), ElementsAre("started 1", "hello"));

  // An answer that has not arrived is repeated until the information is announced again.
  for (const std::size_t length : {200, 10}) {
    driver->followUps.clear();
    update(service, Info{.blob = ByteString(length)});
    report(NANFollowUpTransferCompleteEvent{1, 7, peerAddress(1), NANTransferCompleteStatus::retriesExceeded});
    // With 200 bytes the answer is still needed and goes out again. With 10 bytes the information
    // is announced, so the update has discarded the pending answer.
    EXPECT_EQ(driver->followUps.size(), length == 200 ? 1U : 0U);
  }

  // The subscriber would take a message that comes before the answer for it.
  update(service, Info{.blob = ByteString(200)});
  for (const std::uint8_t message : {1, 2}) {
    answerTo(
        [&](auto reply) { service.instance->sendMessage({message}, peerAddress(1).macAddressObject(), 7, reply); });
  }
  // Message 1 is under way by now and message 2 waits. When the transfer of message 1 completes,
  // the answer must overtake message 2.
  simulation.runFor(1s);
  report(followUp(1, {7, peerAddress(1)}, request));
  report(NANFollowUpTransferCompleteEvent{1, 7, peerAddress(1)});
  ASSERT_EQ(driver->followUps.size(), 2U);
  EXPECT_EQ(driver->followUps[1].message.blob, ByteString(200));
}

}  // namespace
}  // namespace peerlink::NANPublish
