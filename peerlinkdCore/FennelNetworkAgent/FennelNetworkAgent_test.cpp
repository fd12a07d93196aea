#include "peerlinkdCore/FennelNetworkAgent/FennelNetworkAgent.h"

#include <gmock/gmock.h>

#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"
#include "peerlinkdCore/Activities/P2PActivityCoordinator.h"
#include "platform/agents/NetworkAgentClient.h"
#include "platform/log/Log.h"
#include "platform/queue/Condition.h"
#include "testing/FennelNode.h"
#include "testing/SonarService.h"

namespace peerlink {
namespace {

using platform::AddressEndpoint, platform::AgentPath, platform::HostEndpoint, platform::NetworkAgentClient;
using testing::Contains, testing::ElementsAre, testing::IsEmpty, testing::SizeIs;

/// Bob's network clients connect to Alice, who advertises the host "attic" with the port 631.
struct FennelAgent : testing::Test {
  FennelAgent() {
    advertiser.advertise(SonarInstance{"Laser"});
    browser.start(DNSRecords::Identifier::vidcast);
    simulation.runFor(3s);
  }

  std::unique_ptr<NetworkAgentClient> connect(const AgentPath& path) { return connect(path, bob.client); }
  static std::unique_ptr<NetworkAgentClient> connect(const AgentPath& path, Node::Client& program) {
    auto client = program.process.run([&] {
      return std::make_unique<NetworkAgentClient>(FennelNetworkAgent::agentDomain, FennelNetworkAgent::agentType,
                                                  program.queue, NetworkAgentClient::Handlers{});
    });
    client->assertPath(path);
    return client;
  }
  static AgentPath toAttic(std::string account) {
    return {.account = account, .endpoint = HostEndpoint{"attic.local", "631"}};
  }

  std::vector<hopkit::FennelTrafficRegistrationConfiguration> registrations() {
    simulation.runFor(1s);
    return bob.daemon().run([] {
      return p2pMain().runAndWait(
          [] { return P2PMain::current()->controller().activityCoordinator().activeTrafficRegistrations(); });
    });
  }

  /// Gives the services for which Bob has traffic registered, all of which must be to Alice.
  std::vector<std::string> registered() {
    std::vector<std::string> services;
    for (const auto& registration : registrations()) {
      EXPECT_EQ(registration.peerAddress.data, alice.radio().address(standins::radio::Role::fennel));
      services.push_back(registration.uniqueIdentifier);
    }
    return services;
  }

  platform::Simulation simulation;
  FennelNode alice{simulation, "alice"}, bob{simulation, "bob"};
  const SonarService advertiser{alice}, browser{bob};
};

TEST_F(FennelAgent, FindsThePeerByItsHostNameOrItsLinkLocalAddress) {
  const auto address = WiFiAddress{alice.radio().address(standins::radio::Role::fennel)}.ipv6LinkLocalAddress();
  for (const auto& path : std::vector<AgentPath>{
           toAttic("morvanesys.Vidcast"),
           {.account = "Vidcast", .endpoint = HostEndpoint{hexString(address.address) + ".local", "631"}},
           {.account = "Vidcast", .endpoint = AddressEndpoint{address.data()}}}) {
    auto client = connect(path);
    EXPECT_THAT(registered(), ElementsAre("Vidcast"));
    client.reset();
    EXPECT_THAT(registered(), IsEmpty());
  }
}

TEST_F(FennelAgent, RegistersNothingForAPathThatNamesNoPeer) {
  for (const auto& path : std::vector<AgentPath>{
           {.endpoint = HostEndpoint{"attic.local", "631"}},
           {.account = "Vidcast"},
           {.account = "Vidcast", .endpoint = HostEndpoint{"attic", "631"}},
           {.account = "Vidcast", .endpoint = HostEndpoint{"Attic.local", "631"}},
           {.account = "Vidcast", .endpoint = HostEndpoint{"attic.local", "0631"}},
           {.account = "Vidcast", .endpoint = AddressEndpoint{{192, 168, 1, 1}}},
           {.account = "Vidcast", .endpoint = AddressEndpoint{ByteString(16, 0x20)}},
           {.account = "Vidcast", .endpoint = AddressEndpoint{WiFiAddress::zero.ipv6LinkLocalAddress().data()}}}) {
    const auto client = connect(path);
    EXPECT_THAT(registered(), IsEmpty()) << textOf(path);
  }
}

TEST_F(FennelAgent, AStrangerKeepsNobodyOffTheLinkOrItsLowLatencyServices) {
  Node::Client stranger{bob, "/usr/bin/stranger", 1001};
  const auto tandem = connect(toAttic("Tandem"), stranger);
  EXPECT_THAT(registered(), IsEmpty());
  std::vector<std::unique_ptr<NetworkAgentClient>> crowd;
  for (std::size_t number = 0; number <= ActivityTable::mostOfOneUser; ++number)
    crowd.push_back(connect(toAttic(fmt::format("service {}", number)), stranger));
  EXPECT_THAT(registered(), SizeIs(ActivityTable::mostOfOneUser));
  const auto client = connect(toAttic("Vidcast"));
  EXPECT_THAT(registered(), Contains("Vidcast"));
}

TEST_F(FennelAgent, HoldsARegistrationForExactlyAsLongAsSomeClientWantsIt) {
  auto first = connect(toAttic("Vidcast")), second = connect(toAttic("Vidcast"));
  second->assertPath(toAttic("Vidcast"));
  registered();
  first.reset();
  EXPECT_THAT(registered(), ElementsAre("Vidcast"));
  second->assertPath(toAttic("Deskspan"));
  EXPECT_THAT(registered(), ElementsAre("Deskspan"));
  second.reset();
  EXPECT_THAT(registered(), IsEmpty());
}

TEST_F(FennelAgent, TurnsToTheNewestPathOfAClientWhenTheRequestForItsFirstIsAnswered) {
  bob.radio().recordRequests();
  bob.daemon().run([] { p2pMain().async([] { platform::sleepFor(500ms); }); });
  const auto client = connect(toAttic("Vidcast"));
  for (const auto* service : {"Deskspan", "Tandem", "Meetwire"}) client->assertPath(toAttic(service));
  EXPECT_THAT(registered(), ElementsAre("Meetwire"));
  const auto isRegistration = [](const auto& request) {
    return request.number == platform::drvbus::Request::fennelPeerTrafficRegistration;
  };
  EXPECT_EQ(std::ranges::count_if(bob.radio().requests(), isRegistration), 3);  // "Vidcast" has come and gone.
}

TEST_F(FennelAgent, LeavesAStreamOnTheChannelThatItsProgramHasChosen) {
  const WiFiAddress address{alice.radio().address(standins::radio::Role::fennel)};
  const hopkit::FennelTrafficRegistrationConfiguration stream{
      .uniqueIdentifier = "Vidcast", .peerAddress = address.macAddressObject(), .preferredChannel = 149};
  hopkit::FennelServiceDiscoveryManager program{bob.client.queue};
  program.setTrafficRegistration(stream);
  simulation.runFor(1s);
  auto client = connect(toAttic("Vidcast"));
  EXPECT_THAT(registrations(), ElementsAre(stream));
  program.clearTrafficRegistration(stream);
  EXPECT_THAT(registered(), ElementsAre("Vidcast"));
  client.reset();
  EXPECT_THAT(registered(), IsEmpty());
}

TEST_F(FennelAgent, TriesARefusedRegistrationAgainForAsLongAsItsClientWantsIt) {
  bob.radio().refuse({.number = platform::drvbus::Request::fennelPeerTrafficRegistration, .times = 2});
  const auto client = connect(toAttic("Vidcast"));
  connect(toAttic("Deskspan")).reset();
  EXPECT_THAT(registered(), IsEmpty());
  simulation.runFor(2s);
  EXPECT_THAT(registered(), ElementsAre("Vidcast"));
}

TEST_F(FennelAgent, ServesAClientOnceTheServiceThatConflictedWithItsOwnHasEnded) {
  auto stream = connect(toAttic("Vidcast"));
  EXPECT_THAT(registered(), ElementsAre("Vidcast"));
  const auto client = connect(toAttic("Tandem"));
  EXPECT_THAT(registered(), ElementsAre("Vidcast"));
  stream.reset();
  simulation.runFor(10s);
  EXPECT_THAT(registered(), ElementsAre("Tandem"));
}

TEST_F(FennelAgent, ServesAClientThatHasAskedForAHostBeforeItIsHeard) {
  const auto client = connect({.account = "Vidcast", .endpoint = HostEndpoint{"cellar.local", "631"}});
  EXPECT_THAT(registered(), IsEmpty());
  advertiser.advertise(SonarInstance{"Plotter", "cellar"});
  EXPECT_THAT(registered(), ElementsAre("Vidcast"));
}

TEST_F(FennelAgent, LooksForAHostOnceWhenManyPeersAreLostTogether) {
  const auto client = connect({.account = "Vidcast", .endpoint = HostEndpoint{"cellar.local", "631"}});
  registered();
  const platform::LogCapture log;
  bob.withFennel([](FennelInterface& fennel) {
    for (std::size_t peer = 1; peer <= 50; ++peer) {
      fennel.handle(fennelFrameFrom(neighborAddress(peer)));
      fennel.handle(FennelLostPeerEvent{neighborAddress(peer)});
    }
  });
  registered();
  EXPECT_EQ(log.count("No peer with specified hostname"), 1);
}

TEST_F(FennelAgent, ReachesAHostAtItsNewAddressWhileTheFormerOneIsStillKnown) {
  for (int times = 0; times < 5; ++times) {
    alice.radio().setPower(false);
    simulation.runFor(1s);
    alice.radio().setPower(true);
    simulation.runFor(1s);
    const auto client = connect(toAttic("Vidcast"));
    EXPECT_THAT(registered(), ElementsAre("Vidcast"));
  }
}

TEST_F(FennelAgent, FollowsAHostThatWasJustGoneWhenItsClientAskedForIt) {
  alice.radio().setPower(false);
  simulation.runFor(1s);
  const auto client = connect(toAttic("Vidcast"));
  simulation.runFor(1s);
  alice.radio().setPower(true);
  simulation.runFor(15s);
  EXPECT_THAT(registered(), ElementsAre("Vidcast"));
}

}  // namespace
}  // namespace peerlink
