/*
 * Runs a simulated daemon, `alice`, against a virtual radio and a simulated clock, and checks how
 * its Fennel link recovers when the driver refuses, forgets or changes something. A typical test
 * first arranges the fault, by refusing requests, cutting the power or removing the interface,
 * then acts as a client or a peer would, and lets simulated time pass before it looks. The waits
 * are chosen around the delays in the link code, so a changed delay there can break a test here.
 * Some tests make a second `FennelInterface` on the daemon's own queue, with a driver that
 * misbehaves at a chosen moment.
 */
#include <gmock/gmock.h>

#include "PeerFabric/MorvaneDevice/MorvaneDevice.h"
#include "PeerFabric/WlanCtlDriver/WlanCtlDriver.h"
#include "platform/queue/Condition.h"
#include "platform/sinks/SoftError.h"
#include "testing/FennelTest.h"

namespace peerlink {
namespace {

namespace drvbus = platform::drvbus;
using testing::ElementsAre, testing::IsEmpty;
using Fennel = FennelTest;

// The daemon adopts a state only when the driver has answered. While the answer is refused,
// `followDriver` asks again each second, so even after a minute the old state still stands: off in
// the first round, on in the second.
TEST_F(Fennel, KeepsItsStateUntilTheDriverSaysWhetherTheLinkIsOn) {
  for (const bool isOn : {true, false}) {
    // Without `times` the refusal lasts until `stopRefusing`.
    alice.radio().refuse({.number = Request::fennelSyncEnabled});
    call(isOn ? &FennelInterface::beginTransaction : &FennelInterface::endTransaction, Transaction::meetwire);
    simulation.runFor(60s);
    EXPECT_EQ(alice.isFennelEnabled(), !isOn);
    alice.radio().stopRefusing();
    // One second is the delay between two attempts, so the next one falls within it.
    simulation.runFor(1s);
    EXPECT_EQ(alice.isFennelEnabled(), isOn);
  }
}

// The registration reaches `alice` while she still takes her link to be off, so she does not count
// it. She has to find it once she learns that the link is on. The first 30 seconds let the inquiry
// of the new daemon pass, so that it cannot account for the result.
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

// A failed withdrawal is reported to the caller and is still carried out later. If the same hold
// is taken again in between, the pending repetition has to lapse, or it would take away a
// registration that is wanted.
TEST_F(Fennel, ARefusedWithdrawalIsRepeatedUnlessTheHoldIsTakenAgain) {
  const auto refuseOnce = [&] { alice.radio().refuse({.number = Request::fennelPeerTrafficRegistration, .times = 1}); };
  switchOn();
  ASSERT_EQ(set(traffic("Tandem", bob)), "");
  refuseOnce();
  EXPECT_NE(clear(traffic("Tandem", bob)), "");
  ASSERT_EQ(set(traffic("Tandem", bob)), "");
  // Reading the list also empties it, so the count below covers the three seconds that follow and
  // nothing earlier.
  sentRegistrations();
  simulation.runFor(3s);
  EXPECT_EQ(sentRegistrations().size(), 0);

  refuseOnce();
  EXPECT_NE(clear(traffic("Tandem", bob)), "");
  // Each refusal is used up by the one call after it. Both withdrawals are therefore left to their
  // repetitions, and the link goes off only if both of these succeed.
  refuseOnce();
  EXPECT_NE(call(&FennelInterface::endTransaction, Transaction::meetwire), "");
  simulation.runFor(10s);
  EXPECT_FALSE(alice.isFennelEnabled());
}

// Different activities can map to one record in the driver. Its registration must survive the
// first of them that ends and go with the last. A meetwire transaction and a "Meetwire"
// registration are tried in both orders, because either may be the one that stays.
TEST_F(Fennel, ActivitiesThatShareOneOfTheDriversRecordsKeepItForEachOther) {
  const auto transaction = [&](Transaction type) {
    // `type` is copied because the two functions outlive the call that makes them.
    return std::pair{[=, this] { return call(&FennelInterface::beginTransaction, type); },
                     [=, this] { return call(&FennelInterface::endTransaction, type); }};
  };
  const std::pair registration{[&] { return set(traffic("Meetwire")); }, [&] { return clear(traffic("Meetwire")); }};
  const auto expectSharing = [&](const auto& staying, const auto& leaving) {
    EXPECT_EQ(staying.first(), "");
    EXPECT_EQ(leaving.first(), "");
    EXPECT_EQ(leaving.second(), "");
    // This gives the link time to go off, which it would do if the leaving activity had taken the
    // shared record with it.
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

// No transaction is open here, so the registration alone keeps the link on. Its first restoration
// is refused, and no client asks again.
TEST_F(Fennel, ARefusedRestorationIsRepeated) {
  ASSERT_EQ(set(traffic("Tandem", bob)), "");
  alice.radio().removeInterface(Role::fennel);
  simulation.settle();
  alice.radio().refuse({.number = Request::fennelPeerTrafficRegistration, .times = 1});
  alice.radio().restoreInterface(Role::fennel);
  simulation.runFor(3s);
  EXPECT_TRUE(alice.isFennelEnabled());
}

// Going off is the moment for a new address, because `setState` rotates it just before it enters
// the disabled state. The helper tells whether the address has changed between the link being on
// and its being off.
TEST_F(Fennel, TakesANewAddressWhenItGoesOffUnlessTheOldOneIsInUse) {
  const auto onAndOff = [&] {
    switchOn();
    const auto before = alice.fennelAddress();
    hear(bob);
    EXPECT_EQ(neighborsOn("fennel0"), 1);
    call(&FennelInterface::endTransaction, Transaction::meetwire);
    simulation.runFor(6s);
    // A frame that arrives after the link has gone off must bring back neither a peer nor a
    // neighbour entry.
    hear(carol);
    EXPECT_EQ(alice.peerCount(), 0);
    EXPECT_EQ(neighborsOn("fennel0"), 0);
    return alice.fennelAddress() != before;
  };
  EXPECT_TRUE(onAndOff());
  // The companion shares the address of the main interface, so a rotation has to reach both, along
  // with the link-local address derived from it.
  for (const auto* name : {"fennel0", "lowlat0"}) {
    EXPECT_EQ(alice.kernelInterface(name).macAddress, alice.fennelAddress().address);
    EXPECT_EQ(alice.kernelInterface(name).linkLocalAddress, alice.fennelAddress().ipv6LinkLocalAddress().address);
  }
  EXPECT_EQ(call(&FennelInterface::beginTransaction, Transaction::fennelMACAddressInUse), "");
  EXPECT_FALSE(onAndOff());
  // Without this the flag would still block the rotation, and the round with 180 seconds below
  // would fail.
  call(&FennelInterface::endTransaction, Transaction::fennelMACAddressInUse);

  // A peer that has walked off in mid-stream may return to the old address for three minutes.
  for (const TimeInterval silence : {0s, 180s}) {
    switchOn();
    hear(carol, Indication::realtimeVidcastStart);
    lose(carol);
    // With no silence the link goes off a few seconds after the loss, well within the three
    // minutes, and the address stays. After 180 seconds the wait for the peer is over, and the
    // address changes.
    simulation.runFor(silence);
    const auto before = alice.fennelAddress();
    call(&FennelInterface::endTransaction, Transaction::meetwire);
    simulation.runFor(6s);
    EXPECT_EQ(alice.fennelAddress() != before, silence > 0s);
  }
}

// A second link is made on the daemon's interface with a driver whose clean-up can be made to
// fail. The times of the failures show the growing delays, and the second half shows that news of
// an enabled link cancels the retry.
TEST_F(Fennel, RetriesAFailedCleanUpThreeTimesUnlessTheLinkIsOnAgain) {
  // The virtual radio cannot be made to fail the removal of neighbour entries.
  struct FailingDriver : WlanCtlDriver {
    using WlanCtlDriver::WlanCtlDriver;
    void removeAllNeighborEntries() override {
      // Until `failedAt` has a value the driver works normally, which the set-up of the link needs
      // because it clears the neighbour table too.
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
    // This arms the failure and also drops the times of an earlier round.
    driver->failedAt.emplace();
    alice.withFennel([&](auto&) { link->shutDown(); });
  };
  const auto hearThatItIsOn = [&] { alice.withFennel([&](auto&) { link->handle(FennelUpdatedStateEvent{}); }); };

  switchOff();
  simulation.runFor(20s);
  const auto start = driver->failedAt->at(0);
  // The first attempt fails at `start`. Retry 1 waits 1 s, retry 2 another 2 s and retry 3 another
  // 3 s, which gives offsets of 1, 3 and 6 seconds. The third retry is the last, so nothing more
  // comes in the 20 seconds.
  EXPECT_THAT(*driver->failedAt, ElementsAre(start, start + 1s, start + 3s, start + 6s));
  EXPECT_EQ(log.count("Giving up attempt to disable Fennel after 3 retries"), 1);

  hearThatItIsOn();
  switchOff();
  hearThatItIsOn();
  simulation.runFor(20s);
  // Only the immediate attempt has run. Entering the enabled state resets the retry timer, and a
  // retry that still ran would remove the neighbours of a live link.
  EXPECT_EQ(driver->failedAt->size(), 1);
  EXPECT_FALSE(log.contains("Fennel after 1 retry"));
  // The link is destroyed on the queue on which it was made and used, and before the test lets go
  // of its driver.
  alice.withFennel([&](auto&) { link = nullptr, driver = nullptr; });
}

// The values are set straight in the driver, past the ones that the interface has cached, and the
// daemon learns of them from events alone.
TEST_F(Fennel, FollowsAnAddressAndACountryThatTheDriverHasChanged) {
  constexpr auto address = neighborAddress(77);
  constexpr auto germany = CountryCode::fromString("DE");
  switchOn();
  alice.withFennel([&](FennelInterface& fennel) {
    fennel.driver().setMACAddress(address);
    fennel.driver().setCountryCode(germany);
  });
  // The second event reports an address that has already been adopted, so the mismatch is logged
  // once for the two.
  for (int repeat = 0; repeat < 2; ++repeat) alice.radio().injectEvent(Role::fennel, drvbus::Event::macAddressChanged);
  deliver(CountryCodeChangedEvent{});
  EXPECT_EQ(log.count("unexpected MAC address"), 1);
  for (const auto* name : {"fennel0", "lowlat0"}) {
    EXPECT_EQ(alice.kernelInterface(name).macAddress, address.address);
    EXPECT_EQ(alice.kernelInterface(name).linkLocalAddress, address.ipv6LinkLocalAddress().address);
  }
  EXPECT_EQ(alice.withFennel([](auto& fennel) { return fennel.countryCode.get(); }), germany);
}

// Three reports are sent: the first becomes a metric, the second a problem report, and the third
// is turned down because the policy no longer accepts offers. Hence two successes and one failure
// in the log.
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
  // The text is percent-encoded: `%20` is a space and `%5B5%5D` is `[5]`, with the 5 from the
  // record above.
  EXPECT_TRUE(log.contains("_vidcast._tcp.local%20Leaked%20%5B5%5D"));

  alice.daemon().run([] { platform::SoftError::policy().acceptsOffers = false; });
  report();
  EXPECT_EQ(log.count("Successfully reported soft error"), 2);
  EXPECT_EQ(log.count("Failed while sending a soft error report"), 1);
}

// The transaction stays open throughout, so the link has to return with the power without a new
// request from a client.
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
    // Both changes are made in one go on the queue, so the daemon cannot count on an event and has
    // to ask the driver for the state.
    fennel.updatedPowerState(false);
    fennel.updatedPowerState(true);
  });
  simulation.runFor(1s);
  EXPECT_TRUE(alice.isFennelEnabled());
}

// Both changes of power happen while the daemon's queue is held up, so it hears of the first when
// the second is already past. Exactly one hold must remain, the one that the stream needs.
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

// The neighbour entry belongs to the registration and not to the peer's presence, as `bob` is
// never heard here. It has to be made again after a power cycle and on a new companion interface.
TEST_F(Fennel, AStreamToAnAbsentPeerHasItsNeighborEntryWheneverTheLinkIsOn) {
  set(traffic("Vidcast", bob));  // This switches the link on.
  simulation.runFor(1s);
  clear(traffic("Vidcast", bob));
  EXPECT_EQ(neighborsOn("lowlat0"), 0);
  set(traffic("Vidcast", bob));
  for (const bool isOn : {false, true}) {
    alice.radio().setPower(isOn);
    simulation.runFor(5s);
    // The flag is compared as a number: no entry while the power is off, one while it is on.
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
    // This status does not count as transient, so `createCompanion` must not ask again. Just one
    // request is refused, so a second would succeed and the companion would not be null. In the
    // round with 0 refusals the new interface gets its companion at once.
    alice.radio().refuse(
        {.status = platform::errors::operationNotSupported, .number = Request::companionInterface, .times = refusals});
    alice.radio().restoreInterface(Role::fennel);
    simulation.runFor(1s);
    EXPECT_EQ(alice.withFennel([](auto& fennel) { return fennel.companionLowLatencyInterface() == nullptr; }),
              refusals > 0);
  }
}

// When the power returns there is no interface whose link could be raised. `equipInterface`
// therefore reads the current power when the interface is back, and does not depend on having
// handled the change.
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

// During a suspension the daemon does not follow the driver, so it still counts as on after its
// last activity has ended. It looks again only when the driver has really ended the suspension. If
// that is refused once, this comes with the repetition, within the three seconds.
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

// The first daemon leaves behind a service request, a traffic registration, a neighbour entry and,
// in the second round, a suspension. The next one has to remove them although no client asks it
// to, and although the driver refuses the first attempt at several of the steps.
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
    // The refusals must be overcome by retries within one interface object, not by making another.
    // The log keeps growing over both rounds, hence the count taken beforehand.
    EXPECT_EQ(log.count("Created FennelInterface"), creations + 1);
    EXPECT_EQ(alice.withFennel([](auto& fennel) { return fennel.driver().operatingMode(); }), 0);
    EXPECT_EQ(neighborsOn("lowlat0"), 0);
    EXPECT_FALSE(alice.isFennelEnabled());
  }
}

// The interface is replaced just before the second link starts to listen for events, so no event
// tells that link of it. The set-up itself must leave the addresses on the new interface.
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
    // The hook has to be in place before `make`, which calls it by way of `startMonitoringEvents`.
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

// Follows a link with transactions, registrations, a fixed address and a suspension through
// several re-creations. What is still held must come back, and what has been given up must not.
TEST_F(Fennel, GivesARecreatedInterfaceBackAllThatItHad) {
  const auto recreate = [&] {
    alice.radio().removeInterface(Role::fennel);
    simulation.runFor(1s);
    EXPECT_THAT(alice.infrastructureHolds(), IsEmpty());  // A driver that has forgotten a stream never reports its end.
    // Recording starts after the removal, so the list shows what the restoration sends.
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
  // The link repeats the registrations by itself. "Meetwire" stands for the transaction that
  // `switchOn` has begun, since transactions reach the driver as traffic too.
  EXPECT_THAT(sentRegistrations(), ElementsAre("+AssistedDiscovery 0", "+Meetwire 0", "+Vidcast 1"));
  EXPECT_EQ(alice.fennelAddress(), address);
  EXPECT_EQ(alice.kernelInterface("fennel0").multicastAddresses.count(WiFiAddress::fennelMulticastAddress.address), 1);
  hear(bob);
  // The restoration has aged out all peers, so `bob` counts as new with his next frame, and his
  // registration is sent once more.
  EXPECT_THAT(sentRegistrations(), ElementsAre("+Vidcast 1"));
  EXPECT_EQ(neighborsOn("lowlat0"), 1);

  // The parked registration keeps the link on until its peer returns.
  lose(bob);
  recreate();
  // Once these two are gone, only the registration for the absent `bob` is left to hold the link.
  call(&FennelInterface::endTransaction, Transaction::meetwire);
  clear(traffic("AssistedDiscovery"));
  simulation.runFor(10s);
  EXPECT_TRUE(alice.isFennelEnabled());

  const auto isSuspended = [&] {
    // The mode is read from the driver, because the daemon's own record would not show whether the
    // interface has been told.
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
    // The caller gets the error, but the suspension is given up all the same, so the next
    // interface must not be given it.
    EXPECT_NE(call(&FennelInterface::resume), "");
    alice.radio().stopRefusing();
    recreate();
    EXPECT_FALSE(isSuspended());
  }
}

// The checks at 19 and 21 seconds enclose the limit. Before it the peer and its hold on the
// network remain, so a short reset goes unnoticed by clients. After it both are dropped, and the
// monitor hears of a single "off".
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

// `bob` and `carol` are followed by as many new peers as the table can hold, so two at least have
// to go. `carol` is dropped, while `bob`, who has been silent even longer, stays because of his
// traffic.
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
  // A dropped peer must take its neighbour entry with it, or the entries would outnumber the
  // peers.
  EXPECT_LE(neighborsOn("fennel0"), alice.peerCount());
}

}  // namespace
}  // namespace peerlink
