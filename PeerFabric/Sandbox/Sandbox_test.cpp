/*
 * Runs the sandbox functions inside simulated daemon processes and checks their results together
 * with the log lines they leave. One test follows the successful way without a HOME variable, the
 * other breaks one step at a time.
 */
#include "PeerFabric/Sandbox/Sandbox.h"

#include <gtest/gtest.h>

#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"
#include "platform/system/Directories.h"

namespace peerlink {
namespace {

using platform::Files, platform::Machine, platform::Process;

TEST(Sandbox, EnteringCountsForOneProcess) {
  platform::Simulation simulation;
  const platform::LogCapture log;
  // This process has no HOME, so `enter` has to take the home directory from the password entry.
  Process daemon{Machine::current(), {"/bin/daemon"}};
  EXPECT_TRUE(daemon.run([] { return Sandbox::enter("daemon") && Sandbox::check(); }));
  EXPECT_EQ(log.count("$HOME not set, falling back to getpwuid"), 1);
  EXPECT_EQ(Files::current().status("/var/lib/morvanesys/cache/0/daemon").value().mode, 0700);

  // Outside `run` the test's own process is current, and the daemon's sandbox does not cover it.
  EXPECT_FALSE(Sandbox::check());
  EXPECT_TRUE(log.contains("Sandbox check failed with error: Operation not permitted"));
}

TEST(Sandbox, EachFailureTellsItsStep) {
  struct Case {
    const char* home;
    const char* fileInTheWay;
    const char* message;
  };
  for (const auto& [home, fileInTheWay, message] : {
           Case{"/missing", "/other", "Failed to resolve user's home directory: No such file or directory"},
           Case{"/", "/run/morvanesys/tmp", "Failed to initialize temporary directory: File exists"},
           Case{"/", "/var/lib/morvanesys/cache", "Failed to initialize cache directory: File exists"},
           Case{"/", "/etc/morvanesys/sandbox/daemon.json", "Failed to enter sandbox: /etc/morvanesys/sandbox/"},
       }) {
    platform::Simulation simulation;
    const platform::LogCapture log;
    // An empty file at a directory's path makes its creation fail. In the first case the file is
    // harmless, as the missing home already fails.
    Files::current().replace(fileInTheWay, {});
    Process daemon{Machine::current(), {.executable = "/bin/daemon", .environment = {{"HOME", home}}}};
    EXPECT_FALSE(daemon.run([] { return Sandbox::enter("daemon") || Sandbox::check(); }));
    EXPECT_TRUE(log.contains(message)) << message;
  }
}

}  // namespace
}  // namespace peerlink
