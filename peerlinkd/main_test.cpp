// The real program on the host: what the simulation has no part in, such as the sandbox, sockets and signals.

#include <linux/landlock.h>
#include <spawn.h>
#include <sys/syscall.h>
#include <sys/wait.h>

#include <csignal>
#include <future>

#include <gtest/gtest.h>

#include "frameworks/hopkit/PeerlinkClient.h"
#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"
#include "platform/msgport/Entitlements.h"
#include "platform/notices/Notices.h"
#include "platform/queue/Process.h"
#include "platform/system/ConfigurationFile.h"

namespace {

using namespace std::chrono_literals;
using platform::Dictionary, platform::Process;

class Peerlinkd : public testing::Test {
 protected:
  void SetUp() override {
    if (syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION) < 0) {
      GTEST_SKIP() << "the daemon does not run without Landlock";
    }
    entitle({});
  }

  ~Peerlinkd() override {
    if (daemon_ != 0) stopDaemon(SIGKILL);
    std::filesystem::remove_all(root_);
  }

  void entitle(const Dictionary& entitlements) {
    const Dictionary entry{{"Program", host_.executable}, {"User", host_.userID}, {"Entitlements", entitlements}};
    platform::writeConfigurationFile(platform::msgport::entitlementTablePath(), {{"Clients", platform::Array{entry}}});
  }

  bool startDaemon() {
    auto started = std::make_shared<std::promise<void>>();
    const auto hasStarted = started->get_future();
    platform::NoticeObserver observer{hopkit::peerToPeerAvailableNotification, queue_, [started]() mutable {
                                        if (started) std::exchange(started, nullptr)->set_value();
                                      }};
    std::string program = PEERLINKD;
    std::string root = "MORVANE_ROOT=" + root_;
    std::string home = "HOME=" + root_;
    char* arguments[] = {program.data(), nullptr};
    char* environment[] = {root.data(), home.data(), nullptr};
    const bool isUp = posix_spawn(&daemon_, program.c_str(), nullptr, nullptr, arguments, environment) == 0 &&
                      hasStarted.wait_for(60s) == std::future_status::ready;
    queue_.runAndWait([&] { observer = {}; });
    return isUp;
  }

  /// Gives the wait status.
  int stopDaemon(int signal) {
    int status = -1;
    kill(daemon_, signal);
    waitpid(std::exchange(daemon_, 0), &status, 0);
    return status;
  }

  /// The name of the NAN interface, or why it is not told.
  std::string askDaemon() {
    const auto answer = std::make_shared<std::promise<std::string>>();
    hopkit::PeerlinkClient{queue_}.queryDeviceCapabilities([answer](const auto& result) {
      answer->set_value(result ? result->discoveryInterfaceName : result.error().description());
    });
    return answer->get_future().get();
  }

 private:
  const Process::Identity host_ = Process::current().identity();
  const std::string root_ = testing::TempDir() + "peerlinkd" + std::to_string(host_.processID);
  Process client_{platform::Machine::current(),
                  {host_.executable, host_.userID, host_.groupID, 0, {{"MORVANE_ROOT", root_}}}};
  const Process::Scope scope_{client_};
  const platform::SerialQueue queue_{"client"};
  pid_t daemon_ = 0;
};

TEST_F(Peerlinkd, KnowsItsClientsFromInsideTheSandboxAndComesBackAfterAKill) {
  ASSERT_TRUE(startDaemon());
  EXPECT_TRUE(askDaemon().starts_with("peerlinkd does not admit"));
  entitle({{hopkit::peerlinkEntitlement, true}});
  EXPECT_EQ(askDaemon(), "nan0");

  stopDaemon(SIGKILL);
  EXPECT_TRUE(askDaemon().starts_with("peerlinkd is not running"));
  ASSERT_TRUE(startDaemon());
  EXPECT_EQ(askDaemon(), "nan0");
  EXPECT_EQ(stopDaemon(SIGTERM), 0);
}

}  // namespace
