/*
 * Puts two presenters and two viewers through 20 seconds of random trouble and checks that a
 * machine is off its own Wi-Fi network exactly while it takes internet from a peer. Viewers open
 * datapaths to the screens they have found and offer their internet over them, and their Tandem
 * sessions compete for the presenters' radios. The test then ends the disturbances, gives the
 * machines time to settle, and compares each daemon's datapaths with its network state. At last it
 * removes all programs and looks for leftovers.
 */
#include <deque>
#include <list>

#include <gmock/gmock.h>

#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"
#include "frameworks/hopkit/PeerlinkSPITransactionRequestor.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "platform/sharing/SharingBroker.h"
#include "standins/radio/Air/Air.h"
#include "testing/FennelNode.h"
#include "testing/Seeds.h"

namespace peerlink::sharingCrowd {
namespace {

using hopkit::WiFiAwareServiceType;
using Sharing = hopkit::WiFiAwareInternetSharingConfiguration;
using standins::radio::Role, standins::radio::SimulatedAir;
using Tandem = hopkit::FennelTrafficRegistrationConfiguration;

/// A client that keeps its machine on both links.
struct Program {
  explicit Program(FennelNode& node) : node{node} {
    // The transaction is never ended by the program, so it lasts as long as the client does.
    transactions.beginTransaction(hopkit::PeerlinkSPITransactionType::meetwire);
  }
  // Members of a derived class are gone before this body runs, but the transaction is still open
  // when the process dies.
  ~Program() { client.process.kill(); }  // The daemon gets no word of it.

  FennelNode& node;
  Node::Client client{node};
  hopkit::PeerlinkSPITransactionRequestor transactions{client.queue};
};

/// Offers its screen, and takes the internet of those who look at it.
struct Presenter : Program {
  using Program::Program;

  Publication screen{
      {.serviceName = "screen",
       .datapathConfiguration =
           hopkit::WiFiAwarePublishDatapathConfiguration{.serviceType = WiFiAwareServiceType::lowLatency},
       .internetSharingConfiguration = Sharing::automaticallyRequestInternetFromInitiators()},
      client.queue};
};

/// Looks at screens and shares its internet. Its Tandem sessions take the presenters off their networks too.
struct Viewer : Program {
  using Program::Program;

  void look() {
    // A viewer that has found no screen yet does nothing, since there is no result to choose from.
    if (search.found.empty()) return;
    links.emplace_back(hopkit::WiFiAwareDatapathConfiguration{.discoveryResult = anyOf(search.found),
                                                              .serviceType = WiFiAwareServiceType::lowLatency,
                                                              .internetSharingConfiguration =
                                                                  Sharing::automaticallyProvideInternetToResponder()},
                       client.queue);
  }
  void beginTandem(FennelNode& presenter) {
    const Tandem session{hopkit::services::tandem, presenter.fennelAddress().macAddressObject()};
    traffic.setTrafficRegistration(session);
    // The session is kept because clearing it later takes the same value as setting it.
    sessions.push_back(session);
  }
  void endTandem() {
    // The exchange empties the list first, so a second call has nothing left to clear.
    for (const auto& session : std::exchange(sessions, {})) traffic.clearTrafficRegistration(session);
  }

  Subscription search{{.serviceName = "screen"}, client.queue};
  // Cancelled links stay here until the viewer goes, so a later step may pick and cancel one
  // again.
  std::list<DataLink> links;
  hopkit::FennelServiceDiscoveryManager traffic{client.queue};
  std::vector<Tandem> sessions;
};

/// Two machines that show their screens and two that look at them, each on a Wi-Fi network of its own. Meanwhile they
/// are carried from room to room.
class SharingCrowd : public testing::TestWithParam<std::uint64_t> {
 protected:
  SharingCrowd() {
    const Node::Setup alwaysSharing{.preferences = {{"internetSharingOptions", "debug"}}};
    // The first two become presenters, on channels 36 and 149, and the last two viewers, on 44 and
    // 157. Each role thus has a machine on a low and on a high channel, and no two share one.
    for (const std::uint8_t channel : {36, 149, 44, 157}) {
      nodes.emplace_back(simulation, fmt::format("node{}", channel), channel, alwaysSharing);
    }
    for (std::size_t i = 0; i < 2; ++i) presenters.emplace_back(nodes[i]);
    for (std::size_t i = 2; i < 4; ++i) viewers.emplace_back(nodes[i]);
    simulation.runFor(3s);
  }

  template <class Client>
  static void replaceOne(std::list<Client>& programs) {
    const auto dying = std::next(programs.begin(), randomBelow(programs.size()));
    // The node must be taken before the erase, which destroys the program that refers to it. The
    // old process is dead before its successor starts on the same machine.
    auto& node = dying->node;
    programs.erase(dying);
    programs.emplace_back(node);
  }

  void causeTrouble() {
    auto& node = anyOf(nodes);
    auto& viewer = anyOf(viewers);
    // Numbers 12 to 17 fall to the default, so a third of the steps open a new link.
    switch (randomBelow(18)) {
      case 0:
        return replaceOne(presenters);
      case 1:
        return replaceOne(viewers);
      case 2:
        return node.startDaemon();
      case 3:
        return node.radio().reset();
      case 4:
        node.radio().removeInterface(Role::nan);
        // Time runs on without the interface for 0 to 499 ms, so the daemon can notice the loss
        // before it comes back.
        simulation.runFor(1ms * randomBelow(500));
        return node.radio().restoreInterface(Role::nan);
      case 5:
      case 6:
        if (!viewer.links.empty()) anyOf(viewer.links).datapath.cancel();
        return;
      case 7:
      case 8:
        return viewer.beginTandem(anyOf(presenters).node);
      case 9:
        return viewer.endTandem();
      case 10:
      case 11:
        // Each machine is put in room 0 or 1, so peers may lose each other in the middle of a
        // session.
        SimulatedAir::current().rooms[node.machine.name] = randomBelow(2);
        return;
      default:
        return viewer.look();
    }
  }

  struct Datapaths {
    bool showsScreen = false;
    bool takesInternet = false;
  };

  static Datapaths datapathsOf(FennelNode& node) {
    Datapaths found;
    node.daemon().run(nanMain).runAndWait([&] {
      const auto& table = P2PMain::current()->controller().nanInterface()->discoveryEngine().datapaths();
      // A datapath that needs a data link counts as internet, any other as a screen. One
      // established datapath of a kind is enough to set its flag, and those still being set up
      // change nothing.
      for (const auto& datapath : table.snapshot()) {
        (datapath->needsDataLink() ? found.takesInternet : found.showsScreen) |= datapath->isEstablished();
      }
    });
    return found;
  }

  bool isEveryPresenterServed() {
    return std::ranges::all_of(presenters, [](const auto& presenter) {
      const auto datapaths = datapathsOf(presenter.node);
      // Both flags may be false: a presenter whose screen nobody looks at needs no internet. A
      // screen without internet, or internet without a screen, is not yet settled.
      return datapaths.takesInternet == datapaths.showsScreen;
    });
  }

  static std::size_t bridgeCount(Node& node) {
    return node.daemon().run([] { return platform::SharingBroker::current().runningServices().size(); });
  }

  platform::Simulation simulation{GetParam()};
  // Programs keep references to their nodes, and a deque does not move its elements when it grows
  // at the end.
  std::deque<FennelNode> nodes;
  std::list<Presenter> presenters;
  std::list<Viewer> viewers;
};
INSTANTIATE_TEST_SUITE_P(Seeds, SharingCrowd, seeds(3));

TEST_P(SharingCrowd, AMachineIsOffItsNetworkExactlyWhileItTakesInternet) {
  // Seed 3 gives no loss, seed 4 a tenth of the frames and seed 5 a fifth.
  SimulatedAir::current().loss = 0.1 * static_cast<double>(GetParam() % 3);
  for (const auto calm = now() + 20s; now() < calm;) {
    causeTrouble();
    if (randomBelow(2) == 0) simulation.runFor(1ms * randomBelow(700));  // The other calls cross each other.
  }
  SimulatedAir::current().loss = 0;
  SimulatedAir::current().rooms.clear();
  simulation.runFor(30s);  // The machines find each other again.
  // The Tandem sessions start a second ahead of the links, so the new datapaths have to be set up
  // while the sessions are there.
  for (auto& viewer : viewers) viewer.beginTandem(anyOf(presenters).node);
  simulation.runFor(1s);
  for (auto& viewer : viewers) viewer.look();
  simulation.runFor(200s);  // A Tandem session whose peer has vanished lasts for three minutes.
  // A provider that has failed often is asked again after ten minutes.
  for (const auto limit = now() + 10min; now() < limit && !isEveryPresenterServed();) simulation.runFor(10s);
  // A Tandem session also takes a presenter off its network, so the sessions must be over before
  // the network state can be compared with the datapaths alone.
  for (auto& viewer : viewers) viewer.endTandem();
  simulation.runFor(5s);
  EXPECT_TRUE(isEveryPresenterServed());
  // This holds both ways: a machine that takes internet must be off its network, and one that
  // takes none must be back on it.
  for (auto& node : nodes) EXPECT_EQ(node.isOnNetwork(), !datapathsOf(node).takesInternet) << node.machine.name;

  // The programs' processes die here, and the daemons have to clean up after them by themselves.
  presenters.clear();
  viewers.clear();
  simulation.runFor(30s);
  for (auto& node : nodes) {
    SCOPED_TRACE(node.machine.name);
    EXPECT_TRUE(node.isOnNetwork());
    EXPECT_EQ(bridgeCount(node), 0);
    EXPECT_EQ(node.census(), NANCensus{});
  }
}

}  // namespace
}  // namespace peerlink::sharingCrowd
