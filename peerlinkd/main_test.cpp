// The real program on the host: what the simulation has no part in, such as the sandbox, sockets and signals.

#include <thread>

#include <gtest/gtest.h>

#include "frameworks/hopkit/PeerlinkClient.h"
#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"
#include "frameworks/hopkit/WiFiAwareSubscriber.h"
#include "platform/crypto/Digest.h"
#include "platform/msgport/Entitlements.h"
#include "platform/notices/Notices.h"
#include "platform/queue/WaitForResult.h"
#include "platform/system/Setting.h"
#include "standins/radio/Air/Air.h"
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

/// Publishes "chat" as fast as it can, with new service information in every message, until it is destroyed.
class FloodingNeighbor {
 public:
  explicit FloodingNeighbor(const platform::SerialQueue& queue) {
    // The antenna must outlive its queue's process.
    const std::shared_ptr antenna = standins::radio::Antenna::raise(queue, [](const auto&) {});
    platform::Process::current().keep(antenna);
    thread_ = std::jthread{[antenna = antenna.get()](std::stop_token stop) { flood(*antenna, stop); }};
  }

 private:
  static void flood(standins::radio::Antenna& antenna, const std::stop_token& stop) {
    using namespace standins::radio;
    constexpr std::size_t messagesInFrame = 16, infoSize = 2000;
    const ServiceMessage publish{.isPublish = true,
                                 .serviceID = *loadPrefix<ServiceID>(crypto::sha256(asBytes("chat"))),
                                 .instanceID = 1,
                                 .info = ByteString(infoSize)};
    ServiceMessages frame{std::vector(messagesInFrame, publish)};
    for (std::uint32_t edition = 0; !stop.stop_requested();) {
      for (auto& message : frame.messages) {
        message.updateIndicator = message.edition = ++edition;
        std::ranges::copy(bytesOf(edition), message.info.rbegin());
      }
      antenna.transmit(
          {.link = Role::nan, .source = {2, 0, 0, 0, 0, 9}, .destination = broadcastAddress, .body = frame});
    }
  }

  std::jthread thread_;
};

/// The test asks for no speed, so that it holds on a busy machine: a starved daemon never answers at all.
TEST_F(Peerlinkd, ServesAndEndsUnderANeighborsFlood) {
  entitle({{hopkit::peerlinkEntitlement, true}});
  ASSERT_TRUE(startDaemon());
  const auto isHeard = std::make_shared<std::atomic<bool>>();
  queue.runAndWait([&] {
    process.keep(std::make_shared<hopkit::WiFiAwareSubscriber>(
        hopkit::WiFiAwareSubscribeConfiguration{"chat"}, queue,
        hopkit::WiFiAwareSubscriber::Handlers{.found = [isHeard](const auto&) { *isHeard = true; }}));
  });
  const FloodingNeighbor neighbor{queue};
  ASSERT_TRUE(platform::eventually([&] { return isHeard->load(); })) << daemon->log();

  // Which queue overflows depends on which thread is slowest, and a fast daemon may even keep up.
  const auto floodUntilDropped = [&](int count) {
    const auto text = "dropped " + std::to_string(count) + " events";
    platform::eventually([&] { return (daemon->log() + radio->log()).find(text) != std::string::npos; }, 10s);
  };
  floodUntilDropped(512);
  const auto memory = [&] { return daemon->residentBytes() + radio->residentBytes(); };
  const auto before = memory();
  EXPECT_EQ(askDaemon(), "nan0");
  floodUntilDropped(16384);
  EXPECT_LT(memory(), before + (16 << 20)) << "that many events have 32 MB";
  EXPECT_EQ(askDaemon(), "nan0");
  EXPECT_EQ(daemon->stop(SIGTERM), 0);
}

}  // namespace
