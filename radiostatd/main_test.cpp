// The real program on the host: what the simulation has no part in, such as the sandbox, sockets and signals.

#include <gtest/gtest.h>

#include "frameworks/radiostat/Client.h"
#include "frameworks/radiostat/Templates.h"
#include "platform/msgport/Entitlements.h"
#include "platform/queue/WaitForResult.h"
#include "platform/system/Setting.h"
#include "radiostatd/Base/Base.h"
#include "testing/BothWorlds.h"
#include "testing/LiveProgram.h"

namespace radiostatd {
namespace {

// Runs the daemon beside a live radio program on the real system. The entitlement table and the
// sandbox profile are written before either starts. Both programs are optional, so that a test can
// end the daemon and start it again on the same root.
class Radiostatd : public testing::Test, protected TestMachine {
 protected:
  Radiostatd() : TestMachine{/*isSimulated=*/false} {}

  void SetUp() override {
    if (!hasLandlock()) GTEST_SKIP() << "the daemon does not run without Landlock";
    // The client is this test program itself, so the entry names the resolved path of its own
    // executable.
    const Dictionary entry{{"Program", std::filesystem::read_symlink("/proc/self/exe").string()},
                           {"Entitlements", Dictionary{{entitlements::base, true}}}};
    writeConfigurationFile(msgport::entitlementTablePath(), {{"Clients", Array{entry}}});
    // The shipped profile is what lets the daemon write below its home.
    Files::current().replace(configurationDirectory() / "sandbox/morvanesys.radiostatd.json",
                             Files::current().read(SANDBOX_PROFILE).value());
    radio.emplace("morvaneradio", root);
  }

  // The daemon counts as started once it answers a query without an error, not when its process
  // exists.
  bool startDaemon() {
    daemon.emplace("radiostatd", root);
    return eventually([&] { return !ask<Dictionary>([&](auto done) { client.getUsageStats(done); }).error; });
  }

  template <class T>
  Response<T> ask(const auto& start) {
    return waitForResult<Response<T>>(60s, start).value();
  }

  bool isStored(const Message& message) {
    return ask<Message>([&](auto done) { client.getMessageForUUID(message.uuid(), done); }).result == message;
  }

  const Client client{SerialQueue{"client"}};
  std::optional<LiveProgram> radio, daemon;
};

TEST_F(Radiostatd, KeepsItsStateThroughSIGTERMAndThroughKillsWhileItWrites) {
  ASSERT_TRUE(startDaemon());
  EXPECT_TRUE(eventually([&] { return daemon->log().find("isSandboxed: YES") != std::string::npos; }));
  const auto first = makeMessage("MWFS");
  client.registerMessageGroup(GroupType::metricsService);
  client.ingestMessage(first);
  EXPECT_TRUE(isStored(first));

  // 143 is 128 plus 15, the number of SIGTERM. `WIFEXITED` demands that the daemon exits by itself
  // and does not die of the signal.
  const auto status = daemon->stop(SIGTERM).value();
  EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == 143) << daemon->log();
  ASSERT_TRUE(startDaemon());

  // Eight rounds, from 0 to 8750 microseconds.
  for (auto delay = 0us; delay < 10ms; delay += 1250us) {
    const auto acknowledged = makeMessage("MWFS");
    const auto ingest = [&](auto done) { client.ingestMessage(acknowledged, done); };
    // Waiting for this answer is what makes the message one that must survive. The fifty after it
    // keep the daemon busy and are not checked.
    ASSERT_FALSE(waitForResult<std::optional<ErrorObject>>(ingest));
    for (auto count = 0; count < 50; ++count) client.ingestMessage(makeMessage("MWFS"));
    sleepFor(delay);
    daemon.reset();
    ASSERT_TRUE(startDaemon());
    EXPECT_TRUE(isStored(first) && isStored(acknowledged)) << daemon->log();
  }
}

}  // namespace
}  // namespace radiostatd
