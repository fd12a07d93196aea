// The real program on the host: what the simulation has no part in, such as the sandbox, sockets and signals.

#include <gtest/gtest.h>

#include "frameworks/hopkit/PeerlinkClient.h"
#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"
#include "platform/msgport/Entitlements.h"
#include "platform/notices/Notices.h"
#include "platform/queue/WaitForResult.h"
#include "platform/system/ConfigurationFile.h"
#include "testing/BothWorlds.h"
#include "testing/LiveProgram.h"

namespace {

using platform::Dictionary, platform::LiveProgram, platform::waitForResult;
using namespace std::chrono_literals;

class Peerlinkd : public testing::Test, protected platform::TestMachine {
 protected:
  Peerlinkd() : TestMachine{/*isSimulated=*/false} {}
  /// The client's handlers must have stopped before the members go.
  ~Peerlinkd() override { process.kill(); }

  void SetUp() override {
    if (!platform::hasLandlock()) GTEST_SKIP() << "the daemon does not run without Landlock";
    entitle({});
    radio.emplace("morvaneradio", root);
  }

  static void entitle(const Dictionary& entitlements) {
    const Dictionary entry{{"Program", std::filesystem::read_symlink("/proc/self/exe").string()},
                           {"User", geteuid()},
                           {"Entitlements", entitlements}};
    platform::writeConfigurationFile(platform::msgport::entitlementTablePath(), {{"Clients", platform::Array{entry}}});
  }

  bool startDaemon() {
    platform::NoticeObserver observer;
    const auto isUp = waitForResult<bool>(60s, [&](auto done) {
      observer = {hopkit::peerToPeerAvailableNotification, queue, [done] { done(true); }};
      daemon.emplace("peerlinkd", root);
    });
    queue.runAndWait([&] { observer = {}; });
    return isUp.has_value();
  }

  /// Returns the name of the NAN interface, or why the daemon does not tell it.
  std::string askDaemon() {
    const auto ask = [&](auto done) {
      hopkit::PeerlinkClient{queue}.queryDeviceCapabilities(
          [done](const auto& result) { done(result ? result->discoveryInterfaceName : result.error().description()); });
    };
    return waitForResult<std::string>(60s, ask).value_or("no answer");
  }

  const platform::SerialQueue queue{"client"};
  std::optional<LiveProgram> radio, daemon;
};

TEST_F(Peerlinkd, KnowsItsClientsFromInsideTheSandboxAndComesBackAfterAKill) {
  ASSERT_TRUE(startDaemon());
  EXPECT_TRUE(askDaemon().starts_with("peerlinkd does not admit"));
  entitle({{hopkit::peerlinkEntitlement, true}});
  EXPECT_EQ(askDaemon(), "nan0");

  daemon.reset();
  EXPECT_TRUE(askDaemon().starts_with("peerlinkd is not running"));
  ASSERT_TRUE(startDaemon());
  EXPECT_EQ(askDaemon(), "nan0");
  EXPECT_EQ(daemon->stop(SIGTERM), 0);
}

}  // namespace
