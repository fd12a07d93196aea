/*
 * Checks that the tunables follow the user defaults, both those stored beforehand and those
 * changed later, and that an unusable value does no harm.
 */
#include "radiostatd/Recovery/Tunables.h"

#include "platform/settings/UserDefaults.h"
#include "testing/BothWorlds.h"

namespace radiostatd {
namespace {

TEST(Tunables, FollowStoredNumbersAndIgnoreAllElse) {
  TestMachine machine{true};
  auto& defaults = standardUserDefaults();
  defaults.set("dps_wd_cca", 45);
  const auto& preferences = RecommendationPreferences::sharedObject();
  EXPECT_EQ(preferences.dps_wd_cca(), 45);
  EXPECT_EQ(preferences.reset_pd_rssi_threshold(), -70);

  // A string is no number, so the earlier 45 must stand, not the default of 50.
  defaults.set("dps_wd_cca", "forty");
  defaults.set("reset_pd_rssi_threshold", -65);
  // A switch accepts the number 1 as true.
  defaults.set("disable_dps_wd", 1);
  defaults.set("work_report_logs_enabled", false);
  machine.simulation->settle();
  EXPECT_EQ(preferences.dps_wd_cca(), 45);
  EXPECT_EQ(preferences.reset_pd_rssi_threshold(), -65);
  EXPECT_TRUE(preferences.disable_dps_wd());
  EXPECT_FALSE(preferences.work_report_logs_enabled());

  // An empty value brings back the default of 50 rather than the last number.
  defaults.set("dps_wd_cca", {});
  machine.simulation->settle();
  EXPECT_EQ(preferences.dps_wd_cca(), 50);
}

}  // namespace
}  // namespace radiostatd
