/*
 * Runs client programs against the daemon of a simulated node, and compares the answers they get,
 * the requests recorded at the radio and the activities left in the coordinator. Calls only queue
 * up work, so a test has to settle or run the simulation before it looks; registered() and
 * withCoordinator() settle by themselves. Some tests hold up the daemon's Fennel queue first, so
 * that calls overlap. The UI agent tests add programs that note what they are asked to show.
 */
#include <gmock/gmock.h>

#include "PeerFabric/MorvaneDevice/NetworkInterfaces.h"
#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"
#include "frameworks/hopkit/PeerlinkSPITransactionRequestor.h"
#include "frameworks/hopkit/PeerlinkUIAgent.h"
#include "frameworks/hopkit/ResponderMsgport.h"
#include "peerlinkdCore/Responders/ActivityResponder.h"
#include "platform/desktop/SimulatedDesktop.h"
#include "platform/drvbus/FennelRecords.h"
#include "platform/log/Log.h"
#include "platform/queue/Condition.h"
#include "platform/queue/EdgeFaults.h"
#include "platform/system/Users.h"
#include "testing/FennelNode.h"

namespace peerlink {
namespace {

using hopkit::FennelServiceDiscoveryManager, platform::drvbus::Request, platform::ErrorObject;
using testing::Each, testing::ElementsAre, testing::IsEmpty, testing::StartsWith, testing::UnorderedElementsAre;
using Traffic = hopkit::FennelTrafficRegistrationConfiguration;
using Transaction = hopkit::PeerlinkSPITransactionType;
namespace Option = hopkit::FennelTrafficRegistrationOption;

/// Peer 0 is the zero address.
Traffic traffic(const char* service, std::uint8_t peer, std::uint64_t options = 0) {
  return {service, peer != 0 ? neighborAddress(peer).macAddressObject() : hopkit::WiFiMACAddress{}, options};
}

/// A client program with a manager, which notes what it is told.
struct TrafficClient : Node::Client {
  explicit TrafficClient(Node& node, std::uint32_t userID = 1000) : Client{node, entitledProgram, userID} {}

  // Notes 0 for success, so the list of codes also shows how many calls were answered and in which
  // order. The callback captures this, so a client must stay where it is.
  auto noting() {
    return [this](const std::optional<ErrorObject>& error) {
      codes.push_back(error ? error->code : 0);
      if (error) lastError = *error;
    };
  }
  void set(const Traffic& traffic) { manager->setTrafficRegistration(traffic, noting()); }
  void clear(const Traffic& traffic) { manager->clearTrafficRegistration(traffic, noting()); }

  std::vector<std::int64_t> codes;
  ErrorObject lastError;
  std::vector<int> invalidatedPeers;
  int losses = 0;
  // Optional, so that a test can end the manager while its process lives on. It comes last because
  // its handlers write to the members above, which must outlive it.
  std::optional<FennelServiceDiscoveryManager> manager{
      std::in_place, queue,
      FennelServiceDiscoveryManager::Handlers{
          .invalidated = [this](const Traffic& ended) { invalidatedPeers.push_back(ended.peerAddress.data.back()); },
          .lost = [this](const hopkit::Error&) { ++losses; }}};
};

class Responders : public testing::Test {
 protected:
  Responders() {
    EXPECT_EQ(node.registrationCount(), 0);  // This makes the Fennel interface.
    // Recording starts after the interface is made, so that the requests for making it do not show
    // up in a test.
    node.radio().recordRequests();
  }

  /// Lists the registrations that have reached the radio since the last call, as in "+1" and "-1" for peer 1.
  std::vector<std::string> registered() {
    simulation.settle();
    std::vector<std::string> changes;
    for (const auto& request : node.radio().requests()) {
      platform::drvbus::morvane80211_fennel_peer_traffic_registration record;
      if (request.number != Request::fennelPeerTrafficRegistration || request.data.size() != sizeof record) continue;
      std::memcpy(&record, request.data.data(), sizeof record);
      changes.push_back(fmt::format("{}{}", record.active != 0 ? '+' : '-', record.address[5]));
    }
    node.radio().recordRequests();
    return changes;
  }

  auto withCoordinator(const auto& work) {
    // Calls under way must reach the coordinator before the work looks at it. The work then runs
    // inside the daemon, on its P2P queue, and its result comes back to the test.
    simulation.settle();
    return node.daemon().run([&] {
      return p2pMain().runAndWait([&] { return work(P2PMain::current()->controller().activityCoordinator()); });
    });
  }
  std::size_t activityCount() { return withCoordinator(std::mem_fn(&P2PActivityCoordinator::activityCount)); }

  /// Requests pile up in the daemon while its Fennel queue is held up.
  void holdUpFennel() {
    // The queue sleeps for 1 s, so a test that uses this runs the simulation for 2 s to see the
    // outcome.
    node.daemon().run([] { fennelMain().async([] { platform::sleepFor(1s); }); });
  }

  platform::Simulation simulation;
  platform::LogCapture log;
  FennelNode node{simulation, "alice", 36};
  TrafficClient client{node};
};

TEST_F(Responders, AClientThatDiesGivesEverythingBack) {
  hopkit::PeerlinkSPITransactionRequestor requestor{client.queue};
  requestor.beginTransaction(Transaction::infraRelayMACAddressInUse);
  client.manager->reserveTrafficRegistrations(traffic("Vidcast", 0), client.noting());
  client.set(traffic("Vidcast", 0, Option::overInfrastructure));
  client.set(traffic("Meetwire", 1));
  client.set(traffic("Meetwire", 1));
  client.manager->suspendFennel(client.noting());
  // The transaction, the reservation, the Vidcast stream, the Meetwire registration and the
  // suspension make five. The second Meetwire call adds no activity but raises the count of that
  // registration to 2.
  EXPECT_EQ(activityCount(), 5);
  // Five for another reason: both Meetwire calls are answered, while the transaction was begun
  // without a callback that notes its answer.
  EXPECT_THAT(client.codes, ElementsAre(0, 0, 0, 0, 0));
  EXPECT_TRUE(node.infrastructureHolds().contains(sigbase::SgbActivity::Type::vidcastOverInfrastructure));

  client.process.kill();
  simulation.runFor(10s);
  EXPECT_EQ(activityCount(), 0);
  EXPECT_EQ(node.registrationCount(), 0);
  EXPECT_THAT(node.infrastructureHolds(), IsEmpty());
  for (const auto* line : {"invalidated with traffic registration for Meetwire to 02:00:00:00:00:01 active count: 2",
                           "Successfully resumed P2P activity", "Successfully deactivated transaction for NAN"})
    EXPECT_TRUE(log.contains(line)) << line;
}

TEST_F(Responders, AHoldOnTheNANAddressIsKeptUntilThereIsAnInterface) {
  // Each call publishes anew for 1 s, and the publication ends with the lambda. An address that
  // stays the same between two calls is therefore kept by the transaction and not by a running
  // service.
  const auto dataAddress = [&] {
    const Publication sharing{{.serviceName = "hotspot",
                               .internetSharingConfiguration =
                                   hopkit::WiFiAwareInternetSharingConfiguration::provideInternetToInitiators("en0")},
                              client.queue};
    simulation.runFor(1s);
    return node.radio().address(standins::radio::Role::nanData);
  };
  node.radio().refuse({.status = platform::errors::busy});
  hopkit::PeerlinkSPITransactionRequestor requestor{client.queue};
  std::optional<hopkit::Error> failure;
  requestor.beginTransaction(Transaction::infraRelayMACAddressInUse, [&](const auto& error) { failure = error; });
  simulation.settle();
  EXPECT_EQ(failure, std::nullopt);
  node.radio().stopRefusing();

  const auto address = dataAddress();
  simulation.settle();
  // The interface that the sharing names gets another address. While the transaction lasts this
  // must not show in the NAN data address; once it has ended, a new publication gets a different
  // one.
  node.daemon().run([] { NetworkInterfaces::setMACAddress("en0", neighborAddress(1)); });
  EXPECT_EQ(dataAddress(), address);
  requestor.endTransaction(Transaction::infraRelayMACAddressInUse);
  simulation.settle();
  EXPECT_NE(dataAddress(), address);
}

TEST_F(Responders, ARegistrationIsRefusedWhileTheFennelInterfaceCannotBeMade) {
  // The fixture has already made the Fennel interface, so it is removed and a new daemon started,
  // which has to make it again for the registration.
  node.radio().removeInterface(standins::radio::Role::fennel);
  node.startDaemon();
  node.radio().refuse({.status = platform::errors::busy});
  client.set(traffic("Tandem", 1));
  EXPECT_THAT(registered(), IsEmpty());
  node.radio().stopRefusing();
  client.set(traffic("Tandem", 1));
  EXPECT_THAT(registered(), ElementsAre("+1"));
  EXPECT_THAT(client.codes, ElementsAre(rawValue(PeerlinkError::unavailable), 0));
}

TEST_F(Responders, AClientLearnsWhyItWasRefused) {
  client.manager->reserveTrafficRegistrations(traffic("Tandem", 1), client.noting());
  // Nothing has been suspended, so there is nothing to resume. The call before it fails because a
  // reservation must not name a peer.
  client.manager->resumeFennel(client.noting());
  // Only this kind of request is refused. The radio's status reaches the client as a POSIX error,
  // and no activity is left behind.
  node.radio().refuse({.status = platform::errors::busy, .number = Request::fennelPeerTrafficRegistration});
  client.set(traffic("Tandem", 1));
  EXPECT_EQ(activityCount(), 0);
  EXPECT_THAT(client.codes, ElementsAre(2, 2, platform::errors::busy));
  EXPECT_EQ(client.lastError.domain, hopkit::posixErrorDomain);
}

TEST_F(Responders, AClientIsToldOfALostDaemonAndGoesOnWithTheNext) {
  client.set(traffic("Tandem", 1));
  simulation.settle();
  holdUpFennel();
  // This call is lost with the daemon. Its own callback gets the error and repeats the call
  // through set(), which is why the codes below hold just two successes.
  client.manager->setTrafficRegistration(traffic("Tandem", 2), [&](const auto& error) {
    EXPECT_TRUE(error);
    client.set(traffic("Tandem", 2));
  });
  simulation.settle();
  client.queue.async([] { platform::sleepFor(1s); });  // The client hears of the loss when the next daemon is there.
  node.startDaemon();
  simulation.runFor(2s);
  // Only peer 2 is left: peer 1 ended with the first daemon and was not asked for again.
  EXPECT_EQ(activityCount(), 1);
  client.queue.runAndWait([&] { client.manager.reset(); });
  EXPECT_EQ(activityCount(), 0);
  EXPECT_THAT(client.codes, ElementsAre(0, 0));
  EXPECT_EQ(client.losses, 1);
}

TEST_F(Responders, AClientThatPilesUpRequestsGetsAllOfThemAnswered) {
  constexpr std::size_t moreThanTheDaemonTakesAtOnce = 1000;
  holdUpFennel();
  for (std::size_t count = 0; count < moreThanTheDaemonTakesAtOnce; ++count) client.set(traffic("Tandem", 1));
  simulation.runFor(2s);
  EXPECT_EQ(client.codes, std::vector<std::int64_t>(moreThanTheDaemonTakesAtOnce, 0));
}

TEST_F(Responders, NoUserCanTakeAllActivities) {
  const auto reserve = [&](TrafficClient& by, int number) {
    by.manager->reserveTrafficRegistrations({std::to_string(number)}, by.noting());
  };
  // The loop runs one past the limit, so exactly one reservation is refused.
  for (int number = 0; number <= ActivityTable::mostOfOneUser; ++number) reserve(client, number);
  simulation.runFor(2s);
  EXPECT_EQ(std::ranges::count(client.codes, 0), ActivityTable::mostOfOneUser);
  EXPECT_EQ(std::ranges::count(client.codes, rawValue(PeerlinkError::insufficientResources)), 1);

  // Another user joins them all. Whoever still holds them when their starter has gone has no more room.
  TrafficClient other{node, 1001};
  // Joining activities that another user has started does not count against the limit. The last
  // number, which the first client was refused, is started by this user itself, hence one success
  // more than the limit.
  for (int number = 0; number <= ActivityTable::mostOfOneUser; ++number) reserve(other, number);
  simulation.runFor(2s);
  EXPECT_EQ(std::ranges::count(other.codes, 0), ActivityTable::mostOfOneUser + 1);
  client.process.kill();
  simulation.runFor(2s);

  TrafficClient successor{node};
  // The numbers differ, so that neither joins the other's activity. The successor has the room
  // that the dead client of the same user left, while the other user now answers for all the
  // activities it had joined and is refused.
  for (auto* by : {&successor, &other}) reserve(*by, ActivityTable::mostOfOneUser + 1 + (by == &other));
  simulation.runFor(2s);
  EXPECT_THAT(successor.codes, ElementsAre(0));
  EXPECT_EQ(other.codes.back(), rawValue(PeerlinkError::insufficientResources));
}

// Vidcast

TEST_F(Responders, VidcastCallsThatRepeatOrCrossLeaveNothingOn) {
  holdUpFennel();
  for (int repeat = 0; repeat < 2; ++repeat) client.set(traffic("Vidcast", 1));
  client.set(traffic("Vidcast", 1, Option::peerIndication));
  client.clear(traffic("Vidcast", 1));
  client.clear(traffic("Vidcast", 2));
  client.clear(traffic("Vidcast", 0, Option::overInfrastructure));
  simulation.runFor(2s);
  // Of three starts for peer 1 two reach the radio, and of three stops one. Peer 2 and the
  // infrastructure stream were never on, so stopping them asks nothing of the radio and still
  // succeeds.
  EXPECT_THAT(registered(), ElementsAre("+1", "+1", "-1"));
  EXPECT_THAT(client.codes, ElementsAre(0, 0, 0, 0, 0, 0));
  EXPECT_EQ(activityCount(), 0);
}

TEST_F(Responders, StoppingVidcastOverInfrastructureClearsAllPeersThatAreOnOrStarting) {
  client.set(traffic("Vidcast", 0, Option::overInfrastructure));
  client.set(traffic("Vidcast", 1));
  client.set(traffic("Vidcast", 0));  // The stream only leaves the infrastructure link.
  client.set(traffic("Vidcast", 0, Option::overInfrastructure));
  EXPECT_THAT(registered(), ElementsAre("+0", "+1", "-0", "+0"));

  holdUpFennel();
  // Peer 2 is still waiting to start when the stop below arrives, so it is switched on first and
  // then cleared with the rest.
  client.set(traffic("Vidcast", 2));
  std::vector<int> endedBeforeTheAnswer;
  client.manager->clearTrafficRegistration(traffic("Vidcast", 0, Option::overInfrastructure),
                                           [&](const auto&) { endedBeforeTheAnswer = client.invalidatedPeers; });
  simulation.runFor(2s);
  EXPECT_THAT(registered(), ElementsAre("+2", "-0", "-1", "-2"));
  // The first 0 is from the stream that left the infrastructure link above; the other three
  // entries are from the stop.
  EXPECT_THAT(client.invalidatedPeers, UnorderedElementsAre(0, 0, 1, 2));
  EXPECT_EQ(endedBeforeTheAnswer, client.invalidatedPeers);
  EXPECT_THAT(client.codes, Each(0));
  EXPECT_EQ(activityCount(), 0);
}

TEST_F(Responders, StoppingVidcastOverInfrastructureSparesThePeersThatAreStartedAfterIt) {
  holdUpFennel();
  client.set(traffic("Vidcast", 1));
  client.set(traffic("Vidcast", 0, Option::overInfrastructure));
  // Stops the stream even without the option. Peer 1 goes with it, but the start for peer 2 comes
  // later in the queue and goes through.
  client.clear(traffic("Vidcast", 0));
  client.set(traffic("Vidcast", 2));
  simulation.runFor(2s);
  EXPECT_THAT(registered(), ElementsAre("+1", "+0", "-0", "-1", "+2"));
  EXPECT_THAT(client.invalidatedPeers, UnorderedElementsAre(0, 1));
}

TEST_F(Responders, VidcastFollowsWhatTheLinkAndOtherClientsHaveDone) {
  client.set(traffic("Vidcast", 1));
  // The activity ends from the daemon's side, with no request to the radio. The next start for the
  // same peer must register again and not pass for a repeat.
  withCoordinator([](auto& coordinator) { coordinator.endActivity(traffic("Vidcast", 1)); });
  client.set(traffic("Vidcast", 1));
  EXPECT_THAT(registered(), ElementsAre("+1", "+1"));
  EXPECT_THAT(client.invalidatedPeers, ElementsAre(1));

  TrafficClient other{node};
  other.set(traffic("Vidcast", 1, Option::peerIndication));
  simulation.settle();
  client.set(traffic("Vidcast", 1, Option::peerIndication));
  client.set(traffic("Vidcast", 1));
  // The peer is shared with the other client, so the two stops bring a single "-1".
  client.clear(traffic("Vidcast", 1));
  other.clear(traffic("Vidcast", 1));
  EXPECT_THAT(registered(), ElementsAre("+1", "+1", "-1"));
}

TEST_F(Responders, VidcastKeepsNoRecordOfAPeerThatTheLinkHasEnded) {
  client.set(traffic("Vidcast", 0, Option::overInfrastructure));
  client.set(traffic("Vidcast", 1));
  withCoordinator([](auto& coordinator) { coordinator.endActivity(traffic("Vidcast", 1)); });
  client.clear(traffic("Vidcast", 0));
  simulation.settle();
  // Neither the ended peer nor the infrastructure stream itself is counted.
  EXPECT_TRUE(log.contains("will clear all (0) registrations"));
}

TEST_F(Responders, TheWaitingVidcastCallsOfADeadClientAreDropped) {
  holdUpFennel();
  client.set(traffic("Vidcast", 1));
  client.set(traffic("Vidcast", 1, Option::peerIndication));
  // Both calls must be in the daemon before the client dies. The second still waits in the
  // translator and is dropped, so only one "+1" appears; the "-1" is the first call's registration
  // being given back.
  simulation.settle();
  client.process.kill();
  simulation.runFor(2s);
  EXPECT_THAT(registered(), ElementsAre("+1", "-1"));
  EXPECT_TRUE(log.contains("MsgportSession[client] was destroyed"));
}

// The UI agent

struct AgentProgram : Node::Client {
  static constexpr auto program = "/usr/libexec/agent";
  explicit AgentProgram(Node& node, const char* path = program, std::uint32_t userID = 1000)
      : Client{node, path, userID} {}
  ~AgentProgram() { process.kill(); }

  std::vector<std::string> seen;
  hopkit::PeerlinkUIAgent agent{
      queue,
      {.configure = [this](const auto& identifier) { seen.push_back(identifier); },
       .addNotification =
           [this](const auto& request, auto done) {
             seen.push_back(fmt::format("{}|{}|{}", request.title, request.subtitle, request.body));
             done(std::nullopt);
           },
       .showInfrastructureDisconnect = [this](const auto& service, auto) { seen.push_back(service); },
       .disconnected =
           [this](const hopkit::Error& error) {
             // An agent that is turned away gets invalidRequest; other errors are noted as a lost
             // connection.
             seen.emplace_back(error == hopkit::Error{PeerlinkError::invalidRequest} ? "refused" : "gone");
           }}};
};

class UIAgents : public Responders {
 protected:
  static constexpr auto configured = "morvanesys.peerlinkd.UserNotification";

  UIAgents() {
    using platform::Dictionary;
    const auto entry = [](const char* program, bool isAgent) {
      return Dictionary{
          {"Program", program},
          {"Entitlements", Dictionary{{hopkit::peerlinkEntitlement, !isAgent}, {hopkit::uiAgentEntitlement, isAgent}}}};
    };
    platform::Process{node.machine, {"/usr/bin/administrator"}}.run([&] {
      platform::writeConfigurationFile(platform::msgport::entitlementTablePath(),
                                       {{"Clients", platform::Array{entry(Node::Client::entitledProgram, false),
                                                                    entry(AgentProgram::program, true)}}});
    });
  }

  void showDisconnect() {
    withCoordinator([](auto& coordinator) { coordinator.showInfrastructureDisconnectOnRetroMode("Tandem"); });
    simulation.settle();
  }
};

TEST_F(UIAgents, AnAgentThatLosesItsConnectionOffersItselfAgain) {
  AgentProgram agent{node};
  simulation.settle();
  auto& faults = platform::EdgeFaults::current();
  // The rate of 1 holds just for the first notice, which is lost with the connection, so the agent
  // sees only the second.
  faults.setRate(platform::EdgeFault::connectionIsDropped, 1);
  showDisconnect();
  faults.setRate(platform::EdgeFault::connectionIsDropped, 0);
  simulation.runFor(1s);
  showDisconnect();
  EXPECT_THAT(agent.seen, ElementsAre(configured, "gone", configured, "Tandem"));
}

TEST_F(UIAgents, TheUserSeesOnlyConflictsAndOnlyOnRequest) {
  AgentProgram agent{node};
  client.manager->reserveTrafficRegistrations(traffic("Vidcast", 0));
  simulation.settle();
  client.set(traffic("Tandem", 1));
  node.radio().refuse({.number = Request::fennelPeerTrafficRegistration});
  // This one asks for a notification, but it fails at the radio and not in a conflict, so nothing
  // is shown. Tandem above met the conflict but did not ask.
  client.set(traffic("Meetwire", 1, Option::notifyOnFailure));
  client.set(traffic("RemoteCamera", 1, Option::notifyOnFailure));
  simulation.settle();
  EXPECT_EQ(client.lastError.domain, hopkit::conflictErrorDomain);
  EXPECT_THAT(
      agent.seen,
      ElementsAre(configured, "Cannot start RemoteCamera|alice is already using Vidcast.|Stop Vidcast and try again."));
  EXPECT_TRUE(log.contains("Successfully added notification request"));
}

TEST_F(UIAgents, AFailureIsShownToWhoeverAskedAndThatOfASystemServiceAtTheSeat) {
  AgentProgram atSeat{node}, remote{node, AgentProgram::program, 1001};
  platform::SimulatedDesktop::of(node.machine).activeUser = 1000;
  client.manager->reserveTrafficRegistrations(traffic("Vidcast", 0));
  simulation.settle();
  constexpr std::uint32_t withoutAgent = 1002;
  // User 1001 sees its failure in its own agent, user 1002 has no agent and its failure is shown
  // to nobody, and root's goes to the active user, 1000.
  for (const auto& [userID, service] :
       {std::pair{1001U, "Tandem"}, {withoutAgent, "Tandem"}, {platform::rootUserID, "RemoteCamera"}}) {
    TrafficClient program{node, userID};
    program.set(traffic(service, 1, Option::notifyOnFailure));
    simulation.settle();
  }
  EXPECT_THAT(remote.seen, ElementsAre(configured, StartsWith("Cannot start Tandem")));
  EXPECT_THAT(atSeat.seen, ElementsAre(configured, StartsWith("Cannot start RemoteCamera")));
}

TEST_F(UIAgents, OnlyTheLastEntitledAgentIsUsedUntilTheDaemonRestarts) {
  AgentProgram first{node};
  simulation.settle();
  // The second agent replaces the first one of the same user. The impostor's program has only the
  // client entitlement.
  AgentProgram second{node}, impostor{node, Node::Client::entitledProgram};
  showDisconnect();
  EXPECT_THAT(second.seen, ElementsAre(configured, "Tandem"));
  EXPECT_THAT(impostor.seen, ElementsAre("refused"));
  // AgentProgram notes the disconnect but never calls the answer it is given.
  EXPECT_TRUE(log.contains("Failed to add notification request: unanswered"));

  second.queue.runAndWait([&] { second.agent.invalidate(); });
  // The first agent is not taken up again when the second leaves. Only the loss of the daemon
  // makes it offer itself anew.
  showDisconnect();
  EXPECT_THAT(first.seen, ElementsAre(configured));
  node.daemon().kill();
  simulation.settle();  // Otherwise the next daemon's notice may overtake the end of the connection.
  node.startDaemon();
  showDisconnect();
  EXPECT_THAT(first.seen, ElementsAre(configured, "gone", configured, "Tandem"));
  EXPECT_THAT(second.seen, ElementsAre(configured, "Tandem"));
}

TEST_F(UIAgents, TheUserAtTheMachineIsNotifiedWhoeverElseHasAnAgent) {
  AgentProgram user{node};
  simulation.settle();
  AgentProgram other{node, AgentProgram::program, 1001};
  // Users 1000 and 1001 are each notified in their own agent. User 1002 has none, so that notice
  // goes to the agent that came last, which gives "other" its second entry.
  for (const auto activeUser : {std::optional{1000U}, std::optional{1001U}, std::optional{1002U}}) {
    platform::SimulatedDesktop::of(node.machine).activeUser = activeUser;
    showDisconnect();
  }
  EXPECT_THAT(user.seen, ElementsAre(configured, "Tandem"));
  EXPECT_THAT(other.seen, ElementsAre(configured, "Tandem", "Tandem"));

  // With the later agent gone, the notice for user 1002 falls to the one that is left. Two agents
  // of one user differ: there the earlier stays replaced.
  other.queue.runAndWait([&] { other.agent.invalidate(); });
  showDisconnect();
  EXPECT_THAT(user.seen, ElementsAre(configured, "Tandem", "Tandem"));
}

}  // namespace
}  // namespace peerlink
