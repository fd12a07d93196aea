// The whole way from the daemon's driver object through device, library and radio to the air, and back as events.

#include <deque>
#include <filesystem>
#include <typeindex>

#include <gmock/gmock.h>

#include "PeerFabric/Driver/DriverEvent.h"
#include "PeerFabric/Fennel/FennelPeer.h"
#include "PeerFabric/MorvaneDevice/MorvaneDevice.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "PeerFabric/WlanCtlDriver/WlanCtlDriver.h"
#include "platform/log/Log.h"
#include "platform/queue/Condition.h"
#include "platform/queue/Random.h"
#include "platform/queue/Simulation.h"
#include "standins/radio/Air/Air.h"
#include "standins/radio/VirtualRadio.h"
#include "testing/Seeds.h"

namespace peerlink {
namespace {

using platform::drvbus::Request;
using standins::radio::RadioConfiguration, standins::radio::Role, standins::radio::SimulatedAir,
    standins::radio::VirtualRadio;
using testing::ElementsAre;
using testing::SizeIs;

// Tests that use several services add the same offset to both IDs, so service 2 is published as 3
// and subscribed to as 103.
constexpr std::uint8_t publishID = 1, subscribeID = 101;
constexpr std::uint16_t servicePort = 7000;

NANServiceName named(const std::string& text) { return NANServiceName::validate(text).value(); }

// Fills all 32 bytes of the key with one value, so equal arguments give equal keys and different
// ones make a secure datapath fail.
NANDatapath::SecurityConfiguration keyOf(std::uint8_t fill) { return {.key = *NANPMK::fromData(ByteString(32, fill))}; }

/// A machine whose program drives one link of its radio, keeps all events and says yes to every datapath.
class Node {
 public:
  // Members are initialized in the order of their declaration, whatever the order here: the
  // process needs the machine, the queue is looked up inside the process, and the radio starts on
  // that queue.
  Node(platform::World& world, WiFiInterfaceRole role, const RadioConfiguration& configuration,
       platform::Process::Identity identity = {"/peerlinkd"})
      : machine_{world, "node"},
        process_{machine_, std::move(identity)},
        queue_{process_.run([&] { return mainQueueForRole(role); })},
        radio{queue_.runAndWait([&] { return &VirtualRadio::start(configuration); })} {
    // The driver is set up on the link's queue, where `handle` expects its events. Monitoring
    // starts before the link comes up, so that the events of coming up are kept too.
    queue_.runAndWait([&] {
      const auto infrastructure = makeInfrastructureDriver<WlanCtlDriver>(MorvaneDevice::make());
      const auto driver = infrastructure->createVirtualInterface(role);
      process_.keep(infrastructure);
      process_.keep(driver);
      driver_ = driver.get();
      driver->startMonitoringEvents([this](const DriverEvent& event) { handle(event); });
      driver->setLinkState(WiFiInterfaceLinkState::linkUp);
      if (role == WiFiInterfaceRole::nanManagement) driver->setNANEnabled(true);
      address = driver->macAddress().value();
    });
    // Recording begins after the set-up, so `expectAnOutcomeForEveryRequest` works from requests
    // made later on.
    radio->recordRequests();
  }
  // The process ends before any member is destroyed, because the event handler it runs uses the
  // mutex, the event list and the queue of this object.
  ~Node() { process_.kill(); }

  /// Does `work(driver)` on the link's queue, and once more when the driver refuses.
  template <class F>
  auto call(F work) {
    return queue_.runAndWait([&] { return insist(work); });
  }

  // The port and the blob let a peer's test recognize this service: the blob repeats the ID and
  // comes with discovery, while the port comes with the answer to a datapath request.
  void publish(const std::string& service, std::uint8_t id = publishID) {
    NANPublish::Settings settings{id, named(service)};
    settings.datapathConfiguration.serviceSpecificInfo.port = servicePort;
    call([&](RadioDriver& driver) { driver.publish(NANPublish::Configuration{settings, {.blob = ByteString{id}}}); });
  }

  void subscribe(const std::string& service, std::uint8_t id = subscribeID) {
    call([&](RadioDriver& driver) { driver.subscribe({.instanceID = id, .serviceName = named(service)}); });
  }

  void requestDatapath(const Node& responder, std::uint8_t id,
                       std::optional<NANDatapath::SecurityConfiguration> security = {}) {
    // The datapath's ID also serves as the initiator's port, so a responder that sees port 5 has
    // received the request for datapath 5.
    call([&](RadioDriver& driver) {
      driver.requestDatapath({.instanceID = id,
                              .initiatorDataAddress = address,
                              .initiatorSubscribeID = subscribeID,
                              .serviceName = named("chat"),
                              .responderPublishID = publishID,
                              .responderManagementAddress = responder.address,
                              .serviceType = NANDatapath::ServiceType::lowLatency,
                              .serviceSpecificInfo = {.port = id},
                              .securityConfiguration = security});
    });
  }

  // Copies out all events of one type since the start, including those that `next` has already
  // returned, and leaves the positions of `next` alone.
  template <class Event>
  std::vector<Event> events() {
    const std::lock_guard lock{mutex_};
    std::vector<Event> found;
    for (const auto& event : events_) {
      if (const auto* wanted = event.as<Event>()) found.push_back(*wanted);
    }
    return found;
  }

  /// The first such event that has not been asked for before. It ends the test when none comes.
  template <class Event>
  Event next(const std::function<bool(const Event&)>& isWanted = {}) {
    // Each event type has its own position, so waiting for one type does not use up events of
    // another. A test may therefore ask for different types in an order other than that of their
    // arrival.
    auto& position = positions_[typeid(Event)];
    std::unique_lock lock{mutex_};
    const auto hasCome = [&] {
      // The scan resumes where it stopped, so each event is shown to `isWanted` once, and one that
      // it turns down is not offered again by later calls. The position stays on a match until the
      // return statement steps past it.
      for (; position < events_.size(); ++position) {
        if (const auto* event = events_[position].as<Event>(); event && (!isWanted || isWanted(*event))) return true;
      }
      return false;
    };
    if (!changed_.waitUntil(lock, now() + 40s, hasCome))
      throw std::runtime_error{"no " + platform::shortTypeName(typeid(Event))};
    return *events_[position++].as<Event>();
  }

  // Compares the requests that the radio accepted, those with status 0, with the events that
  // answer them. A refused request owes no event, so a retry after a refusal counts once.
  void expectAnOutcomeForEveryRequest() {
    const auto requests = radio->requests();
    const auto accepted = [&](Request number) {
      return std::ranges::count_if(requests, [&](const auto& one) { return one.number == number && one.status == 0; });
    };
    EXPECT_THAT(events<NANPublishTerminatedEvent>(), SizeIs(accepted(Request::nanCancelPublish)));
    EXPECT_THAT(events<NANSubscribeTerminatedEvent>(), SizeIs(accepted(Request::nanCancelSubscribe)));
    EXPECT_THAT(events<NANFollowUpTransferCompleteEvent>(), SizeIs(accepted(Request::nanFollowUp)));
    EXPECT_THAT(events<NANOOBActionFrameTrasmitStatus>(), SizeIs(accepted(Request::nanOutOfBandActionFrame)));
    // Only a lower bound holds here, because a datapath can also end through the peer, a key
    // mismatch or a timeout, without a terminate request to this radio.
    EXPECT_THAT(events<NANDataTerminationEvent>(), SizeIs(testing::Ge(accepted(Request::nanDatapathTerminate))));
  }

 private:
  // Tries once more after a refusal, and an error of the second try reaches the caller. As the
  // tests refuse at most every second request, the immediate repetition of a single request gets
  // through.
  template <class F>
  std::invoke_result_t<F, RadioDriver&> insist(F work) {
    try {
      return work(*driver_);
    } catch (const WiFiError&) {
      return work(*driver_);
    }
  }

  void handle(const DriverEvent& event) {
    queue_.assertCurrent();
    // The answer goes out before the lock is taken, so the driver is not called with the mutex
    // held. It also precedes the storing of the event, so a test that sees the request knows that
    // the answer has been attempted.
    if (const auto* asked = event.as<NANDataHostAssistRequest>()) accept(*asked);
    const std::lock_guard lock{mutex_};
    events_.push_back(event);
    changed_.notifyAll();
  }

  void accept(const NANDataHostAssistRequest& asked) {
    // The responder has just one key, `keyOf(1)`. A request made with `keyOf(2)` is accepted here
    // all the same and fails later, when the keys turn out to differ.
    const bool isSecure = asked.reason == NANDataHostAssistRequest::Reason::ndiAndPMKMissing;
    try {
      insist([&](RadioDriver& driver) {
        driver.respondToDatapath({.instanceID = asked.datapathID,
                                  .publishID = asked.publishID,
                                  .initiatorManagementAddress = asked.initiatorManagementAddress,
                                  .initiatorDataAddress = asked.initiatorDataAddress,
                                  .responderManagementAddress = address,
                                  .responderDataAddress = address,
                                  .serviceName = named("chat"),
                                  .dialogToken = 1,
                                  .status = NANDatapath::Status::accepted,
                                  .securityConfiguration = isSecure ? std::optional{keyOf(1)} : std::nullopt});
      });
    } catch (const WiFiError&) {  // the radio is in a reset, and the datapath will time out
    }
  }

  std::mutex mutex_;
  platform::Condition changed_;
  // Only grows: `positions_` holds indexes into it, which erasing an event would shift.
  std::vector<DriverEvent> events_;
  std::map<std::type_index, std::size_t> positions_;
  platform::Machine machine_;
  platform::Process process_;
  const SerialQueue queue_;
  // Not owned. The process keeps the driver alive, so the pointer must not be used after `kill`.
  RadioDriver* driver_ = nullptr;

 public:
  // Declared after the queue because its initializer runs on that queue.
  VirtualRadio* const radio;
  WiFiAddress address;
};

/// From discovery to the end of a secure datapath and of the services.
void converse(Node& publisher, Node& subscriber) {
  // The steps build on one another: discovery precedes the follow-up and the datapath, and the
  // out-of-band frame is sent while the datapath stands. The services are cancelled last, after
  // both ends have reported the datapath's end.
  publisher.publish("chat");
  // The capital letter is deliberate: discovery has to succeed although the two spellings differ
  // in case.
  subscriber.subscribe("Chat");
  const auto result = subscriber.next<NANDiscoveryResultEvent>();
  EXPECT_EQ(result.publisherAddress, publisher.address);
  const auto* extension = NANAttribute::first<NANAttribute::ServiceDescriptorExtension>(result.attributes);
  ASSERT_NE(extension, nullptr);
  EXPECT_EQ(extension->serviceInfo.value().genericServiceProtocol().value().blob, ByteString{publishID});
  EXPECT_EQ(publisher.next<NANPublishRepliedEvent>().subscribeID, subscribeID);
  EXPECT_EQ(subscriber.next<NANBeaconEvent>().metadata.rssi, result.rssi);

  const NANGenericServiceProtocol message{.blob = ByteString(2000, 7)};
  const auto bytes =
      NANServiceInfo::fromGenericServiceProtocol(message, NANGenericServiceProtocol::AttributeFilter::all)
          .encoded()
          .value();
  subscriber.call(
      [&](RadioDriver& driver) { driver.transmitFollowUp(bytes, subscribeID, publisher.address, publishID); });
  EXPECT_EQ(publisher.next<NANFollowUpReceivedEvent>().genericServiceProtocol(), message);
  EXPECT_EQ(subscriber.next<NANFollowUpTransferCompleteEvent>().status, NANTransferCompleteStatus::success);

  // Reads the port out of a datapath message's attributes, or nothing when the extension is
  // absent. In the request it is the initiator's, here 5, and in the response the publisher's,
  // 7000.
  const auto portIn = [](const NANAttribute::List& attributes) {
    const auto* step = NANAttribute::first<NANAttribute::DatapathExtension>(attributes);
    return step != nullptr ? step->serviceInfo.value().genericServiceProtocol().value().port : std::nullopt;
  };
  // The same key as in `accept`, so the handshake succeeds: the publisher sees the request, the
  // subscriber the response, the publisher the confirmation, and then both report the datapath as
  // established.
  subscriber.requestDatapath(publisher, 5, keyOf(1));
  EXPECT_EQ(portIn(publisher.next<NANDataRequestReceivedEvent>().attributes), 5);
  EXPECT_EQ(portIn(subscriber.next<NANDataResponseReceivedEvent>().attributes), servicePort);
  EXPECT_EQ(publisher.next<NANDataConfirmReceivedEvent>().status, NANDatapath::Status::accepted);
  // Both ends must report an identical event, so the subscriber's address comes first on either
  // side, as that of the initiator.
  const NANDataEstablishedEvent established{5, subscriber.address, NANDatapath::DatapathType::unicast,
                                            publisher.address};
  for (auto* node : {&publisher, &subscriber}) EXPECT_EQ(node->next<NANDataEstablishedEvent>(), established);

  NANGenericServiceProtocol keepAlive;
  // A datapath is identified by its ID together with the initiator's address, since two initiators
  // could choose the same number.
  keepAlive.setKeepAliveDatapathIdentifiers({{5, subscriber.address}});
  const auto frame = NANActionFrame::vendorSpecific(true, keepAlive);
  publisher.call([&](RadioDriver& driver) {
    driver.transmitOutOfBandActionFrame(frame, publisher.address, subscriber.address, {}, {});
  });
  EXPECT_EQ(subscriber.next<NANOOBActionFrameReceivedEvent>().actionFrame, frame);
  EXPECT_EQ(publisher.next<NANOOBActionFrameTrasmitStatus>().result, NANOOBActionFrameTrasmitStatus::Result::success);
  EXPECT_GT(subscriber.call([&](RadioDriver& driver) { return driver.dataSessionStatistics(publisher.address); })
                .packetsOn5GCount,
            0);

  publisher.call([&](RadioDriver& driver) { driver.terminateDatapath(5, subscriber.address); });
  // One side terminates, yet both must report the end of datapath 5.
  for (auto* node : {&publisher, &subscriber}) EXPECT_EQ(node->next<NANDataTerminationEvent>().datapathID, 5);
  subscriber.next<NANEventMetricsMetrics>();
  publisher.call([](RadioDriver& driver) { driver.cancelPublish(publishID); });
  subscriber.call([](RadioDriver& driver) { driver.cancelSubscribe(subscribeID); });
  EXPECT_EQ(publisher.next<NANPublishTerminatedEvent>().publishID, publishID);
  EXPECT_EQ(subscriber.next<NANSubscribeTerminatedEvent>().subscribeID, subscribeID);
}

/// The seed decides the order of the tasks, the loss on the air, and the paths of requests and events.
class RadioScenario : public testing::TestWithParam<std::uint64_t> {
 protected:
  // The loss is 0, 5 or 10 percent. Seed 7, for example, gives 7 % 3 = 1 and thus 5 percent.
  RadioScenario() { SimulatedAir::current().loss = 0.05 * static_cast<double>(seed % 3); }

  Node& add(WiFiInterfaceRole role = WiFiInterfaceRole::nanManagement) {
    // The three low bits choose the paths. With seed 5 the first node has 101 in binary, a Fennel
    // interface and an event pipe, and the second has 110, the user client and an event pipe. Two
    // nodes added in a row differ in the lowest bit.
    const auto paths = seed + nodes.size();
    return nodes.emplace_back(simulation, role,
                              RadioConfiguration{.hasFennelInterface = (paths & 1) != 0,
                                                 .prefersUserClient = (paths & 2) != 0,
                                                 .offersEventPipe = (paths & 4) != 0});
  }

  void TearDown() override {
    // The first second lets outstanding outcomes arrive before they are counted. The second one
    // lets the deleted interfaces wind down, after which an alarm still pending would be a
    // leftover.
    simulation.runFor(1s);
    for (auto& node : nodes) {
      node.expectAnOutcomeForEveryRequest();
      node.call([](RadioDriver& driver) { driver.deleteVirtualInterface(); });
    }
    simulation.runFor(1s);
    EXPECT_EQ(simulation.pendingAlarms(), 0U);
    EXPECT_FALSE(log.contains("Failed to parse event"));
  }

  // The order of these members matters: the seed initializes the simulation, and the nodes are
  // destroyed first, while the simulation and the log still exist. A deque keeps the references
  // from `add` valid as more nodes come.
  const std::uint64_t seed = GetParam();
  platform::Simulation simulation{seed};
  platform::LogCapture log;
  std::deque<Node> nodes;
};
INSTANTIATE_TEST_SUITE_P(Seeds, RadioScenario, seeds(16));

TEST_P(RadioScenario, TwoRadiosConverse) {
  auto &alice = add(), &bob = add();
  converse(alice, bob);

  bob.requestDatapath(alice, 6, keyOf(2));
  for (auto* node : {&alice, &bob}) {
    EXPECT_EQ(node->next<NANDataTerminationEvent>().datapathID, 6) << "the keys differ";
    // The one established datapath is that of `converse`. The attempt with the wrong key must not
    // add a second.
    EXPECT_THAT(node->events<NANDataEstablishedEvent>(), SizeIs(1));
  }
}

TEST_P(RadioScenario, TheDriverRefusesEveryNthRequest) {
  auto &alice = add(), &bob = add();
  // Alice's radio refuses every second to fifth request and Bob's every second to fourth. With
  // seed 7 that is every fifth and every third. The smallest value is 2, because with 1 the
  // repetition in `insist` would be refused as well.
  alice.radio->refuse({.status = platform::errors::busy, .every = 2 + seed % 4});
  bob.radio->refuse({.status = platform::kernel::noMemory, .every = 2 + seed % 3});
  converse(alice, bob);
}

TEST_P(RadioScenario, TenRadiosFindEachOthersServices) {
  constexpr std::size_t radios = 10, services = 3;
  while (nodes.size() < radios) {
    auto& node = add();
    for (std::uint8_t i = 0; i < services; ++i) {
      node.publish(fmt::format("service{}", i), publishID + i);
      node.subscribe(fmt::format("service{}", i), subscribeID + i);
    }
  }
  simulation.runFor(12s);

  std::set<WiFiAddress> clusters;
  for (auto& node : nodes) {
    std::set<std::pair<WiFiAddress, int>> found;
    for (const auto& result : node.events<NANDiscoveryResultEvent>()) {
      // Both IDs were raised by the same offset, so equal differences show that a result belongs
      // to the service that was asked for.
      EXPECT_EQ(result.subscribeID - subscribeID, result.publishID - publishID);
      found.emplace(result.publisherAddress, result.publishID);
    }
    // The set merges repeated results. Each node must find 3 services on each of the 9 others, 27
    // pairs in all, and none of its own.
    EXPECT_THAT(found, SizeIs((radios - 1) * services));
    // Clusters may merge on the way, so the last change counts, and all ten nodes must end in the
    // same one.
    clusters.insert(node.events<NANClusterChangeEvent>().back().clusterID);
  }
  EXPECT_THAT(clusters, SizeIs(1));
}

TEST_P(RadioScenario, TheSubscribersFilterSilencesAPublisherUntilThatHasNews) {
  auto &known = add(), &other = add(), &subscriber = add();
  for (auto* node : {&known, &other}) node->publish("chat");
  simulation.runFor(25s);
  const NANBloomFilter::Generator heard{{known.address},
                                        61};  // an odd size, in which two addresses hardly ever collide
  // The filter holds the address of `known` alone. That publisher must stay silent while `other`,
  // with the same service, is still reported.
  subscriber.call([&](RadioDriver& driver) {
    driver.subscribe({.instanceID = subscribeID, .serviceName = named("chat"), .bloomFilter = heard.generate()});
  });
  simulation.runFor(20s);
  EXPECT_THAT(subscriber.events<NANDiscoveryResultEvent>(),
              testing::AllOf(testing::Not(testing::IsEmpty()),
                             testing::Each(testing::Field(&NANDiscoveryResultEvent::publisherAddress, other.address))));

  // A new publish ID is news, so this result must arrive although the filter still contains the
  // publisher's address.
  known.publish("chat", 2);
  subscriber.next<NANDiscoveryResultEvent>([](const auto& result) { return result.publishID == 2; });
}

TEST_P(RadioScenario, AChipResetsInTheMiddleOfADatapath) {
  auto &alice = add(), &bob = add();
  bob.requestDatapath(alice, 1);
  for (auto* node : {&alice, &bob}) node->next<NANDataEstablishedEvent>();
  simulation.runFor(
      1s);  // A frame that is still being repeated would hold the next request back until after the reset.

  // An even seed resets the responder and an odd one the initiator. The delay below is half the
  // seed, rounded down, so seeds 6 and 7 try both victims at the same 3 ms.
  auto& victim = seed % 2 == 0 ? alice : bob;
  auto& other = seed % 2 == 0 ? bob : alice;
  bob.requestDatapath(alice, 2, keyOf(1));
  simulation.runFor(std::chrono::milliseconds{seed / 2});  // from before the request arrives to after the confirmation
  victim.radio->reset();
  EXPECT_EQ(victim.next<WatchdogResetStatus>(), WatchdogResetStatus::inProgress);
  EXPECT_EQ(victim.next<WatchdogResetStatus>(), WatchdogResetStatus::complete);
  simulation.runFor(30s);

  // Whoever knew of the secure one is told that it is over, unless its own reset has said so.
  const bool knewOfIt = &other == &bob || other.events<NANDataRequestReceivedEvent>().size() == 2;
  // The initiator knew of the secure datapath from the start, the responder only once its second
  // request event had come, the first being that of datapath 1. The plus sign turns the flag into
  // the expected count, 0 or 1.
  EXPECT_THAT(other.events<NANDataTerminationEvent>(), SizeIs(+knewOfIt));
  for (auto* node : {&alice, &bob}) {
    for (const auto& ended : node->events<NANDataTerminationEvent>()) EXPECT_EQ(ended.datapathID, 2);
  }
  // One or two by now, depending on whether the secure datapath was established before the reset.
  // Using ID 2 again shows that nothing left of the old datapath blocks a new one.
  const auto before = alice.events<NANDataEstablishedEvent>().size();
  bob.requestDatapath(alice, 2, keyOf(1));
  simulation.runFor(2s);
  EXPECT_THAT(alice.events<NANDataEstablishedEvent>(), SizeIs(before + 1));
}

TEST_P(RadioScenario, AnInterfaceGoesAndComesBack) {
  auto &alice = add(), &bob = add();
  // Of sixteen consecutive seeds, half unplug the whole radio and half remove only the NAN
  // interface. Both must look the same to the daemon.
  const bool isWholeRadio = seed % 16 < 8;
  for (int round = 0; round < 2; ++round) {
    isWholeRadio ? alice.radio->unplug() : alice.radio->removeInterface(Role::nan);
    if (seed % 5 != 0) {  // else it is back before the daemon has noticed
      simulation.runFor(1s);
      // The repetition in `insist` does not help here, as the interface is still gone at the
      // second try.
      EXPECT_THROW(alice.publish("chat"), WiFiError);
    }
    isWholeRadio ? alice.radio->plugIn() : alice.radio->restoreInterface(Role::nan);
    EXPECT_EQ(alice.next<WatchdogResetStatus>(), WatchdogResetStatus::interfaceRemoved);
    EXPECT_EQ(alice.next<WatchdogResetStatus>(), WatchdogResetStatus::interfaceRecreated);
    // The recreated interface starts with NAN off, so it has to be enabled again before the next
    // round or the conversation.
    EXPECT_EQ(alice.call([](RadioDriver& driver) { return driver.isNANEnabled(); }), false);
    alice.call([](RadioDriver& driver) { driver.setNANEnabled(true); });
  }
  converse(alice, bob);
}

TEST_P(RadioScenario, FennelPeersLearnServicesTrafficAndLoss) {
  using namespace DNSRecords;
  using Option = FennelActionFrame::UnicastMasterIndicationOptions;
  auto &alice = add(WiFiInterfaceRole::fennel), &bob = add(WiFiInterfaceRole::fennel);
  const auto request = [](Node& node, bool isAdding, const DNSRecord& record) {
    node.call([&](RadioDriver& driver) { driver.sendServiceRequest(isAdding, keyData(record), valueData(record)); });
  };
  FennelPeer seen{alice.address};
  // Feeds Alice's frames into `seen` one after another until the condition holds. `next` shows
  // each frame to this function once, so none is applied twice. It runs under Bob's mutex, so the
  // condition must not call `events` or `next` on him.
  const auto hearUntil = [&](auto holds) {
    bob.next<FennelActionFrameEvent>([&](const auto& event) {
      seen.update(event.frame, event.header);
      return holds();
    });
  };

  alice.radio->configure([](auto& configuration) { configuration.networks = {{"home", {2, 1}, 36}}; });
  alice.radio->join("home");
  const PTR room{"Living Room", Identifier::vidcast}, printer{"Printer", {"_print", Layer3Protocol::udp}};
  // The text is one entry behind its length byte: 3, then the three characters of a=1.
  const TXT text{room, {3, 'a', '=', '1'}};
  const SRV roomHost{room, 7000, "alice", 1, 2}, printerHost{printer, 631, "alice"};
  request(bob, true, Identifier::vidcast);
  // Six records make two services: the room has a PTR, a TXT and an SRV record, the printer a PTR
  // and an SRV record, and the ARPA record names the host of both.
  for (const auto& record : std::vector<DNSRecord>{room, text, roomHost, printer, printerHost, ARPA{"alice", {}}}) {
    request(alice, true, record);
  }
  bob.next<FennelUpdatedStateEvent>();
  EXPECT_THAT(bob.call([](RadioDriver& driver) { return driver.channelSequence(); }), SizeIs(16));
  hearUntil([&] { return seen.advertisedServices.size() == 2; });
  EXPECT_EQ(seen.advertisedServices.begin()->advertisementInfo, text);
  EXPECT_EQ(seen.advertisedServices.begin()->datapathInfo, roomHost);
  EXPECT_EQ(seen.advertisedServices.rbegin()->datapathInfo, printerHost);
  EXPECT_EQ(seen.arpa.value().hostname, "alice");
  EXPECT_EQ(seen.countryCode(), alice.call([](RadioDriver& driver) { return driver.countryCode(); }));
  EXPECT_EQ(seen.dataPathStateParameter.value().infraChannel, Channel{36});
  EXPECT_TRUE(seen.supportsSimultaneousDualBand() && seen.electionParameter && seen.synchronizationParameter &&
              seen.version);

  const std::tuple<const char*, Option, Option> streams[] = {
      {hopkit::services::vidcast, Option::realtimeVidcastStart, Option::realtimeVidcastStop},
      {hopkit::services::tandem, Option::tandemStart, Option::tandemStop},
      {hopkit::services::mpRemoteCamera, Option::mpRemoteCameraStart, Option::mpRemoteCameraStop},
      {hopkit::services::deskspan, Option::deskspanStart, Option::deskspanStop},
      {hopkit::services::realTimeMode, Option::realtimeStartRequest, Option::realtimeStopRequest},
      {hopkit::services::deviceToDeviceMigration, Option::highThroughputStart, Option::highThroughputStop},
  };
  const auto hearOption = [&](Option option) {
    // Any option ends the wait, so a wrong one fails the comparison below instead of being passed
    // over.
    hearUntil([&] { return seen.dataPathStateParameter->unicastOptions.has_value(); });
    EXPECT_EQ(seen.dataPathStateParameter->unicastOptions, option);
  };
  for (const auto& stream : streams) {
    // Each start is heard before the stop is sent, so that the two cannot merge into one frame.
    // The six streams thus give twelve options in a fixed order.
    for (const bool isActive : {true, false}) {
      alice.call(
          [&](RadioDriver& driver) { driver.registerPeerTraffic({std::get<0>(stream), bob.address}, isActive); });
      hearOption(isActive ? std::get<1>(stream) : std::get<2>(stream));
    }
  }
  alice.call([&](RadioDriver& driver) { driver.setUMITransmitPeer(Option::recovery, bob.address); });
  hearOption(Option::recovery);
  alice.next<FennelVidcastStatisticsEvent>();
  alice.next<FennelLowLatencyStatisticsEvent>();
  EXPECT_GT(alice.call([](RadioDriver& driver) { return driver.statistics(); }).value().txBytes, 0U);

  // Withdrawing the SRV record alone takes the room off the list, although its PTR and TXT records
  // were not withdrawn.
  request(alice, false, roomHost);
  hearUntil([&] { return seen.advertisedServices.size() == 1; });
  // A removal without key and value withdraws everything that is left, here the printer.
  alice.call([](RadioDriver& driver) { driver.sendServiceRequest(false, {}, std::nullopt); });
  hearUntil([&] { return seen.advertisedServices.empty(); });
  EXPECT_EQ(bob.next<FennelLostPeerEvent>().address, alice.address);
}

// Runs on the host's real threads and clock instead of the simulation, so the nodes' locking is
// exercised while timers on another queue use the same drivers.
TEST(LiveRadios, ConverseWhileOtherThreadsAskAndDisturb) {
  // Both nodes get this path and so meet on the same air, while the random part of the name keeps
  // simultaneous runs apart.
  const auto air =
      std::filesystem::temp_directory_path() / fmt::format("air-{:08x}", platform::randomInFullRange<std::uint32_t>());
  const platform::Process::Identity identity{.executable = "/peerlinkd",
                                             .environment = {{"MORVANE_AIR", air}, {"MORVANE_ROOT", air}}};
  {
    Node alice{platform::World::host(), WiFiInterfaceRole::nanManagement, {}, identity};
    // Without an event pipe, Bob's events take another path than Alice's.
    Node bob{platform::World::host(), WiFiInterfaceRole::nanManagement, {.offersEventPipe = false}, identity};
    const auto disturb = [](Node& node) {
      return node.call([&](RadioDriver& driver) {
        // Every 20 ms the Fennel interface goes and comes back and an extra event arrives on the
        // NAN interface. None of this may disturb the conversation, which needs only NAN.
        return platform::Timer{0s, p2pMain(), 20ms, [&node, &driver] {
                                 node.radio->removeInterface(Role::fennel);
                                 EXPECT_TRUE(driver.countryCode());
                                 node.radio->injectEvent(Role::nan, platform::drvbus::Event::countryCodeChanged);
                                 node.radio->restoreInterface(Role::fennel);
                               }};
      });
    };
    auto ofAlice = disturb(alice), ofBob = disturb(bob);
    converse(alice, bob);
    // Only on their own queue do the timers end for good, and the nodes must not end first.
    alice.call([&](RadioDriver&) { p2pMain().runAndWait([&] { ofAlice = {}; }); });
    bob.call([&](RadioDriver&) { p2pMain().runAndWait([&] { ofBob = {}; }); });
  }
  // The inner scope has ended both nodes, so nothing uses the directory any more.
  std::filesystem::remove_all(air);
}

}  // namespace
}  // namespace peerlink
