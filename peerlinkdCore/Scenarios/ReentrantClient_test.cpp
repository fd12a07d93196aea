/*
 * Drives a client at random for about a minute of simulated time and checks that its calls are
 * answered once and that nothing of it stays in the daemon. Each step queues act(), which picks
 * one of twelve slots and calls, replaces or fills the object there. Answers and handlers pass
 * through goOn(), which may enter act() again from inside the callback. causeTrouble() disturbs
 * the daemon and the radio meanwhile. Once isOver is set, no new work starts, and the open calls
 * can be counted.
 */
#include <list>

#include <gmock/gmock.h>

#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"
#include "frameworks/hopkit/PeerlinkClient.h"
#include "frameworks/hopkit/PeerlinkDNSServiceDiscovery.h"
#include "frameworks/hopkit/PeerlinkFennelStateMonitor.h"
#include "frameworks/hopkit/PeerlinkSPITransactionRequestor.h"
#include "peerlinkdCore/Activities/P2PActivityCoordinator.h"
#include "platform/queue/Condition.h"
#include "testing/FennelNode.h"
#include "testing/Seeds.h"

namespace peerlink::reentrantClient {
namespace {

/// One of the client's objects, and what is known of it.
struct Object {
  const SerialQueue queue;
  /// A service ends once at most, and is silent when it has been destroyed. The other objects outlive a daemon, and
  /// answer each call even after they have been destroyed.
  bool isService = false;
  int endings = 0;
  // A call raises this and its answer lowers it, so a missing answer leaves it above 0 and a
  // second answer takes it below.
  int openCalls = 0;
  std::function<void()> call;
  std::shared_ptr<void> body;  ///< It is null once the object has been destroyed.
};

/// A program that makes, calls and destroys objects of all kinds on two queues, and goes on with that inside their
/// handlers, while its daemon is killed, restarted or hangs.
class ReentrantClient : public testing::TestWithParam<std::uint64_t> {
 protected:
  ReentrantClient() {
    const Subscription search{{.serviceName = "chat"}, node.client.queue};
    EXPECT_TRUE(simulation.runUntil([&] { return !search.found.empty(); }));
    // The datapaths made later need a real discovery result. This copy outlasts the search, which
    // ends with the constructor.
    offered = search.found.at(0);
  }

  void act() {
    if (isOver) return;
    // This is a reference to the slot itself, so the assignment below puts the new object in the
    // old one's place.
    auto*& object = anyOf(held);
    if (object != nullptr && randomBelow(3) > 0) return object->call();
    if (object != nullptr) destroy(*object);
    // Objects stay in the list even after their bodies are gone. Callbacks hold references to
    // them, and a late answer must still find its counter.
    object = &objects.emplace_back(Object{anyOf(queues)});
    make(*object);
  }

  static void destroy(Object& object) {
    // On its own queue the body goes at once, possibly inside one of its own handlers. From
    // elsewhere the reset has to wait for its turn on that queue.
    if (object.queue.isCurrent()) return object.body.reset();
    object.queue.async([&object] { object.body.reset(); });
  }

  void make(Object& object) {
    using namespace hopkit;
    const FennelTrafficRegistrationConfiguration tandem{services::tandem, peer.fennelAddress().macAddressObject()};
    switch (randomBelow(8)) {
      case 0:
        return makeService<WiFiAwarePublisher>(
            object, [](auto& publisher, auto done) { publisher.updateServiceSpecificInfo({}, done); },
            WiFiAwarePublishConfiguration{"print"});
      case 1:
        return makeService<WiFiAwareSubscriber>(
            object, [](auto& subscriber, auto done) { subscriber.sendMessage({}, {}, done); },
            WiFiAwareSubscribeConfiguration{"chat"});
      case 2:
        return makeService<WiFiAwareDatapath>(
            object, [](auto& datapath, auto done) { datapath.generateStatisticsReport(done); },
            WiFiAwareDatapathConfiguration{offered});
      case 3:
        return makeService<PeerlinkDNSServiceDiscovery>(
            object, [](auto& discovery, auto done) { discovery.start({}, done); },
            PeerlinkDNSServiceDiscovery::Link::fennel);
      case 4:
        // No request is made of the monitor here, so the call answers itself and the count stays
        // even.
        return makeService<PeerlinkFennelStateMonitor>(object, [](auto&, auto done) { done(0); });
      case 5:
        return hold(
            object, [=](auto& traffic, auto done) { traffic.setTrafficRegistration(tandem, done); },
            std::make_shared<FennelServiceDiscoveryManager>(
                object.queue, FennelServiceDiscoveryManager::Handlers{.lost = ending(object)}));
      case 6:
        return hold(
            object,
            [](auto& requestor, auto done) { requestor.beginTransaction(PeerlinkSPITransactionType::meetwire, done); },
            std::make_shared<PeerlinkSPITransactionRequestor>(object.queue, ending(object)));
      default:
        return hold(
            object, [](auto& client, auto done) { client.queryFennelPeers(done); },
            std::make_shared<PeerlinkClient>(object.queue));
    }
  }

  template <class Service>
  void makeService(Object& object, auto call, auto... configuration) {
    object.isService = true;
    typename Service::Handlers handlers;
    handlers.ended = ending(object);
    // Not every service has a started handler, so it is set just for those that do.
    if constexpr (requires { handlers.started; }) handlers.started = [this](const auto&...) { goOn(); };
    hold(object, call, std::make_shared<Service>(std::move(configuration)..., object.queue, std::move(handlers)));
  }

  template <class Body>
  void hold(Object& object, auto call, std::shared_ptr<Body> body) {
    const auto answered = [this, &object](const auto&) {
      --object.openCalls;
      // A destroyed service must stay silent, while the other kinds may still answer.
      EXPECT_TRUE(object.body || !object.isService);
      goOn();
    };
    // The call refers to the body without owning it. A shared pointer here would keep the body
    // alive after destroy() and the destruction would never be tested.
    object.call = [&object, call, answered, &held = *body] {
      ++object.openCalls;
      call(held, answered);
    };
    object.body = std::move(body);
  }

  std::function<void(const hopkit::Error&)> ending(Object& object) {
    return [this, &object](const auto&) {
      // The count rises before the check, so a service's first ending gives 1 and passes, and a
      // second gives 2 and fails. Other kinds may report several.
      EXPECT_TRUE(++object.endings == 1 || !object.isService);
      EXPECT_TRUE(object.body);
      goOn();
    };
  }

  void goOn() {
    // One chance in three keeps chains of nested calls short, even where an answer comes before
    // the call returns.
    if (randomBelow(3) == 0) act();
  }

  void causeTrouble() {
    switch (randomBelow(30)) {
      case 0:
        return node.startDaemon();
      case 1:
        node.daemon().kill();
        // The client goes without a daemon for 0 to 1999 ms.
        simulation.runFor(1ms * randomBelow(2000));
        return node.startDaemon();
      case 2:
        // The daemon stays alive but cannot serve these three queues for 20 seconds, which is how
        // it hangs.
        for (const auto& queue : {p2pMain, nanMain, fennelMain}) {
          node.daemon().run(queue).async([] { platform::sleepFor(20s); });
        }
        return;
      case 3:
        return node.radio().reset();
      default:
        return;
    }
  }

  platform::Simulation simulation{GetParam()};
  FennelNode node{simulation, "alice"}, peer{simulation, "bob"};
  // Both queues belong to the same client process, so objects on one can be called or replaced
  // from the other.
  std::array<SerialQueue, 2> queues{node.client.queue, node.client.process.run([] { return SerialQueue{"other"}; })};
  Publication offer{{"chat"}, peer.client.queue};
  hopkit::WiFiAwareDiscoveryResult offered;
  std::list<Object> objects;
  std::array<Object*, 12> held{};
  bool isOver = false;
};
INSTANTIATE_TEST_SUITE_P(Seeds, ReentrantClient, seeds(3));

TEST_P(ReentrantClient, GetsOneAnswerToEachCallAndLeavesNothingBehind) {
  for (const auto calm = now() + 60s; now() < calm; simulation.runFor(1ms * randomBelow(200))) {
    // The work is queued and not called directly, so that it runs on one of the client's queues,
    // as its handlers do.
    anyOf(queues).async([this] { act(); });
    causeTrouble();
  }
  isOver = true;
  simulation.runFor(5min);  // The daemon may have hung several times in a row.
  for (const auto& object : objects) {
    // A service that was destroyed may leave calls open, since it is silent from then on.
    // Everything else must have come out at exactly 0.
    EXPECT_TRUE(object.openCalls == 0 || (object.isService && !object.body));
  }

  // Many of these have lost their bodies already, and resetting an empty pointer does nothing.
  for (auto& object : objects) destroy(object);
  simulation.runFor(30s);
  EXPECT_EQ(node.census(), NANCensus{});
  EXPECT_FALSE(node.isFennelEnabled());
  // The coordinator is read on the daemon's own main queue, and the test waits for the result.
  const auto activities = node.daemon().run(p2pMain).runAndWait(
      [] { return P2PMain::current()->controller().activityCoordinator().activityCount(); });
  EXPECT_EQ(activities, 0);
}

}  // namespace
}  // namespace peerlink::reentrantClient
