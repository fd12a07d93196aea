/*
 * Runs log statements under a LogCapture, which turns every level on, and checks the captured
 * messages for lazy formatting, function names, escaping and rate limits.
 */
#include "platform/log/LogHandle.h"

#include <gmock/gmock.h>

#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"

namespace platform {
namespace {

constexpr LogHandle logger{"subsystem", "category"};

/// It is a list, so that `fmt` could format it if it were no secret.
struct Key : std::vector<std::uint16_t> {
  static constexpr bool isSecret = true;
};

struct Link {
  ByteString name;
  std::optional<Key> key;
};
BOOST_DESCRIBE_STRUCT(Link, (), (name, key))

TEST(LogHandle, BuildsAMessageOnceAndOnlyWhenItsLevelIsOn) {
  const Simulation simulation;
  int builds = 0;
  const auto logCount = [&] { logger.logDebug("built {}", Deferred{[&] { return ++builds; }}); };
  const auto line = __LINE__ - 1;
  // With no capture yet and no level named in the environment, debug is off and the counter stays
  // 0, hence "built 1" below.
  logCount();
  const LogCapture log;
  logCount();
  ASSERT_EQ(log.entries().size(), 1);
  EXPECT_EQ(log.entries()[0].message, fmt::format("built 1 [platform/LogHandle_test.cpp:{}]", line));
}

void report() { LogHandle{"subsystem", "category", "platform::"}.log("{}", 1); }

TEST(LogHandle, NamesTheFunctionWhereAProgramWantsIt) {
  const Simulation simulation;
  const LogCapture log;
  report();
  EXPECT_THAT(log.entries().at(0).message, testing::MatchesRegex("report::[0-9]+:1"));
}

TEST(LogHandle, ShowsNeitherControlCharactersNorKeys) {
  const LogCapture log;
  // The byte FF is not valid UTF-8 and is escaped like a control character, while the two-byte é
  // passes through.
  logger.logDebug("{} {}", "é\n\x1b[0m\xff", Link{{0xAB}, Key{{0xCD}}});
  EXPECT_THAT(log.entries().at(0).message, testing::StartsWith(R"(é\x0A\x1B[0m\xFF Link(name: AB, key: <hidden>))"));
  static_assert(!fmt::is_formattable<Key>::value && !fmt::is_formattable<ByteView>::value);
}

TEST(LogHandle, LimitsEachStatementAndSaysHowManyLinesItLeftOut) {
  Simulation simulation;
  const LogCapture log;
  const auto flood = [](std::size_t lines) {
    while (lines-- > 0) logger.logError("flood {}", std::string(100'000, 'x'));
  };
  // Of these 142 lines, 100 are written and 42 only counted.
  flood(LogLimiter::linesPerPeriod + 42);
  logger.logError("another statement");
  // Tallies are kept per process, so this line is admitted although the same statement is
  // exhausted in the first process, which makes 101.
  Process{Machine::current(), {"/bin/other"}}.run([&] { flood(1); });
  EXPECT_EQ(log.count("flood"), LogLimiter::linesPerPeriod + 1);
  EXPECT_TRUE(log.contains("another statement"));
  EXPECT_LT(log.entries().at(0).message.size(), 5000);

  simulation.runFor(LogLimiter::period);
  // This line first triggers the report on the past period, whose text lacks the word "flood", so
  // the count rises only to 102.
  flood(1);
  EXPECT_EQ(log.count("Left out 42 more lines from here [platform/LogHandle_test.cpp"), 1);
  EXPECT_EQ(log.count("flood"), LogLimiter::linesPerPeriod + 2);
}

}  // namespace
}  // namespace platform
