/*
 * Checks the properties from system.json, the trust in files, the counting of activities and the
 * start of a daemon. `describeSystem` writes the file with a chosen mode, and the cases based on
 * `SystemTest` then ask in the same process, on the host and simulated. The daemon is tested in
 * child processes, because it ends the process it runs in.
 */
#include "platform/system/System.h"

#include <sys/resource.h>

#include "platform/system/ActivityTransaction.h"
#include "platform/system/Daemon.h"
#include "testing/BothWorlds.h"

namespace platform {
namespace {

void describeSystem(std::uint32_t mode) {
  // "AskToJoin6E" is the number 1 on purpose, to show that only a real true switches a flag on.
  Files::current().replace(configurationDirectory() / "system.json",
                           asBytes(R"({"DeviceName": "Kitchen", "FeatureFlags": {"WiFi6E": true, "AskToJoin6E": 1},
                                       "BootArguments": {"level": 3}, "AllowsSecuritySensitivePreferences": true})"),
                           mode);
}

using SystemTest = InBothWorlds;
INSTANTIATE_TEST_SUITE_P(, SystemTest, testing::Bool(), worldName);

TEST_P(SystemTest, AnswersFromItsFile) {
  describeSystem(0644);
  EXPECT_TRUE(Files::current().status(root / "etc/morvanesys/system.json"));
  EXPECT_EQ(deviceName(), "Kitchen");
  EXPECT_TRUE(isFeatureEnabled("WiFi6E"));
  // The wrong type is an error for this flag alone. "WiFi6E" above is read from the same file
  // without complaint.
  EXPECT_FALSE(isFeatureEnabled("AskToJoin6E"));
  EXPECT_EQ(bootArgument("level"), 3);
  EXPECT_FALSE(bootArgument("other"));
  EXPECT_TRUE(allowsSecuritySensitivePreferences());
}

TEST_P(SystemTest, TheGateIsClosedByDefaultAndAskedOnce) {
  // This first question fixes the answer for the process, so the file written next, which would
  // open the gate, changes nothing.
  EXPECT_FALSE(allowsSecuritySensitivePreferences());
  describeSystem(0644);
  EXPECT_FALSE(allowsSecuritySensitivePreferences());
}

TEST_P(SystemTest, AFileThatOthersCanWriteOpensNothing) {
  // Mode 0664 lets the group write, so the file is not trusted although its content would open the
  // gate.
  describeSystem(0664);
  EXPECT_FALSE(allowsSecuritySensitivePreferences());
}

TEST(Directories, TrustOnlyRootAndTheOwnUser) {
  Simulation simulation;
  // Runs `work` as a process of the given user on the simulated machine, so that files get that
  // user as their owner.
  const auto as = [](std::uint32_t user, auto work) { return Process{Machine::current(), {"/bin/x", user}}.run(work); };
  as(0, [] { Files::current().replace("/etc/roots", {}); });
  as(501, [] { Files::current().replace("/etc/users", {}); });
  as(0, [] { Files::current().makeDirectories("/open", 0777); });
  as(0, [] { Files::current().replace("/open/roots", {}); });

  // User 501 trusts a file of root and one of its own.
  EXPECT_TRUE(as(501, [] { return isTrustedFile("/etc/roots") && isTrustedFile("/etc/users"); }));
  // Root trusts neither a file of user 501, nor its own file in a directory where everybody can
  // write, nor a missing one.
  for (const auto* path : {"/etc/users", "/open/roots", "/etc/missing"}) {
    EXPECT_FALSE(as(0, [&] { return isTrustedFile(path); })) << path;
  }
}

TEST(ActivityTransaction, CountsByNameWhileItLives) {
  Simulation simulation;
  std::optional<ActivityTransaction> first{"link"};
  const ActivityTransaction second{"link"};
  const ActivityTransaction other{"client"};
  EXPECT_EQ(ActivityTransaction::count("link"), 2);
  // Ending one of the two transactions named "link" must leave the other counted.
  first.reset();
  EXPECT_EQ(ActivityTransaction::count("link"), 1);
}

TEST(DaemonDeathTest, StartsOnlyForItsOwnOptionAndWithEnoughFiles) {
  // This exit code shows that `beginDaemon` returned. It differs from the codes with which the
  // daemon itself ends: 0, 1 and 2.
  constexpr int started = 42;
  const auto begin = [](const char* word, rlim_t limit, std::string_view option = "-option") {
    // The hard limit is lowered with the soft one, so that a process without privileges cannot
    // raise it again. Only the child process is affected.
    const rlimit files{.rlim_cur = limit, .rlim_max = limit};
    setrlimit(RLIMIT_NOFILE, &files);
    const char* words[] = {"/usr/libexec/peerlinkd", word};
    beginDaemon(2, words, "", option);
    std::exit(started);
  };
  EXPECT_EXIT(begin("-option", 50), testing::ExitedWithCode(EXIT_FAILURE), "^peerlinkd cannot start: .* 50 files");
  EXPECT_EXIT(begin("-option", 1024), testing::ExitedWithCode(started), "");
  EXPECT_EXIT(begin("--verison", 1024), testing::ExitedWithCode(2), "^usage: peerlinkd ");
  // Without an option of its own, the daemon still refuses a word it does not know, even an empty
  // one.
  EXPECT_EXIT(begin("", 1024, {}), testing::ExitedWithCode(2), "^usage: peerlinkd ");
  EXPECT_EXIT(begin("--version", 1024), testing::ExitedWithCode(EXIT_SUCCESS), "");
}

}  // namespace
}  // namespace platform
