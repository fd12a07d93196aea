#include "radiostatd/Usage/ProfileClock.h"

#include <gtest/gtest.h>

#include "platform/queue/Simulation.h"

namespace radiostatd {
namespace {

TEST(ProfileClock, AddsUpTheTimeInEachState) {
  Simulation simulation;
  ProfileClock clock;
  for (const auto& [isInstalled, time] :
       {std::pair{false, 1s}, {true, 20s}, {true, 300s}, {false, 4000s}, {true, 50000s}}) {
    clock.setInstalled(isInstalled);
    simulation.runFor(time);
  }
  EXPECT_EQ(clock.secondsInstalled(), 50320);
  EXPECT_EQ(clock.secondsUninstalled(), 4001);
}

}  // namespace
}  // namespace radiostatd
