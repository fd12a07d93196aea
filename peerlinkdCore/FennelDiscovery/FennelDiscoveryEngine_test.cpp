#include "peerlinkdCore/FennelDiscovery/FennelDiscoveryEngine.h"

#include <gmock/gmock.h>

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"
#include "peerlinkdCore/FennelInterface/FennelInterface.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/log/Log.h"
#include "platform/queue/SignalSource.h"
#include "testing/SonarService.h"

namespace peerlink {
namespace {

using DNSRecords::AAAA, DNSRecords::BrowseHost, DNSRecords::RecordType;
using platform::drvbus::Request, standins::radio::Role;
using testing::ElementsAre, testing::IsEmpty;

/// Bob browses for what Alice advertises.
struct FennelDiscovery : testing::Test {
  FennelDiscovery() {
    browser.start(printer.ptr.identifier);
    // Alice stays on the air, under one address, whatever becomes of her advertises.
    bystander.start(DNSRecords::Identifier::vidcast);
    news();
  }

  std::vector<std::string> news(SonarService& service) {
    simulation.runFor(10s);
    return service.takeEvents();
  }
  std::vector<std::string> news() { return news(browser); }
  WiFiAddress addressOf(Node& node) { return {node.radio().address(Role::fennel)}; }

  /// Lets the nth service request from now on fail. The default status says that the driver may take it later.
  void refuseRequest(Node& node, std::size_t nth, std::int32_t status = platform::errors::inputOutput) {
    simulation.settle();
    node.radio().refuse({.status = status, .number = Request::fennelPeerServiceRequest, .every = nth, .times = 1});
  }
  static void withEngine(Node& node, const std::function<void(FennelDiscoveryEngine&)>& work) {
    node.daemon().run([&] {
      fennelMain().runAndWait([&] { work(P2PMain::current()->controller().fennelInterface()->discoveryEngine()); });
    });
  }
  /// The driver switches the link off once it holds no question and no record.
  bool holdsRecordsOfAlice() {
    bystander.stop(DNSRecords::Identifier::vidcast);
    simulation.runFor(30s);
    bool isOn = false;
    withEngine(alice, [&](auto& engine) { isOn = engine.fennelInterface().state() == NANState::enabled; });
    return isOn;
  }

  platform::Simulation simulation;
  Node alice{simulation, "alice"}, bob{simulation, "bob", {.preferences = {{"enableUserspaceP2POptions", 8}}}};
  SonarService advertiser{alice}, bystander{alice}, browser{bob};
  const SonarInstance printer{"Laser"};
};

TEST_F(FennelDiscovery, KeepsTheBrowsesAndResolvesOfTwoClientsApart) {
  advertiser.advertise(printer);
  news();
  browser.resolve(printer.ptr);
  for (const auto* spelling : {"_ipp", "_IPP"}) {
    SonarService second{bob};
    const DNSRecords::PTR instance{"Laser", {spelling}};
    second.start(instance.identifier);
    second.resolve(instance);
    EXPECT_THAT(news(second), testing::AllOf(testing::SizeIs(4), testing::Contains(added(instance))));
  }
  EXPECT_THAT(news(), ElementsAre(added(printer.srv), added(AAAA::forPeer("attic", addressOf(alice)))));

  const DNSRecords::SRV moved{printer.ptr, 9100, "attic"};
  advertiser.start(moved);
  advertiser.stop(printer.srv);
  EXPECT_THAT(news(), ElementsAre(removed(printer.srv), added(moved)));
}

TEST_F(FennelDiscovery, KeepsAnInstanceOnTheAirUntilItsLastClientHasGone) {
  advertiser.advertise(printer);
  std::optional<SonarService> second{std::in_place, alice};
  news();
  auto rival = printer;
  rival.txt.userInfo = {1, 'b'};
  second->advertise(rival);
  EXPECT_THAT(news(), ElementsAre(removed(printer.txt), added(rival.txt)));
  second.reset();
  EXPECT_THAT(news(), ElementsAre(removed(rival.txt), added(printer.txt)));
  advertiser.stop(printer.ptr);
  EXPECT_FALSE(holdsRecordsOfAlice());
}

TEST_F(FennelDiscovery, LeavesADatapathAloneWhenAnotherPeerDropsAnInstanceOfTheSameName) {
  Node carol{simulation, "carol"};
  const SonarService namesake{carol};
  namesake.advertise(SonarInstance{"Laser", "cellar"});
  namesake.start(DNSRecords::Identifier::vidcast);
  news();
  advertiser.advertise(printer);
  news();
  browser.resolve(printer.ptr);
  news();
  namesake.stop(printer.ptr);
  EXPECT_THAT(news(), IsEmpty());
}

TEST_F(FennelDiscovery, RepeatsARefusedRecordAndUndoesTheAdvertiseWhileTheRefusalIsFinal) {
  refuseRequest(alice, 3);
  advertiser.advertise(printer);
  EXPECT_THAT(news(), ElementsAre(added(printer.ptr), added(printer.txt)));
  advertiser.stop(printer.ptr);
  news();

  // One of the three records is always refused.
  alice.radio().refuse(
      {.status = platform::errors::invalidArgument, .number = Request::fennelPeerServiceRequest, .every = 3});
  advertiser.advertise(printer);
  EXPECT_THAT(news(), IsEmpty());
  EXPECT_FALSE(holdsRecordsOfAlice());
  alice.radio().stopRefusing();
  simulation.runFor(30s);
  EXPECT_THAT(news(), testing::IsSupersetOf({added(printer.ptr), added(printer.txt)}));
}

TEST_F(FennelDiscovery, TriesAgainWhenADriverThatWasBusyAtFirstHasNoRoom) {
  const auto refuseWith = [&](std::int32_t status) {
    alice.radio().stopRefusing();
    alice.radio().refuse({.status = status, .number = Request::fennelPeerServiceRequest});
  };
  refuseWith(platform::errors::busy);
  advertiser.advertise(printer);
  simulation.runFor(1s);
  refuseWith(platform::errors::noSpace);
  simulation.runFor(4s);
  alice.radio().stopRefusing();
  EXPECT_THAT(news(), ElementsAre(added(printer.ptr), added(printer.txt)));
}

TEST_F(FennelDiscovery, KeepsTheOldTXTRecordWhileTheNewOneIsRefusedAndWithdrawsWhatItCan) {
  advertiser.advertise(printer);
  news();
  refuseRequest(alice, 2, platform::errors::noSpace);
  const DNSRecords::TXT newText{printer.ptr, {1, 'b'}};
  advertiser.start(newText);
  Node carol{simulation, "carol"};
  SonarService newcomer{carol};
  newcomer.start(printer.ptr.identifier);
  simulation.runFor(9s);
  EXPECT_THAT(newcomer.takeEvents(), ElementsAre(added(printer.ptr), added(printer.txt)));
  EXPECT_THAT(news(), ElementsAre(removed(printer.txt), added(newText)));

  refuseRequest(alice, 1);
  advertiser.stop(printer.ptr);
  EXPECT_THAT(news(), ElementsAre(removed(newText), removed(printer.ptr)));
  EXPECT_FALSE(holdsRecordsOfAlice());
}

TEST_F(FennelDiscovery, OffersATextThatHadNoRoomWhenTheClientChoseItAgain) {
  const DNSRecords::TXT first{printer.ptr, {1, 'b'}}, second{printer.ptr, {1, 'c'}};
  const auto changeText = [&](const DNSRecords::TXT& text, std::int32_t refusal) {
    alice.radio().stopRefusing();
    alice.radio().refuse({.status = refusal, .number = Request::fennelPeerServiceRequest});
    advertiser.start(text);
    simulation.runFor(500ms);
  };
  advertiser.advertise(printer);
  news();
  changeText(first, platform::errors::busy);
  changeText(second, platform::errors::noSpace);
  changeText(first, platform::errors::noSpace);
  alice.radio().stopRefusing();
  simulation.runFor(10s);
  EXPECT_THAT(news(), testing::Contains(added(first)));
}

/// All services of a machine share one frame, which a long text fills.
SonarInstance withText(SonarInstance instance, std::size_t size) {
  instance.txt.userInfo = ByteString(size, 'x');
  return instance;
}

TEST_F(FennelDiscovery, OffersWhatHadNoRoomOnceAnotherServiceHasEnded) {
  const auto plotter = withText(SonarInstance{"Plotter"}, 3200), inkjet = withText(SonarInstance{"Inkjet"}, 400);
  const auto longer = withText(printer, 400);
  advertiser.advertise(printer);
  advertiser.advertise(plotter);
  news();
  advertiser.start(longer.txt);
  advertiser.advertise(inkjet);
  simulation.runFor(20s);
  EXPECT_THAT(news(), IsEmpty());
  advertiser.stop(plotter.ptr);
  simulation.runFor(10s);
  EXPECT_THAT(news(), testing::IsSupersetOf({removed(printer.txt), added(longer.txt), added(inkjet.ptr)}));
}

TEST_F(FennelDiscovery, OffersWhatARecreatedInterfaceHadNoRoomForOnceAnotherServiceHasEnded) {
  const auto plotter = withText(SonarInstance{"Plotter"}, 1800), inkjet = withText(SonarInstance{"Inkjet"}, 1800);
  alice.radio().removeInterface(Role::fennel);
  news();
  for (const auto& instance : {plotter, inkjet}) advertiser.advertise(instance);
  alice.radio().restoreInterface(Role::fennel);
  const auto first = news();
  const bool isPlotterFirst = std::ranges::find(first, added(plotter.ptr)) != first.end();
  EXPECT_THAT(first, testing::SizeIs(2));
  advertiser.stop((isPlotterFirst ? plotter : inkjet).ptr);
  simulation.runFor(10s);
  EXPECT_THAT(news(), testing::Contains(added((isPlotterFirst ? inkjet : plotter).ptr)));
}

TEST_F(FennelDiscovery, AnswersForAHostByItsAnnouncedNameAndReportsItsLoss) {
  const auto address = AAAA::forPeer("attic", addressOf(alice));
  advertiser.start(DNSRecords::ARPA{"attic", {}});
  advertiser.start(DNSRecords::ARPA{"attic", address.address});
  advertiser.stop(DNSRecords::ARPA{"attic", {}});  // The host keeps its name under the new address.
  advertiser.advertise(printer);
  news();
  browser.start(BrowseHost{RecordType::AAAA, "cellar"});
  browser.start(BrowseHost{RecordType::A, "attic"});
  browser.start(address.host());
  EXPECT_THAT(news(), ElementsAre(added(address)));

  browser.resolve(printer.ptr);
  news();
  browser.start(address.host());
  EXPECT_THAT(news(), ElementsAre(added(address)));
  SonarService withoutDatapath{bob};
  withoutDatapath.start(address.host());
  EXPECT_THAT(news(withoutDatapath), ElementsAre(added(address)));

  bob.radio().losePeer(addressOf(alice).address);
  EXPECT_THAT(news(), ElementsAre(removed(printer.srv), removed(address), removed(printer.txt), removed(printer.ptr),
                                  SonarService::eventText(SonarService::EventType::lostPeer, address)));
}

TEST_F(FennelDiscovery, GivesEverythingToARecreatedInterfaceAndRepeatsWhatItRefuses) {
  advertiser.start(DNSRecords::ARPA{"attic", {}});
  advertiser.advertise(printer);
  news();
  const platform::LogCapture log;
  alice.radio().removeInterface(Role::fennel);
  simulation.runFor(30s);
  news();
  alice.radio().restoreInterface(Role::fennel);
  EXPECT_THAT(news(), ElementsAre(added(printer.ptr), added(printer.txt)));
  browser.start(BrowseHost{RecordType::AAAA, "attic"});
  EXPECT_THAT(news(), ElementsAre(added(AAAA::forPeer("attic", addressOf(alice)))));

  bob.radio().removeInterface(Role::fennel);
  refuseRequest(bob, 1);
  news();
  bob.radio().restoreInterface(Role::fennel);
  EXPECT_THAT(news(), testing::IsSupersetOf({added(printer.ptr), added(printer.txt)}));

  refuseRequest(bob, 1, platform::errors::invalidArgument);
  withEngine(bob, &FennelDiscoveryEngine::reregisterAllServices);
  EXPECT_THAT(news(), testing::IsSupersetOf({removed(printer.txt), removed(printer.ptr)}));
  EXPECT_TRUE(log.contains("Failed to recover browses: [_ipp._tcp.local], advertises: []"));
  simulation.runFor(50s);
  EXPECT_THAT(news(), testing::IsSupersetOf({added(printer.ptr), added(printer.txt)}));
}

TEST_F(FennelDiscovery, RaisesALinkThatWasTakenDownWheneverOneServiceIsLeft) {
  const auto linkStateAfter = [&](const auto& change) {
    withEngine(bob,
               [](auto& engine) { engine.fennelInterface().driver().setLinkState(WiFiInterfaceLinkState::linkDown); });
    change();
    news();
    std::optional<WiFiInterfaceLinkState> state;
    withEngine(bob, [&](auto& engine) { state = engine.fennelInterface().driver().linkState(); });
    return state;
  };
  EXPECT_EQ(linkStateAfter([&] { browser.advertise(printer); }), WiFiInterfaceLinkState::linkDown);
  EXPECT_EQ(linkStateAfter([&] { browser.stop(printer.ptr); }), WiFiInterfaceLinkState::linkUp);
}

TEST_F(FennelDiscovery, AcceptsAnAdvertiseWhileTheInterfaceIsAway) {
  alice.radio().removeInterface(Role::fennel);
  news();
  advertiser.advertise(printer);
  news();
  alice.radio().restoreInterface(Role::fennel);
  EXPECT_THAT(news(), ElementsAre(added(printer.ptr), added(printer.txt)));
}

TEST_F(FennelDiscovery, AcceptsAnAdvertiseWhoseInterfaceHasJustGone) {
  withEngine(alice, [&](auto& engine) {
    alice.radio().removeInterface(Role::fennel);  // The daemon learns of this only later.
    engine.createAdvertise(printer.ptr, printer.txt, printer.srv);
  });
  news();
  alice.radio().restoreInterface(Role::fennel);
  EXPECT_THAT(news(), ElementsAre(added(printer.ptr), added(printer.txt)));
}

TEST_F(FennelDiscovery, TakesItsServicesOffTheAirWhenTheDaemonIsTerminated) {
  advertiser.advertise(printer);
  news();
  platform::SignalSource::send(platform::Signal::terminate, alice.daemon());
  simulation.runFor(10s);
  EXPECT_THAT(news(), testing::AllOf(testing::Contains(removed(printer.ptr)),
                                     testing::Not(testing::Contains(added(printer.ptr)))));
}

TEST_F(FennelDiscovery, LeavesAPeerToNANOnlyIfBothSidesMigrate) {
  bystander.start(printer.ptr.identifier);
  simulation.settle();
  for (auto* node : {&alice, &bob}) {
    withEngine(*node, [&](FennelDiscoveryEngine& engine) {
      auto& peer = engine.fennelInterface().peers().update({}, {.macAddress = {{2, 0, 0, 0, 0, 1}}}).peer;
      peer.serviceParameter = {.flags = {FennelActionFrame::ServiceParameter::Flag::wifiAwareMigration}};
      peer.advertisedServices.insert({.instanceID = 1, .service = printer.ptr, .datapathInfo = printer.srv});
      engine.peerServicesUpdated(peer, {});
    });
  }
  EXPECT_THAT(news(bystander), ElementsAre(added(printer.ptr)));
  EXPECT_THAT(news(), IsEmpty());

  // A browse that starts later finds the same.
  for (auto* service : {&advertiser, &browser}) service->start(printer.ptr.identifier);
  EXPECT_THAT(news(advertiser), ElementsAre(added(printer.ptr)));
  EXPECT_THAT(news(), IsEmpty());
}

TEST_F(FennelDiscovery, TellsOnlyTheBrowseForAssistedDiscoveryOfItsStart) {
  SonarService assisted{bob};
  assisted.start(DNSRecords::Identifier::skiffd);
  news();
  hopkit::FennelServiceDiscoveryManager manager{bob.client.queue};
  manager.setTrafficRegistration({hopkit::services::assistedDiscovery, addressOf(alice).macAddressObject()});
  EXPECT_THAT(news(assisted), ElementsAre("add"));
  EXPECT_THAT(news(), IsEmpty());
}

}  // namespace
}  // namespace peerlink
