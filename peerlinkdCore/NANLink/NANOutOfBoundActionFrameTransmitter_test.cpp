#include "peerlinkdCore/NANLink/NANOutOfBoundActionFrameTransmitter.h"

#include <gmock/gmock.h>

#include "testing/Failures.h"
#include "testing/ScriptedNAN.h"

namespace peerlink {
namespace {

struct OutOfBandFrames : testing::Test, ScriptedNAN {
  using Result = NANOOBActionFrameTrasmitStatus::Result;
  using Numbers = std::vector<int>;

  void meetPeer(NANAttribute::List attributes = {}) {
    report(NANDiscoveryResultEvent{1, 7, peer, {}, std::move(attributes)});
  }

  void SetUp() override {
    service = subscribe();
    meetPeer();
  }

  void transmit(std::uint16_t number, bool isSOS = false) {
    NANGenericServiceProtocol payload{.port = number};
    payload.setCustomFlag(NANCustomAttributes::Flag::watchdogResetTriggered, isSOS);
    onQueue([&] { nan().outOfBoundActionFrameTransmitter().transmit({.serviceSpecificInfo = payload}, peer); });
  }

  void answer(Result result, int times = 1) {
    while (times-- > 0) report(NANOOBActionFrameTrasmitStatus{.result = result});
  }

  /// Gives the numbers of the frames that the driver has taken since the last call.
  Numbers sent() {
    Numbers numbers;
    for (const auto& each : std::exchange(driver->outOfBandFrames, {})) {
      numbers.push_back(each.frame.serviceSpecificInfo.port.value());
    }
    return numbers;
  }

  WiFiAddress peer = peerAddress(1);
  Service<NANSubscribe::Instance> service;
};

TEST_F(OutOfBandFrames, GoOneAtATimeNewestFirstAndAtMostFourTimes) {
  for (std::uint16_t number = 1; number <= 4; ++number) transmit(number);
  EXPECT_EQ(sent(), Numbers{1});
  answer(Result::success);
  answer(Result::noAcknowledgement, 2);
  answer(Result::expired, 2);
  answer(Result::disabled);
  answer(Result::success, 2);
  EXPECT_EQ(sent(), (Numbers{4, 4, 4, 4, 3, 2}));

  peer = peerAddress(2);
  EXPECT_THAT([&] { transmit(5); }, failsWith(PeerlinkError::invalidHandle));
}

TEST_F(OutOfBandFrames, NeverOvertakeAnSOS) {
  transmit(1);
  transmit(2);
  transmit(3, /*isSOS=*/true);
  transmit(4);
  transmit(5, /*isSOS=*/true);
  answer(Result::success, 5);
  EXPECT_EQ(sent(), (Numbers{1, 3, 5, 4, 2}));
}

TEST_F(OutOfBandFrames, NeitherARefusalNorALostStatusHoldsUpTheOthers) {
  driver->refusals["transmitOutOfBandActionFrame"] = 1;
  EXPECT_THAT([&] { transmit(1); }, failsWith(ScriptedDriver::refusal));
  transmit(2);
  simulation.runFor(4s);
  transmit(3);
  transmit(4);
  EXPECT_EQ(sent(), Numbers{2});
  simulation.runFor(1ms);
  transmit(5);
  EXPECT_EQ(sent(), Numbers{5});
  driver->refusals["transmitOutOfBandActionFrame"] = 1;
  simulation.runFor(9s);
  EXPECT_EQ(sent(), Numbers{});
  simulation.runFor(2s);
  EXPECT_EQ(sent(), Numbers{3});
}

TEST_F(OutOfBandFrames, WaitForADriverThatIsBusyAtAnyOfTheirTurns) {
  auto& refusals = driver->refusals["transmitOutOfBandActionFrame"];
  driver->refusalStatus = Morvane80211Status{platform::errors::busy};
  refusals = 1;
  transmit(1);
  simulation.runFor(3s);
  EXPECT_EQ(sent(), Numbers{1});
  transmit(2);
  for (const auto result : {Result::noAcknowledgement, Result::success}) {
    refusals = 1;
    answer(result);
    EXPECT_EQ(sent(), Numbers{});
    simulation.runFor(3s);
    EXPECT_EQ(sent(), Numbers{result == Result::success ? 2 : 1});
  }
  answer(Result::success);

  refusals = 1;
  for (std::uint16_t number = 5; number <= 8; ++number) transmit(number);
  EXPECT_EQ(sent(), Numbers{});
  simulation.runFor(3s);
  answer(Result::success, 4);
  EXPECT_EQ(sent(), (Numbers{8, 7, 6, 5}));

  refusals = 4;
  transmit(3);
  simulation.runFor(10s);
  transmit(4);
  answer(Result::success);
  EXPECT_EQ(sent(), Numbers{4});
}

TEST_F(OutOfBandFrames, AResetSparesOneFrameAndGivesAnSOSFreshAttemptsForTenSeconds) {
  for (std::uint16_t number = 1; number <= 3; ++number) transmit(number);
  report(WatchdogResetStatus::inProgress);
  report(WatchdogResetStatus::complete);
  answer(Result::noAcknowledgement, 4);
  simulation.runFor(3s);
  EXPECT_EQ(sent(), (Numbers{1, 3, 3, 3, 3}));

  transmit(9, /*isSOS=*/true);
  answer(Result::noAcknowledgement, 4);
  EXPECT_EQ(sent().size(), 4U);
  simulation.runFor(8s);
  answer(Result::noAcknowledgement, 4);
  simulation.runFor(3s);
  EXPECT_EQ(sent().size(), 4U);

  transmit(1);
  transmit(2);
  cancel(service);
  EXPECT_EQ(census(), NANCensus{});
}

TEST_F(OutOfBandFrames, Use5GHzOnlyIfCountryDriverAndPeerAllowIt) {
  using enum NANBitmap::BandFlag;
  const auto band = [&](NANBitmap::Band peerBands, bool transfersData, CountryCode country) {
    meetPeer({NANAttribute::DeviceCapability{.supportedBands = peerBands}});
    driver->features = {transfersData ? WiFiDriverCapability::flag04 : WiFiDriverCapability::flag01};
    driver->country = country;
    report(CountryCodeChangedEvent{});
    transmit(1);
    answer(Result::success);
    return driver->outOfBandFrames.back().band;
  };
  const NANBitmap::Band both{band2_4GHz, band5GHz}, low{band2_4GHz}, high{band5GHz};
  EXPECT_EQ(band(both, true, CountryCode::unitedStates), high);
  EXPECT_EQ(band(high, true, CountryCode::unitedStates), low);
  EXPECT_EQ(band(both, false, CountryCode::unitedStates), low);
  EXPECT_EQ(band(both, true, CountryCode::xz), low);
}

}  // namespace
}  // namespace peerlink
