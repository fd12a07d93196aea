/*
 * Lets two `UserDefaults` of one domain play two programs that share a file in a simulated world.
 * The tests follow what an observer sees, what becomes of values that cannot be written, and how
 * values of the wrong type are treated.
 */
#include "platform/settings/UserDefaults.h"

#include <gmock/gmock.h>

#include "platform/log/Log.h"
#include "platform/queue/EdgeFaults.h"
#include "platform/queue/Simulation.h"

namespace platform {
namespace {

TEST(UserDefaults, AnObserverFollowsTheValueThatCountsWhoeverChangesIt) {
  Simulation simulation;
  const SerialQueue queue{"observer"};
  UserDefaults own{"program"}, other{"program"};
  own.registerDefaults({{"limit", 10}});
  Array seen;
  auto observation = own.observe("limit", queue, [&](const Value& value) { seen.push_back(value); });
  const auto change = [&](UserDefaults& defaults, std::string_view key, Value value) {
    EXPECT_TRUE(defaults.set(key, std::move(value)));
    // Lets the file watch and the observer finish before the next change, so that no value is
    // skipped and the order in `seen` is certain.
    simulation.settle();
  };

  change(other, "unrelated", true);
  EXPECT_TRUE(other.get("limit").isNull()) << "a registered default is never written";
  change(other, "limit", 20);
  change(own, "limit", 30);
  // Removes the stored 30, so the registered 10 counts again and is the last value seen. The 40
  // comes after the release.
  change(other, "limit", {});
  observation.reset();
  change(other, "limit", 40);

  EXPECT_THAT(seen, testing::ElementsAre(10, 20, 30, 10));
  EXPECT_EQ(own.get("unrelated"), true);
}

TEST(UserDefaults, AValueThatCouldNotBeWrittenStillCountsAndIsWrittenLater) {
  Simulation simulation;
  UserDefaults own{"program"}, other{"program"};
  own.set("old", true);
  EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 1);
  // The chain goes on only while each `set` returns false, so all three are tried exactly when all
  // fail.
  EXPECT_FALSE(own.set("old", {}) || own.set("limit", 10) || own.set("quiet", true));
  EXPECT_TRUE(own.get("old").isNull() && own.get("limit") == 10 && own.get("quiet") == true);
  EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 0);
  // This one write also carries the removal of "old" and the limit of 10, and its false replaces
  // the unsaved true.
  EXPECT_TRUE(own.set("quiet", false));
  simulation.settle();
  EXPECT_TRUE(other.get("old").isNull() && other.get("limit") == 10 && other.get("quiet") == false);
}

TEST(UserDefaults, AValueOfTheWrongTypeCountsAsAbsentAndIsLoggedOnce) {
  Simulation simulation;
  const LogCapture log;
  UserDefaults defaults{"program"};
  // An absent value is not of the wrong type. If it were logged, the count at the end would be 2.
  EXPECT_EQ(defaults.get<bool>("quiet"), std::nullopt);
  defaults.set("quiet", true);
  EXPECT_EQ(defaults.get<bool>("quiet"), true);
  defaults.set("quiet", "yes");
  for (int read = 0; read < 3; ++read) EXPECT_EQ(defaults.get<bool>("quiet"), std::nullopt);
  EXPECT_EQ(log.count("user default quiet"), 1);
}

}  // namespace
}  // namespace platform
