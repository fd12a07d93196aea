/*
 * Tests what the daemon does with its settings file when it cannot be watched, and when its mode
 * or the kind of join rules out the machine's accounts.
 */
#include "WlanCtl/Morvane80211Status.h"
#include "platform/system/Directories.h"
#include "testing/RadiantdTest.h"

namespace standins::radiantd {
namespace {

TEST_F(Radiantd, CanDoWithoutAWatchOfItsSettings) {
  administer([] {
    // A plain file takes the place of the directory, so there is no folder left to watch.
    Files::current().remove(configurationDirectory());
    Files::current().replace(configurationDirectory(), {});
    EXPECT_EQ(Settings::watch(SerialQueue{"daemon"}, [] {}), nullptr);
  });
}

TEST_F(Radiantd, UsesTheMachinesAccountsOnlyFromAPrivateFileAndOnlyForTheirNetworks) {
  radio.putNetwork(accessPoint("Office", Kind::wpa2Enterprise));
  const auto account = [](const char* key, const char* name) {
    return Dictionary{{key, name}, {"User", "ada"}, {"Password", "secret"}};
  };
  const Dictionary settings{{"AutoJoin", false},
                            {"Accounts", Array{account("SSID", "Office"), account("Domain", "cafe.example")}}};
  // The group may read this file, so its credentials are ignored and the join finds none. With
  // 0400 below they count, since only the owner has access.
  configure(settings, 0640);
  EXPECT_EQ(join("Office", authentication::System{}), rawValue(CredentialStatus::itemNotFound));
  configure(settings, 0400);
  // Searches call its name out until the first join has shown that this is not needed.
  EXPECT_TRUE(user.wifi.allNetworkProfiles().at(0).mayBeHidden());
  EXPECT_EQ(join("Office", authentication::System{}), 0);
  EXPECT_FALSE(user.wifi.allNetworkProfiles().at(0).mayBeHidden());
  EXPECT_EQ(join("Office", authentication::Passpoint{"cafe.example"}), kM11ParamErr);
}

}  // namespace
}  // namespace standins::radiantd
