#include <deque>
#include <list>

#include <gmock/gmock.h>

#include "platform/queue/Random.h"
#include "standins/radio/Air/Air.h"
#include "testing/Node.h"
#include "testing/Seeds.h"

namespace peerlink {
namespace {

using hopkit::WiFiAwareDiscoveryResult, hopkit::WiFiAwarePeer;
using standins::radio::SimulatedAir;

constexpr std::size_t nodeCount = 10;
constexpr std::size_t programsOnNode = 5;
constexpr std::size_t publishesOfProgram = 5;  // and as many subscribes
constexpr std::size_t serviceNameCount = 60;

/// The service name of every publish that there has been, by the tag that it carries as its instance name.
using Truth = std::map<std::string, std::string>;

struct Service {
  bool hasStarted = false;
  bool hasEnded = false;
};

/// A publish that answers every message with its tag.
struct Offer : Service {
  Offer(const std::string& serviceName, const std::string& tag, const SerialQueue& queue)
      : serviceName{serviceName},
        tag{tag},
        publisher{{.serviceName = serviceName, .serviceSpecificInfo = {{.instanceName = tag}}},
                  queue,
                  {.started = [this](auto) { hasStarted = true; },
                   .receivedMessage =
                       [this](const auto& message) { publisher.sendMessage(message.sender, asBytes(this->tag)); },
                   .ended = [this](const auto&) { hasEnded = true; }}} {}

  const std::string serviceName;
  const std::string tag;
  hopkit::WiFiAwarePublisher publisher;
};

/// A subscribe that keeps the picture that it has been given, and checks each stroke.
struct Search : Service {
  Search(const std::string& serviceName, const Truth& truth, const SerialQueue& queue)
      : serviceName{serviceName},
        subscriber{{.serviceName = serviceName},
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
  Program(Node& node, Truth& truth) : node{node}, client{node} {
    const auto anyServiceName = [] { return fmt::format("service-{}", randomBelow(serviceNameCount)); };
    while (offers.size() < publishesOfProgram) {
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

/// Ten daemons with fifty services each, on an air that loses up to a fifth of its frames.
class Crowd : public testing::TestWithParam<std::uint64_t> {
 protected:
  Crowd() {
    while (nodes.size() < nodeCount) nodes.emplace_back(simulation, fmt::format("node{}", nodes.size()));
    for (auto& node : nodes) {
      for (std::size_t i = 0; i < programsOnNode; ++i) programs.emplace_back(node, truth);
    }
  }

  void causeTrouble() {
    const auto program = std::next(programs.begin(), randomBelow(programs.size()));
    auto& node = program->node;
    switch (randomBelow(4)) {
      case 0:
        programs.erase(program);
        programs.emplace_back(node, truth);
        break;
      case 1:
        node.radio().reset();
        ++resets[&node];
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

  platform::Simulation simulation{GetParam()};
  Truth truth;
  std::deque<Node> nodes;
  std::map<const Node*, int> resets;
  std::list<Program> programs;
};
INSTANTIATE_TEST_SUITE_P(Seeds, Crowd, seeds(3));

TEST_P(Crowd, EverybodyLearnsTheTruthAndNothingIsLeftOver) {
  SimulatedAir::current().loss = 0.1 * static_cast<double>(GetParam() % 3);
  for (const auto calm = now() + 15s; now() < calm; simulation.runFor(1ms * randomBelow(600))) causeTrouble();
  SimulatedAir::current().loss = 0;
  simulation.runFor(60s);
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
  simulation.runFor(10s);
  for (auto& node : nodes) EXPECT_EQ(node.census(), NANCensus{});
  EXPECT_EQ(simulation.pendingAlarms(), 0);
}

}  // namespace
}  // namespace peerlink
