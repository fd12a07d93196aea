#include "radiostatd/Driver/RSMorvane80211.h"

#include <gmock/gmock.h>

#include "WlanCtl/Morvane80211Status.h"
#include "platform/drvbus/DiagnosticRecords.h"
#include "platform/queue/Timer.h"
#include "platform/sinks/Reporters.h"
#include "platform/sinks/Sink.h"
#include "radiostatd/Driver/DriverAnswers.h"
#include "radiostatd/Driver/RSMorvane80211Manager.h"
#include "standins/radio/VirtualRadio.h"
#include "testing/BothWorlds.h"

namespace radiostatd {
namespace {

using drvbus::Request;
using standins::radio::Direction;
using standins::radio::VirtualRadio;
using LegendRecord = drvbus::morvane80211_ctp_legend_query_t;

struct DriverAccessTest : testing::Test, TestMachine {
  DriverAccessTest() : TestMachine{true} {}

  static std::string newestLog(std::string_view name) {
    const auto logs = logsForSubmission(name);
    return logs.empty() ? "" : std::string{asText(*Files::current().read(logs.back()))};
  }

  VirtualRadio& radio = VirtualRadio::start({.networks = {{.ssid = "Attic", .channel = 36}}});
  const std::shared_ptr<RSMorvane80211> driver = RSMorvane80211Manager::sharedObject().getInfraMorvane80211();
};

TEST_F(DriverAccessTest, ReadsTheLink) {
  EXPECT_FALSE(driver->everAssociated());
  ASSERT_EQ(radio.join("Attic"), 0);
  EXPECT_TRUE(driver->isAssociated());
  EXPECT_TRUE(driver->isAXAssociation());
  EXPECT_EQ(driver->currentChannelInfo().value().channel, 36);
  EXPECT_EQ(driver->currentBSSIDandSSID().value().ssid, "Attic");
  EXPECT_EQ(driver->getChipSet(), "7100");
  EXPECT_TRUE(driver->triggerReassociation("ReassociateOnDNSSymptoms"));

  radio.leave();
  EXPECT_FALSE(driver->isAssociated());
  EXPECT_TRUE(driver->everAssociated());
  EXPECT_FALSE(RSMorvane80211::withInterfaceName("wlan9"));
}

TEST_F(DriverAccessTest, RetriesOnlyABusyDriverAndOnlySixTimes) {
  struct Case {
    std::int32_t status;
    std::size_t times;
    bool succeeds;
    TimeInterval takes;
  };
  for (const auto& [status, times, succeeds, takes] : {Case{errors::busy, 6, true, 3s},
                                                       {errors::busy, 7, false, 3s},
                                                       {errors::connectionRefused, 1, true, 500ms},
                                                       {kM11TimeoutErr, 2, true, 1s},
                                                       {errors::inputOutput, 1, false, 0s}}) {
    radio.refuse({.status = status, .number = Request::chipReset, .times = times});
    const auto start = now();
    EXPECT_EQ(driver->triggerDpsReset("TrapOnQuickDPS"), succeeds) << status;
    EXPECT_EQ(now() - start, takes) << status;
  }
}

TEST_F(DriverAccessTest, AFailedQueryStaysAFailureWhileItIsCached) {
  radio.join("Attic");
  radio.refuse({.number = Request::channel, .times = 1});
  EXPECT_FALSE(driver->currentChannelInfo());
  simulation->runFor(2s);
  EXPECT_FALSE(driver->currentChannelInfo());
  simulation->runFor(1ms);
  EXPECT_TRUE(driver->currentChannelInfo());
}

TEST_F(DriverAccessTest, RecoversFromARestartOfTheDriver) {
  radio.unplug();
  simulation->settle();
  EXPECT_FALSE(driver->triggerFastDpsReset());
  radio.plugIn();
  simulation->settle();
  EXPECT_TRUE(driver->triggerFastDpsReset());
}

TEST_F(DriverAccessTest, WaitsForABusyDriverAlsoToBindToIt) {
  const auto whileBusy = [&](const auto& call) {
    radio.refuse({.status = errors::busy});
    const Timer end{300ms, SerialQueue{"end"}, [&] { radio.stopRefusing(); }};
    return call();
  };
  EXPECT_TRUE(whileBusy(&RSMorvane80211::byFindingInterfaceName));
  radio.unplug();
  radio.plugIn();
  simulation->settle();
  EXPECT_TRUE(whileBusy([&] { return driver->triggerFastDpsReset(); }));
}

TEST_F(DriverAccessTest, SendsLegendQueriesAndChecksTheLengthOfTheReply) {
  constexpr std::string_view list = "<plist><array><true/></array></plist>";
  LegendRecord record{};
  std::uint32_t replyLength = list.size();
  radio.script(Request::legendQuery, Direction::get, [&](auto& call) {
    record = loadPrefix<LegendRecord>(call.input).value();
    copyPrefix(record.reply, asBytes(list));
    record.replyLength = replyLength;
    return call.answer(bytesOf(record));
  });

  const std::string longName(60, 'x');
  EXPECT_EQ(driver->getCountertapLegendItemsMatching({.group = {.is = longName}, .subgroup = {.contains = "LQM"}}),
            Array{true});
  EXPECT_EQ(record.group.is, longName.substr(0, 47));
  EXPECT_STREQ(record.subgroup.contains, "LQM");
  for (const std::uint32_t length : {0, 10, 14'337}) {
    replyLength = length;
    EXPECT_FALSE(driver->getCountertapLegendItemsMatching({})) << length;
  }
}

TEST_F(DriverAccessTest, ADumpCountsOnlyWhenItsLogsAreWritten) {
  EXPECT_FALSE(driver->grabAndSubmitFWTrapInfo());
  radio.script(Request::trapMiniDump, Direction::get, [](auto& call) {
    return call.answer(ByteString{1, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0, 0, 'h', 'i', 1, 0, 0, 0, 1, 0, 0, 0, 'B'});
  });
  EXPECT_TRUE(driver->grabAndSubmitFWTrapInfo());
  EXPECT_THAT(newestLog("WiFiFWTrap"), testing::EndsWith("\nReport Version:          NA\n\nhi"));
  EXPECT_THAT(newestLog("WiFiFWTrap"), testing::HasSubstr("OS Version:              ??? ??? ("));
  EXPECT_EQ(newestLog("WiFiFWTrapBinary"), "B");
  EXPECT_TRUE(driver->grabAndSubmitLqmMetrics());
  EXPECT_EQ(newestLog("WiFiLQMMetrics").size(), 98'304);

  sinks::ruinlog.setState(Sink::State::refusing);
  EXPECT_FALSE(driver->grabAndSubmitFWTrapInfo());
  EXPECT_FALSE(driver->grabAndSubmitLqmMetrics());
}

TEST(DriverAnswers, ChipNumbers) {
  const std::pair<const char*, const char*> cases[] = {{"vendor 0x14\nchipnum\t0x7100\nchiprev 0x7", "7100"},
                                                       {"chipnum 0x7100\nchipnum 0x1a00\nchipnum", "6656"},
                                                       {"chipnum 0", ""},
                                                       {"Virtual radio", ""}};
  for (const auto& [version, number] : cases) EXPECT_EQ(chipNumberIn(version), number);
}

}  // namespace
}  // namespace radiostatd
