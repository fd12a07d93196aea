#include "platform/msgport/Entitlements.h"

#include <gtest/gtest.h>

#include "platform/queue/Simulation.h"

namespace platform::msgport {
namespace {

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
  EXPECT_FALSE(other.run(mayTalk));

  owner.run([] { Files::current().replace(entitlementTablePath(), asBytes(table), 0666); });
  EXPECT_FALSE(owner.run(mayTalk));
}

}  // namespace
}  // namespace platform::msgport
