// The real program, and the back end of the port that reaches it. The simulation has a part in neither.

#include <gmock/gmock.h>

#include "platform/drvbus/Registry.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/net/EventSocket.h"
#include "platform/radioport/RadioPort.h"
#include "platform/system/Setting.h"
#include "testing/BothWorlds.h"
#include "testing/LiveProgram.h"

namespace platform {
namespace {

using radioport::RadioPort;

struct Morvaneradio : testing::Test, TestMachine {
  Morvaneradio() : TestMachine{/*isSimulated=*/false} {}

  void SetUp() override {
    if (!hasLandlock()) GTEST_SKIP() << "the radio does not run without Landlock";
  }

  static void writeNetwork(const Dictionary& network) {
    writeConfigurationFile(configurationDirectory() / "radio.json", {{"Networks", Array{network}}});
  }

  /// Returns 0 while this process sees no radio.
  static std::uint64_t entryID() {
    const auto station = drvbus::Registry::current().interfaceNamed("en0");
    return station ? station->entryID() : 0;
  }
};

TEST_F(Morvaneradio, IsFoundWhenItComesLateHangsOrDies) {
  writeNetwork({{"SSID", "Attic"}, {"Channel", 36}});
  EXPECT_EQ(RadioPort::current().join("Attic", ""), errors::deviceNotConfigured);

  std::optional<LiveProgram> radio{std::in_place, "morvaneradio", root};
  ASSERT_TRUE(eventually(entryID)) << radio->log();
  const auto first = entryID();
  net::InterfaceRequest<std::uint16_t> up{"fennel0", net::interfaceFlags::up};
  EXPECT_EQ(net::Stack::current().ioctl(net::ioctls::setFlags, up), 0);
  EXPECT_TRUE(net::Stack::current().isUp("fennel0")) << "the table arrives before the answer";

  radio->suspend();
  EXPECT_EQ(RadioPort::current().join("Attic", ""), errors::deviceNotConfigured);
  EXPECT_TRUE(eventually([] { return entryID() == 0; }));
  radio->signal(SIGCONT);
  EXPECT_TRUE(eventually([&] { return entryID() == first; }));
  EXPECT_TRUE(net::Stack::current().isUp("fennel0"));

  net::EventSocket events;
  radio.reset();
  const auto event = loadPrefix<drvbus::KernelEventHeader>(events.read(now() + 10s).value_or(ByteString{}));
  ASSERT_TRUE(event) << "whoever waits for a scan hears that there will be none";
  EXPECT_EQ(static_cast<drvbus::Event>(event->code), drvbus::Event::scanDone);
  EXPECT_TRUE(eventually([] { return drvbus::Registry::current().matchingServices({}).empty(); }));
  radio.emplace("morvaneradio", root);
  ASSERT_TRUE(eventually(entryID));
  EXPECT_NE(entryID(), first);
  EXPECT_EQ(RadioPort::current().join("Attic", ""), 0);
  EXPECT_EQ(radio->stop(SIGTERM), 0);
}

TEST_F(Morvaneradio, DoesNotStartWithAMistakeInItsSettings) {
  const std::pair<Dictionary, const char*> mistakes[] = {
      {{{"SSID", "Attic"}, {"Channel", 36}, {"Password", 12345678}}, "radio.json: Networks[0].Password: expected"},
      {{{"SSID", "Attic"}, {"Channel", 36}, {"Pasword", "12345678"}}, "Pasword"},
      {{{"SSID", "Attic"}, {"Channel", 200}}, "Networks[0].Channel: expected one of"},
      {{{"SSID", "Attic"}, {"Channel", 36}, {"Fault", Dictionary{{"Stalled", Array{"BE", "all"}}}}},
       "Networks[0].Fault.Stalled[1]: expected BE, BK, VI or VO"},
      {{{"Channel", 36}}, "Networks[0].SSID"},
  };
  for (const auto& [network, message] : mistakes) {
    writeNetwork(network);
    LiveProgram radio{"morvaneradio", root};
    EXPECT_EQ(radio.wait(), W_EXITCODE(EXIT_FAILURE, 0));
    EXPECT_THAT(radio.log(), testing::HasSubstr(message));
  }
}

}  // namespace
}  // namespace platform
