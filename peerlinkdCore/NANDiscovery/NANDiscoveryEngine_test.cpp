#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"

#include <gmock/gmock.h>

#include "platform/log/Log.h"
#include "platform/system/Directories.h"
#include "testing/Failures.h"
#include "testing/ScriptedNAN.h"

namespace peerlink {
namespace {

using platform::crypto::SecretBytes;
using testing::ElementsAre, testing::IsEmpty;
using Reason = hopkit::WiFiAwareTerminationReason;
using enum NANCipherSuite;

struct NANDiscoveryEngineTest : testing::Test, ScriptedNAN {
  platform::LogCapture log;
};

TEST_F(NANDiscoveryEngineTest, ARefusedRequestLeavesNothingBehind) {
  constexpr auto pairing = hopkit::WiFiAwareAuthenticationType::credstore;
  platform::Files::current().replace(platform::stateDirectory() / "credentials/0/items", asBytes("damaged"));
  const hopkit::WiFiAwarePublishDatapathConfiguration lowLatency{hopkit::WiFiAwareServiceType::lowLatency};
  EXPECT_THAT([&] { subscribe({""}); }, failsWith(PeerlinkError::invalidRequest));
  EXPECT_THAT([&] { publish({std::string(255, 'a')}); }, failsWith(PeerlinkError::invalidRequest));
  EXPECT_THAT([&] { subscribe({.serviceName = "chat", .authenticationType = pairing}); },
              failsWith(PeerlinkError::invalidSecurityParameters));
  EXPECT_THAT([&] { publish({.serviceName = "chat", .authenticationType = pairing}); },
              failsWith(PeerlinkError::invalidSecurityParameters));
  const hopkit::WiFiAwarePublishDatapathSecurityConfiguration unusable[] = {
      {},
      {.pmkID = ByteString(16, 9)},
      {.pmkList = {SecretBytes{}, SecretBytes{16}, SecretBytes{31}, SecretBytes{33}}, .pmkID = ByteString(16, 9)},
      {.passphraseList = {SecretBytes{}}},
      {.passphraseList = std::vector(17, SecretBytes{asBytes("sesame")})}};
  for (const auto& security : unusable) {
    EXPECT_THAT(
        [&] { publish({.serviceName = "chat", .datapathConfiguration = {{.securityConfiguration = security}}}); },
        failsWith(PeerlinkError::invalidSecurityParameters));
  }
  EXPECT_THAT([&] { publish({"chat", {{.txtRecordData = ByteString(1500), .blob = ByteString(1500)}}}); },
              failsWith(PeerlinkError::invalidRequest));
  EXPECT_THAT([&] { subscribe({"chat", ByteString(70'000)}); }, failsWith(PeerlinkError::invalidRequest));
  EXPECT_THAT([&] { publish({.serviceName = "chat", .datapathConfiguration = lowLatency}); },
              failsWith(ScriptedDriver::refusal));
  EXPECT_THAT([&] { onQueue([&] { engine().createDatapath({}, {{"chat"}}); }); },
              failsWith(PeerlinkError::invalidHandle));

  driver->refusals["publish"] = 1;
  const auto client = std::make_shared<ToldClient>();
  EXPECT_THAT([&] { onQueue([&] { engine().createPublish(client, {"chat"}); }); }, failsWith(ScriptedDriver::refusal));
  EXPECT_THAT(client->news(), IsEmpty());
  simulation.runFor(6s);  // A driver that has refused a service may run it all the same, and is asked to cancel it.
  EXPECT_EQ(census(), NANCensus{});
  EXPECT_EQ(driver->isOn, false);
  EXPECT_EQ(simulation.pendingAlarms(), 0U);
}

TEST_F(NANDiscoveryEngineTest, EachKindHasItsLimitAndBothShareTheIdentifiers) {
  driver->limits.maximumPublisherCount = 2;
  publish();
  const auto second = subscribe();
  publish();
  EXPECT_THAT([&] { publish(); }, failsWith(PeerlinkError::insufficientResources));
  for (int id = 4; id <= 255; ++id) ASSERT_EQ(subscribe().instance->instanceID(), id);
  EXPECT_THAT([&] { subscribe(); }, failsWith(PeerlinkError::noInstanceIDsAvailable));
  cancel(second);
  EXPECT_EQ(subscribe().instance->instanceID(), 2);
}

TEST_F(NANDiscoveryEngineTest, AnIdentifierGoesToAnotherServiceAsLateAsPossible) {
  publish();
  std::uint8_t former = 0;
  for (int i = 0; i < 600; ++i) {
    const auto service = subscribe({fmt::format("service-{}", i)});
    EXPECT_NE(service.instance->instanceID(), former);
    former = service.instance->instanceID();
    cancel(service);
  }
}

TEST_F(NANDiscoveryEngineTest, ChoosesAPublishsKeysFromWhatTheDriverCanDo) {
  const SecretBytes key{ByteString(32, 7)}, zero{32};
  const auto pmk = *NANPMK::fromData(key.bytes());
  const ByteString id(16, 9);
  const auto securityFor = [&](std::optional<hopkit::WiFiAwarePublishDatapathSecurityConfiguration> security) {
    publish({.serviceName = "chat", .datapathConfiguration = {{.securityConfiguration = security}}});
    return driver->lastPublish->datapathConfiguration.securityConfiguration;
  };
  using List = std::vector<NANDatapath::SecurityConfiguration>;
  driver->limits.supportedCipherSuites = {skCCM128, pk2WDHGCM256, skGCM256};

  // This one switches NAN on, and so changes the address that its passphrase is salted with.
  const auto mixed = securityFor(
      {{.pmkList = {SecretBytes{5}, key}, .pmkID = id, .passphraseList = {SecretBytes{asBytes("sesame")}}}});
  const auto derived =
      NANPassphrase::make("sesame")->pmk(skGCM256, *NANServiceName::validate("chat"), *driver->address);
  EXPECT_TRUE(mixed == (List{{skGCM256, pmk}, {skGCM256, derived}}));
  EXPECT_TRUE(securityFor({{.pmkList = {zero, key, key}, .pmkID = id}}) ==
              (List{{pk2WDHGCM256, pmk, NANPMK::ID::fromData(id)}}));
  EXPECT_TRUE(securityFor({{.pmkList = {zero}}}) == (List{{skGCM256, NANPMK::zero()}}));
  EXPECT_TRUE(securityFor({}) == (List{{skGCM256, NANPMK::zero()}}));
}

TEST_F(NANDiscoveryEngineTest, APublishNeedsASharedKeySuite) {
  driver->limits.supportedCipherSuites = {pk2WDHCCM128};
  EXPECT_THAT([&] { publish(); }, failsWith(PeerlinkError::invalidSecurityParameters));
}

TEST_F(NANDiscoveryEngineTest, AStopEndsWithTheDriversWordOrWithoutIt) {
  const auto confirmed = publish(), unconfirmed = publish(), refused = publish();
  onQueue([&] {
    confirmed.instance->cancel();
    confirmed.instance->cancel();
    unconfirmed.instance->cancel();
    driver->refusals["cancelPublish"] = 1;
    refused.instance->cancel();
  });
  EXPECT_THAT(refused.client->news(), ElementsAre("started 3", "User Requested"));
  EXPECT_EQ(answerTo([&](auto reply) { confirmed.instance->sendMessage({1}, {}, 1, reply); }),
            PeerlinkError::invalidHandle);
  EXPECT_EQ(answerTo([&](auto reply) { confirmed.instance->updateServiceSpecificInfo({}, reply); }),
            PeerlinkError::invalidHandle);
  report(NANPublishTerminatedEvent{1, Reason::timedOut});
  simulation.runFor(3999ms);
  EXPECT_EQ(census().publishes, 1U);
  simulation.runFor(1ms);
  EXPECT_THAT(confirmed.client->news(), ElementsAre("started 1", "Timed Out"));
  EXPECT_THAT(unconfirmed.client->news(), ElementsAre("started 2", "User Requested"));
  EXPECT_EQ(census(), NANCensus{});
}

TEST_F(NANDiscoveryEngineTest, AnEndThatNobodyAskedForIsUndoneAtMostOnceInTwoSeconds) {
  const auto service = subscribe();
  const NANSubscribeTerminatedEvent ended{1, Reason::timedOut};
  report(ended);
  simulation.runFor(2001ms);
  report(ended);
  report(NANPublishTerminatedEvent{1, Reason::timedOut});
  EXPECT_EQ(driver->count("subscribe"), 3U);
  EXPECT_THAT(service.client->news(), ElementsAre("started 1"));
  simulation.runFor(2s);
  report(ended);
  EXPECT_THAT(service.client->news(), ElementsAre("Timed Out"));

  const auto refused = subscribe();
  driver->refusals["subscribe"] = 1;
  report(ended);
  EXPECT_THAT(refused.client->news(), ElementsAre("started 1", "Timed Out"));
}

TEST_F(NANDiscoveryEngineTest, AServiceThatCannotBeRestoredEndsAlone) {
  const auto unlucky = subscribe(), lucky = subscribe();
  report(WatchdogResetStatus::inProgress);
  driver->refusals["subscribe"] = 1;
  report(WatchdogResetStatus::complete);
  EXPECT_THAT(unlucky.client->news(), ElementsAre("started 1", "Chip Failure"));
  EXPECT_THAT(lucky.client->news(), ElementsAre("started 2"));
  EXPECT_EQ(driver->count("subscribe"), 4U);
}

TEST_F(NANDiscoveryEngineTest, DatapathRequestsThatNobodyAnswersAreEndedAtTheDriver) {
  publish();
  report(NANDataRequestReceivedEvent{3, 1, peerAddress(1), peerAddress(2)});
  report(NANDataRequestReceivedEvent{3, 7, peerAddress(1), peerAddress(2)});
  report(NANDataHostAssistRequest{3, 1, peerAddress(1), peerAddress(2)});
  EXPECT_EQ(driver->count("terminateDatapath"), 3U);
  EXPECT_TRUE(log.contains("Terminated datapath request from 06:00:00:00:00:01[3] because no publish with 7"));
  EXPECT_TRUE(log.contains("because no datapath with 06:00:00:00:00:02[3]"));
}

struct DiscoveryStateTest : NANDiscoveryEngineTest {
  /// The state, the beacon interval and the number of schedule entries.
  std::string after(TimeInterval time) {
    simulation.runFor(time);
    const auto& schedule = driver->beaconSchedule;
    const auto state = textOf(engine().discoveryState());
    return schedule ? fmt::format("{} {} {}", state, schedule->beaconInterval.rawValue, schedule->entries.size())
                    : state;
  }
};

TEST_F(DiscoveryStateTest, BeaconsAreForcedOnlyForAWhileAfterActivity) {
  const auto first = subscribe();
  EXPECT_EQ(after(4s), "initial 60 0");
  EXPECT_EQ(after(4s), "idle");
  report(NANRoleChangeEvent{NANRole::nonMasterSync, 1});
  const auto second = subscribe();
  EXPECT_EQ(after(0s), "periodic 0 2");
  EXPECT_EQ(after(9s), "idle");
  cancel(second);
  EXPECT_EQ(after(0s), "idle");
  cancel(first);
  EXPECT_EQ(after(0s), "off");
}

TEST_F(DiscoveryStateTest, FastDiscoveryLastsTwentySeconds) {
  const auto service = subscribe({.serviceName = "chat", .fastDiscoveryConfiguration = std::monostate{}});
  EXPECT_EQ(after(19s), "fast 100 0");
  EXPECT_EQ(after(1s), "idle");
  EXPECT_FALSE(service.instance->configuration().enableFastDiscovery);
}

TEST_F(DiscoveryStateTest, AResetDrawsTheFirstSecondsOutButNotForEver) {
  subscribe();
  simulation.runFor(3s);
  report(WatchdogResetStatus::inProgress);
  report(WatchdogResetStatus::complete);
  EXPECT_EQ(after(4s), "initial 60 0");
  EXPECT_EQ(after(1s), "idle");
}

}  // namespace
}  // namespace peerlink
