/*
 * Checks notifications, sleep and administrator rights on a simulated desktop, and group
 * membership and the launching of applications on the host itself. In the simulated tests work is
 * queued: a test acts, lets the simulation settle and then looks at the banners or at the texts
 * that callbacks have appended to a shared list. Comparing the whole list checks the order of
 * events as well as their number.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include "platform/desktop/Authorization.h"
#include "platform/desktop/NotificationCenter.h"
#include "platform/desktop/PowerEvents.h"
#include "platform/desktop/SimulatedDesktop.h"
#include "platform/desktop/Workspace.h"
#include "platform/system/Screen.h"
#include "platform/system/Setting.h"
#include "platform/system/Users.h"
#include "testing/BothWorlds.h"
#include "testing/LiveProgram.h"

namespace platform {
namespace {

using testing::ElementsAre;

struct SimulatedDesktopTest : testing::Test, TestMachine {
  SimulatedDesktopTest() : TestMachine{true} {}

  // The machine comes from the TestMachine base, which is built before this member.
  SimulatedDesktop& desktop = SimulatedDesktop::of(machine);
  const SerialQueue queue{"desktop"};
  std::vector<std::string> events;
};

TEST_F(SimulatedDesktopTest, OnlyTheLatestOfANotificationStaysUpAndOnlyItsFirstAnswerCounts) {
  NotificationCenter center{"bundle", queue, [&](const Notification& notification, const auto& action) {
                              events.push_back(notification.body + " " + action.value_or("dismissed"));
                            }};
  center.add({.identifier = "offer", .body = "old"});
  center.add({.identifier = "offer", .body = "new", .actions = {{"join", "Join"}}});
  // Removed before the queue has run, so it must leave no banner. With "old" replaced by "new",
  // exactly one remains.
  center.add({.identifier = "removed while pending"});
  center.remove("removed while pending");
  simulation->settle();
  ASSERT_THAT(desktop.banners(), testing::SizeIs(1));

  desktop.answer(desktop.banners().front(), "join");
  // Both answers are given before the queue runs again. The first withdraws the entry, so the
  // second finds none and no "new dismissed" follows.
  desktop.dismiss(desktop.banners().front());
  simulation->settle();
  EXPECT_THAT(events, ElementsAre("new join"));
  EXPECT_TRUE(center.isEmpty());
}

TEST_F(SimulatedDesktopTest, ACenterHasALimitAndLeavesNoBannerBehind) {
  NotificationCenter center{"bundle", queue, {}};
  // The "<=" adds one notification too many. With a capacity of 3, the numbers 0 to 2 would fit
  // and number 3 would be the one to fail.
  for (std::size_t number = 0; number <= NotificationCenter::capacity; ++number) {
    center.add({.identifier = std::to_string(number)}, [&, number](const auto& error) {
      if (error) events.push_back(std::to_string(number));
    });
  }
  simulation->settle();
  EXPECT_THAT(events, ElementsAre(std::to_string(NotificationCenter::capacity)));

  // Replaces the notification "0", which frees its place, and is still pending when the center is
  // invalidated. Neither it nor the delivered ones may remain, even without settling.
  center.add({.identifier = "0"});
  center.invalidate();
  EXPECT_TRUE(desktop.banners().empty());
}

TEST_F(SimulatedDesktopTest, ACenterTakesDownWhatItsKilledPredecessorHasLeft) {
  // Each center is destroyed without invalidate(), as if its program had been killed. The third
  // has the bundle of the first and takes down its banner, so "another" and the newer "bundle" are
  // left, in that order.
  for (const std::string bundle : {"bundle", "another", "bundle"}) {
    NotificationCenter killed{bundle, queue, {}};
    killed.add({.identifier = "offer", .body = bundle});
    simulation->settle();
  }
  const auto banners = desktop.banners();
  ASSERT_EQ(banners.size(), 2U);
  EXPECT_EQ(banners[0].body, "another");
}

TEST_F(SimulatedDesktopTest, SleepWaitsForItsTokenAndHidesChangesOfTheScreen) {
  PowerEvents::Token held;
  const PowerEvents power{queue,
                          {.capabilitiesChanged =
                               [&](PowerCapabilities capabilities, PowerEvents::Token token) {
                                 events.push_back(fmt::format("{:#x}", capabilities.bits));
                                 // Keeping the token is what holds up the sleep. Once it is reset
                                 // below, the desktop is asleep at once, without settling.
                                 held = std::move(token);
                               },
                           .displayWillSleep = [&] { events.emplace_back("dark"); },
                           .displayDidWake = [&] { events.emplace_back("lit"); }}};
  simulation->settle();
  setScreenBlanked(true);
  simulation->settle();
  desktop.sleep();
  simulation->settle();
  EXPECT_FALSE(desktop.isAsleep());
  held.reset();
  EXPECT_TRUE(desktop.isAsleep());

  // The screen is unblanked while the machine is still asleep. The expected list has a single
  // "lit", just before the last capabilities.
  setScreenBlanked(false);
  simulation->settle();
  desktop.wake();
  simulation->settle();
  EXPECT_THAT(events, ElementsAre("dark", "0x19", "0x0", "lit", "0x1f"));
}

TEST_F(SimulatedDesktopTest, RootAndTheAdministratorsGroupAreAuthorized) {
  addSimulatedUserToGroup(1000, authorization::administratorGroup);
  addSimulatedUserToGroup(1001, "audio");
  EXPECT_TRUE(authorization::isAdministrator(0));
  EXPECT_TRUE(authorization::isAdministrator(1000));
  EXPECT_FALSE(authorization::isAdministrator(1001));
}

TEST(HostGroups, CountThePrimaryGroupAndKnowNoStrangers) {
  // The group database seldom lists root as a member of its own group, so this holds only if the
  // primary group is counted.
  EXPECT_TRUE(isMemberOfGroup(rootUserID, "root"));
  EXPECT_FALSE(isMemberOfGroup(rootUserID, "nogroup"));
  EXPECT_FALSE(isMemberOfGroup(rootUserID, "no such group"));
  EXPECT_FALSE(isMemberOfGroup(123456789, "root"));
}

TEST(Workspace, GivesAURLAsOneArgumentThatNoShellReads) {
  const TestMachine host{false};
  const auto link = host.root / "link";
  // The URL is added as the last argument, so the shell sees the link's path as $0 and the URL as
  // $1, and creates a link whose target is the URL.
  writeConfigurationFile(configurationDirectory() / "applications.json",
                         {{"linker", Array{"/bin/sh", "-c", R"(ln -s "$1" "$0")", link.string()}},
                          {"uninstalled", Array{"/no/such/program"}}});
  // A shell that read this text would split it at the space and at the semicolon, and would run
  // the part in parentheses. The link's target shows whether it arrived unchanged.
  const std::string url = "scheme://a b;$(false)";
  EXPECT_FALSE(workspace::launchApplication("unknown"));
  EXPECT_FALSE(workspace::launchApplication("uninstalled"));
  // A program could take a text with leading dashes for an option, so it is refused as a URL.
  EXPECT_FALSE(workspace::openURL("--option", "linker"));
  EXPECT_TRUE(workspace::openURL(url, "linker"));
  ASSERT_TRUE(eventually([&] { return std::filesystem::is_symlink(link); }));
  EXPECT_EQ(std::filesystem::read_symlink(link), url);
}

}  // namespace
}  // namespace platform
