/*
 * Checks that programs of different users on one machine keep their state, locks and sockets
 * apart. Each case gives a process an identity with a chosen user or environment and calls the
 * directory functions inside `run`, so that they answer for that process and not for the test
 * around it. The cases with two users run once on the host and once simulated, and take stored
 * settings and the reason why a connection ends as their evidence.
 */
#include "platform/system/Directories.h"

#include "platform/base/TextForm.h"
#include "platform/msgport/Listener.h"
#include "platform/settings/UserDefaults.h"
#include "testing/BothWorlds.h"

namespace platform {
namespace {

TEST(UserDirectories, FollowTheVariablesOfXDGUnlessTheyAreRelative) {
  TestMachine host{false};
  const auto placesWith = [&](const Path& state, const Path& runtime) {
    auto identity = host.identityOf("/bin/agent");
    identity.userID = 1000;
    identity.environment = {{"HOME", host.root}, {"XDG_STATE_HOME", state}, {"XDG_RUNTIME_DIR", runtime}};
    return Process{host.machine, identity}.run([] {
      useUserDirectories();
      return std::vector{stateDirectory(), lockDirectory(), userRuntimeDirectory(1001), runtimeDirectory()};
    });
  };
  // The process is user 1000, so its XDG_RUNTIME_DIR moves the lock directory but not the sockets
  // of user 1001. The runtime directory stays the machine's.
  EXPECT_EQ(placesWith(host.root / "state", "/tmp/run"),
            (std::vector<Path>{host.root / "state/morvanesys", "/tmp/run/morvanesys", "/run/user/1001/morvanesys",
                               "/run/morvanesys"}));
  // Relative values are ignored: the state falls back to .local/state below HOME, and the locks to
  // /run/user/1000.
  EXPECT_EQ(placesWith("state", "run"),
            (std::vector<Path>{host.root / ".local/state/morvanesys", "/run/user/1000/morvanesys",
                               "/run/user/1001/morvanesys", "/run/morvanesys"}));
  // `useUserDirectories()` has made the directory, and only its owner may enter it.
  EXPECT_EQ(Files::current().status(host.root / "state/morvanesys")->mode, 0700);
}

TEST(UserDirectories, DoNotStopAProgramThatCannotMakeThem) {
  TestMachine host{false};
  auto identity = host.identityOf("/bin/agent");
  // /dev/null is no directory, so nothing can be made below it, whatever the user's rights.
  identity.environment = {{"XDG_STATE_HOME", "/dev/null"}};
  Process{host.machine, identity}.run([] {
    useUserDirectories();
    UserDefaults defaults{"agent"};
    // The result of `set` is not checked, since nothing can be stored. The value must still be
    // readable within this process.
    defaults.set("key", true);
    EXPECT_EQ(defaults.get("key"), Value{true});
  });
}

struct TwoUsers : InBothWorlds {
  Process::Identity agentOf(std::uint32_t userID) const {
    auto identity = identityOf("/bin/agent");
    identity.userID = userID;
    return identity;
  }

  /// Returns why a connection to the endpoint ends, given listeners that refuse everybody.
  std::string fateOfConnectionTo(const msgport::Endpoint& endpoint) {
    std::string fate;
    CallCounter ended;
    const auto connection = msgport::Connection::open(endpoint, SerialQueue{"client"});
    // The handler is set before `resume()`, so that an early refusal is not missed. It writes to
    // locals of this function, which therefore waits for it before it returns.
    connection->setInvalidationHandler([&](msgport::Failure failure) {
      fate = textOf(failure);
      ended.handler()();
    });
    connection->resume();
    EXPECT_TRUE(ended.reaches(1));
    return fate;
  }

  // The first agent runs as the real user of the test, so its identity also holds for the kernel.
  // The second only claims the next ID.
  const std::uint32_t user = geteuid();
  Process first{machine, agentOf(user)};
  Process second{machine, agentOf(user + 1)};
};
INSTANTIATE_TEST_SUITE_P(, TwoUsers, testing::Bool(), worldName);

TEST_P(TwoUsers, HaveSettingsOfTheirOwn) {
  for (auto* agent : {&first, &second}) {
    agent->run([] {
      useUserDirectories();
      UserDefaults defaults{"agent"};
      // The second agent comes after the first has stored the key, and must still find nothing.
      EXPECT_TRUE(defaults.get("key").isNull());
      EXPECT_TRUE(defaults.set("key", true));
    });
  }
  // The test's own process has not called `useUserDirectories()`, so these are the machine's
  // directories.
  EXPECT_TRUE(Files::current().list(stateDirectory()).empty());
  EXPECT_TRUE(Files::current().list(runtimeDirectory()).empty());
}

TEST_P(TwoUsers, HaveServiceNamesOfTheirOwn) {
  const auto listen = [] {
    auto listener = std::make_shared<msgport::Listener>(
        msgport::Listener::ofThisUser("agent", SerialQueue{"agent"}, [](const auto&) { return false; }));
    listener->resume();
    // The process keeps the listener, which would otherwise end with this function.
    Process::current().keep(listener);
  };
  first.run(listen);
  // A refusal proves that the listener was reached. The same name for the whole machine, or for
  // the other user, must lead nowhere.
  EXPECT_EQ(fateOfConnectionTo(msgport::Endpoint::ofThisUser("agent")), "refused");
  EXPECT_EQ(fateOfConnectionTo(msgport::Endpoint{"agent"}), "noSuchService");
  EXPECT_EQ(fateOfConnectionTo(msgport::Endpoint{.name = "agent", .serviceOwner = user + 1}), "noSuchService");

  // On the host the second agent only claims to be another user. The kernel says otherwise, and the client notices.
  second.run(listen);
  EXPECT_EQ(fateOfConnectionTo(msgport::Endpoint{.name = "agent", .serviceOwner = user + 1}),
            simulation ? "refused" : "noSuchService");
}

}  // namespace
}  // namespace platform
