#include "PeerFabric/MorvaneDevice/EventSlotClient.h"

#include "testing/DeviceTest.h"

namespace peerlink {
namespace {

namespace drvbus = platform::drvbus;
using testing::ElementsAre;

/// Refuses every release of a slot.
struct ScriptedDriver final : drvbus::UserClient {
  drvbus::CallResult call(std::uint32_t, ByteView, MutableBytes) override { return {}; }
  std::shared_ptr<drvbus::EventRing> mapEventRing() override { return nullptr; }
  std::int32_t callAsync(std::uint32_t selector, ByteView input, drvbus::NotificationPort::Sender sender) override {
    if (selector == drvbus::ringSelectors::registerSlots) {
      complete = std::move(sender);
      return 0;
    }
    releasedSlots.push_back(platform::loadPrefix<std::uint32_t>(input).value());
    return platform::kernel::busy;
  }

  drvbus::NotificationPort::Sender complete;
  std::vector<std::uint32_t> releasedSlots;
};

using EventSlots = DeviceTest;

TEST_F(EventSlots, DropMalformedCompletionsButGiveTheirSlotsBack) {
  ScriptedDriver* driver = nullptr;
  const auto service = drvbus::Registry::current().publish({.open = [&](auto, drvbus::Connection& connection) {
    auto opened = std::make_unique<ScriptedDriver>();
    driver = opened.get();
    connection = drvbus::Connection{std::move(opened)};
    return 0;
  }});
  std::vector<std::int32_t> codes;
  const auto client = EventSlotClient::start(service, drvbus::ConnectionType::nanRing, platform::SerialQueue{"events"},
                                             "nan0", [&](std::int32_t code, ByteView) { codes.push_back(code); });
  const std::vector<std::uint64_t> completions[] = {
      {1, 0}, {2, 0, 0, 0}, {3, 0, 300}, {4, 4097, 1}, {0x7FFF'FFFF, 0, 2}, {5, 4096, 299},
  };
  for (const auto& arguments : completions) driver->complete(arguments);
  simulation.settle();
  EXPECT_THAT(codes, ElementsAre(5));
  EXPECT_THAT(driver->releasedSlots, ElementsAre(1, 2, 299));
  EXPECT_TRUE(log.contains("Failed to notify user client read at 299 because "));
}

}  // namespace
}  // namespace peerlink
