/*
 * Runs the hourly report in simulated time over a fixed snapshot, with ninety counters under each
 * module's key.
 */
#include "radiostatd/Usage/WorkReport.h"

#include <gtest/gtest.h>

#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"

namespace radiostatd {
namespace {

TEST(WorkReport, HasALineForEachCounterOfBothModules) {
  Simulation simulation;
  const LogCapture log;
  Dictionary counters;
  for (int number = 1; number <= 90; ++number) counters.set(std::to_string(number), number);
  UsageLedger usage;
  const WorkReport report{SerialQueue{"engine"}, usage,
                          [&] { return Dictionary{{engineModule, counters}, {populatorModule, counters}}; }};
  // One simulated hour brings one report, so each counter is expected on exactly one line per
  // module.
  simulation.runFor(1h);
  EXPECT_EQ(log.count("Current Accumulation Module_Engine"), 90);
  EXPECT_EQ(log.count("Current Accumulation Module_CTP"), 90);
}

}  // namespace
}  // namespace radiostatd
