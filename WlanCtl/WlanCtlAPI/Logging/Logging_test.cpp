/*
 * Drives the exported logging and debug-flag functions in a simulated process and checks the
 * captured entries, the flag words and the interface settings. The order of calls inside a test is
 * part of what it checks, such as a line logged before nrv_init or a preference stored after
 * nrv_stop.
 */
#include <gmock/gmock.h>

#include "WlanCtl/Morvane80211Logging.h"
#include "platform/log/Log.h"
#include "platform/net/NetworkConfiguration.h"
#include "platform/queue/Simulation.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

using platform::LogLevel, platform::Value;

// The simulation is declared first, so it exists before the capture starts and outlives it.
class Logging : public testing::Test {
 protected:
  platform::Simulation simulation;
  platform::LogCapture log;
};

TEST_F(Logging, TakesPrefixAndLevelFromTheFlags) {
  WlcLog("too early");
  EXPECT_TRUE(log.entries().empty());
  ASSERT_EQ(nrv_init("zevovaze", "per-user agent"), 0);
  // A second nrv_init is ignored, so the tag below is still the first one.
  nrv_init("another", "one");
  EXPECT_STREQ(nrv_tag(), "zevovaze");

  // 0x800 belongs to no category and gets no prefix. 0x380000 sets all three level bits, of which
  // info wins.
  const std::tuple<std::uint32_t, LogLevel, std::string> cases[] = {
      {0x4004, LogLevel::normal, "Info: x"}, {0x800, LogLevel::normal, "x"},
      {0x380000, LogLevel::info, "x"},       {0x100200, LogLevel::error, "8021X: x"},
      {0x200000, LogLevel::fault, "x"},      {0x400004, LogLevel::normal, "<private>"},
  };
  for (const auto& [flags, level, message] : cases) {
    WlcLog2(flags, "x");
    EXPECT_EQ(log.entries().back().level, level) << flags;
    EXPECT_EQ(log.entries().back().message, message);
  }
}

TEST_F(Logging, FormatsAsPrintfDoesAndObjectsToo) {
  Value list = platform::Array{1, 2};
  const std::string lengthy(300, 'x');
  // The precision 2 cuts "abc" to "ab", while -1 counts as none and leaves it whole. The 300
  // letters at the end would show a buffer of fixed size.
  NRV_LOG(3, "%-3d|%llx|%.*s|%.*s|%.1f|%@|%@|100%%|%s", 7, 1ULL << 40, 2, "abc", -1, "abc", 2.5,
          platform::borrowedRef(list), MorvaneValueRef{}, lengthy.c_str());
  int written = 0;
  NRV_LOG(3, "abc%n", &written);
  // No conversion letter follows, so the whole line is dropped, as with "%n" above. That leaves
  // one entry.
  NRV_LOG(3, "cut %l");

  ASSERT_EQ(log.entries().size(), 1U);
  const auto entry = log.entries().front();
  EXPECT_EQ(entry.message, "7  |10000000000|ab|abc|2.5|[1, 2]|(null)|100%|" + lengthy);
  EXPECT_EQ(entry.subsystem, "Morvane80211 framework");
  EXPECT_EQ(entry.level, LogLevel::error);
}

TEST_F(Logging, FollowsTheDebugFlagsUntilItIsStopped) {
  const auto store = [&](int flags) {
    platform::SettingsStore preferences{"morvanesys.radiant.preferences.plist"};
    preferences.set("RadiantGlobalDebug", flags);
    preferences.commit();
    // Lets the queued change notice run before the test looks at the flags.
    simulation.settle();
  };
  store(1);
  nrv_init("client", "Daemon");
  EXPECT_EQ(gGlobalDebugFlags(), 1U);
  EXPECT_EQ(gUserLandDebugFlags(), 0U);
  store(-1);
  EXPECT_EQ(gGlobalDebugFlags(), 0xFFFF'FFFFU);
  nrv_stop();
  store(2);
  // The watch ended with the session, so the stored 2 is not read and the last words remain.
  EXPECT_EQ(gGlobalDebugFlags(), 0xFFFF'FFFFU);
}

TEST_F(Logging, KeepsFlagsForTheInterfaceAtTheBottomOfAService) {
  platform::net::NetworkConfiguration configuration;
  configuration.services["tunnel"] = {{"ppp0", "en0"}};
  configuration.sets[configuration.currentSet] = {"tunnel"};
  ASSERT_TRUE(configuration.commit());

  Value flags = 5;
  // The service stacks ppp0 on en0, and only en0, at the bottom, accepts flags.
  EXPECT_FALSE(setFamilyDebugFlagsForInterface("ppp0", platform::borrowedRef(flags)));
  EXPECT_TRUE(setFamilyDebugFlagsForInterface("en0", platform::borrowedRef(flags)));
  // The copy comes with a reference of its own, which adoptRef takes over.
  EXPECT_EQ(platform::adoptRef(copyFamilyDebugFlagsForInterface("en0")), flags);
  EXPECT_EQ(copyVendorDebugFlagsForInterface("en0"), nullptr);
  // Null removes the key, so the copy below finds nothing.
  EXPECT_TRUE(setFamilyDebugFlagsForInterface("en0", nullptr));
  EXPECT_EQ(copyFamilyDebugFlagsForInterface("en0"), nullptr);
}

}  // namespace
}  // namespace wlanctl
