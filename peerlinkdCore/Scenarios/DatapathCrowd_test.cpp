#include <deque>
#include <list>

#include <gmock/gmock.h>

#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "platform/queue/Random.h"
#include "platform/sharing/SharingBroker.h"
#include "standins/credsync/CredentialSync.h"
#include "standins/radio/Air/Air.h"
#include "testing/Node.h"
#include "testing/Seeds.h"

namespace peerlink::datapathCrowd {
namespace {

using hopkit::WiFiAwareServiceType;
using Sharing = hopkit::WiFiAwareInternetSharingConfiguration;
using platform::crypto::SecretBytes;
using standins::radio::Role, standins::radio::SimulatedAir;
using Identifiers = std::set<std::pair<WiFiAddress, int>>;

constexpr std::size_t nodeCount = 10;
constexpr std::size_t programsOnNode = 2;
constexpr std::string_view lockedService = "locked";
constexpr std::string_view pairedService = "paired";
constexpr std::string_view sharingService = "fast";  // Its datapaths make the policies share internet.
constexpr std::string_view serviceNames[] = {"agreed", sharingService, lockedService, pairedService};

WiFiAwareServiceType typeOf(std::string_view service) {
  return service == sharingService ? WiFiAwareServiceType::lowLatency : WiFiAwareServiceType::adaptive;
}

hopkit::WiFiAwareAuthenticationType authenticationOf(std::string_view service) {
  using enum hopkit::WiFiAwareAuthenticationType;
  return service == pairedService ? credstore : none;
}

hopkit::WiFiAwarePublishConfiguration offerOf(std::string_view service) {
  hopkit::WiFiAwarePublishDatapathConfiguration datapath{.serviceType = typeOf(service)};
  if (service == lockedService) datapath.securityConfiguration = {.pmkList = {SecretBytes{ByteString(32, 1)}}};
  return {.serviceName = std::string{service},
          .authenticationType = authenticationOf(service),
          .datapathConfiguration = datapath,
          .internetSharingConfiguration = service == sharingService
                                              ? std::optional{Sharing::automaticallyRequestInternetFromInitiators()}
                                              : std::nullopt};
}

/// A client that offers one service, looks for one, and opens datapaths to what it finds.
struct Program {
  explicit Program(Node& node) : node{node} {}
  ~Program() { client.process.kill(); }  // The daemon gets no word of it.

  void connect() {
    if (search.found.empty()) return;
    hopkit::WiFiAwareDatapathConfiguration wish{anyOf(search.found)};
    wish.serviceType = typeOf(wish.discoveryResult.serviceName);
    if (wish.discoveryResult.serviceName == sharingService) {
      wish.internetSharingConfiguration = Sharing::automaticallyProvideInternetToResponder();
    }
    const bool isLocked = wish.discoveryResult.serviceName == lockedService;
    const bool hasWrongKey = isLocked && randomBelow(4) == 0;
    if (isLocked) wish.pmk = SecretBytes{ByteString(32, hasWrongKey ? 2 : 1)};
    links.emplace_back(std::move(wish), client.queue);
  }

  Node& node;
  Node::Client client{node};
  const std::string offered{anyOf(serviceNames)}, sought{anyOf(serviceNames)};
  Publication offer{offerOf(offered), client.queue};
  Subscription search{{.serviceName = sought, .authenticationType = authenticationOf(sought)}, client.queue};
  std::list<DataLink> links;
};

/// Ten daemons whose clients open and end datapaths while chips reset, interfaces vanish, programs and daemons are
/// killed, and the air loses up to a fifth of its frames.
class DatapathCrowd : public testing::TestWithParam<std::uint64_t> {
 protected:
  DatapathCrowd() {
    while (nodes.size() < nodeCount) nodes.emplace_back(simulation, fmt::format("node{}", nodes.size()));
    pairAllButTheLastNode();
    for (auto& node : nodes) {
      const std::uint8_t channels[] = {6, 36, 100, 149};
      node.radio().putNetwork({.ssid = "Attic", .bssid = {2, 0, 0, 0, 0, 1}, .channel = anyOf(channels)});
      node.radio().join("Attic");
      node.radio().recordRequests();
      for (std::size_t i = 0; i < programsOnNode; ++i) programs.emplace_back(node);
    }
  }

  void pairAllButTheLastNode() {
    std::vector<platform::Process*> devices;
    for (auto& node : nodes) {
      node.daemon().run([] { LongTermPairingKeyStore{}.ensureKeys(*NANServiceName::validate(pairedService)); });
      if (&node != &nodes.back()) devices.push_back(&node.daemon());
    }
    credsync::synchronize(devices);
  }

  /// A subscribe that uses pairing must know all publishes of the paired machines, and no other.
  void expectKnowsItsPairedPublishers(const Program& seeker) const {
    const auto isPairedOffer = [&](const Program& other) {
      return other.offered == pairedService && other.offer.isRunning() && &other.node != &seeker.node &&
             &other.node != &nodes.back() && &seeker.node != &nodes.back();
    };
    EXPECT_EQ(std::ssize(seeker.search.found) - std::ssize(seeker.search.lost),
              std::ranges::count_if(programs, isPairedOffer))
        << seeker.node.machine.name;
  }

  void causeTrouble() {
    const auto program = std::next(programs.begin(), randomBelow(programs.size()));
    auto& node = program->node;
    switch (randomBelow(24)) {
      case 0:
      case 1:
        programs.erase(program);
        programs.emplace_back(node);
        return;
      case 2:
      case 3:
        return node.radio().reset();
      case 4:
        node.radio().removeInterface(Role::nan);
        simulation.runFor(1ms * randomBelow(500));
        return node.radio().restoreInterface(Role::nan);
      case 5:
        return node.startDaemon();
      case 6:
        if (!program->links.empty()) anyOf(program->links).datapath.cancel();
        return;
      case 7:
        if (auto& offer = program->offer; !offer.dataSessions.empty()) {
          offer.publisher.terminateDataSession(anyOf(offer.dataSessions));
        }
        return;
      default:
        return program->connect();
    }
  }

  /// Adds the daemon's datapaths, all of which must be established, to the set of their side. `ownedByPolicy` takes
  /// those that the daemon has opened for internet.
  static void collectDatapaths(Node& node, Identifiers& initiated, Identifiers& answered, Identifiers& ownedByPolicy) {
    node.daemon().run(nanMain).runAndWait([&] {
      const auto& table = P2PMain::current()->controller().nanInterface()->discoveryEngine().datapaths();
      for (const auto& datapath : table.snapshot()) {
        EXPECT_TRUE(datapath->isEstablished()) << datapath->description();
        const auto identifier = datapath->identifier();
        (table.findResponder(identifier) ? answered : initiated).emplace(identifier.peerAddress, identifier.instanceID);
        if (datapath->needsDataLink()) ownedByPolicy.emplace(identifier.peerAddress, identifier.instanceID);
      }
    });
  }

  static void expectNoSharing(Node& node) {
    SCOPED_TRACE(node.machine.name);
    node.daemon().run([] {
      EXPECT_TRUE(platform::SharingBroker::current().runningServices().empty());
      EXPECT_FALSE(platform::net::Stack::current().isUp("nandata0"));
    });
    bool isPowerSaveRestricted = false;
    for (const auto& request : node.radio().requests()) {
      if (request.number == platform::drvbus::Request::nanPowerSaveRestriction && request.status == 0) {
        isPowerSaveRestricted = request.data.at(0) != 0;
      }
    }
    EXPECT_FALSE(isPowerSaveRestricted);
  }

  platform::Simulation simulation{GetParam()};
  std::deque<Node> nodes;
  std::list<Program> programs;
};
INSTANTIATE_TEST_SUITE_P(Seeds, DatapathCrowd, seeds(3));

TEST_P(DatapathCrowd, BothEndsAndTheirClientsAgreeAndNothingIsLeftOver) {
  SimulatedAir::current().loss = 0.1 * static_cast<double>(GetParam() % 3);
  simulation.runFor(2s);
  for (const auto calm = now() + 20s; now() < calm; simulation.runFor(1ms * randomBelow(300))) causeTrouble();
  SimulatedAir::current().loss = 0;
  // The trouble may have ended so many services that no datapath is left to compare.
  for (auto& node : nodes) programs.emplace_back(node);
  simulation.runFor(3s);
  for (auto& program : programs) program.connect();
  simulation.runFor(75s);  // A subscriber that has missed an answer hears the next one within a minute or so.

  Identifiers initiated, answered, believedUp;
  for (auto& node : nodes) {
    const auto before = initiated.size() + answered.size();
    collectDatapaths(node, initiated, answered, believedUp);
    EXPECT_EQ(node.neighborCount() > 0, initiated.size() + answered.size() > before) << node.machine.name;
  }
  EXPECT_THAT(initiated, testing::Not(testing::IsEmpty()));
  EXPECT_EQ(initiated, answered);
  for (const auto& program : programs) {
    for (const auto& link : program.links) {
      EXPECT_TRUE(link.isUp() || link.ending);
      if (link.isUp()) believedUp.emplace(WiFiAddress::fromMacAddress(*link.ownAddress), link.instanceID);
    }
    if (program.sought == pairedService && program.search.isRunning()) expectKnowsItsPairedPublishers(program);
    if (!program.offer.isRunning()) continue;
    for (const auto& handle : program.offer.dataSessions) {
      EXPECT_EQ(program.offer.dataSessions.count(handle), 1U);
      EXPECT_TRUE(answered.contains({WiFiAddress::fromMacAddress(handle.initiatorDataAddress), handle.datapathID}));
    }
  }
  EXPECT_EQ(believedUp, initiated);

  programs.clear();
  simulation.runFor(30s);
  for (auto& node : nodes) {
    EXPECT_EQ(node.census(), NANCensus{}) << node.machine.name;
    EXPECT_EQ(node.neighborCount(), 0U) << node.machine.name;
    expectNoSharing(node);
  }
  EXPECT_EQ(simulation.pendingAlarms(), 0U);
}

}  // namespace
}  // namespace peerlink::datapathCrowd
