#include <deque>
#include <list>

#include <gmock/gmock.h>

#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"
#include "frameworks/hopkit/PeerlinkClient.h"
#include "frameworks/hopkit/PeerlinkFennelStateMonitor.h"
#include "frameworks/hopkit/PeerlinkSPITransactionRequestor.h"
#include "peerlinkdCore/FennelDiscovery/FennelDiscoveryEngine.h"
#include "peerlinkdCore/FennelMonitors/StateMonitors.h"
#include "platform/drvbus/FennelRecords.h"
#include "platform/queue/EdgeFaults.h"
#include "platform/queue/Random.h"
#include "standins/radio/Air/Air.h"
#include "standins/radio/Fennel/FennelFrames.h"
#include "testing/FennelNode.h"
#include "testing/Seeds.h"
#include "testing/SonarService.h"

namespace peerlink::fennelCrowd {
namespace {

namespace services = hopkit::services;
using platform::EdgeFault, platform::EdgeFaults;
using standins::radio::Role, standins::radio::SimulatedAir;
using testing::IsEmpty;
using Registration = hopkit::FennelTrafficRegistrationConfiguration;
using Transaction = hopkit::PeerlinkSPITransactionType;

constexpr std::uint8_t homeChannels[] = {36, 149, 44, 6};
constexpr std::size_t programsOnNode = 2;
constexpr const char* registeredServices[] = {services::tandem,       services::tandem,   services::vidcast,
                                              services::remoteCamera, services::deskspan, services::assistedDiscovery};
constexpr Transaction heldTransactions[] = {Transaction::meetwire, Transaction::vidcastSoloMode,
                                            Transaction::fennelMACAddressInUse, Transaction::infraRelayMACAddressInUse};

/// A client of both links, which counts the answers to each of its requests.
struct Program {
  auto expectAnswer() {
    return [&count = answers.emplace_back(0)](const auto&) { ++count; };
  }

  explicit Program(FennelNode& node) : node{node}, client{node} {
    transactions.beginTransaction(Transaction::meetwire, expectAnswer());  // This keeps the node on the air.
  }
  ~Program() { client.process.kill(); }  // The daemon gets no word of it.

  /// Takes a hold, or gives back one that it has asked for. The daemon may have refused or forgotten that one.
  void makeRequest(const WiFiAddress& peer) {
    if (!releases.empty() && randomBelow(5) < 2) {
      std::swap(anyOf(releases), releases.back());
      releases.back()();
      return releases.pop_back();
    }
    const Registration reservation{anyOf(registeredServices)};
    const Registration registration{reservation.uniqueIdentifier,
                                    (randomBelow(8) == 0 ? WiFiAddress::zero : peer).macAddressObject(),
                                    randomBelow(4)};
    const auto transaction = anyOf(heldTransactions);
    switch (randomBelow(14)) {
      case 0:
        traffic.reserveTrafficRegistrations(reservation, expectAnswer());
        return releases.push_back([=, this] { traffic.unreserveTrafficRegistrations(reservation, expectAnswer()); });
      case 1:
        traffic.suspendFennel(expectAnswer());
        return releases.push_back([this] { traffic.resumeFennel(expectAnswer()); });
      case 2:
        transactions.beginTransaction(transaction, expectAnswer());
        return releases.push_back([=, this] { transactions.endTransaction(transaction, expectAnswer()); });
      case 3:
        hopkit::PeerlinkClient{client.queue}.queryFennelPeers(expectAnswer());
        return hopkit::PeerlinkClient{client.queue}.queryVidcastConnectivity(registration.peerAddress, expectAnswer());
      case 4: {
        const SonarInstance printer{fmt::format("printer {}", randomBelow(4))};
        sonar.advertise(printer);
        return sonar.start(printer.ptr.identifier);
      }
      case 5:
        for (int number = 0; number < 4; ++number) sonar.resolve(SonarInstance{fmt::format("printer {}", number)}.ptr);
        return;
      default:
        traffic.setTrafficRegistration(registration, expectAnswer());
        return releases.push_back([=, this] { traffic.clearTrafficRegistration(registration, expectAnswer()); });
    }
  }

  FennelNode& node;
  Node::Client client;
  std::deque<int> answers;
  std::vector<std::function<void()>> releases;
  hopkit::FennelServiceDiscoveryManager traffic{client.queue};
  hopkit::PeerlinkSPITransactionRequestor transactions{client.queue};
  hopkit::PeerlinkFennelStateMonitor monitor{
      client.queue, {.availabilityUpdated = [](const auto&, const auto&) {}}, {anyOf(registeredServices)}};
  SonarService sonar{node, randomBelow(2) == 0 ? SonarService::Link::fennel : SonarService::Link::wiFiAware};
  std::optional<Publication> publication{std::in_place, hopkit::WiFiAwarePublishConfiguration{"chat"}, client.queue};
  std::optional<Subscription> search{std::in_place, hopkit::WiFiAwareSubscribeConfiguration{"chat"}, client.queue};
};

/// Machines on Wi-Fi networks whose channels do not go together, so that Tandem calls for retro mode.
class FennelCrowd : public testing::TestWithParam<std::uint64_t> {
 protected:
  FennelCrowd() {
    const Node::Setup offloadingToNAN{.preferences = {{"enableUserspaceP2POptions", 8}}};
    for (const auto channel : homeChannels) {
      nodes.emplace_back(simulation, fmt::format("node{}", channel), channel, offloadingToNAN);
    }
    for (std::size_t i = 0; i < programsOnNode; ++i) startPrograms();
    simulation.runFor(2s);
  }

  void startPrograms() {
    for (auto& node : nodes) programs.emplace_back(node);
  }

  void enterRetroMode() {
    programs.front().traffic.setTrafficRegistration({services::tandem, nodes[1].fennelAddress().macAddressObject()});
    ASSERT_TRUE(simulation.runUntil([&] { return !nodes[1].isOnNetwork(); }, 1s));
  }

  void removeInterfaceForAWhile(FennelNode& node) {
    node.radio().removeInterface(Role::fennel);
    repairs.emplace(now() + 1s * randomBelow(15), [&node] { node.radio().restoreInterface(Role::fennel); });
  }

  void goOutOfRangeForAWhile(FennelNode& node) {
    node.radio().configure([](auto& radio) { radio.isInRange = false; });
    repairs.emplace(now() + 1s * randomBelow(25),
                    [&node] { node.radio().configure([](auto& radio) { radio.isInRange = true; }); });
  }

  /// The user joins the network again, unless the daemon had left it.
  void switchOffForAWhile(FennelNode& node) {
    repairs.emplace(now() + 1s * randomBelow(15), [&node, wasOnNetwork = node.isOnNetwork()] {
      node.radio().setPower(true);
      if (wasOnNetwork) node.radio().join(node.ssid);
    });
    node.radio().setPower(false);
  }

  void causeTrouble() {
    const auto program = std::next(programs.begin(), randomBelow(programs.size()));
    auto& node = program->node;
    switch (randomBelow(40)) {
      case 0:
        return node.startDaemon();
      case 1:
        return removeInterfaceForAWhile(node);
      case 2:
        return goOutOfRangeForAWhile(node);
      case 3:
      case 4:
        return node.radio().reset();
      case 5:
      case 6:
      case 7:
        programs.erase(program);
        programs.emplace_back(node);
        return;
      case 8:
        return switchOffForAWhile(node);
      default:
        if (auto& peer = anyOf(nodes); &peer != &node) program->makeRequest(peer.fennelAddress());
    }
  }

  void repair() {
    while (!repairs.empty() && repairs.begin()->first <= now()) repairs.extract(repairs.begin()).mapped()();
  }

  void expectNothingHeld() {
    for (auto& node : nodes) {
      SCOPED_TRACE(node.ssid);
      EXPECT_TRUE(node.isOnNetwork());
      EXPECT_THAT(node.infrastructureHolds(), IsEmpty());
      EXPECT_FALSE(node.withFennel([](auto& fennel) { return fennel.trafficRegistrations().needAddress(); }));
      EXPECT_THAT(node.kernelInterface("lowlat0").neighbors, IsEmpty());
    }
  }

  /// A parked registration expires only with the frame of another peer than its own.
  void hearStranger(FennelNode& node) {
    node.withFennel([](auto& fennel) { fennel.beginTransaction(Transaction::meetwire); });
    simulation.settle();
    node.withFennel([](auto& fennel) {
      fennel.handle(fennelFrameFrom(neighborAddress(1)));
      fennel.endTransaction(Transaction::meetwire);
    });
    simulation.runFor(6s);
  }

  platform::Simulation simulation{GetParam()};
  std::deque<FennelNode> nodes;
  std::list<Program> programs;
  std::multimap<TimePoint, std::function<void()>> repairs;
};
INSTANTIATE_TEST_SUITE_P(Seeds, FennelCrowd, seeds(3));

TEST_P(FennelCrowd, EveryRequestIsAnsweredAndEveryHoldGivenBack) {
  ASSERT_NO_FATAL_FAILURE(enterRetroMode());
  SimulatedAir::current().loss = 0.15 * static_cast<double>(GetParam() % 3);
  EdgeFaults::current().setRate(EdgeFault::driverRequestIsLate, GetParam() % 2 == 0 ? 0 : 10);
  for (const auto calm = now() + 25s; now() < calm || !repairs.empty(); repair()) {
    if (now() < calm) causeTrouble();
    if (randomBelow(2) == 0) simulation.runFor(1ms * randomBelow(700));  // The other requests cross each other.
  }
  SimulatedAir::current().loss = 0;
  EdgeFaults::current().setRate(EdgeFault::driverRequestIsLate, 0);
  simulation.runFor(10s);
  for (const auto& program : programs) EXPECT_THAT(program.answers, testing::Each(1));

  // All clients die. New ones keep the nodes in touch, so that no session ends merely because its peer has gone.
  programs.clear();
  startPrograms();
  for (auto& program : programs) {
    program.publication.reset();
    program.search.reset();
  }
  simulation.runFor(215s);
  expectNothingHeld();
  for (auto& node : nodes) EXPECT_EQ(node.peerCount(), nodes.size() - 1) << node.ssid;

  programs.clear();
  simulation.runFor(20s);
  for (auto& node : nodes) {
    SCOPED_TRACE(node.ssid);
    hearStranger(node);
    EXPECT_FALSE(node.isFennelEnabled());
    EXPECT_EQ(node.registrationCount(), 0);
    EXPECT_THAT(node.kernelInterface("fennel0").neighbors, IsEmpty());
    EXPECT_EQ(node.withFennel([](auto& fennel) { return fennel.stateMonitors().size(); }), 0);
    EXPECT_EQ(node.withFennel([](auto& fennel) { return fennel.discoveryEngine().serviceCount(); }), 0);
    EXPECT_EQ(node.census(), NANCensus{});
  }
  EXPECT_EQ(simulation.pendingAlarms(), 0);
}

/// Makes the driver's report of a frame that starts or stops Tandem.
ByteString tandemIndication(const WiFiAddress& sender, bool isStart) {
  using enum FennelActionFrame::UnicastMasterIndicationOptions;
  auto event = copyOf(platform::bytesOf(platform::drvbus::morvane80211_act_frm_hdr{.addr = sender.address}));
  append(event, standins::radio::masterIndication({.address = sender.address,
                                                   .countryCode = asBytes("US"),
                                                   .network = {{.channel = 149}},
                                                   .unicastOption = rawValue(isStart ? tandemStart : tandemStop)})
                    .take());
  return event;
}

TEST(FennelFlood, StopsNeitherLinkNorAnyClient) {
  platform::Simulation simulation;
  FennelNode alice{simulation, "alice", 36}, bob{simulation, "bob"};
  Program own{alice}, friendly{bob};
  simulation.runFor(2s);
  friendly.traffic.setTrafficRegistration({services::deskspan, alice.fennelAddress().macAddressObject()});
  simulation.runFor(1s);

  // The frames come past the virtual radio's own limit on peers. Each has a new sender, or ends that sender's session.
  std::size_t senders = 0, departures = 0;
  bool wasOnNetwork = true;
  const auto flood = [&](bool withStops) {
    for (int frame = 0; frame < 100; ++frame) {
      const auto sender = neighborAddress(++senders);
      constexpr auto code = platform::drvbus::Event::fennelActionFrame;
      alice.radio().injectEvent(Role::fennel, code, tandemIndication(sender, true));
      if (withStops) alice.radio().injectEvent(Role::fennel, code, tandemIndication(sender, false));
    }
    hopkit::PeerlinkClient{own.client.queue}.queryFennelState(own.expectAnswer());
    simulation.runUntil(
        [&] {
          departures += std::exchange(wasOnNetwork, alice.isOnNetwork()) && !wasOnNetwork;
          return false;
        },
        100ms);
    EXPECT_THAT(own.answers, testing::Each(1));
  };
  for (int burst = 0; burst < 3; ++burst) flood(/*withStops=*/true);
  EXPECT_LE(departures, 1);
  Subscription late{{.serviceName = "chat"}, own.client.queue};
  for (int burst = 0; burst < 3; ++burst) flood(/*withStops=*/false);

  EXPECT_TRUE(simulation.runUntil([&] { return !late.found.empty(); }, 1s));
  EXPECT_EQ(alice.peerCount(), senders + 1);
  EXPECT_EQ(alice.registrationCount(), ResponderRegistrations::mostRegistrations);
  const auto bobsAddress = bob.fennelAddress();
  EXPECT_TRUE(
      alice.withFennel([&](auto& fennel) { return fennel.trafficRegistrations().hasTrafficWith(bobsAddress); }));
}

}  // namespace
}  // namespace peerlink::fennelCrowd
