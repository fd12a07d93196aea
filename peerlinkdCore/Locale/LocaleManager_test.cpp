#include "peerlinkdCore/Locale/LocaleManager.h"

#include <gmock/gmock.h>

#include "testing/ScriptedNAN.h"

namespace peerlink {
namespace {

using State = LocaleManager::State;
using testing::ElementsAre, testing::IsEmpty;

constexpr auto germany = CountryCode::fromString("DE");

struct LocaleManagerTest : testing::Test, ScriptedNAN {
  void enable(bool byPreference = true, bool byDriver = true) {
    if (byPreference) {
      components->preferences.enableUserspaceP2POptions.set({PreferenceDefaults::UserspaceP2POption::localeManager});
    }
    if (byDriver) driver->features.insert(WiFiDriverCapability::flag40);
  }

  void hearBeacon(CountryCode code) {
    report(NANBeaconEvent{{.informationElement = {{NANAttribute::CountryCode{code}}}}});
  }

  const LocaleManager& manager() { return nan().localeManager(); }
};

TEST_F(LocaleManagerTest, NeedsBothThePreferenceAndTheCapability) {
  const auto search = subscribe();
  enable(false, true);
  hearBeacon(germany);
  driver->features.remove(WiFiDriverCapability::flag40);
  enable(true, false);
  hearBeacon(germany);
  EXPECT_EQ(driver->country, CountryCode::unitedStates);

  driver->country = CountryCode::xz;
  report(CountryCodeChangedEvent{});
  EXPECT_EQ(nan().countryCode.get(), CountryCode::xz);
  EXPECT_EQ(manager().state(), State::valid);
}

TEST_F(LocaleManagerTest, TakesAPeersCountryWhenTheDriverAcceptsIt) {
  enable();
  driver->country = CountryCode::xz;
  driver->channels = {ChannelInformation{13}};
  const auto search = subscribe();
  EXPECT_EQ(manager().state(), State::requestFromPeer);

  driver->refusals["setCountryCode"] = 1;
  hearBeacon(germany);
  EXPECT_EQ(manager().state(), State::unknown);
  EXPECT_THAT(manager().supportedChannelsInformation(), IsEmpty());

  hearBeacon(germany);
  EXPECT_EQ(driver->country, germany);
  EXPECT_EQ(manager().state(), State::changedByPeer);
  EXPECT_THAT(manager().supportedChannelsInformation(), ElementsAre(ChannelInformation{13}));

  driver->country.reset();
  report(CountryCodeChangedEvent{});
  EXPECT_EQ(nan().countryCode.get(), germany);
  EXPECT_EQ(manager().state(), State::valid);
}

TEST_F(LocaleManagerTest, ANeighbourCannotTakeTheCountryAway) {
  enable();
  const auto search = subscribe();
  for (const auto code : {CountryCode::xz, CountryCode{}, CountryCode::fromString("D1"), CountryCode{0xC4, 'E'}}) {
    hearBeacon(code);
    EXPECT_EQ(driver->country, CountryCode::unitedStates);
  }
  hearBeacon(germany);
  EXPECT_EQ(driver->country, germany);
}

}  // namespace
}  // namespace peerlink
