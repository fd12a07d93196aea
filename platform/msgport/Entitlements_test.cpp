/*
 * Writes entitlement tables and checks which peers they entitle. The simulated tests use peers
 * that have a path but no file identity, so programs are matched by the text of their paths. The
 * last two tests work on the host's files, where identity decides. Each question reads the table
 * again, so a test can replace it and ask at once.
 */
#include "platform/msgport/Entitlements.h"

#include <gtest/gtest.h>

#include "platform/log/Log.h"
#include "platform/system/Setting.h"
#include "testing/BothWorlds.h"
#include "testing/Entitlements.h"

namespace platform::msgport {
namespace {

// The third entry is dropped because its user is text, and the last because its path is not
// absolute. The fourth is kept, but neither of its values is a Boolean.
constexpr std::string_view table = R"({"Clients": [
  {"Program": "/bin/chat", "User": 1000, "Entitlements": {"talk": true, "groups": ["a"]}},
  {"Program": "/bin/chat", "Entitlements": {"listen": true}},
  {"Program": "/bin/sly", "User": "1000", "Entitlements": {"listen": true}},
  {"Program": "/bin/sly", "Entitlements": {"talk": "true", "shout": 1}},
  {"Program": "", "Entitlements": {"talk": true}}
]})";

bool has(std::string program, std::uint32_t user, std::string_view name) {
  return isEntitled({.userID = user, .executable = std::move(program)}, name);
}

TEST(Entitlements, GoByProgramUserAndType) {
  Simulation simulation;
  EXPECT_FALSE(has("/bin/chat", 1000, "talk"));
  Files::current().replace(entitlementTablePath(), asBytes(table));

  EXPECT_TRUE(has("/bin/chat", 1000, "talk"));
  // User 1001 does not fit the first entry and gets this from the second, which names no user.
  EXPECT_TRUE(has("/bin/chat", 1001, "listen"));
  EXPECT_EQ(entitlement({.userID = 1000, .executable = "/bin/chat"}, "groups"), Value{Array{"a"}});
  EXPECT_FALSE(has("/bin/chat", 1001, "talk"));
  EXPECT_FALSE(has("/tmp/chat", 1000, "talk"));
  EXPECT_FALSE(has("", 1000, "talk"));
  for (const auto* name : {"listen", "talk", "shout"}) EXPECT_FALSE(has("/bin/sly", 1000, name)) << name;
}

TEST(Entitlements, CountOnlyFromATableThatNoStrangerCanHaveWritten) {
  Simulation simulation;
  Machine machine{simulation, "machine"};
  Process owner{machine, {"/bin/service", 1000}};
  Process other{machine, {"/bin/service", 1001}};
  const auto mayTalk = [] { return has("/bin/chat", 1000, "talk"); };

  owner.run([] { Files::current().replace(entitlementTablePath(), asBytes(table)); });
  EXPECT_TRUE(owner.run(mayTalk));
  // Both processes ask about the same peer, so only the user who asks makes the difference.
  EXPECT_FALSE(other.run(mayTalk));

  // The text is unchanged, but mode 0666 lets others write the file, so the grants already held
  // must go too.
  owner.run([] { Files::current().replace(entitlementTablePath(), asBytes(table), 0666); });
  EXPECT_FALSE(owner.run(mayTalk));
}

TEST(Entitlements, AFaultyEntryGrantsNothingAndIsLoggedOnce) {
  Simulation simulation;
  const LogCapture log;
  Files::current().replace(entitlementTablePath(), asBytes(R"({"Clients": [
    {"Program": "/bin/chat", "user": 1000, "Entitlements": {"talk": true}},
    {"Program": "/bin/chat", "User": null, "Entitlements": {"talk": true}},
    null,
    {"Program": "/bin/chat", "Entitlements": {"listen": true}}]})"));
  EXPECT_FALSE(has("/bin/chat", 1000, "talk"));
  EXPECT_TRUE(has("/bin/chat", 1000, "listen"));
  // Two questions log this once, because unchanged text is not parsed again.
  EXPECT_EQ(log.count("entitlements.json: Clients[0].user: expected one of the keys Program, User, Entitlements"), 1);
}

TEST(Entitlements, GoByTheFileThatAProcessRunsAndNotByItsPath) {
  const TestMachine host{/*isSimulated=*/false};
  const auto entitle = [](const std::string& program) {
    const Dictionary entry{{"Program", program}, {"Entitlements", Dictionary{{"talk", true}}}};
    writeConfigurationFile(entitlementTablePath(), {{"Clients", Array{entry}}});
  };
  Peer self{.processID = getpid()};
  identifyProgram(self);
  entitle(self.executable);
  EXPECT_TRUE(isEntitled(self, "talk"));

  // This is how a program looks that was mounted over an entitled one in a namespace of its own.
  self.executable = host.root / "chat";
  // The file must exist, so that the refusal comes from comparing identities and not from a
  // failure to examine it.
  Files::current().replace(self.executable, {});
  entitle(self.executable);
  EXPECT_FALSE(isEntitled(self, "talk"));
}

TEST(Entitlements, TellThatAProgramMustBeRestartedAfterAnUpgrade) {
  const TestMachine host{/*isSimulated=*/false};
  const LogCapture log;
  const auto program = host.root / "chat";
  grantEntitlements(program.native(), {{"talk", true}});
  Files::current().replace(program, {});
  // The blank identity differs from that of the new file, so the check goes on to the " (deleted)"
  // suffix.
  const Peer running{.executable = program.string() + " (deleted)", .executableFile = FileIdentity{}};
  EXPECT_FALSE(isEntitled(running, "talk"));
  EXPECT_TRUE(log.contains("chat (deleted), user 0) has lost its entitlements"));
}

}  // namespace
}  // namespace platform::msgport
