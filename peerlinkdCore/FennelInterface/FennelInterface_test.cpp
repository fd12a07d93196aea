// One daemon over its radio. The tests mostly play the activity coordinator, and hand the interface the frames of
// neighbours.

#include <gmock/gmock.h>

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "PeerFabric/MorvaneDevice/MorvaneDevice.h"
#include "PeerFabric/WlanCtlDriver/WlanCtlDriver.h"
#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"
#include "frameworks/hopkit/PeerlinkClient.h"
#include "frameworks/hopkit/PeerlinkFennelStateMonitor.h"
#include "frameworks/hopkit/PeerlinkUIAgent.h"
#include "peerlinkdCore/FennelMonitors/StateMonitors.h"
#include "peerlinkdCore/Infrastructure/InfrastructureControls.h"
#include "platform/drvbus/FennelRecords.h"
#include "platform/log/Log.h"
#include "platform/queue/Condition.h"
#include "platform/sinks/EventSink.h"
#include "platform/sinks/SoftError.h"
#include "standins/radio/Air/Air.h"
#include "testing/AwaitResult.h"
#include "testing/FennelNode.h"

namespace peerlink {
namespace {

namespace drvbus = platform::drvbus;
using drvbus::Request, platform::Dictionary, standins::radio::Role;
using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;
using Indication = FennelActionFrame::UnicastMasterIndicationOptions;
using Registration = FennelInterface::Registration;
using Transaction = hopkit::PeerlinkSPITransactionType;

constexpr auto bob = neighborAddress(1), carol = neighborAddress(2);

Registration traffic(const char* service, const WiFiAddress& peer = WiFiAddress::zero, std::uint64_t options = 0) {
  return {service, peer.macAddressObject(), options};
}

class Fennel : public testing::Test {
 protected:
  /// Makes a call on the interface, and gives the text of the error that it throws.
  std::string call(auto method, const auto&... argument) {
    auto failure = alice.withFennel([&](FennelInterface& fennel) -> std::string {
      try {
        (fennel.*method)(argument...);
        return "";
      } catch (const WiFiError& error) {
        return error.description();
      }
    });
    simulation.runFor(10ms);
    return failure;
  }
  std::string set(const Registration& what) { return call(&FennelInterface::setTrafficRegistration, what); }
  std::string clear(const Registration& what) { return call(&FennelInterface::clearTrafficRegistration, what); }

  /// A transaction keeps the radio on the air.
  void switchOn() {
    ASSERT_EQ(call(&FennelInterface::beginTransaction, Transaction::meetwire), "");
    alice.radio().recordRequests();
  }

  void deliver(const DriverEvent& event) {
    alice.withFennel([&](FennelInterface& fennel) { fennel.handle(event); });
    simulation.runFor(10ms);
  }
  void hear(const WiFiAddress& peer) { deliver(fennelFrameFrom(peer)); }
  void lose(const WiFiAddress& peer) { deliver(FennelLostPeerEvent{peer}); }
  /// The peer is on another network, whose channel calls for retro mode.
  void hear(const WiFiAddress& peer, Indication indication, std::optional<WiFiAddress> hash = {}) {
    auto event = fennelFrameFrom(peer);
    event.frame.attributes.push_back({FennelActionFrame::DataPathState{
        .infraChannel = Channel{149}, .infraAddress = hash, .unicastOptions = indication}});
    deliver(event);
  }

  /// Gives the records of one kind that the radio has been sent since the last call.
  template <class Record>
  std::vector<Record> sent(Request number) {
    std::vector<Record> records;
    for (const auto& request : alice.radio().requests()) {
      if (request.number == number) records.push_back(platform::loadPrefix<Record>(request.data).value());
    }
    alice.radio().recordRequests();
    return records;
  }
  std::vector<std::string> sentRegistrations() {
    std::vector<std::string> texts;
    for (const auto& record : sent<TrafficRecord>(Request::fennelPeerTrafficRegistration)) {
      texts.push_back(fmt::format("{}{} {}", record.active != 0 ? '+' : '-', record.unique_id, record.address[5]));
    }
    return texts;
  }
  std::size_t neighborsOn(const char* interface) { return alice.kernelInterface(interface).neighbors.size(); }

  void collectAnalytics() {
    alice.daemon().run([] { platform::eventSink::collect(); });
  }
  std::vector<Dictionary> analytics(const std::string& name) {
    std::vector<Dictionary> payloads;
    for (const auto& event : alice.daemon().run([] { return platform::eventSink::storedEvents("peerlinkd"); })) {
      if (event.name.ends_with(name)) payloads.push_back(event.payload);
    }
    return payloads;
  }

  /// Writes into `news` what a watcher of Tandem is told.
  hopkit::PeerlinkFennelStateMonitor watchTandem() {
    hopkit::PeerlinkFennelStateMonitor monitor{
        alice.client.queue,
        {.availabilityUpdated = [this](const auto&, const auto& conflict) { news.push_back(conflict ? "no" : "yes"); }},
        {"Tandem"}};
    simulation.runFor(10ms);
    return monitor;
  }

  using TrafficRecord = drvbus::morvane80211_fennel_peer_traffic_registration;

  platform::Simulation simulation;
  platform::LogCapture log;
  FennelNode alice{simulation, "alice", 36};
  std::vector<std::string> news;
};

// The link

TEST_F(Fennel, KeepsItsStateUntilTheDriverSaysWhetherTheLinkIsOn) {
  for (const bool isOn : {true, false}) {
    alice.radio().refuse({.number = Request::fennelSyncEnabled});
    call(isOn ? &FennelInterface::beginTransaction : &FennelInterface::endTransaction, Transaction::meetwire);
    simulation.runFor(60s);
    EXPECT_EQ(alice.isFennelEnabled(), !isOn);
    alice.radio().stopRefusing();
    simulation.runFor(1s);
    EXPECT_EQ(alice.isFennelEnabled(), isOn);
  }
}

TEST_F(Fennel, LearnsOfARegistrationThatCameWhileTheDriverWasTooBusyToSayThatTheLinkIsOn) {
  FennelNode dave{simulation, "dave"};
  ASSERT_FALSE(alice.isFennelEnabled());
  simulation.runFor(30s);  // A new daemon asks every peer.
  alice.radio().refuse({.number = Request::fennelSyncEnabled});
  switchOn();
  dave.withFennel([&](auto& fennel) { fennel.setTrafficRegistration(traffic("Deskspan", alice.fennelAddress())); });
  simulation.runFor(10s);
  EXPECT_EQ(alice.registrationCount(), 0);
  alice.radio().stopRefusing();
  simulation.runFor(10s);
  EXPECT_EQ(alice.registrationCount(), 1);
}

TEST_F(Fennel, ARefusedWithdrawalIsRepeatedUnlessTheHoldIsTakenAgain) {
  const auto refuseOnce = [&] { alice.radio().refuse({.number = Request::fennelPeerTrafficRegistration, .times = 1}); };
  switchOn();
  ASSERT_EQ(set(traffic("Tandem", bob)), "");
  refuseOnce();
  EXPECT_NE(clear(traffic("Tandem", bob)), "");
  ASSERT_EQ(set(traffic("Tandem", bob)), "");
  sentRegistrations();
  simulation.runFor(3s);
  EXPECT_EQ(sentRegistrations().size(), 0);

  refuseOnce();
  EXPECT_NE(clear(traffic("Tandem", bob)), "");
  refuseOnce();
  EXPECT_NE(call(&FennelInterface::endTransaction, Transaction::meetwire), "");
  simulation.runFor(10s);
  EXPECT_FALSE(alice.isFennelEnabled());
}

TEST_F(Fennel, ActivitiesThatShareOneOfTheDriversRecordsKeepItForEachOther) {
  const auto transaction = [&](Transaction type) {
    return std::pair{[=, this] { return call(&FennelInterface::beginTransaction, type); },
                     [=, this] { return call(&FennelInterface::endTransaction, type); }};
  };
  const std::pair registration{[&] { return set(traffic("Meetwire")); }, [&] { return clear(traffic("Meetwire")); }};
  const auto expectSharing = [&](const auto& staying, const auto& leaving) {
    EXPECT_EQ(staying.first(), "");
    EXPECT_EQ(leaving.first(), "");
    EXPECT_EQ(leaving.second(), "");
    simulation.runFor(10s);
    EXPECT_TRUE(alice.isFennelEnabled());
    EXPECT_EQ(staying.second(), "");
    simulation.runFor(10s);
    EXPECT_FALSE(alice.isFennelEnabled());
  };
  expectSharing(transaction(Transaction::remoteCameraVideoActive), transaction(Transaction::wingmate));
  expectSharing(transaction(Transaction::meetwire), registration);
  expectSharing(registration, transaction(Transaction::meetwire));
}

TEST_F(Fennel, ARefusedRestorationIsRepeated) {
  ASSERT_EQ(set(traffic("Tandem", bob)), "");
  alice.radio().removeInterface(Role::fennel);
  simulation.settle();
  alice.radio().refuse({.number = Request::fennelPeerTrafficRegistration, .times = 1});
  alice.radio().restoreInterface(Role::fennel);
  simulation.runFor(3s);
  EXPECT_TRUE(alice.isFennelEnabled());
}

TEST_F(Fennel, TakesANewAddressWhenItGoesOffUnlessTheOldOneIsInUse) {
  const auto onAndOff = [&] {
    switchOn();
    const auto before = alice.fennelAddress();
    hear(bob);
    EXPECT_EQ(neighborsOn("fennel0"), 1);
    call(&FennelInterface::endTransaction, Transaction::meetwire);
    simulation.runFor(6s);
    hear(carol);
    EXPECT_EQ(alice.peerCount(), 0);
    EXPECT_EQ(neighborsOn("fennel0"), 0);
    return alice.fennelAddress() != before;
  };
  EXPECT_TRUE(onAndOff());
  for (const auto* name : {"fennel0", "lowlat0"}) {
    EXPECT_EQ(alice.kernelInterface(name).macAddress, alice.fennelAddress().address);
    EXPECT_EQ(alice.kernelInterface(name).linkLocalAddress, alice.fennelAddress().ipv6LinkLocalAddress().address);
  }
  EXPECT_EQ(call(&FennelInterface::beginTransaction, Transaction::fennelMACAddressInUse), "");
  EXPECT_FALSE(onAndOff());
  call(&FennelInterface::endTransaction, Transaction::fennelMACAddressInUse);

  // A peer that has walked off in mid-stream may return to the old address for three minutes.
  for (const TimeInterval silence : {0s, 180s}) {
    switchOn();
    hear(carol, Indication::realtimeVidcastStart);
    lose(carol);
    simulation.runFor(silence);
    const auto before = alice.fennelAddress();
    call(&FennelInterface::endTransaction, Transaction::meetwire);
    simulation.runFor(6s);
    EXPECT_EQ(alice.fennelAddress() != before, silence > 0s);
  }
}

TEST_F(Fennel, RetriesAFailedCleanUpThreeTimesUnlessTheLinkIsOnAgain) {
  // The virtual radio cannot be made to fail the removal of neighbour entries.
  struct FailingDriver : WlanCtlDriver {
    using WlanCtlDriver::WlanCtlDriver;
    void removeAllNeighborEntries() override {
      if (!failedAt) return WlanCtlDriver::removeAllNeighborEntries();
      failedAt->push_back(platform::now());
      throw WiFiError{Morvane80211Status::timeout};
    }
    std::optional<std::vector<TimePoint>> failedAt;
  };
  switchOn();
  std::shared_ptr<FailingDriver> driver;
  auto link = alice.withFennel([&](FennelInterface& fennel) {
    driver = std::make_shared<FailingDriver>(fennel.interfaceName, WiFiInterfaceRole::fennel, MorvaneDevice::make());
    return FennelInterface::make(driver, fennel.components);
  });
  const auto switchOff = [&] {
    driver->failedAt.emplace();
    alice.withFennel([&](auto&) { link->shutDown(); });
  };
  const auto hearThatItIsOn = [&] { alice.withFennel([&](auto&) { link->handle(FennelUpdatedStateEvent{}); }); };

  switchOff();
  simulation.runFor(20s);
  const auto start = driver->failedAt->at(0);
  EXPECT_THAT(*driver->failedAt, ElementsAre(start, start + 1s, start + 3s, start + 6s));
  EXPECT_EQ(log.count("Giving up attempt to disable Fennel after 3 retries"), 1);

  hearThatItIsOn();
  switchOff();
  hearThatItIsOn();
  simulation.runFor(20s);
  EXPECT_EQ(driver->failedAt->size(), 1);
  EXPECT_FALSE(log.contains("Fennel after 1 retry"));
  alice.withFennel([&](auto&) { link = nullptr, driver = nullptr; });
}

TEST_F(Fennel, FollowsAnAddressAndACountryThatTheDriverHasChanged) {
  constexpr auto address = neighborAddress(77);
  constexpr auto germany = CountryCode::fromString("DE");
  switchOn();
  alice.withFennel([&](FennelInterface& fennel) {
    fennel.driver().setMACAddress(address);
    fennel.driver().setCountryCode(germany);
  });
  for (int repeat = 0; repeat < 2; ++repeat) alice.radio().injectEvent(Role::fennel, drvbus::Event::macAddressChanged);
  deliver(CountryCodeChangedEvent{});
  EXPECT_EQ(log.count("unexpected MAC address"), 1);
  for (const auto* name : {"fennel0", "lowlat0"}) {
    EXPECT_EQ(alice.kernelInterface(name).macAddress, address.address);
    EXPECT_EQ(alice.kernelInterface(name).linkLocalAddress, address.ipv6LinkLocalAddress().address);
  }
  EXPECT_EQ(alice.withFennel([](auto& fennel) { return fennel.countryCode.get(); }), germany);
}

TEST_F(Fennel, ASoftErrorBecomesAMetricOrAProblemReportAsThePreferenceSays) {
  const auto key = DNSRecords::keyData(DNSRecords::Identifier::vidcast);
  drvbus::morvane80211_fennel_service_reg_soft_error_event record{5, static_cast<std::uint32_t>(key.size())};
  std::ranges::copy(key, record.serviceName.begin());
  const auto report = [&] {
    alice.radio().injectEvent(Role::fennel, drvbus::Event::fennelServiceSoftError, platform::bytesOf(record));
    simulation.runFor(10ms);
  };
  collectAnalytics();
  switchOn();
  report();
  EXPECT_EQ(analytics("softError").size(), 1);

  alice.withFennel([](auto& fennel) { fennel.components->preferences.reportSoftErrorsWithBugdrop.set(true); });
  report();
  EXPECT_EQ(analytics("softError").size(), 1);
  EXPECT_TRUE(log.contains("_vidcast._tcp.local%20Leaked%20%5B5%5D"));

  alice.daemon().run([] { platform::SoftError::policy().acceptsOffers = false; });
  report();
  EXPECT_EQ(log.count("Successfully reported soft error"), 2);
  EXPECT_EQ(log.count("Failed while sending a soft error report"), 1);
}

TEST_F(Fennel, AStreamWhosePeerCannotBePostedOnTheCompanionIsTakenBack) {
  switchOn();
  alice.radio().removeInterface(Role::fennelCompanion);
  EXPECT_NE(set(traffic("Vidcast", bob)), "");
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Vidcast 1", "-Vidcast 1"));
  EXPECT_EQ(alice.registrationCount(), 0);
}

TEST_F(Fennel, StaysDownWithoutPower) {
  switchOn();
  call(&FennelInterface::updatedPowerState, false);
  EXPECT_FALSE(alice.isFennelEnabled());
  EXPECT_EQ(alice.withFennel([](auto& fennel) { return fennel.driver().linkState(); }),
            WiFiInterfaceLinkState::linkDown);
  call(&FennelInterface::updatedPowerState, true);
  EXPECT_TRUE(alice.isFennelEnabled());

  // The driver reports no change if the link is up again before it has noticed.
  alice.withFennel([](FennelInterface& fennel) {
    fennel.updatedPowerState(false);
    fennel.updatedPowerState(true);
  });
  simulation.runFor(1s);
  EXPECT_TRUE(alice.isFennelEnabled());
}

TEST_F(Fennel, LateNewsOfThePowerLeavesLinkRecoveryOffDuringAStream) {
  set(traffic("Vidcast", bob));
  alice.withFennel([&](auto&) {
    for (const bool isOn : {false, true}) {
      alice.radio().setPower(isOn);
      platform::sleepFor(10ms);  // The queue is busy, but the others are not.
    }
  });
  simulation.runFor(1s);
  EXPECT_THAT(alice.infrastructureHolds(), ElementsAre(sigbase::SgbActivity::Type::linkRecoveryDisabled));
}

TEST_F(Fennel, AStreamToAnAbsentPeerHasItsNeighborEntryWheneverTheLinkIsOn) {
  set(traffic("Vidcast", bob));  // This switches the link on.
  simulation.runFor(1s);
  clear(traffic("Vidcast", bob));
  EXPECT_EQ(neighborsOn("lowlat0"), 0);
  set(traffic("Vidcast", bob));
  for (const bool isOn : {false, true}) {
    alice.radio().setPower(isOn);
    simulation.runFor(5s);
    EXPECT_EQ(neighborsOn("lowlat0"), isOn);
  }
  // The driver fails twice to make the companion of the new interface.
  alice.radio().removeInterface(Role::fennel);
  simulation.settle();
  alice.radio().refuse({.number = Request::companionInterface, .times = 2});
  alice.radio().restoreInterface(Role::fennel);
  simulation.runFor(5s);
  EXPECT_EQ(neighborsOn("lowlat0"), 1);
  clear(traffic("Vidcast", bob));

  // A companion that could not be made at all comes with the next interface. The driver is asked once for each.
  for (const std::size_t refusals : {1, 0}) {
    alice.radio().removeInterface(Role::fennel);
    simulation.settle();
    alice.radio().refuse(
        {.status = platform::errors::operationNotSupported, .number = Request::companionInterface, .times = refusals});
    alice.radio().restoreInterface(Role::fennel);
    simulation.runFor(1s);
    EXPECT_EQ(alice.withFennel([](auto& fennel) { return fennel.companionLowLatencyInterface() == nullptr; }),
              refusals > 0);
  }
}

TEST_F(Fennel, ComesUpIfThePowerReturnsWhileTheInterfaceIsGone) {
  switchOn();
  alice.radio().setPower(false);
  simulation.runFor(1s);
  alice.radio().removeInterface(Role::fennel);
  alice.radio().setPower(true);
  simulation.runFor(1s);
  alice.radio().restoreInterface(Role::fennel);
  simulation.runFor(1s);
  EXPECT_TRUE(alice.isFennelEnabled());
}

TEST_F(Fennel, NoticesAfterASuspensionThatThereIsNothingLeftToDo) {
  for (const bool isRefusedOnce : {false, true}) {
    switchOn();
    call(&FennelInterface::suspend);
    call(&FennelInterface::endTransaction, Transaction::meetwire);
    EXPECT_TRUE(alice.isFennelEnabled());
    if (isRefusedOnce) alice.radio().refuse({.number = Request::fennelOperatingMode, .times = 1});
    EXPECT_EQ(call(&FennelInterface::resume).empty(), !isRefusedOnce);
    EXPECT_EQ(alice.isFennelEnabled(), isRefusedOnce);
    simulation.runFor(3s);
    EXPECT_FALSE(alice.isFennelEnabled());
  }
}

TEST_F(Fennel, AMonitorHearsAfterASuspensionThatThePowerHasGone) {
  const hopkit::PeerlinkFennelStateMonitor monitor{
      alice.client.queue, {.updatedState = [&](const auto& state) { news.push_back(state.isEnabled ? "on" : "off"); }}};
  switchOn();
  call(&FennelInterface::suspend);
  alice.radio().setPower(false);
  simulation.runFor(1s);
  call(&FennelInterface::resume);
  simulation.runFor(1s);
  EXPECT_THAT(news, ElementsAre("on", "off"));
}

TEST_F(Fennel, ADaemonThatFollowsAKilledOneClearsUpAfterItUnasked) {
  for (const bool isSuspended : {false, true}) {
    alice.withFennel([](FennelInterface& fennel) {
      fennel.driver().sendServiceRequest(true, DNSRecords::keyData(DNSRecords::Identifier::vidcast), std::nullopt);
    });
    set(traffic("Vidcast", bob));
    EXPECT_EQ(neighborsOn("lowlat0"), 1);
    if (isSuspended) call(&FennelInterface::suspend);
    const auto creations = log.count("Created FennelInterface");
    for (const auto number :
         {Request::fennelOperatingMode, Request::fennelPeerServiceRequest, Request::companionInterface}) {
      alice.radio().refuse({.number = number, .direction = platform::radioport::Direction::set, .times = 1});
    }
    alice.startDaemon();
    simulation.runFor(8s);
    EXPECT_EQ(log.count("Created FennelInterface"), creations + 1);
    EXPECT_EQ(alice.withFennel([](auto& fennel) { return fennel.driver().operatingMode(); }), 0);
    EXPECT_EQ(neighborsOn("lowlat0"), 0);
    EXPECT_FALSE(alice.isFennelEnabled());
  }
}

TEST_F(Fennel, GivesItsAddressesToAnInterfaceThatIsMadeAnewDuringTheSetUp) {
  struct InterruptedDriver : WlanCtlDriver {
    using WlanCtlDriver::WlanCtlDriver;
    void startMonitoringEvents(std::function<void(const DriverEvent&)> handler) override {
      interruption();
      WlanCtlDriver::startMonitoringEvents(std::move(handler));
    }
    std::function<void()> interruption;
  };
  alice.withFennel([&](FennelInterface& first) {
    const auto driver =
        std::make_shared<InterruptedDriver>(first.interfaceName, WiFiInterfaceRole::fennel, MorvaneDevice::make());
    driver->interruption = [&] {
      alice.radio().removeInterface(Role::fennel);
      alice.radio().restoreInterface(Role::fennel);
      platform::sleepFor(10ms);
    };
    const auto second = FennelInterface::make(driver, first.components);
    // The first one learns of the new interface only after this.
    const auto interface = platform::net::Stack::current().interface(first.interfaceName).value();
    EXPECT_EQ(interface.linkLocalAddress, second->macAddress.get().ipv6LinkLocalAddress().address);
    EXPECT_EQ(interface.multicastAddresses.count(WiFiAddress::fennelMulticastAddress.address), 1);
  });
}

TEST_F(Fennel, GivesARecreatedInterfaceBackAllThatItHad) {
  const auto recreate = [&] {
    alice.radio().removeInterface(Role::fennel);
    simulation.runFor(1s);
    EXPECT_THAT(alice.infrastructureHolds(), IsEmpty());  // A driver that has forgotten a stream never reports its end.
    alice.radio().recordRequests();
    alice.radio().restoreInterface(Role::fennel);
    simulation.runFor(1s);
  };
  switchOn();
  const auto address = alice.fennelAddress();
  call(&FennelInterface::beginTransaction, Transaction::fennelMACAddressInUse);
  hear(bob);
  set(traffic("Vidcast", bob));
  set(traffic("AssistedDiscovery"));

  recreate();
  EXPECT_THAT(sentRegistrations(), ElementsAre("+AssistedDiscovery 0", "+Meetwire 0", "+Vidcast 1"));
  EXPECT_EQ(alice.fennelAddress(), address);
  EXPECT_EQ(alice.kernelInterface("fennel0").multicastAddresses.count(WiFiAddress::fennelMulticastAddress.address), 1);
  hear(bob);
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Vidcast 1"));
  EXPECT_EQ(neighborsOn("lowlat0"), 1);

  // The parked registration keeps the link on until its peer returns.
  lose(bob);
  recreate();
  call(&FennelInterface::endTransaction, Transaction::meetwire);
  clear(traffic("AssistedDiscovery"));
  simulation.runFor(10s);
  EXPECT_TRUE(alice.isFennelEnabled());

  const auto isSuspended = [&] {
    return alice.withFennel([](auto& fennel) { return fennel.driver().operatingMode() == 2; });
  };
  call(&FennelInterface::suspend);
  recreate();
  EXPECT_TRUE(isSuspended());

  // What is given back does not return, although the interface is gone or has refused to take it back.
  for (const bool isGone : {true, false}) {
    call(&FennelInterface::suspend);
    alice.radio().removeInterface(Role::fennel);
    alice.radio().refuse({.status = platform::errors::operationNotSupported, .number = Request::fennelOperatingMode});
    if (!isGone) recreate();
    EXPECT_NE(call(&FennelInterface::resume), "");
    alice.radio().stopRefusing();
    recreate();
    EXPECT_FALSE(isSuspended());
  }
}

TEST_F(Fennel, CountsAsOffOnceItsInterfaceHasBeenGoneFor20Seconds) {
  const hopkit::PeerlinkFennelStateMonitor monitor{
      alice.client.queue, {.updatedState = [&](const auto& state) { news.push_back(state.isEnabled ? "on" : "off"); }}};
  switchOn();
  hear(bob, Indication::tandemStart);
  alice.radio().removeInterface(Role::fennel);
  simulation.runFor(19s);
  EXPECT_EQ(alice.peerCount(), 1);
  EXPECT_FALSE(alice.isOnNetwork());
  simulation.runFor(2s);
  EXPECT_EQ(alice.peerCount(), 0);
  EXPECT_TRUE(alice.isOnNetwork());
  alice.radio().restoreInterface(Role::fennel);
  simulation.runFor(1s);
  EXPECT_THAT(news, ElementsAre("on", "off", "on"));
}

TEST_F(Fennel, AFullPeerTableDropsTheLongestSilentPeersWithoutTraffic) {
  switchOn();
  hear(bob);
  hear(carol);
  set(traffic("Deskspan", bob));
  alice.withFennel([](FennelInterface& fennel) {
    for (std::size_t i = 0; i < FennelPeerTable::mostPeers; ++i) {
      fennel.handle(fennelFrameFrom(neighborAddress(100 + i)));
    }
    EXPECT_NE(fennel.peers().find(bob), nullptr);
    EXPECT_EQ(fennel.peers().find(carol), nullptr);
  });
  EXPECT_LE(alice.peerCount(), FennelPeerTable::mostPeers);
  EXPECT_LE(neighborsOn("fennel0"), alice.peerCount());
}

// This device's registrations

TEST_F(Fennel, ARemoteCameraRunsAsTandemAndKeepsOtherStreamsAway) {
  collectAnalytics();
  switchOn();
  ASSERT_EQ(set(traffic("RemoteCamera", bob)), "");
  const auto record = sent<TrafficRecord>(Request::fennelPeerTrafficRegistration).at(0);
  EXPECT_STREQ(record.unique_id, "Tandem");
  EXPECT_EQ(platform::loadPrefix<WiFiAddress>(record.ifname), ssidHash(alice.ssid, alice.fennelAddress(), bob));
  EXPECT_THAT(alice.infrastructureHolds(), ElementsAre(sigbase::SgbActivity::Type::linkRecoveryDisabled));

  EXPECT_THAT(set(traffic("Vidcast", carol)), HasSubstr("Cannot start Vidcast"));
  EXPECT_NE(call(&FennelInterface::reserveTrafficRegistrations, traffic("Vidcast")), "");
  EXPECT_EQ(alice.withFennel([](auto& fennel) { return fennel.queryVidcastConnectivity(carol); }), 16);
  EXPECT_THAT(sentRegistrations(), IsEmpty());
  EXPECT_EQ(analytics("ServiceRejection").size(), 2);

  // Neither a repetition nor other options make a second registration.
  ASSERT_EQ(set(traffic("RemoteCamera", bob)), "");
  EXPECT_EQ(neighborsOn("lowlat0"), 1);
  ASSERT_EQ(clear(traffic("RemoteCamera", bob, 2)), "");
  EXPECT_EQ(neighborsOn("lowlat0"), 0);
  EXPECT_EQ(alice.withFennel([](auto& fennel) { return fennel.queryVidcastConnectivity(carol); }), 0);
  EXPECT_EQ(alice.registrationCount(), 0);
  EXPECT_THAT(alice.infrastructureHolds(), IsEmpty());
  EXPECT_EQ(analytics("TrafficRegistrationStop").size(), 1);
  EXPECT_EQ(analytics("LowLatencyStatistics").size(), 1);
}

TEST_F(Fennel, AParkedRegistrationReturnsWithItsPeerOrIsWithdrawn) {
  switchOn();
  hear(bob);
  set(traffic("Vidcast", bob));
  lose(bob);
  EXPECT_EQ(neighborsOn("lowlat0"), 0);
  call(&FennelInterface::updateTrafficRegistration, traffic("Vidcast", bob, 2));
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Vidcast 1"));

  alice.radio().refuse({.number = Request::fennelPeerTrafficRegistration, .times = 1});
  for (int frame = 0; frame < 4; ++frame) hear(bob);
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Vidcast 1", "+Vidcast 1"));
  EXPECT_EQ(neighborsOn("lowlat0"), 1);

  hear(bob, Indication::recovery);
  hear(bob);
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Vidcast 1"));

  // While the neighbor entry cannot be posted, the driver keeps the registration.
  lose(bob);
  alice.radio().removeInterface(Role::fennelCompanion);
  hear(bob);
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Vidcast 1"));

  lose(bob);
  clear(traffic("Vidcast", bob));
  EXPECT_THAT(sentRegistrations(), ElementsAre("-Vidcast 1"));
}

TEST_F(Fennel, AParkedRegistrationWaitsInSilenceForAConflictToEnd) {
  collectAnalytics();
  switchOn();
  hear(bob);
  set(traffic("Tandem", bob));
  lose(bob);
  hear(carol, Indication::realtimeVidcastStart);
  sentRegistrations();
  for (int frame = 0; frame < 3; ++frame) hear(bob);
  EXPECT_FALSE(log.contains("Rejecting") || log.contains("Failed to recover"));
  EXPECT_THAT(analytics("ServiceRejection"), IsEmpty());
  EXPECT_THAT(sentRegistrations(), IsEmpty());
  hear(carol, Indication::realtimeVidcastStop);
  hear(bob);
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Tandem 1"));
}

TEST_F(Fennel, NoNeighborCanParkARegistrationThatNamesNoPeer) {
  const auto monitor = watchTandem();
  set(traffic("Vidcast"));
  hear(WiFiAddress::zero);
  lose(WiFiAddress::zero);
  simulation.runFor(301s);
  EXPECT_THAT(news, ElementsAre("yes", "no"));
}

TEST_F(Fennel, RecoveryWaitsForTheNetworkAfterAReset) {
  switchOn();
  hear(bob);
  set(traffic("Tandem", bob));
  lose(bob);
  alice.radio().leave();
  alice.radio().recordRequests();
  deliver(WatchdogResetStatus::inProgress);
  simulation.runFor(14s);  // The end of the reset is assumed after 5 seconds.
  hear(bob);
  EXPECT_THAT(sentRegistrations(), IsEmpty());
  simulation.runFor(1s);
  hear(bob);
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Tandem 1"));
}

TEST_F(Fennel, TellsTheClientAndItsUserWhatThePeerHasDone) {
  platform::Process{alice.machine, {"/usr/bin/administrator"}}.run([] {
    const Dictionary rights{{hopkit::peerlinkEntitlement, true}, {hopkit::uiAgentEntitlement, true}};
    const Dictionary entry{{"Program", Node::Client::entitledProgram}, {"Entitlements", rights}};
    platform::writeConfigurationFile(platform::msgport::entitlementTablePath(), {{"Clients", platform::Array{entry}}});
  });
  const hopkit::PeerlinkUIAgent agent{
      alice.client.queue,
      {.showInfrastructureDisconnect = [&](const auto& service, auto) { news.push_back(service); }}};
  hopkit::FennelServiceDiscoveryManager client{alice.client.queue,
                                               {.invalidated = [&](const auto&) { news.emplace_back("ended"); }}};
  client.setTrafficRegistration(traffic("RemoteCamera", bob));
  simulation.runFor(1s);
  for (const auto& peer : {carol, bob, bob}) hear(peer, Indication::disconnectedInfrastructureForRetroMode);

  lose(bob);
  simulation.runFor(300s);
  EXPECT_EQ(set(traffic("Vidcast", carol)), "");
  EXPECT_THAT(news, ElementsAre("RemoteCamera", "ended"));
}

// Peers' registrations and retro mode

TEST_F(Fennel, LeavesItsNetworkForAsLongAsAPeersTandemLasts) {
  collectAnalytics();
  switchOn();
  hear(bob, Indication::tandemStart);
  hear(bob, Indication::tandemStart);
  EXPECT_FALSE(alice.isOnNetwork());
  const auto told = sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer);
  ASSERT_EQ(told.size(), 2);
  EXPECT_EQ(Indication{told[0].umiOption}, Indication::recovery);  // Each peer of a new daemon is asked this once.
  EXPECT_EQ(Indication{told[1].umiOption}, Indication::disconnectedInfrastructureForRetroMode);
  EXPECT_EQ(analytics("TrafficRegistrationStart").at(0)["infraDisconnected"], true);
  const auto statistics = alice.withFennel([](auto& fennel) { return fennel.lowLatencyStatisticsDictionary(); });
  EXPECT_EQ(statistics["LL_STATS_INFRA_DISCONNECTED_FAILURE_COUNT"].integer<int>(), -1);
  EXPECT_EQ(statistics["LL_STATS_SAME_SSID"], false);

  // The peer is lost and comes back. It is asked every ten seconds to announce its registration again.
  lose(bob);
  hear(bob);
  hear(bob);
  EXPECT_EQ(sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer).size(), 1);
  simulation.runFor(10s);
  hear(bob);
  EXPECT_EQ(sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer).size(), 1);
  hear(bob, Indication::tandemStart);
  simulation.runFor(100s);
  hear(bob);
  simulation.runFor(100s);
  EXPECT_FALSE(alice.isOnNetwork());

  hear(bob, Indication::tandemStop);
  EXPECT_TRUE(alice.isOnNetwork());
  EXPECT_EQ(alice.registrationCount(), 0);
}

TEST_F(Fennel, ABusyDriverDoesNotKeepAPeerFromHearingThatThisMachineHasLeftItsNetwork) {
  switchOn();
  hear(bob);
  alice.radio().recordRequests();
  alice.radio().refuse({.number = Request::fennelUMITransmitPeer, .times = 1});
  hear(bob, Indication::tandemStart);
  simulation.runFor(5s);
  const auto told = sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer);
  ASSERT_EQ(told.size(), 2);
  EXPECT_EQ(Indication{told[1].umiOption}, Indication::disconnectedInfrastructureForRetroMode);
}

TEST_F(Fennel, ABusyDriverIsNotAskedWithEachFrameToHaveARegistrationAnnouncedAgain) {
  switchOn();
  alice.radio().refuse({.number = Request::fennelUMITransmitPeer});
  for (int frame = 0; frame < 100; ++frame) hear(bob);
  EXPECT_EQ(sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer).size(), 1);
  alice.radio().stopRefusing();
  simulation.runFor(2s);
  hear(bob);
  EXPECT_EQ(sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer).size(), 1);
}

TEST_F(Fennel, ANewDaemonLearnsOfTheSessionsThatPeersHadWithAKilledOne) {
  FennelNode dave{simulation, "dave", 149};
  switchOn();
  simulation.runFor(1s);
  const auto tandem = traffic("Tandem", alice.fennelAddress());
  dave.withFennel([&](FennelInterface& fennel) { fennel.setTrafficRegistration(tandem); });
  const auto leavesNetwork = [&] { return simulation.runUntil([&] { return !alice.isOnNetwork(); }, 3s); };
  EXPECT_TRUE(leavesNetwork());
  alice.startDaemon();
  EXPECT_TRUE(alice.isOnNetwork());
  const hopkit::PeerlinkFennelStateMonitor monitor{
      alice.client.queue,
      {.channelSequenceChanged = [&](const auto& slots) { news.push_back(textOf(slots.at(0).channelNumber)); }}};
  EXPECT_TRUE(leavesNetwork());
  EXPECT_EQ(news.at(0), "44");  // The link has been on all the time.
}

TEST_F(Fennel, LearnsAgainOfASessionWhosePeerItHasNotHeardForMinutes) {
  FennelNode dave{simulation, "dave"};
  switchOn();
  dave.withFennel([&](auto& fennel) { fennel.setTrafficRegistration(traffic("Deskspan", alice.fennelAddress())); });
  simulation.runFor(1s);
  ASSERT_EQ(alice.registrationCount(), 1);

  auto& air = standins::radio::SimulatedAir::current();
  air.tap = [&, unheard = dave.fennelAddress()](const auto& frame) {
    air.loss = WiFiAddress{frame.source} == unheard ? 1 : 0;
  };
  simulation.runFor(200s);
  hear(bob);  // A registration expires with the frame of another peer.
  EXPECT_EQ(alice.registrationCount(), 0);
  air.tap = nullptr;
  air.loss = 0;
  simulation.runFor(15s);
  EXPECT_EQ(alice.registrationCount(), 1);
}

TEST_F(Fennel, StaysOffItsNetworkForEveryPeersTandem) {
  switchOn();
  for (const auto& leavesFirst : {bob, carol}) {
    for (const TimeInterval pause : {0s, 5s}) {
      SCOPED_TRACE(fmt::format("{} leaves first, {} after the start", leavesFirst, pause));
      hear(bob, Indication::tandemStart);
      simulation.runFor(pause);
      hear(carol, Indication::tandemStart);
      hear(leavesFirst, Indication::tandemStop);
      simulation.runFor(5s);
      EXPECT_FALSE(alice.isOnNetwork());
      hear(bob, Indication::tandemStop);
      hear(carol, Indication::tandemStop);
      simulation.runFor(5s);
      EXPECT_TRUE(alice.isOnNetwork());
    }
  }
}

TEST_F(Fennel, APeersTandemKeepsTheMachineOffItsNetworkWhenInternetIsNoLongerShared) {
  const auto tellInfrastructure = [&](auto change) {
    alice.withFennel([&](FennelInterface& fennel) {
      std::invoke(change, fennel.components->infraInterface, InfrastructureDisableReason::infrastructureRelayEnabled);
    });
  };
  switchOn();
  tellInfrastructure(&InfrastructureControls::stopInfrastructureConnectivity);
  simulation.runFor(1s);
  hear(bob, Indication::tandemStart);
  tellInfrastructure(&InfrastructureControls::restartInfrastructureConnectivity);
  simulation.runFor(5s);
  EXPECT_FALSE(alice.isOnNetwork());
  hear(bob, Indication::tandemStop);
  simulation.runFor(5s);
  EXPECT_TRUE(alice.isOnNetwork());
}

TEST_F(Fennel, WaitsForSteeringWhenThePeerIsOnTheSameNetwork) {
  switchOn();
  const auto hash = ssidHash(alice.ssid, bob, alice.fennelAddress());
  hear(bob, Indication::tandemStart, hash);
  simulation.runFor(3s);
  hear(bob, Indication::tandemStop);
  hear(bob, Indication::tandemStart, hash);
  simulation.runFor(4s);
  EXPECT_TRUE(alice.isOnNetwork());
  simulation.runFor(1s);
  EXPECT_FALSE(alice.isOnNetwork());
}

TEST_F(Fennel, JudgesATandemAgainThatStartsWhileTheMachineChangesItsNetwork) {
  const auto isOnNetworkAfter = [&](TimeInterval time) {
    simulation.runFor(time);
    return alice.isOnNetwork();
  };
  switchOn();
  for (const bool isSameNetwork : {false, true}) {
    SCOPED_TRACE(isSameNetwork);
    alice.radio().leave();
    hear(bob, Indication::tandemStart,
         isSameNetwork ? std::optional{ssidHash(alice.ssid, bob, alice.fennelAddress())} : std::nullopt);
    simulation.runFor(4s);
    alice.radio().join(alice.ssid);
    EXPECT_EQ(isOnNetworkAfter(5s), isSameNetwork);  // Both then have another five seconds to be steered.
    EXPECT_FALSE(isOnNetworkAfter(2s));
    hear(bob, Indication::tandemStop);
    simulation.runFor(1s);
  }
}

TEST_F(Fennel, AnalyticsCountATandemOfAMachineWithoutANetworkOnce) {
  collectAnalytics();
  switchOn();
  alice.radio().leave();
  hear(bob, Indication::tandemStart);
  simulation.runFor(20s);
  EXPECT_EQ(analytics("TrafficRegistrationStart").size(), 1);
}

TEST_F(Fennel, JudgesATandemAgainThatStartsWhileThePeerChangesItsNetwork) {
  switchOn();
  auto event = fennelFrameFrom(bob);
  event.frame.attributes.push_back({FennelActionFrame::DataPathState{.unicastOptions = Indication::tandemStart}});
  deliver(event);
  hear(bob, Indication::tandemStart);  // It has joined another network by now.
  EXPECT_TRUE(alice.isOnNetwork());
  simulation.runFor(5s);
  EXPECT_FALSE(alice.isOnNetwork());
}

TEST_F(Fennel, APeersTandemLeavesAMachineOnTheirCommon6GHzNetwork) {
  FennelNode dave{simulation, "dave"};
  for (auto* node : {&alice, &dave}) {
    node->radio().putNetwork({.ssid = "Attic", .bssid = {6}, .channel = 37, .is6GHz = true});
    node->radio().join("Attic");
  }
  switchOn();
  dave.withFennel([&](auto& fennel) { fennel.setTrafficRegistration(traffic("Tandem", alice.fennelAddress())); });
  simulation.runFor(6s);
  EXPECT_EQ(alice.registrationCount(), 1);
  EXPECT_TRUE(alice.isOnNetwork());
}

TEST_F(Fennel, AStreamThatReturnsDoesNotEndAnotherThatIsStillToReturn) {
  switchOn();
  for (const auto& peer : {bob, carol}) hear(peer, Indication::realtimeVidcastStart);
  for (const auto& peer : {bob, carol}) lose(peer);
  hear(bob, Indication::realtimeVidcastStart);
  EXPECT_EQ(alice.registrationCount(), 2);
}

TEST_F(Fennel, TheNetworkComesBackHoweverRetroModeEnds) {
  const struct {
    std::function<void()> happening;
    TimeInterval wait;
  } endings[] = {
      {[&] { lose(bob); }, 180s},
      {[] {}, 180s},  // The peer falls silent, and the driver's report of that is dropped.
      {[&] { clear(traffic("Tandem", bob)); }, 0s},
      {[&] { alice.startDaemon(); }, 0s},
  };
  for (const auto& ending : endings) {
    SCOPED_TRACE(&ending - endings);
    switchOn();
    hear(bob, Indication::tandemStart);
    ASSERT_FALSE(alice.isOnNetwork());
    ending.happening();
    if (ending.wait > 0s) {
      EXPECT_FALSE(simulation.runUntil([&] { return alice.isOnNetwork(); }, ending.wait - 1s));
    }
    simulation.runFor(2s);
    ASSERT_TRUE(alice.isOnNetwork());
    EXPECT_EQ(alice.registrationCount(), 0);
  }
}

TEST_F(Fennel, TheNetworkComesBackWhileTheLinkIsSuspended) {
  switchOn();
  hear(bob, Indication::tandemStart);
  call(&FennelInterface::suspend);
  lose(bob);
  EXPECT_TRUE(alice.isOnNetwork());
}

TEST_F(Fennel, APeersTandemOutlivesARecreatedInterfaceWhoseDriverIsBusyAtFirst) {
  switchOn();
  hear(bob, Indication::tandemStart);
  const auto address = alice.fennelAddress();
  alice.radio().removeInterface(Role::fennel);
  simulation.settle();
  alice.radio().refuse({.number = Request::fennelPeerTrafficRegistration, .times = 1});
  alice.radio().restoreInterface(Role::fennel);
  EXPECT_FALSE(simulation.runUntil([&] { return alice.isOnNetwork(); }, 10s));
  EXPECT_EQ(alice.fennelAddress(), address);
}

TEST_F(Fennel, APeersTandemOutlivesAMomentWithoutPower) {
  switchOn();
  hear(bob, Indication::tandemStart);
  call(&FennelInterface::updatedPowerState, false);
  simulation.runFor(2s);
  EXPECT_TRUE(alice.isOnNetwork());

  call(&FennelInterface::updatedPowerState, true);
  alice.radio().recordRequests();
  hear(bob);  // It has noticed nothing, and announces its registration again only when asked.
  const auto asked = sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer);
  ASSERT_EQ(asked.size(), 1);
  EXPECT_EQ(Indication{asked[0].umiOption}, Indication::recovery);
  hear(bob, Indication::tandemStart);
  EXPECT_FALSE(alice.isOnNetwork());
  hear(bob, Indication::tandemStop);
  EXPECT_TRUE(alice.isOnNetwork());
}

TEST_F(Fennel, LearnsOfATandemWhoseStartCameAsThePowerWent) {
  switchOn();
  simulation.runFor(30s);  // A new daemon asks every peer.
  call(&FennelInterface::updatedPowerState, false);
  hear(bob, Indication::tandemStart);
  call(&FennelInterface::updatedPowerState, true);
  alice.radio().recordRequests();
  hear(bob);
  const auto asked = sent<drvbus::morvane80211_fennel_UMI_data>(Request::fennelUMITransmitPeer);
  ASSERT_EQ(asked.size(), 1);
  EXPECT_EQ(Indication{asked[0].umiOption}, Indication::recovery);
}

TEST_F(Fennel, APeersTandemReturnsWhenTheUserHasSwitchedWiFiOffAndOn) {
  FennelNode dave{simulation, "dave", 149};
  switchOn();
  simulation.runFor(1s);
  dave.withFennel([&](auto& fennel) { fennel.setTrafficRegistration(traffic("Tandem", alice.fennelAddress())); });
  for (const bool isPeerAway : {false, true, false}) {
    simulation.runFor(3s);
    EXPECT_FALSE(alice.isOnNetwork());
    dave.radio().configure([&](auto& radio) { radio.isInRange = !isPeerAway; });
    simulation.runFor(12s);
    for (const bool isOn : {false, true}) {
      alice.radio().setPower(isOn);
      simulation.runFor(1s);
    }
    dave.radio().configure([](auto& radio) { radio.isInRange = true; });
  }
}

TEST_F(Fennel, NeighborsCannotFillTheTableOfRegistrationsForGood) {
  switchOn();
  for (std::size_t i = 0; i < ResponderRegistrations::mostRegistrations + 10; ++i) {
    hear(neighborAddress(100 + i), Indication::deskspanStart);
  }
  EXPECT_EQ(alice.registrationCount(), ResponderRegistrations::mostRegistrations);
  lose(neighborAddress(100));
  lose(neighborAddress(101));
  hear(bob, Indication::realtimeVidcastStart);
  EXPECT_NE(set(traffic("Tandem", carol)), "");
  EXPECT_EQ(alice.registrationCount(), ResponderRegistrations::mostRegistrations);
  simulation.runFor(180s);
  hear(bob);
  EXPECT_EQ(alice.registrationCount(), ResponderRegistrations::mostRegistrations - 1);
}

// Monitors

TEST_F(Fennel, AWatcherHearsOnlyWhenAvailabilityFlips) {
  switchOn();
  const auto monitor = watchTandem();
  hear(bob);
  set(traffic("Vidcast", bob));
  call(&FennelInterface::updateTrafficRegistration, traffic("Vidcast", bob, 2));
  hear(carol, Indication::realtimeVidcastStart);
  lose(carol);
  lose(bob);
  simulation.runFor(299s);
  EXPECT_THAT(news, ElementsAre("yes", "no"));

  alice.radio().recordRequests();
  simulation.runFor(2s);
  EXPECT_THAT(news, ElementsAre("yes", "no", "yes"));
  EXPECT_THAT(sentRegistrations(), ElementsAre("-Vidcast 1"));
  EXPECT_EQ(alice.registrationCount(), 0);
}

TEST_F(Fennel, AMonitorWatchesAtMost64Services) {
  for (const std::size_t count : {64, 65}) {
    std::size_t answers = 0;
    const hopkit::PeerlinkFennelStateMonitor monitor{
        alice.client.queue,
        {.availabilityUpdated = [&](const auto&, const auto&) { ++answers; }},
        std::vector<hopkit::FennelTrafficRegistrationService>(count, "Tandem")};
    simulation.runFor(1s);
    EXPECT_EQ(answers, count == 64 ? count : 0);
  }
}

TEST_F(Fennel, AMonitorGetsWhatItAskedFor) {
  {
    const hopkit::PeerlinkFennelStateMonitor monitor{
        alice.client.queue,
        {.updatedState = [&](const auto& state) { news.push_back(state.isEnabled ? "on" : "off"); },
         .updatedRealtimeMode = [&](bool isOn) { news.push_back(fmt::format("realtime {}", isOn)); },
         .softAPChannelChanged = [&](bool, std::uint16_t channel) { news.push_back(fmt::format("AP {}", channel)); },
         .channelSequenceChanged = [&](const auto& slots) { news.push_back(textOf(slots.at(0).channelNumber)); }}};
    simulation.runFor(10ms);
    EXPECT_THAT(std::exchange(news, {}), ElementsAre("off", "0", "realtime false"));
    set(traffic("Deskspan", bob));
    deliver(FennelRealtimeModeEvent{true});
    deliver(FennelSoftAPChannelChangedEvent{true, {0x10006}});
    deliver(FennelSoftAPChannelChangedEvent{true, {11}});
    alice.radio().refuse({.number = Request::fennelSyncChannelSequence, .times = 2});
    deliver(FennelChannelSequenceEvent{{ChannelInformation{149}}});
    EXPECT_THAT(news, ElementsAre("44", "on", "realtime true", "AP 11", "149"));
  }
  simulation.settle();
  EXPECT_EQ(alice.withFennel([](auto& fennel) { return fennel.stateMonitors().size(); }), 0);
}

TEST_F(Fennel, ADriverThatIsBusyOnceDoesNotHideThePreferredChannelFromAMonitor) {
  alice.radio().refuse({.number = Request::fennelPreferredChannels, .times = 1});
  const hopkit::PeerlinkFennelStateMonitor monitor{alice.client.queue, {.updatedState = [&](const auto& state) {
                                                     news.push_back(textOf(state.peerMasterChannel.channelNumber));
                                                   }}};
  simulation.runFor(10ms);
  EXPECT_THAT(news, ElementsAre("6"));
}

TEST_F(Fennel, AMonitorHearsWhatAThreadRadioMustKnowToShareTheBand) {
  std::vector<Dictionary> events;
  const hopkit::PeerlinkFennelStateMonitor monitor{
      alice.client.queue, {.threadCoexistenceEvent = [&](const auto& event) { events.push_back(event); }}};
  simulation.runFor(10ms);
  deliver(FennelThreadCoexistenceEvent{.channelSequenceWith2GHz = 2, .realTimeTrafficStarted = 1});
  EXPECT_THAT(events, ElementsAre(Dictionary{{"FENNEL_2pt4GHZ_IN_CHAN_SEQ", 2}, {"FENNEL_REALTIME_TRAFFIC_START", 1}}));
}

TEST_F(Fennel, APeerQueryDescribesTheHeardPeersOfAssistedDiscovery) {
  switchOn();
  for (const auto& peer : {bob, carol, neighborAddress(3)}) set(traffic("AssistedDiscovery", peer));
  const DNSRecords::PTR television{{"TV"}, DNSRecords::Identifier::vidcast};
  auto event = fennelFrameFrom(bob);
  event.frame.attributes = {{FennelActionFrame::Arpa{.hostname = "bob"}},
                            {FennelActionFrame::ServiceResponse{DNSRecords::SRV{television}}}};
  deliver(event);
  hear(neighborAddress(3));
  hear(neighborAddress(4));

  const auto peers = platform::awaitResult<hopkit::Result<std::vector<Dictionary>>>(
      simulation, [&](auto done) { hopkit::PeerlinkClient{alice.client.queue}.queryFennelPeers(done); });
  EXPECT_THAT(peers.value(),
              ElementsAre(Dictionary{{"STATION_MAC", bob.address},
                                     {"STATION_RSSI", -50},
                                     {"STATION_HOSTNAME", "bob"},
                                     {"STATION_FENNEL_SERVICES",
                                      platform::Array{"TV._vidcast._tcp.local:PTR", "TV._vidcast._tcp.local:SRV"}}},
                          Dictionary{{"STATION_MAC", neighborAddress(3).address},
                                     {"STATION_RSSI", -50},
                                     {"STATION_FENNEL_SERVICES", platform::Array{}}}));
}

}  // namespace
}  // namespace peerlink
