#include <deque>
#include <list>

#include <gmock/gmock.h>

#include "platform/queue/Random.h"
#include "standins/credsync/CredentialSync.h"
#include "standins/radio/Air/Air.h"
#include "testing/Node.h"
#include "testing/Seeds.h"

namespace peerlink {
namespace {

using hopkit::WiFiAwareDiscoveryResult, hopkit::WiFiAwarePeer;
using platform::drvbus::Request;
using standins::radio::Role, standins::radio::SimulatedAir;

struct Size {
  std::size_t nodes;
  std::size_t programsOnNode;
  std::size_t publishesOfProgram;  ///< It has as many subscribes.
  std::size_t serviceNames;
  double worstLoss;
};
constexpr Size crowd{6, 5, 5, 36, 0.2};
/// Here most calls concern the same few services, so that more of them cross.
constexpr Size handful{3, 2, 1, 2, 0.4};

/// Each service is a connection, and the daemon takes 128 of all users.
constexpr std::size_t mostProgramsOnNode = 6;

constexpr std::string_view pairedService = "service-0";

/// The service name of every publish that there has been, by the tags that it has carried as its instance name.
using Truth = std::map<std::string, std::string>;

hopkit::WiFiAwareAuthenticationType authenticationOf(std::string_view serviceName) {
  using enum hopkit::WiFiAwareAuthenticationType;
  return serviceName == pairedService ? credstore : none;
}

struct Service {
  bool hasStarted = false;
  bool hasEnded = false;
};

/// A publish that answers every message with its tag. A change of the tag counts once it is accepted.
struct Offer : Service {
  Offer(const std::string& serviceName, const std::string& tag, const SerialQueue& queue)
      : serviceName{serviceName},
        tag{tag},
        publisher{{.serviceName = serviceName,
                   .serviceSpecificInfo = {{.instanceName = tag}},
                   .authenticationType = authenticationOf(serviceName)},
                  queue,
                  {.started = [this](auto) { hasStarted = true; },
                   .receivedMessage =
                       [this](const auto& message) { publisher.sendMessage(message.sender, asBytes(this->tag)); },
                   .ended = [this](const auto&) { hasEnded = true; }}} {}

  void changeTag(const std::string& next) {
    publisher.updateServiceSpecificInfo({{.instanceName = next}}, [this, next](const auto& error) {
      if (!error) tag = next;
    });
  }

  const std::string serviceName;
  std::string tag;
  hopkit::WiFiAwarePublisher publisher;
};

/// A subscribe that keeps the picture that it has been given, and checks each stroke.
struct Search : Service {
  Search(const std::string& serviceName, const Truth& truth, const SerialQueue& queue)
      : serviceName{serviceName},
        subscriber{{.serviceName = serviceName, .authenticationType = authenticationOf(serviceName)},
                   queue,
                   {.started = [this](auto) { hasStarted = true; },
                    .found = [&](const auto& result) { found(result, truth); },
                    .lost = [this](const auto& peer) { EXPECT_EQ(known.erase(peer), 1) << "lost, yet never found"; },
                    .receivedMessage = [this](const auto& message) { answers.emplace(asText(message.data)); },
                    .ended = [this](const auto&) { hasEnded = true; }}} {}

  void found(const WiFiAwareDiscoveryResult& result, const Truth& truth) {
    const auto tag = result.serviceSpecificInfo.value().instanceName.value();
    EXPECT_EQ(truth.at(tag), serviceName);
    EXPECT_TRUE(known.emplace(WiFiAwarePeer::of(result), tag).second) << "found twice";
  }

  std::multiset<std::string> knownTags() const {
    std::multiset<std::string> tags;
    for (const auto& [peer, tag] : known) tags.insert(tag);
    return tags;
  }

  const std::string serviceName;
  std::map<WiFiAwarePeer, std::string> known;
  std::set<std::string> answers;
  hopkit::WiFiAwareSubscriber subscriber;
};

struct Program {
  Program(Node& node, const Size& size, Truth& truth) : node{node}, client{node} {
    const auto anyServiceName = [&] { return fmt::format("service-{}", randomBelow(size.serviceNames)); };
    while (offers.size() < size.publishesOfProgram) {
      const auto tag = std::to_string(truth.size());
      truth[tag] = offers.emplace_back(anyServiceName(), tag, client.queue).serviceName;
      searches.emplace_back(anyServiceName(), truth, client.queue);
    }
  }
  ~Program() { client.process.kill(); }  // without a word to the daemon

  Node& node;
  Node::Client client;
  std::list<Offer> offers;
  std::list<Search> searches;
};

/// Daemons whose clients start, change and end services while chips reset or are busy, interfaces vanish, programs and
/// daemons are killed, and the air loses frames.
class Crowd : public testing::TestWithParam<std::uint64_t> {
 protected:
  Crowd() {
    while (nodes.size() < size.nodes) nodes.emplace_back(simulation, fmt::format("node{}", nodes.size()));
    for (auto& node : nodes) startPrograms(node);
  }

  void startPrograms(Node& node) {
    for (std::size_t i = 0; i < size.programsOnNode; ++i) programs.emplace_back(node, size, truth);
  }

  std::size_t programsOn(const Node& node) const {
    return std::ranges::count_if(programs, [&](const Program& program) { return &program.node == &node; });
  }

  void changeTag(Offer& offer) {
    const auto tag = std::to_string(truth.size());
    truth[tag] = offer.serviceName;
    offer.changeTag(tag);
  }

  void pairNodes() {
    std::vector<platform::Process*> daemons;
    for (auto& node : nodes) daemons.push_back(&node.daemon());
    credsync::synchronize(daemons);
  }

  void causeTrouble() {
    const auto program = std::next(programs.begin(), randomBelow(programs.size()));
    auto& node = anyOf(nodes);
    switch (randomBelow(13)) {
      case 0:
        if (programs.size() > 1) programs.erase(program);
        break;
      case 12:
        if (programsOn(node) < mostProgramsOnNode) programs.emplace_back(node, size, truth);
        break;
      case 1:
        node.radio().reset();
        ++resets[&node];
        break;
      case 2:
        node.radio().removeInterface(Role::nan);
        simulation.runFor(1ms * randomBelow(500));
        node.radio().restoreInterface(Role::nan);
        ++resets[&node];
        break;
      case 3:
        programs.remove_if([&](const Program& other) { return &other.node == &node; });
        node.startDaemon();
        startPrograms(node);
        break;
      case 4:
        for (const auto number : {Request::nanCancelPublish, Request::nanCancelSubscribe}) {
          node.radio().refuse({.status = platform::errors::busy, .number = number});
        }
        break;
      case 5:
        pairNodes();
        break;
      case 6:
      case 7:
      case 8:
        changeTag(anyOf(program->offers));
        break;
      default:
        if (auto& search = anyOf(program->searches); !search.known.empty()) {
          search.subscriber.sendMessage(anyOf(search.known).first, asBytes("anybody there?"));
        }
    }
  }

  std::multiset<std::string> tagsOnOffer(const std::string& serviceName, const Node& except) const {
    std::multiset<std::string> tags;
    for (const auto& program : programs) {
      for (const auto& offer : program.offers) {
        if (&program.node != &except && !offer.hasEnded && offer.serviceName == serviceName) tags.insert(offer.tag);
      }
    }
    return tags;
  }

  /// A service runs in the daemon exactly if its client thinks so. One that is asked for just as the chip goes away is
  /// refused, and only a chip that resets twice in a row ends one.
  void expectDaemonToAgreeWithClients(Node& node) {
    std::size_t running = 0;
    const auto judge = [&](const Service& service) {
      if (service.hasEnded) {
        EXPECT_GE(resets[&node], service.hasStarted ? 2 : 1);
      } else {
        EXPECT_TRUE(service.hasStarted);
        ++running;
      }
    };
    for (const auto& program : programs) {
      if (&program.node != &node) continue;
      std::ranges::for_each(program.offers, judge);
      std::ranges::for_each(program.searches, judge);
    }
    const auto census = node.census();
    EXPECT_EQ(census.publishes + census.subscribes, running);
    EXPECT_EQ(census.instanceIDs, running);
  }

  void forEachRunningSearch(const std::function<void(Search&, const Node&)>& visit) {
    for (auto& program : programs) {
      for (auto& search : program.searches) {
        if (!search.hasEnded) visit(search, program.node);
      }
    }
  }

  const Size& size = GetParam() % 2 == 0 ? crowd : handful;
  platform::Simulation simulation{GetParam()};
  Truth truth;
  std::deque<Node> nodes;
  std::map<const Node*, int> resets;
  std::list<Program> programs;
};
INSTANTIATE_TEST_SUITE_P(Seeds, Crowd, seeds(6));

TEST_P(Crowd, EverybodyLearnsTheTruthAndNothingIsLeftOver) {
  SimulatedAir::current().loss = size.worstLoss / 2 * static_cast<double>(GetParam() % 3);
  for (const auto calm = now() + 15s; now() < calm;) {
    causeTrouble();
    if (randomBelow(2) == 0) simulation.runFor(1ms * randomBelow(1000));
  }
  SimulatedAir::current().loss = 0;
  for (auto& node : nodes) node.radio().stopRefusing();
  pairNodes();
  simulation.runFor(100s);  // A subscriber that has missed a change hears of it within a minute or so.
  for (auto& node : nodes) expectDaemonToAgreeWithClients(node);

  forEachRunningSearch([&](Search& search, const Node& node) {
    EXPECT_EQ(search.knownTags(), tagsOnOffer(search.serviceName, node));
    search.answers.clear();
    for (const auto& [peer, tag] : search.known) search.subscriber.sendMessage(peer, asBytes("who are you?"));
  });
  simulation.runFor(1s);
  forEachRunningSearch(
      [](Search& search, const Node&) { EXPECT_THAT(search.answers, testing::ElementsAreArray(search.knownTags())); });

  programs.clear();
  simulation.runFor(30s);
  for (auto& node : nodes) EXPECT_EQ(node.census(), NANCensus{});
  EXPECT_EQ(simulation.pendingAlarms(), 0);
}

}  // namespace
}  // namespace peerlink
