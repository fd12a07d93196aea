/*
 * Simulates three machines and checks which of them can find and reach a service that requires
 * pairing. The fixture publishes on alice and searches on bob and mallory. A test gives alice and
 * bob shared credentials through credsync, runs simulated time until a discovery result arrives,
 * and opens a datapath from it. Daemon restarts, radio resets, a flood of service names and a
 * subscriber without pairing then put that to the test.
 */
#include <gmock/gmock.h>

#include "PeerFabric/Pairing/LongTermPairingKeys.h"
#include "PeerFabric/Pairing/MorvaneCredstore.h"
#include "platform/log/Log.h"
#include "standins/credsync/CredentialSync.h"
#include "testing/Node.h"

namespace peerlink {
namespace {

/// Alice publishes, and Bob and Mallory subscribe, all with pairing. Nobody is paired yet.
struct PairingScenario : testing::Test {
  static constexpr auto pairing = hopkit::WiFiAwareAuthenticationType::credstore;

  // The 20 seconds pass before anyone is paired, so an empty result list afterwards shows a
  // refusal and not a lack of time.
  PairingScenario() {
    start();
    simulation.runFor(20s);
  }

  void start() {
    chat.emplace(hopkit::WiFiAwarePublishConfiguration{"chat", {{.instanceName = "Kitchen"}}, {}, pairing},
                 alice.client.queue);
    // The name differs from the publisher's "chat" in case, and the tests still expect a match.
    search.emplace(hopkit::WiFiAwareSubscribeConfiguration{"Chat", {}, {}, pairing}, bob.client.queue);
  }

  static void pair(Node& first, Node& second) {
    ASSERT_EQ(credsync::synchronize(std::array{&first.daemon(), &second.daemon()}),
              platform::CredentialStatus::success);
  }

  bool setsUpDatapath() {
    if (!simulation.runUntil([&] { return !search->found.empty(); })) return false;
    // The link is local, so its datapath ends on return and a second call has to set up a new one.
    const DataLink link{{.discoveryResult = search->found.back()}, bob.client.queue};
    return simulation.runUntil([&] { return link.isUp() && !chat->dataSessions.empty(); });
  }

  // Members are destroyed in reverse order: the clients' objects go before their nodes, and the
  // nodes before the simulation.
  platform::Simulation simulation;
  platform::LogCapture log;
  Node alice{simulation, "alice"}, bob{simulation, "bob"}, mallory{simulation, "mallory"};
  std::optional<Publication> chat;
  std::optional<Subscription> search;
  const Subscription intruder{{"chat", {}, {}, pairing}, mallory.client.queue};
};

TEST_F(PairingScenario, MachinesFindEachOtherOnceTheyArePairedAndStayPairedAcrossRestarts) {
  EXPECT_TRUE(search->found.empty());
  pair(alice, bob);
  ASSERT_TRUE(setsUpDatapath());
  EXPECT_EQ(search->found.front().serviceSpecificInfo.value().instanceName, "Kitchen");

  // The new daemons must find the pairing in their stores. The publication and the subscription
  // were made with the former daemons, so start() replaces both.
  alice.startDaemon();
  bob.startDaemon();
  start();
  EXPECT_TRUE(setsUpDatapath());
  EXPECT_TRUE(intruder.found.empty());
  EXPECT_EQ(log.count("Installed new pairing keys"), 3U);

  for (auto* node : {&alice, &bob}) {
    const auto own = node->daemon().run(
        [] { return LongTermPairingKeyStore{}.keys(*NANServiceName::validate("chat"), false).value().myIdentity; });
    EXPECT_FALSE(log.contains(hexString(own.signingKey.raw().bytes())));
    EXPECT_FALSE(log.contains(hexString(own.identity.presharedSymmetricKey.bytes())));
  }

  chat.reset();
  search.reset();
  simulation.runFor(30s);
  EXPECT_EQ(alice.census(), NANCensus{});
  EXPECT_EQ(bob.census(), NANCensus{});
}

TEST_F(PairingScenario, AFloodOfNewNamesFillsNoStoreAndTakesNoIdentityThatAnotherMachineOrAServiceNeeds) {
  pair(alice, bob);
  // From here "chat" has a pairing but no running service, so its identity must outlast the flood
  // on the strength of the pairing.
  chat.reset();
  search.reset();
  const auto offer = [&](std::string name) {
    return std::make_unique<Publication>(
        hopkit::WiFiAwarePublishConfiguration{.serviceName = std::move(name), .authenticationType = pairing},
        alice.client.queue);
  };
  const auto identities = [&](std::optional<std::string> service = std::nullopt) {
    return alice.daemon().run(
        [&] { return platform::credstore::copyMatching({.service = service, .label = "private"}).items; });
  };
  // This service is unpaired but stays in use, so its identity has to survive as well.
  const auto printer = offer("printer");
  simulation.runFor(1s);
  const auto printersOwn = identities("printer");
  for (int number = 0; number < 100; ++number) {
    const auto passing = offer(fmt::format("name-{}", number));
    simulation.runFor(100ms);
  }
  // The 1 leaves room for "chat", the one paired service, above the cap for unpaired ones.
  EXPECT_LE(identities().size(), MorvaneCredstore::mostUnpairedServices + 1);
  EXPECT_EQ(identities("printer"), printersOwn);
  start();
  EXPECT_TRUE(setsUpDatapath());
}

TEST_F(PairingScenario, ADatapathComesBackAfterAResetThoughAnotherSubscribeHasFollowedItsOwn) {
  pair(alice, bob);
  simulation.runUntil([&] { return !search->found.empty(); });
  const DataLink link{{.discoveryResult = search->found.back()}, bob.client.queue};
  simulation.runFor(1s);
  // The link now outlives the subscribe that found its peer. The resets below must bring it back
  // although the subscribe that runs by then is a later one.
  search.reset();
  simulation.runFor(1s);
  const Subscription successor{{"chat", {}, {}, pairing}, bob.client.queue};
  simulation.runFor(10s);
  for (auto* node : {&alice, &bob}) {
    node->radio().reset();
    simulation.runFor(30s);
    EXPECT_TRUE(link.isUp());
  }
}

TEST_F(PairingScenario, ASubscriberWithoutPairingGetsNeitherInformationNorAHearingNorADatapath) {
  const Subscription plain{{"chat"}, mallory.client.queue};
  ASSERT_TRUE(simulation.runUntil([&] { return !plain.found.empty(); }));
  const auto& result = plain.found.front();
  EXPECT_FALSE(result.serviceSpecificInfo);
  plain.subscriber.sendMessage(hopkit::WiFiAwarePeer::of(result), asBytes("let me in"));
  const DataLink link{{.discoveryResult = result}, mallory.client.queue};
  ASSERT_TRUE(simulation.runUntil([&] { return link.ending.has_value(); }, 120s));
  EXPECT_FALSE(link.peerAddress);
  EXPECT_TRUE(chat->messages.empty());
  // The logged reason ties the refusal to the missing key and not to some other failure.
  EXPECT_TRUE(log.contains("no authenticated PMK was found"));
}

}  // namespace
}  // namespace peerlink
