#include "peerlinkdCore/NANInterface/NANInterface.h"

#include <gmock/gmock.h>

#include "PeerFabric/NAN/NANTimeouts.h"
#include "platform/log/Log.h"
#include "platform/sinks/EventSink.h"
#include "testing/Failures.h"
#include "testing/ScriptedNAN.h"

namespace peerlink {
namespace {

using testing::ElementsAre, testing::IsEmpty;
using enum WatchdogResetStatus;

struct NANInterfaceTest : testing::Test, ScriptedNAN {
  /// The driver, the link and both holds.
  void expectOn(bool isOn) {
    simulation.settle();
    EXPECT_EQ(nan().state(), isOn ? NANState::enabled : NANState::disabled);
    EXPECT_EQ(driver->isOn, isOn);
    EXPECT_EQ(driver->link == WiFiInterfaceLinkState::linkUp, isOn);
    EXPECT_EQ(platform::ActivityTransaction::count("morvanesys.peerlinkd.nan_transaction"), isOn ? 1U : 0U);
    EXPECT_EQ(infraDriver->isLinkRecoveryDisabled, isOn);
    if (isOn) return;
    EXPECT_EQ(census(), NANCensus{});
    EXPECT_EQ(simulation.pendingAlarms(), 0U);
  }

  void resetChip() {
    report(inProgress);
    driver->isOn = false;
    report(complete);
  }

  platform::LogCapture log;
};

TEST_F(NANInterfaceTest, IsNotMadeOnADriverThatFails) {
  components->infraInterface = InfrastructureWiFiInterface::make(infraDriver, components->preferences);
  const auto make = [&](auto with) { return onQueue([&] { return NANInterface::make(with, components); }); };
  EXPECT_EQ(make(nullptr), nullptr);
  for (const auto* operation : {"setLinkState", "startMonitoringEvents"}) {
    driver->refusals = {{operation, 1}};
    EXPECT_EQ(make(driver), nullptr) << operation;
  }
  driver->refusals = {{"removeAllNeighborEntries", 1}};
  EXPECT_NE(make(driver), nullptr);
}

TEST_F(NANInterfaceTest, SwitchesOffWhatWasLeftOnWithoutReleasingAnothersHold) {
  driver->isOn = true;
  const auto infra = InfrastructureWiFiInterface::make(infraDriver, components->preferences);
  components->infraInterface = infra;
  infra->updateDisableLinkRecovery(true);
  const auto made = onQueue([&] { return NANInterface::make(driver, components); });
  simulation.settle();
  EXPECT_EQ(driver->isOn, false);
  EXPECT_TRUE(infraDriver->isLinkRecoveryDisabled);
}

TEST_F(NANInterfaceTest, IsOnExactlyWhileThereAreServicesEachTimeWithANewAddress) {
  const auto first = subscribe(), second = subscribe();
  expectOn(true);
  const auto address = *driver->address;
  EXPECT_EQ(address, address.locallyAdministered());
  EXPECT_THAT(driver->ipv6, ElementsAre(address.ipv6LinkLocalAddress()));
  report(NANDiscoveryResultEvent{1, 7, peerAddress(1), {}, announcement(7)});
  cancel(first);
  expectOn(true);
  cancel(second);
  report(NANDiscoveryResultEvent{1, 7, peerAddress(1), {}, announcement(7)});  // was on its way
  expectOn(false);

  const auto third = subscribe();
  EXPECT_NE(driver->address, address);
  cancel(third);
  components->preferences.nanMACAddress.set(WiFiAddress{{0x01, 2, 3, 4, 5, 6}});
  subscribe();
  EXPECT_EQ(driver->address, (WiFiAddress{{0x02, 2, 3, 4, 5, 6}}));
}

TEST_F(NANInterfaceTest, ARefusedSwitchOnIsTriedTwice) {
  nan();
  driver->refusals["setNANEnabled"] = 2;
  EXPECT_THAT([&] { subscribe(); }, failsWith(PeerlinkError::unavailable));
  expectOn(false);
  driver->refusals["setNANEnabled"] = 1;
  EXPECT_THAT(subscribe().client->news(), ElementsAre("started 1"));
  expectOn(true);
}

TEST_F(NANInterfaceTest, ARefusedSwitchOffIsRepeatedUntilItWorksOrAServiceComes) {
  const auto service = subscribe();
  const auto address = driver->address;
  driver->refusals["setNANEnabled"] = 4;
  cancel(service);
  simulation.runFor(9s);
  expectOn(true);
  EXPECT_EQ(driver->address, address);
  simulation.runFor(1s);
  expectOn(false);

  const auto leaving = subscribe();
  driver->refusals["setNANEnabled"] = 2;
  cancel(leaving);
  const auto staying = subscribe();
  simulation.runFor(10s);
  expectOn(true);
  EXPECT_THAT(staying.client->news(), ElementsAre("started 1"));
}

TEST_F(NANInterfaceTest, AResetRestoresSettingsThenTheSwitchThenTheServices) {
  const auto running = subscribe();
  report(inProgress);
  driver->isOn = false;
  const auto late = publish();
  EXPECT_THAT(late.client->news(), ElementsAre("started 2"));
  driver->calls.clear();
  components->preferences.unsolicitedPublishOnUpdate.set(false);
  simulation.runFor(5s);  // the completion never comes
  std::erase(driver->calls, "forceDiscoveryBeaconTransmission");
  EXPECT_THAT(driver->calls, ElementsAre("setLinkState", "setCountryCode", "setDWAwakePeriod", "setNANEnabled",
                                         "subscribe", "publish"));
  EXPECT_THAT(running.client->news(), ElementsAre("started 1"));

  driver->calls.clear();
  report(complete);
  EXPECT_THAT(driver->calls, IsEmpty());
}

TEST_F(NANInterfaceTest, ServicesWaitForAChipThatTakesNoCommandsAfterAReset) {
  const auto service = subscribe();
  const auto refuseFor = [&](TimeInterval duration, std::int32_t status) {
    driver->refusalStatus = Morvane80211Status{status};
    driver->refusals["setNANEnabled"] = std::numeric_limits<int>::max();
    simulation.runFor(duration);
  };
  const auto resetWith = [&](std::int32_t refusal, TimeInterval duration, WatchdogResetStatus end = complete) {
    refuseFor(0s, refusal);
    report(inProgress);
    driver->isOn = false;
    report(end);
    refuseFor(duration, refusal);
    if (refusal == platform::errors::poweredOff) refuseFor(5s, platform::errors::busy);  // It comes back slowly.
    driver->refusals.clear();
    simulation.runFor(10s);
    return driver->isOn;
  };
  EXPECT_TRUE(*resetWith(platform::errors::busy, 15s));
  EXPECT_TRUE(*resetWith(platform::errors::poweredOff, 1h));
  report(interfaceRemoved);
  simulation.runFor(19s);
  EXPECT_TRUE(*resetWith(platform::errors::busy, 15s, interfaceRecreated));
  EXPECT_THAT(service.client->news(), ElementsAre("started 1"));
  EXPECT_FALSE(*resetWith(platform::errors::busy, 30s));
  EXPECT_THAT(service.client->news(), ElementsAre("Daemon Terminated"));
}

TEST_F(NANInterfaceTest, ResetsLeaveNoHoldBehind) {
  const auto service = subscribe();
  for (int i = 0; i < 3; ++i) {
    resetChip();
    simulation.runFor(1s);
  }
  report(inProgress);
  driver->isOn = false;
  onQueue([&] { service.instance->cancel(); });
  report(complete);
  simulation.runFor(terminationTimeout);  // The chip has forgotten the service, and so does not report its end.
  EXPECT_THAT(service.client->news(), ElementsAre("started 1", "User Requested"));
  expectOn(false);
}

TEST_F(NANInterfaceTest, TwoResetsWithinASecondEndAllServicesForGood) {
  const auto old = subscribe();
  resetChip();
  simulation.runFor(999ms);
  resetChip();
  EXPECT_THAT(old.client->news(), ElementsAre("started 1", "Daemon Terminated"));
  expectOn(false);

  const auto successor = subscribe();
  onQueue([&] {
    old.instance->cancel();
    engine().terminated(*old.instance);
  });
  EXPECT_TRUE(engine().hasActiveService(1));
  EXPECT_THAT(old.client->news(), IsEmpty());
}

TEST_F(NANInterfaceTest, AnInterfaceThatComesBackIsRestoredEvenStraightAfterAReset) {
  const auto service = subscribe();
  const auto address = driver->address;
  report(inProgress);
  report(interfaceRemoved);
  simulation.runFor(19s);
  report(complete);
  report(interfaceRemoved);
  driver->isOn = false;
  driver->address = peerAddress(5);
  driver->link = WiFiInterfaceLinkState::linkDown;
  report(interfaceRecreated);
  expectOn(true);
  EXPECT_EQ(driver->address, address);
  EXPECT_EQ(driver->count("subscribe"), 3U);
  EXPECT_THAT(service.client->news(), ElementsAre("started 1"));
}

TEST_F(NANInterfaceTest, AnInterfaceThatWasAwayWhenNANStartedHasItsAddressOnceItIsBack) {
  nan();
  report(interfaceRemoved);
  driver->refusals = {{"setMACAddress", 1}, {"setIPv6Addresses", 1}};
  driver->refusalStatus = Morvane80211Status{platform::kernel::noDevice};
  subscribe();
  report(interfaceRecreated);
  EXPECT_THAT(driver->ipv6, ElementsAre(driver->address->ipv6LinkLocalAddress()));
}

TEST_F(NANInterfaceTest, AnInterfaceThatStaysAwayEndsTheServices) {
  const auto service = subscribe();
  report(interfaceRemoved);
  driver->isOn = false;
  simulation.runFor(20s);
  EXPECT_THAT(service.client->news(), ElementsAre("started 1", "Chip Failure"));
  expectOn(false);
  report(interfaceRecreated);
  expectOn(false);
  subscribe();
  expectOn(true);
}

TEST_F(NANInterfaceTest, FollowsAnAddressAndACountryThatTheDriverHasChanged) {
  subscribe();
  driver->address = peerAddress(5);
  driver->country = CountryCode::fromString("DE");
  report(MACAddressChangedEvent{});
  report(CountryCodeChangedEvent{});
  resetChip();
  EXPECT_EQ(nan().macAddress.get(), peerAddress(5));
  EXPECT_THAT(driver->ipv6, ElementsAre(peerAddress(5).ipv6LinkLocalAddress()));
  EXPECT_EQ(driver->country, CountryCode::fromString("DE"));
}

TEST_F(NANInterfaceTest, ComplainsOfAnotherClockOnlyOnceItsOwnHasSettled) {
  subscribe();
  const NANBeaconEvent apart{{.beaconHeader = {9'000'000}}, {.tsf = {1}}};
  report(apart);
  simulation.runFor(9s);
  report(NANBeaconEvent{{.beaconHeader = {8'000'000}}, {.tsf = {1}}});
  EXPECT_EQ(log.count("not synced"), 0U);
  report(apart);
  EXPECT_EQ(log.count("not synced"), 1U);
}

TEST_F(NANInterfaceTest, SharingStatisticsGoOutOnce) {
  platform::eventSink::collect();
  nan().internetSharingStatistics = NANInternetSharingStatistics{NANInternetSharingStatistics::Status::success};
  report(NANEventMetricsMetrics{});
  report(NANEventMetricsMetrics{});
  const auto events = platform::eventSink::storedEvents(platform::Process::current().name());
  ASSERT_EQ(events.size(), 2U);
  EXPECT_GT(events[0].payload.size(), events[1].payload.size());
}

}  // namespace
}  // namespace peerlink
