/*
 * Drives the network agent from outside, with programs on simulated nodes that each ask their own
 * daemon for a path. What counts is what such a program sees, namely its discovered and resolved
 * endpoints and the failure text, and what the daemon still holds according to its census. Mostly
 * alice publishes while bob browses and connects. An endpoint from a browse's list is the input
 * for a later connection, so the browse has to be asked first and still be served.
 */
#include "peerlinkdCore/NANNetworkAgent/NANNetworkAgent.h"

#include <gmock/gmock.h>

#include "PeerFabric/Driver/DriverEvent.h"
#include "peerlinkdCore/NANNetworkAgent/NANAgentClients.h"
#include "platform/agents/NetworkAgentClient.h"
#include "testing/Node.h"
#include "testing/ScriptedNAN.h"

namespace peerlink {
namespace {

using platform::AgentPath, platform::HostEndpoint, platform::SonarServiceEndpoint;
using testing::ElementsAre, testing::IsEmpty, testing::SizeIs;

/// A program without entitlements that asks the agent of its machine for one path.
struct NetworkClient {
  // The handlers capture this, so the object must stay where it was built. That is why ask hands
  // it out in a unique_ptr.
  NetworkClient(Node& node, const AgentPath& path) : program{node, "/usr/bin/browser"} {
    program.process.run([&] {
      client.emplace(NANNetworkAgent::agentDomain, NANNetworkAgent::agentType, program.queue,
                     platform::NetworkAgentClient::Handlers{
                         .discovered = [this](const auto& endpoints) { discovered = endpoints; },
                         .resolved = [this](const auto& endpoints) { resolved = endpoints; },
                         .failed = [this](std::string_view reason) { failure = reason; }});
    });
    client->assertPath(path);
  }

  Node::Client program;
  std::vector<SonarServiceEndpoint> discovered;
  std::vector<HostEndpoint> resolved;
  std::string failure;
  // As the last member this is destroyed first, while the queue it uses and the fields its
  // handlers write to still exist.
  std::optional<platform::NetworkAgentClient> client;
};

struct NetworkAgents : testing::Test {
  static AgentPath browsing(std::string type) { return {.browseDescriptor = platform::BrowseDescriptor{type}}; }
  static AgentPath advertising(std::string port) {
    return {.advertiseDescriptor = platform::AdvertiseDescriptor{"printer", "Attic"},
            .effectiveLocalEndpoint = platform::AddressEndpoint{.port = port}};
  }

  // The two seconds leave time for discovery or a datapath, so callers can look at the result
  // directly.
  std::unique_ptr<NetworkClient> ask(Node& node, const AgentPath& path) {
    auto client = std::make_unique<NetworkClient>(node, path);
    simulation.runFor(2s);
    return client;
  }

  platform::Simulation simulation;
  // The nodes are built from this setup, so it has to be declared before them.
  const Node::Setup withAgent{.preferences = {{"createNetworkAgent", true}}};
  Node alice{simulation, "alice", withAgent}, bob{simulation, "bob", withAgent};
};

TEST_F(NetworkAgents, LeadFromABrowseToAnAddressAndLeaveNothingBehind) {
  // Both services have the same type and instance name, and only the port tells them apart.
  auto first = ask(alice, advertising("631")), second = ask(alice, advertising("5353"));
  auto browser = ask(bob, browsing("printer"));
  ASSERT_EQ(browser->discovered.size(), 2U);
  first.reset();
  // The end of the first publish is not expected to show at once, hence the long wait.
  simulation.runFor(40s);
  ASSERT_EQ(browser->discovered.size(), 1U);
  EXPECT_EQ(browser->discovered[0].type, "printer");

  auto connection = ask(bob, {.endpoint = browser->discovered[0]});
  const auto address = WiFiAddress::linkLocalAddressText({alice.radio().address(standins::radio::Role::nan)});
  // Port 5353 shows that the endpoint left in the list is the second service and that it leads to
  // the right publish.
  EXPECT_THAT(connection->resolved, ElementsAre(HostEndpoint{address + "%nan0", "5353"}));

  // The domain is copied, because the last call comes after the browser has been destroyed. It is
  // the browse client's UUID, which also names its transaction.
  const auto transactions = [&, name = browser->discovered[0].domain] {
    return bob.daemon().run([&] { return platform::ActivityTransaction::count(name); });
  };
  EXPECT_EQ(transactions(), 1U);
  ask(bob, {.endpoint = browser->discovered[0]}).reset();  // It has shared the datapath.
  // The count stays at one because the first connection still refers to the datapath when the
  // second one ends.
  EXPECT_EQ(bob.census().datapaths, 1U);
  for (auto* client : {&second, &browser, &connection}) client->reset();
  simulation.runFor(2s);
  EXPECT_EQ(transactions(), 0U);
  EXPECT_EQ(alice.census(), NANCensus{});
  EXPECT_EQ(bob.census(), NANCensus{});
}

// The connection is the only client of the agent with this datapath, so its end makes the agent
// call stop. The link that the program has opened to the same service must outlast that.
TEST_F(NetworkAgents, DoNotEndTheDatapathOfAnEntitledProgram) {
  const auto printer = ask(alice, advertising("631")), browser = ask(bob, browsing("printer"));
  const Subscription search{{"printer"}, bob.client.queue};
  simulation.runFor(2s);
  const DataLink link{{.discoveryResult = search.found.at(0)}, bob.client.queue};
  simulation.runFor(1s);
  const auto connection = ask(bob, {.endpoint = browser->discovered.at(0)});
  EXPECT_THAT(connection->resolved, SizeIs(1));
  connection->client.reset();
  simulation.runFor(1s);
  EXPECT_TRUE(link.isUp());
}

TEST_F(NetworkAgents, RefuseMalformedPaths) {
  const auto printer = ask(alice, advertising("631"));
  const auto browser = ask(bob, browsing("printer"));
  const auto found = browser->discovered.at(0);
  const auto stranger = platform::UUID::random().description();
  // The endpoints fail at different steps of connect: a host endpoint is the wrong kind, "Attic"
  // is no UUID, a strange name matches no result, and a strange domain matches no client.
  const AgentPath paths[] = {
      {},
      browsing(""),
      advertising(""),
      advertising("65536"),
      advertising("80 "),
      {.advertiseDescriptor = platform::AdvertiseDescriptor{"printer", "Attic"}},
      {.endpoint = HostEndpoint{"printer.local", "631"}},
      {.endpoint = SonarServiceEndpoint{"Attic", found.type, found.domain}},
      {.endpoint = SonarServiceEndpoint{stranger, found.type, found.domain}},
      {.endpoint = SonarServiceEndpoint{found.name, found.type, stranger}},
  };
  for (const auto& path : paths) EXPECT_EQ(ask(bob, path)->failure, "pathRefused") << textOf(path);
  // The one ID belongs to the browse, so no refused path has left an instance behind.
  EXPECT_EQ(bob.census().instanceIDs, 1U);
}

TEST_F(NetworkAgents, ReplaceAServiceOfAClientOnlyWhenItsNextPathIsServed) {
  const auto printer = ask(alice, advertising("631"));
  const auto client = ask(bob, browsing("printer"));
  const auto found = client->discovered.at(0);
  const auto assertPath = [&](const AgentPath& path) {
    client->client->assertPath(path);
    simulation.runFor(2s);
  };
  // The missing port makes advertise give null, and the running browse keeps its list.
  assertPath(advertising(""));
  EXPECT_THAT(client->discovered, ElementsAre(found));
  // The client connects to a result of its own browse. This works only because the result is
  // looked up before the browse is terminated, which then empties the discovered list.
  assertPath({.endpoint = found});
  EXPECT_THAT(client->resolved, SizeIs(1));
  EXPECT_THAT(client->discovered, IsEmpty());
  EXPECT_EQ(bob.census().subscribes, 0U);

  assertPath(advertising("80"));
  EXPECT_EQ(bob.census().datapaths, 0U);
  EXPECT_EQ(bob.census().publishes, 1U);
  // The domain in found still names a client, but its entry is now a publish and holds no results.
  EXPECT_EQ(ask(bob, {.endpoint = found})->failure, "pathRefused");
}

TEST_F(NetworkAgents, FindEachOtherAgainAfterNANHasEndedAllServices) {
  const auto printer = ask(alice, advertising("631"));
  const auto browser = ask(bob, browsing("printer"));
  // The first round resets the publisher's radio and the second the subscriber's, so each side has
  // to recover once.
  for (auto* node : {&alice, &bob}) {
    const auto found = browser->discovered.at(0);
    const auto connection = ask(bob, {.endpoint = found});
    EXPECT_THAT(connection->resolved, SizeIs(1));
    for (int times = 0; times < 2; ++times) {  // Only the second reset within a second ends the services.
      node->radio().reset();
      simulation.runFor(600ms);
    }
    simulation.runFor(40s);
    ASSERT_EQ(browser->discovered.size(), 1U);
    // Even the same publisher comes back under a new name, since each result gets a random UUID.
    EXPECT_NE(browser->discovered[0], found);
    EXPECT_THAT(connection->resolved, IsEmpty());
  }
}

TEST_F(NetworkAgents, ACrowdOfPublishersGivesABoundedList) {
  constexpr auto limit = NANAgent::SubscriberClient::mostEndpoints;
  const auto browser = ask(bob, browsing("chat"));
  bob.daemon().run(nanMain).runAndWait([] {
    // With a limit of 256 this makes 261 publishers at different addresses, and each of the last
    // five pushes out one result.
    for (std::uint16_t number = 0; number < limit + 5; ++number) {
      P2PMain::current()->controller().nanInterface()->handle(
          NANDiscoveryResultEvent{1, 7, ScriptedNAN::peerAddress(number), {}, ScriptedNAN::announcement(7)});
    }
  });
  simulation.runFor(1s);
  EXPECT_EQ(browser->discovered.size(), limit);
}

TEST_F(NetworkAgents, ExistOnlyByPreferenceAndEndWithTheirDaemon) {
  Node carol{simulation, "carol"};
  // Without the preference carol's daemon offers no agent, which reads differently from a refused
  // path.
  EXPECT_EQ(ask(carol, browsing("printer"))->failure, "noSuchService");

  const auto client = ask(bob, browsing("printer"));
  // The running daemon gives way to a new one. The old client is told so, and a new client is
  // served again.
  bob.startDaemon();
  EXPECT_EQ(client->failure, "peerGone");
  EXPECT_EQ(ask(bob, browsing("printer"))->failure, "");
}

}  // namespace
}  // namespace peerlink
