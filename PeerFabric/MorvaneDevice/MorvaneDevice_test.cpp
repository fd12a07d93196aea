#include "PeerFabric/MorvaneDevice/MorvaneDevice.h"

#include "PeerFabric/MorvaneDevice/DriverCommunicator.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "platform/drvbus/InterfaceRecords.h"
#include "platform/queue/EdgeFaults.h"
#include "testing/BothWorlds.h"
#include "testing/DeviceTest.h"
#include "testing/Failures.h"
#include "testing/Hex.h"
#include "testing/LibraryHandle.h"

namespace peerlink {
namespace {

namespace drvbus = platform::drvbus;
namespace errors = platform::errors;
using testing::ElementsAre, testing::IsEmpty;
using enum WiFiInterfaceRole;

class Device : public DeviceTest {
 protected:
  std::string countryCode(const std::string& interfaceName) {
    char code[3]{};
    device->get(rawValue(Request::countryCode), platform::mutableBytesOf(code), interfaceName);
    return code;
  }
  std::ptrdiff_t countOf(Request number) {
    return std::ranges::count(radio.requests(), number, &standins::radio::ReceivedRequest::number);
  }
  /// Leaves the device with a driver that says yes to everything and does nothing.
  void replaceRadioByIdleDriver() {
    radio.unplug();
    wlanctl::addScriptedInterface("en1", drvbus::keys::interfaceRole, drvbus::roles::infrastructure,
                                  [](auto, auto&) { return 0; });
  }
};

TEST_F(Device, NeedsAnInfrastructureInterfaceThatTellsItsCapabilities) {
  EXPECT_TRUE(platform::isBitSetInBytes(device->driverCapabilities(), rawValue(drvbus::Capability::nan)));
  radio.refuse({.number = Request::cardCapabilities, .interface = Role::infrastructure, .every = 2});
  EXPECT_EQ(MorvaneDevice::make(), nullptr);
  radio.removeInterface(Role::infrastructure);
  EXPECT_EQ(MorvaneDevice::make(), nullptr);
}

TEST_F(Device, ThrowsTheDriversErrorNumberByUserClientAndByIoctl) {
  for (const bool prefersUserClient : {true, false}) {
    radio.configure([&](auto& configuration) { configuration.prefersUserClient = prefersUserClient; });
    device = MorvaneDevice::make();
    EXPECT_EQ(countryCode("fennel0"), "US");
    radio.refuse({.status = errors::busy, .times = 1});
    EXPECT_THAT([&] { countryCode("fennel0"); }, testing::Throws<WiFiError>(testing::Truly([](const WiFiError& error) {
                  return error.is(Morvane80211Status{errors::busy});
                })));
    EXPECT_THAT([&] { countryCode("nan0"); }, failsWith(PeerlinkError::invalidRequest));
  }
}

TEST_F(Device, PassesOverInterfacesThatAreNotItsOwn) {
  const auto yes = [](auto, auto&) { return 0; };
  wlanctl::addScriptedInterface("ap0", drvbus::keys::virtualInterfaceRole, drvbus::roles::softAP, yes);
  wlanctl::addScriptedInterface("odd0", drvbus::keys::interfaceRole, "Monitor", yes);
  wlanctl::addScriptedInterface("deaf0", drvbus::keys::virtualInterfaceRole, drvbus::roles::fennel, {});
  drvbus::Registry::current().publish({drvbus::classes::interface, {{drvbus::keys::interfaceName, "lo0"}}});
  simulation.settle();
  for (const auto* name : {"ap0", "odd0", "deaf0", "lo0"}) {
    EXPECT_THAT([&] { countryCode(name); }, failsWith(PeerlinkError::invalidRequest));
  }
  EXPECT_FALSE(log.contains("interface: ap0"));
  EXPECT_TRUE(log.contains("Unable to find role for interface: odd0"));
  EXPECT_TRUE(log.contains("Failed to bind to deaf0[FENNEL]: "));
  EXPECT_TRUE(log.contains("Ignoring lo0 because its not a WiFi interface"));
}

TEST_F(Device, CreatesAnInterfaceOnceForAllQueuesThatAskAtOnce) {
  radio.recordRequests();
  std::vector<std::optional<std::string>> names;
  for (const auto& queue : {p2pMain(), nanMain(), fennelMain()}) {
    queue.async([&] { names.push_back(device->createVirtualInterface(nanManagement)); });
  }
  simulation.settle();
  EXPECT_THAT(names, ElementsAre("nan0", "nan0", "nan0"));
  EXPECT_EQ(device->createVirtualInterface(infrastructure), "en0");
  EXPECT_EQ(device->createVirtualInterface(lowLatency), std::nullopt);
  EXPECT_EQ(countOf(Request::virtualInterfaceCreate), 1);
  EXPECT_EQ(radio.address(Role::nan)[0] & 3, 2);
}

TEST_F(Device, CreatesAnInterfaceAnewStraightAfterItWasDeleted) {
  const drvbus::morvane80211_virt_if_delete_data deletion{.name = "fennel0"};
  device->set(rawValue(Request::virtualInterfaceDelete), platform::bytesOf(deletion), "fennel0");
  EXPECT_EQ(device->createVirtualInterface(fennel), "fennel0");
  EXPECT_EQ(countryCode("fennel0"), "US");
}

TEST_F(Device, LogsWhyACreationFailed) {
  radio.refuse({.status = errors::busy, .number = Request::virtualInterfaceCreate, .times = 1});
  EXPECT_EQ(device->createVirtualInterface(nanData), std::nullopt);
  EXPECT_TRUE(log.contains("Failed to create interface NAN Data with error <Morvane80211Error Resource busy>"));

  replaceRadioByIdleDriver();
  simulation.settle();
  const auto start = now();
  EXPECT_EQ(device->createVirtualInterface(nanData), std::nullopt);
  EXPECT_EQ(now() - start, TimeInterval{30s});
  EXPECT_TRUE(log.contains("Timed out while waiting for interface NAN Data"));

  device = MorvaneDevice::make();  // the idle driver has no capabilities
  EXPECT_EQ(device->createVirtualInterface(nanManagement), std::nullopt);
  EXPECT_TRUE(log.contains("Cannot create NAN interface because the device is missing the capability"));
}

TEST_F(Device, LearnsTheLowLatencyInterfaceFromTheAnswerOrTheRegistry) {
  EXPECT_EQ(device->createLowLatencyInterface("nan0"), std::nullopt);
  EXPECT_EQ(device->createLowLatencyInterface("en0"), std::nullopt);
  EXPECT_EQ(device->createLowLatencyInterface("fennel0"), "lowlat0");
  simulation.settle();
  EXPECT_THAT([&] { countryCode("lowlat0"); }, failsWith(PeerlinkError::invalidRequest));

  replaceRadioByIdleDriver();
  simulation.settle();
  const P2PTimer later{5s, p2pMain(), [] {
                         wlanctl::addScriptedInterface("late0", drvbus::keys::virtualInterfaceRole,
                                                       drvbus::roles::lowLatency, {});
                       }};
  EXPECT_EQ(device->createLowLatencyInterface("en1"), "late0");
  EXPECT_EQ(device->createLowLatencyInterface("en1"), std::nullopt);
  EXPECT_TRUE(log.contains("Timed out while waiting for the low latency interface with parent en1"));
}

/// The parameter says whether the driver offers the event pipe; without it the device uses a user client.
class Events : public Device, public testing::WithParamInterface<bool> {
 protected:
  static constexpr auto reset = drvbus::Event::resetInterface;
  const ByteString removed = "ff ff ff ff"_hex, recreated = "fe ff ff ff"_hex, marker = "2a"_hex;

  Events() {
    radio.configure([](auto& configuration) { configuration.offersEventPipe = GetParam(); });
    device->createVirtualInterface(nanManagement);
    source = listen("nan0");
  }

  std::unique_ptr<DriverEventSource> listen(const std::string& name) {
    return device->startEventSource(name, [this](std::int32_t code, ByteView payload) {
      EXPECT_TRUE(nanMain().isCurrent());
      if (code == rawValue(reset)) payloads.push_back(copyOf(payload));
    });
  }
  std::vector<ByteString> take() {
    simulation.settle();
    return std::exchange(payloads, {});
  }
  bool isListening() {
    radio.injectEvent(Role::nan, reset, marker);
    return take() == std::vector(1, marker);
  }

  std::vector<ByteString> payloads;
  std::unique_ptr<DriverEventSource> source;
};
INSTANTIATE_TEST_SUITE_P(Device, Events, testing::Bool());

TEST_P(Events, ArriveWholeAndInOrderUntilTheSourceStops) {
  std::vector<ByteString> sent;
  for (std::size_t length = 0; length < 700; ++length) sent.emplace_back(length % 100 == 1 ? 4080 : length, length);
  for (const auto& payload : sent) radio.injectEvent(Role::nan, reset, payload);
  EXPECT_EQ(take(), sent);
  EXPECT_EQ(log.contains("Falling back to async user client for nan0"), !GetParam());

  radio.injectEvent(Role::nan, reset, marker);
  source.reset();
  EXPECT_THAT(take(), IsEmpty());
  source = listen("nan0");
  EXPECT_TRUE(isListening());
  source = listen("nan0");  // the old one stops after the new one has started
  EXPECT_TRUE(isListening());
}

TEST_P(Events, AreNotCrowdedOutByAFloodOfLessImportantOnes) {
  using enum drvbus::Event;
  std::map<drvbus::Event, int> counts;
  source = device->startEventSource("nan0", [&](std::int32_t code, ByteView) { ++counts[drvbus::Event{code}]; });
  const auto flood = [&](drvbus::Event code) {
    for (int sent = 0; sent < 5000; ++sent) radio.injectEvent(Role::nan, code, ByteString(256));
    for (int sent = 0; sent < 20; ++sent) radio.injectEvent(Role::nan, code);  // These fill the last gap.
  };
  flood(nanDiscoveryResult);
  flood(nanFollowUpReceived);
  radio.injectEvent(Role::nan, nanDatapathEnded);
  flood(nanDatapathRequestReceived);
  radio.injectEvent(Role::nan, reset);
  simulation.settle();
  EXPECT_LT(counts[nanDiscoveryResult], 5000);
  EXPECT_GT(counts[nanFollowUpReceived], 100);
  EXPECT_EQ(counts[nanDatapathEnded], 1);
  EXPECT_EQ(counts[reset], 1);
}

TEST_P(Events, AreNotOvertakenByTheRemovalOfTheirInterface) {
  nanMain().async([] { platform::sleepFor(1s); });
  std::vector sent(200, marker);
  for (const auto& payload : sent) radio.injectEvent(Role::nan, reset, payload);
  radio.removeInterface(Role::nan);
  sent.push_back(removed);
  simulation.runFor(1s);
  EXPECT_EQ(take(), sent);
}

TEST_P(Events, GoOnWhenTheInterfaceComesBack) {
  radio.removeInterface(Role::nan);
  EXPECT_THAT(take(), ElementsAre(removed));
  EXPECT_THAT([&] { listen("nan0"); }, failsWith(Morvane80211Status::genericError));
  radio.restoreInterface(Role::nan);
  EXPECT_THAT(take(), ElementsAre(recreated));
  EXPECT_TRUE(log.contains("Failed while initially recovering nan0[NAN] but discovered now"));
  EXPECT_TRUE(isListening());
}

TEST_P(Events, GoOnWhenTheInterfaceFlapsWhileItsQueueIsBusy) {
  nanMain().async([] { platform::sleepFor(1s); });
  for (int round = 0; round < 2; ++round) {
    radio.removeInterface(Role::nan);
    radio.restoreInterface(Role::nan);
    simulation.settle();
  }
  simulation.runFor(1s);
  EXPECT_THAT(take(), ElementsAre(removed, recreated, removed, recreated));
  EXPECT_TRUE(isListening());
}

TEST_P(Events, GoOnWhenTheRadioReturnsAndTheInterfaceIsRecreated) {
  const auto address = radio.address(Role::nan);
  device->createVirtualInterface(nanData);
  radio.unplug();
  EXPECT_THAT(take(), ElementsAre(removed));

  radio.refuse({.number = Request::virtualInterfaceCreate});
  radio.plugIn();
  EXPECT_THAT(take(), IsEmpty());
  EXPECT_TRUE(log.contains("Cannot immediately recover the interface for nandata0[NAN Data]"));
  EXPECT_TRUE(log.contains("Failed to recover the interface for nan0[NAN] because creation failed"));

  radio.stopRefusing();
  radio.unplug();
  simulation.settle();
  radio.plugIn();
  EXPECT_THAT(take(), ElementsAre(recreated));
  EXPECT_EQ(radio.address(Role::nan), address);
  EXPECT_TRUE(isListening());
}

TEST_P(Events, GoOnHoweverLongTheDriverRefusesToBindOrToRecreate) {
  for (const auto request : {Request::cardCapabilities, Request::virtualInterfaceCreate}) {
    radio.unplug();
    EXPECT_THAT(take(), ElementsAre(removed));
    radio.refuse({.number = request});
    radio.plugIn();
    simulation.runFor(1min);
    EXPECT_THAT(take(), IsEmpty());
    radio.stopRefusing();
    simulation.runFor(30s);
    EXPECT_THAT(take(), ElementsAre(recreated));
    EXPECT_TRUE(isListening());
  }
}

TEST_F(Device, ServesItsOtherInterfacesWhileTheDriverIsSlowToCreateAndBindOne) {
  platform::EdgeFaults::current().setRate(platform::EdgeFault::driverRequestIsLate, 1);
  std::atomic<bool> isCreated = false;
  nanMain().async([&] { isCreated = device->createVirtualInterface(nanManagement).has_value(); });
  // With the device lock held, the simulation would hang here.
  for (int round = 0; round < 300 && !isCreated; ++round) {
    simulation.runFor(100ms);
    device->driverCapabilities();
  }
  EXPECT_TRUE(isCreated);
}

TEST_P(Events, StayAwayFromASourceThatStoppedWhileItsInterfaceWasGone) {
  radio.removeInterface(Role::nan);
  take();
  source.reset();
  radio.restoreInterface(Role::nan);
  EXPECT_THAT(take(), IsEmpty());
  EXPECT_FALSE(isListening());
}

TEST_F(Device, HasAUserClientOnlyForTheTwoLinksAndOnlyWhenTheDriverOpensOne) {
  radio.configure([](auto& configuration) { configuration.offersEventPipe = false; });
  EXPECT_THAT([&] { device->startEventSource("en0", {}); }, failsWith(Morvane80211Status::notSupported));
  radio.configure([](auto& configuration) { configuration.opensUserClients = false; });
  EXPECT_THAT([&] { device->startEventSource("fennel0", {}); }, failsWith(Morvane80211Status::genericError));
  EXPECT_TRUE(log.contains("Failed to open service matching fennel0"));
}

TEST_F(Device, ServesOneEventSourceToACommunicatorAtATime) {
  struct Byte {
    std::uint8_t value;
    std::string name() const { return "byte"; }
  };
  const auto parse = [](std::int32_t, ByteView payload) {
    return std::vector<Byte>{{payload.front()}, {payload.back()}};
  };
  ByteString heard;
  const auto hear = [&](Byte event) { heard.push_back(event.value); };

  DriverCommunicator communicator{"fennel0", fennel, device};
  communicator.startMonitoringEvents(parse, hear);
  EXPECT_THAT([&] { communicator.startMonitoringEvents(parse, hear); },
              failsWith(PeerlinkError::insufficientResources));
  communicator.stopMonitoringEvents();
  communicator.startMonitoringEvents(parse, hear);
  radio.injectEvent(Role::fennel, drvbus::Event::resetInterface, "01 02"_hex);
  simulation.settle();
  EXPECT_EQ(heard, "01 02"_hex);
}

/// On the host's threads, for the thread sanitizer.
TEST(LiveDevice, TakesRequestsWhileItsInterfaceGoesAndComesBack) {
  platform::CallCounter resets;
  const platform::TestMachine machine{/*isSimulated=*/false};
  auto& radio = standins::radio::VirtualRadio::current();
  const auto device = MorvaneDevice::make();
  const auto source = device->startEventSource("fennel0", [&](std::int32_t code, ByteView) {
    if (code == rawValue(drvbus::Event::resetInterface)) resets.handler()();
  });
  const auto ask = [&] {
    std::array<std::uint8_t, 3> code{};
    device->get(rawValue(drvbus::Request::countryCode), code, "fennel0");
  };
  for (int round = 1; round <= 20; ++round) {
    for (const auto& queue : {p2pMain(), nanMain()}) {
      queue.async([&] {
        try {
          for (int count = 0; count < 20; ++count) ask();
        } catch (const WiFiError&) {
          // The interface is away.
        }
      });
    }
    radio.removeInterface(standins::radio::Role::fennel);
    EXPECT_EQ(device->createVirtualInterface(fennel), "fennel0");
    EXPECT_TRUE(resets.reaches(2 * round));
    EXPECT_NO_THROW(ask());
  }
  for (const auto& queue : {p2pMain(), nanMain(), fennelMain()}) queue.runAndWait([] {});
}

}  // namespace
}  // namespace peerlink
