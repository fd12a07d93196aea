/*
 * Checks that a failing sink affects only its own service, and that surplus logs are removed for
 * each name separately.
 */
#include "platform/sinks/Reporters.h"

#include "platform/sinks/Sink.h"
#include "testing/BothWorlds.h"

namespace platform {
namespace {

using ReportersTest = InBothWorlds;
INSTANTIATE_TEST_SUITE_P(, ReportersTest, testing::Bool(), worldName);

TEST_P(ReportersTest, ASinkThatIsToldToFailStoresNothingAndLeavesTheOthersAlone) {
  sinks::logsnare.setState(Sink::State::refusing);
  sinks::ruinlog.setState(Sink::State::absent);
  EXPECT_FALSE(captureDriverLogs("WiFi", "first"));
  EXPECT_FALSE(writeLogForSubmission("221", "Dump", asBytes("x")));
  EXPECT_TRUE(reportWiFiConnectionQuality({}));
  // The sink's state is checked before the log is written, so not even a file may be left.
  EXPECT_TRUE(logsForSubmission("Dump").empty());

  sinks::logsnare.setState(Sink::State::working);
  EXPECT_TRUE(captureDriverLogs("WiFi", "second"));
  const auto captures = sinks::logsnare.records("tester");
  // The first capture was refused, not queued for later, so it must not turn up now.
  ASSERT_EQ(captures.size(), 1);
  EXPECT_EQ(captures[0]["reason"], "second");
}

TEST_P(ReportersTest, KeepsTheNewestLogsOfEachName) {
  ASSERT_TRUE(writeLogForSubmission("209", "Rare", asBytes("rare")));
  for (int number = 1; number <= 12; ++number) writeLogForSubmission("221", "Common", asBytes(std::to_string(number)));

  const auto logs = logsForSubmission("Common");
  ASSERT_EQ(logs.size(), mostLogsForSubmission);
  // Twelve logs with room for ten: "1" and "2" are gone, and "3" is the oldest.
  EXPECT_EQ(asText(*Files::current().read(logs.front())), "3");
  EXPECT_EQ(asText(*Files::current().read(logs.back())), "12");
  EXPECT_EQ(logsForSubmission("Rare").size(), 1);
}

}  // namespace
}  // namespace platform
