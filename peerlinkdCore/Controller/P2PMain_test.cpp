/*
 * Runs whole daemons on simulated machines and judges them from outside, by what their clients,
 * the neighbors on the air, the exit status and the log show. Every test builds its nodes on the
 * fixture's one simulation, lets simulated time pass with `runUntil`, `runFor` or `settle`, and
 * then reads the records that `Publication` and `Subscription` keep, such as `found`, `messages`
 * and `ending`. Time stands still between those calls as far as a test is concerned, so a
 * condition is first waited for and then checked.
 */
#include <gmock/gmock.h>

#include "platform/log/Log.h"
#include "platform/notices/Notices.h"
#include "platform/queue/EdgeFaults.h"
#include "testing/SonarService.h"

namespace peerlink {
namespace {

using hopkit::Error, hopkit::WiFiAwareTerminationReason, platform::msgport::Failure;

class Daemon : public testing::Test {
 protected:
  /// How a new subscribe fares: no error when it starts.
  std::optional<Error> trySubscribing(Node& node) {
    // Waits for an instance ID or an ending, whichever comes first, so that a refusal ends the
    // wait just as a start does. After a start `ending` is still empty, which is why
    // `std::nullopt` stands for success.
    const Subscription subscription{{"chat"}, node.client.queue};
    EXPECT_TRUE(simulation.runUntil([&] { return subscription.instanceID || subscription.ending; }));
    return subscription.ending;
  }

  platform::Simulation simulation;
  platform::LogCapture log;
};

TEST_F(Daemon, ClientsOfTwoMachinesFindEachOtherAndTalk) {
  Node alice{simulation, "alice"};
  Node bob{simulation, "bob"};
  Publication chat{{"chat", {{.instanceName = "Alice"}}}, alice.client.queue};
  Subscription search{{"chat"}, bob.client.queue};
  // Bob needs this result first, because the message below is addressed to a peer made from it.
  ASSERT_TRUE(simulation.runUntil([&] { return !search.found.empty(); }));
  EXPECT_EQ(search.found[0].serviceSpecificInfo->instanceName, "Alice");

  search.subscriber.sendMessage(hopkit::WiFiAwarePeer::of(search.found[0]), asBytes("hello"));
  ASSERT_TRUE(simulation.runUntil([&] { return !chat.messages.empty(); }));
  // Alice ran no search, so she answers the sender that was recorded with the message.
  chat.publisher.sendMessage(chat.messages[0].sender, asBytes("welcome"));
  ASSERT_TRUE(simulation.runUntil([&] { return !search.messages.empty(); }));
  EXPECT_EQ(asText(chat.messages[0].data), "hello");
  EXPECT_EQ(asText(search.messages[0].data), "welcome");

  chat.publisher.cancel();
  // The cancel has to reach both sides: the publisher gets its ending, and Bob learns that the
  // service is lost.
  ASSERT_TRUE(simulation.runUntil([&] { return chat.ending && !search.lost.empty(); }));
  EXPECT_EQ(chat.ending, Error{WiFiAwareTerminationReason::userRequested});
}

TEST_F(Daemon, EndsThePublishThatAKilledDaemonLeftInTheRadio) {
  Node alice{simulation, "alice"}, bob{simulation, "bob"};
  const Publication chat{{"chat"}, alice.client.queue};
  simulation.runFor(1s);
  ASSERT_TRUE(chat.isRunning());
  // The radio is too busy to tell the new daemon at once whether NAN is on.
  alice.radio().refuse({.status = platform::errors::busy, .number = platform::drvbus::Request::nanEnable, .times = 1});
  // The publish is still up when the new daemon takes over. With `.times = 1` a single request is
  // refused, so a daemon that asks again gets its answer.
  alice.startDaemon();
  const Subscription search{{"chat"}, bob.client.queue};
  simulation.runFor(10s);
  // An empty `found` proves something only if Bob was really searching, so this check belongs with
  // the next one.
  EXPECT_TRUE(search.isRunning());
  EXPECT_TRUE(search.found.empty());
}

TEST_F(Daemon, WaitsForTheRadioAndThenAnnouncesItself) {
  Node node{simulation, "alice", {.radio = {.isPluggedIn = false}}};
  int announcements = 0;
  // The observer is in place before the radio is plugged in, so the first announcement cannot be
  // missed. It is made inside the client's process, as a client would do it.
  const auto observer = node.client.process.run([&] {
    return platform::NoticeObserver{hopkit::peerToPeerAvailableNotification, node.client.queue,
                                    [&] { ++announcements; }};
  });
  // Without a radio the service is not offered at all, so the client gets an error at once instead
  // of a subscribe that waits.
  EXPECT_EQ(trySubscribing(node), Error{Failure::noSuchService});

  node.radio().plugIn();
  simulation.settle();
  EXPECT_EQ(announcements, 1);
  EXPECT_EQ(trySubscribing(node), std::nullopt);
}

TEST_F(Daemon, EitherSignalEndsItInOrder) {
  Node node{simulation, "alice"};
  for (const auto signal : {platform::Signal::terminate, platform::Signal::interrupt}) {
    // The signal ends the daemon of each round, so the next signal needs a new one.
    node.startDaemon();
    const Publication chat{{"chat"}, node.client.queue};
    ASSERT_TRUE(simulation.runUntil([&] { return chat.isRunning(); }));
    EXPECT_EQ(node.signalDaemon(signal), 0);
    // An orderly end tells the client the reason. A killed daemon cannot do that, and its client
    // sees `peerGone` instead.
    EXPECT_EQ(chat.ending, Error{WiFiAwareTerminationReason::daemonTerminated});
  }
}

TEST_F(Daemon, LeavesNothingOnTheAirAlthoughItsClientsWantItAndTheRadioIsSlow) {
  const Node::Setup overNAN{.preferences = {{"enableUserspaceP2POptions", 8}}};
  Node alice{simulation, "alice", overNAN}, bob{simulation, "bob", overNAN};
  const SonarService printers{alice, SonarService::Link::wiFiAware};
  printers.advertise(SonarInstance{"Laser"});
  simulation.runFor(5s);
  auto& faults = platform::EdgeFaults::current();
  // The driver is slow just while the daemon shuts down. The advertising before and the search
  // after run at normal speed, so neither can hide or cause the result.
  faults.setRate(platform::EdgeFault::driverRequestIsLate, 1);
  EXPECT_EQ(alice.signalDaemon(), 0);
  faults.setRate(platform::EdgeFault::driverRequestIsLate, 0);
  // `printers` is still in scope, so its client has not withdrawn the service. If Bob finds
  // nothing, the end of the daemon took it off the air.
  const Subscription search{{"_ipp._tcp.local"}, bob.client.queue};
  simulation.runFor(10s);
  EXPECT_TRUE(search.isRunning());
  EXPECT_TRUE(search.found.empty());
}

TEST_F(Daemon, EndsInOrderWithoutAnyLink) {
  Node node{simulation, "alice", {.preferences = {{"nan", false}, {"fennel", false}}}};
  // This signal comes ahead of the one from `signalDaemon`, so two arrive in a row while there is
  // no link to take down. The status must still be 0.
  platform::SignalSource::send(platform::Signal::interrupt, node.daemon());
  EXPECT_EQ(node.signalDaemon(), 0);
}

TEST_F(Daemon, ServesAtOnceAfterItWasKilled) {
  Node node{simulation, "alice"};
  const Publication chat{{"chat"}, node.client.queue};
  ASSERT_TRUE(simulation.runUntil([&] { return chat.isRunning(); }));

  const auto killedAt = now();
  node.startDaemon();
  EXPECT_EQ(chat.ending, Error{Failure::peerGone});
  EXPECT_EQ(trySubscribing(node), std::nullopt);
  // The limit covers the start of the new daemon and a complete subscribe, since the clock was
  // read before the kill.
  EXPECT_LT(now() - killedAt, TimeInterval{1s});
}

TEST_F(Daemon, ASecondOneGivesUpAndLeavesTheFirstAlone) {
  Node node{simulation, "alice"};
  // It shares the machine with the daemon of `node`, so the service it wants to offer is already
  // taken.
  platform::Process second{node.machine, {"/usr/libexec/peerlinkd"}};
  second.run([] { P2PMain::launch(); });
  simulation.settle();
  EXPECT_EQ(second.exitStatus(), 1);
  EXPECT_TRUE(log.contains("P2PMain initialization failed"));
  EXPECT_EQ(trySubscribing(node), std::nullopt);
}

TEST_F(Daemon, AClientThatIsKilledAtAnyMomentLeavesNothingBehind) {
  Node node{simulation, "alice", {.radio = {.mostPublishes = 1}}};
  bool hadStarted = false;
  for (int tasks = 1; !hadStarted; ++tasks) {  // the radio has room for one, so a leftover would keep the last out
    Node::Client client{node};
    const Publication chat{{"chat"}, client.queue};
    // The predicate counts its own calls. With `tasks` at 1, `left` goes to 0, which is not below
    // 0, and then to -1, which ends the run at the second call. Each round thus lets the client
    // live one step longer.
    simulation.runUntil([&, left = tasks]() mutable { return --left < 0; });
    ASSERT_EQ(chat.ending, std::nullopt) << tasks;
    // Read before the kill, so the loop ends with the first round in which the publish was up, and
    // the moments before that have been tried one by one.
    hadStarted = chat.isRunning();
    client.process.kill();
    // Gives the daemon time to notice the loss and free the only place in the radio before the
    // next client asks for it.
    simulation.runFor(1s);
  }
  EXPECT_EQ(log.count("] was destroyed"), log.count("Received new incoming"));
}

}  // namespace
}  // namespace peerlink
