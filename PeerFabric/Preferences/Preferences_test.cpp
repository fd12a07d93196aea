/*
 * Tests the preferences from their defaults down to the settings file. Some tests put values
 * straight into an in-memory storage, which leaves out the cache and the file; others build the
 * daemon's storage and write the file to see what gets through. The simulation in the fixture
 * supplies the directories, queues and processes that they run on.
 */
#include "PeerFabric/Preferences/Preferences.h"

#include <gmock/gmock.h>

#include "PeerFabric/Preferences/SystemPreferences.h"
#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"
#include "testing/Hex.h"

namespace peerlink {
namespace {

using platform::Dictionary, platform::Value;

struct PreferencesTest : testing::Test {
  static Preferences over(Dictionary stored) {
    return Preferences{std::make_shared<InMemoryPreferenceStorage>(std::move(stored))};
  }

  platform::Simulation simulation;
  // Stands after `simulation` because members are initialised in order, so the simulation exists
  // when the directory is looked up.
  const platform::Path file = platform::configurationDirectory() / "morvanesys.peerlink.json";
};

TEST_F(PreferencesTest, AnEmptyStoreGivesTheDefaults) {
  // Compares the whole text, so adding, moving or renaming a preference, or changing a default,
  // must be repeated here.
  EXPECT_EQ(over({}).description(), R"(automaticallyUseEncryption = true
disableAuthentication = false
subscribeFilterEnabled = true
unsolicitedPublishOnUpdate = true
unsolicitedPublishSeconds = 4
internetSharingOptions = policyBased
createNetworkAgent = false
fennel = true
fennelMACAddress = random
nan = true
nanMACAddress = random
nanDataMACAddress = random
enableUserspaceP2POptions = 32 (Infra Real Time Packet Threshold)
reportSoftErrorsWithBugdrop = false)");
}

TEST_F(PreferencesTest, AStoredValueCountsOnlyWhenItFits) {
  // Each row has a key, its stored value and the text that the preference then shows.
  // 0x1'0000'0001 would read as 1 if it were cut to 32 bits, but the default 4 is expected. 1 <<
  // 63 has no named option and still counts, because it fits the 64-bit word.
  const std::tuple<std::string, Value, std::string> rows[] = {
      {"nan", false, "false"},
      {"nan", "false", "true"},
      {"nan", 0, "true"},
      {"unsolicitedPublishSeconds", 0, "0"},
      {"unsolicitedPublishSeconds", -1, "4"},
      {"unsolicitedPublishSeconds", 0x1'0000'0001, "4"},
      {"unsolicitedPublishSeconds", 1.5, "4"},
      {"internetSharingOptions", "debug", "debug"},
      {"internetSharingOptions", "Debug", "policyBased"},
      {"nanMACAddress", "02000000000a"_hex, "02:00:00:00:00:0a"},
      {"nanMACAddress", "02000000000a0b"_hex, "random"},
      {"nanMACAddress", "abcdef", "random"},
      {"enableUserspaceP2POptions", 33, "33 (Locale Manager, Infra Real Time Packet Threshold)"},
      {"enableUserspaceP2POptions", 1ULL << 63, "9223372036854775808 (All Disabled)"},
      {"enableUserspaceP2POptions", -1, "32 (Infra Real Time Packet Threshold)"},
  };
  const platform::LogCapture log;
  for (const auto& [name, stored, expected] : rows) {
    platform::writeConfigurationFile(file, {{name, stored}});
    // The storage can stay empty here, since `logMistakes` looks at the file and not at the
    // storage.
    over({}).logMistakes();
    // The line breaks on both sides make the match cover a whole line. This works because no row
    // uses the first or the last preference, which lack one of the breaks.
    EXPECT_THAT(over({{name, stored}}).description(), testing::HasSubstr('\n' + name + " = " + expected + '\n'));
  }
  // The two are the rows that store the text "false" and the number 0 for `nan`.
  EXPECT_EQ(log.count("morvanesys.peerlink.json: nan: expected true or false"), 2);
  // Six of the 15 rows hold a value that fits and log nothing, which leaves nine.
  EXPECT_EQ(log.count(": expected "), 9);
}

TEST_F(PreferencesTest, SecurityCanBeWeakenedOnlyWhereTheSystemAllowsIt) {
  // Builds new preferences on each call, because the permission is read when a `Preferences` is
  // constructed. The first result is negated so that true means weakened in both.
  const auto weakened = [] {
    const auto preferences = over({{"automaticallyUseEncryption", false}, {"disableAuthentication", true}});
    return std::pair{!preferences.automaticallyUseEncryption.get(), preferences.disableAuthentication.get()};
  };
  EXPECT_EQ(weakened(), std::pair(false, false));

  platform::writeConfigurationFile(platform::configurationDirectory() / "system.json",
                                   {{"AllowsSecuritySensitivePreferences", true}});
  EXPECT_EQ(platform::Process(platform::Machine::current(), {"/bin/daemon"}).run(weakened), std::pair(true, true));
}

TEST_F(PreferencesTest, TheDaemonSeesAChangeOnlyOfKeysThatItHasNotRead) {
  platform::writeConfigurationFile(file, {{"unsolicitedPublishSeconds", 7}});
  const Preferences preferences{makeDaemonPreferencesStorage()};
  EXPECT_EQ(preferences.unsolicitedPublishSeconds.get(), 7);
  // This read caches that `nan` is absent, which is why the later false is not seen.
  EXPECT_TRUE(preferences.nan.get());

  platform::writeConfigurationFile(file, {{"unsolicitedPublishSeconds", 8}, {"nan", false}, {"fennel", false}});
  // Lets p2p-main handle the file change, so the storage under the cache holds the new values
  // before the next reads. `fennel` is read here for the first time and so gives the new false.
  simulation.settle();
  EXPECT_EQ(preferences.unsolicitedPublishSeconds.get(), 7);
  EXPECT_TRUE(preferences.nan.get());
  EXPECT_FALSE(preferences.fennel.get());
}

TEST_F(PreferencesTest, AMisspeltKeyIsLogged) {
  platform::writeConfigurationFile(file, {{"nan", false}, {"fenel", false}});
  const platform::LogCapture log;
  Preferences{makeDaemonPreferencesStorage()}.logMistakes();
  // `nan` is a known key with a fitting value, so the one message is about `fenel`.
  EXPECT_EQ(log.count("expected one of"), 1U);
  EXPECT_TRUE(log.contains("morvanesys.peerlink.json: fenel:"));
}

TEST_F(PreferencesTest, WritesReachTheCacheAndTheFileAndKeepWhatOthersWrote) {
  const Preferences preferences{makeDaemonPreferencesStorage()};
  // Written after the storage was made, as another process might do. The key survives because each
  // change synchronises with the file before it edits and commits.
  platform::writeConfigurationFile(file, {{"other", 1}});
  const WiFiAddress address{{2, 0, 0, 0, 0, 1}};
  preferences.nanMACAddress.set(address);
  preferences.fennelMACAddress.set(address);
  // Removes the key again, so it must be absent from the file below, while the cache answers none.
  preferences.fennelMACAddress.set(std::nullopt);
  preferences.internetSharingOptions.set(PreferenceDefaults::InternetSharingOptions::off);

  EXPECT_EQ(preferences.nanMACAddress.get(), address);
  EXPECT_EQ(preferences.fennelMACAddress.get(), std::nullopt);
  EXPECT_EQ(platform::readConfigurationFile(file),
            (Dictionary{{"other", 1}, {"nanMACAddress", "020000000001"_hex}, {"internetSharingOptions", "off"}}));
}

}  // namespace
}  // namespace peerlink
