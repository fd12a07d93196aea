/*
 * These tests hold whole conversations between a server and its clients and check what each side
 * gets to see, in which order and how soon. Handlers on both sides write what happens into a
 * `Journal` as text, and the test takes it out again, which is also how it waits for them. The
 * tests on the fixture run twice, once in a simulation and once live; those that create their own
 * `Simulation` measure simulated time, so they can afford long waits. A client usually makes its
 * calls first and resumes its connection last, so that no answer can come in between. Limits are
 * tested by sending some multiple of what an account holds.
 */
#include <filesystem>
#include <numeric>

#include <gmock/gmock.h>

#include "platform/log/Log.h"
#include "platform/msgport/Listener.h"
#include "platform/msgport/Proxy.h"
#include "platform/queue/Condition.h"
#include "platform/queue/Simulation.h"
#include "platform/queue/WaitForResult.h"

namespace platform::msgport {
namespace {

using testing::ElementsAre;

// The calls a client can make of the server. They differ in how they use their reply and the
// queue: some answer at once, some later, some not at all, and some block the queue meanwhile.
struct Desk {
  static constexpr std::string_view protocolName = "Desk";
  virtual ~Desk() = default;

  virtual void add(int left, int right, Reply<int> reply) = 0;
  virtual void measure(const ByteString& bytes, Reply<std::uint64_t> reply) = 0;
  virtual void ignore(Reply<int> reply) = 0;
  virtual void holdOn(Reply<int> reply) = 0;
  virtual void backDoor(Reply<Endpoint> reply) = 0;
  virtual void shower(int count, bool thenLeave) = 0;
  virtual void goHome() = 0;
  virtual void dawdle(int number, Reply<int> reply) = 0;
  virtual void ponder() = 0;
  virtual void takeTime(Reply<int> reply) = 0;
  virtual void fetch(Reply<ByteString> reply) = 0;
};
// Boost.Describe knows only the members that are listed here, so a new call has to be added to the
// list as well.
BOOST_DESCRIBE_STRUCT(Desk, (),
                      (add, measure, ignore, holdOn, backDoor, shower, goHome, dawdle, ponder, takeTime, fetch))

struct Visitor {
  static constexpr std::string_view protocolName = "Visitor";
  virtual ~Visitor() = default;

  virtual void drop(int number, const ByteString& ballast) = 0;
};
BOOST_DESCRIBE_STRUCT(Visitor, (), (drop))

/// What has happened on any thread, for the test to wait for.
class Journal {
 public:
  // The lock is still held while waiters are notified. A test may keep its journal in a local
  // variable, and `take` cannot return and let it be destroyed before this call has let go of the
  // lock.
  void note(std::string event) {
    const std::lock_guard lock{mutex_};
    events_.push_back(std::move(event));
    changed_.notifyAll();
  }

  /// A handler that notes its argument.
  auto noting(std::string prefix = {}) {
    return [this, prefix](const auto& value) { note(prefix + textOf(value)); };
  }

  // Waits for at least `count` events, but returns all there are and leaves none. After 60 s it
  // returns the fewer that have come, so a missing event shows up as a failed comparison.
  // `take(0)` does not wait and tells what has happened so far.
  std::vector<std::string> take(std::size_t count) {
    std::unique_lock lock{mutex_};
    changed_.waitUntil(lock, now() + 60s, [&] { return events_.size() >= count; });
    return std::exchange(events_, {});
  }

 private:
  std::mutex mutex_;
  Condition changed_;
  std::vector<std::string> events_;
};

// Large enough that few messages matter: ten of them make 1,000,000 bytes.
constexpr std::size_t ballastSize = 100'000;

// The server's object, one for each connection. It holds its connection, which in turn holds it as
// the exported object; the end of the connection breaks this circle.
struct Clerk final : Desk, std::enable_shared_from_this<Clerk> {
  Clerk(std::shared_ptr<Connection> connection, Endpoint door, std::atomic<int>* mostAtOnce = nullptr)
      : connection{std::move(connection)}, door{std::move(door)}, mostAtOnce{mostAtOnce} {}

  // The second reply must have no effect. Tests that expect a single "3" would otherwise find a
  // "0" behind it.
  void add(int left, int right, Reply<int> reply) override {
    reply(left + right);
    reply(0);
  }
  void measure(const ByteString& bytes, Reply<std::uint64_t> reply) override { reply(bytes.size()); }
  // The reply is destroyed unused, which the caller learns as "unanswered".
  void ignore(Reply<int>) override {}
  // Keeping the reply keeps the call open: the caller gets neither a result nor "unanswered" while
  // it is in `held`.
  void holdOn(Reply<int> reply) override { held.push_back(std::move(reply)); }
  void backDoor(Reply<Endpoint> reply) override { reply(door); }
  void goHome() override { connection->setExportedObject({}); }

  // Blocks the queue for 25 ms, so calls of this kind are served strictly one after another, about
  // 40 in a second.
  void dawdle(int number, Reply<int> reply) override {
    sleepFor(25ms);
    reply(number);
  }
  void ponder() override { sleepFor(1ms); }

  // Takes 10 ms without blocking the queue, so many of these calls can be open at once. `atOnce`
  // counts the open ones of this clerk, and `mostAtOnce` keeps the highest count that any clerk
  // has reached.
  void takeTime(Reply<int> reply) override {
    ++atOnce;
    if (mostAtOnce != nullptr) *mostAtOnce = std::max(mostAtOnce->load(), atOnce);
    // The connection may end before that and release this object.
    Timer::scheduleOneShot(10ms, connection->queue(), [self = shared_from_this(), reply = std::move(reply)]() mutable {
      --self->atOnce;
      reply(0);
    });
  }
  void fetch(Reply<ByteString> reply) override { reply(ByteString(ballastSize)); }

  // Sends `count` messages to the client's delegate, without awaiting anything. A client whose
  // hello named no `Visitor` leaves the proxy empty. With `thenLeave` the connection ends right
  // behind the last message, while much of it may still be unsent.
  void shower(int count, bool thenLeave) override {
    const auto visitor = connection->peerAnswersTo<Visitor>() ? Proxy<Visitor>{connection} : Proxy<Visitor>{};
    for (int number = 0; number < count; ++number) visitor.call<&Visitor::drop>(number, ByteString(ballastSize));
    if (thenLeave) connection->invalidate();
  }

  std::shared_ptr<Connection> connection;
  Endpoint door;
  std::atomic<int>* mostAtOnce;
  int atOnce = 0;
  std::vector<Reply<int>> held;
};

// Notes only the number of each message. The journal is held by reference and has to outlive the
// connection that exports this object.
struct NotingVisitor final : Visitor {
  explicit NotingVisitor(Journal& journal) : journal{journal} {}
  void drop(int number, const ByteString&) override { journal.note(std::to_string(number)); }
  Journal& journal;
};

enum class Where { simulated, live };
BOOST_DESCRIBE_ENUM(Where, simulated, live)

class Msgport : public testing::TestWithParam<Where> {
 protected:
  Msgport() { startServer(); }
  ~Msgport() override { std::filesystem::remove_all(root); }

  // Both processes get the user of the test itself. Unless that is root, all clients of the
  // fixture therefore share one account at the listener.
  Process::Identity identity(std::string program) const {
    const auto& own = Process::current().identity();
    return {std::move(program), own.userID, own.groupID, 0, {{"MORVANE_ROOT", root}}};
  }

  // Can be called again after the server was killed, as `emplace` replaces the old process. The
  // anonymous listener comes first because the clerks behind "desk" hand out its endpoint. The
  // process has to keep both, since the local pointers end with this function.
  void startServer() {
    server.emplace(machine, identity("/bin/server"));
    server->run([&] {
      const SerialQueue queue{"server"};
      const auto back = std::make_shared<Listener>(Listener::anonymous(queue, admitting({})));
      const auto front = std::make_shared<Listener>(Listener::named("desk", queue, admitting(back->endpoint())));
      for (const auto& listener : {back, front}) {
        listener->resume();
        server->keep(listener);
      }
    });
  }

  // Object and handler are set before `resume`, as calls may arrive from then on. The result
  // decides whether the client gets in, and is read anew for each one, so a test can close the
  // door at any time by clearing `isOpen`.
  Listener::Delegate admitting(Endpoint backDoor) {
    return [this, backDoor](const std::shared_ptr<Connection>& connection) {
      connection->setExportedObject(
          ExportedObject::as<Desk>(std::make_shared<Clerk>(connection, backDoor, &mostAtOnce)));
      connection->setInvalidationHandler(serverJournal.noting());
      connection->resume();
      return isOpen.load();
    };
  }

  /// Makes the calls before anything is delivered, so that the order of what follows is certain.
  std::shared_ptr<Connection> visit(const std::function<void(Connection&)>& calls,
                                    const Endpoint& endpoint = {"desk"}) {
    // The caller may drop the returned pointer: a connection lives until one side invalidates it,
    // and its answers still reach the journal.
    return client.run([&] {
      auto connection = Connection::open(endpoint, clientQueue,
                                         ExportedObject::as<Visitor>(std::make_shared<NotingVisitor>(journal)));
      connection->setInvalidationHandler(journal.noting("ended: "));
      calls(*connection);
      connection->resume();
      return connection;
    });
  }

  // Returns "3" if the call succeeds and otherwise the name of the failure. It has no invalidation
  // handler, so that the answer to the call is the only event.
  std::string sumAt(const Endpoint& endpoint = {"desk"}) {
    Journal sums;
    client.run([&] {
      const auto connection = Connection::open(endpoint, clientQueue);
      connection->call<&Desk::add>(1, 2, sums.noting());
      connection->resume();
    });
    return sums.take(1).at(0);
  }

  // Writes frames past `Connection`, to play a client that breaks the rules. The caller decides
  // when this client goes away: it does so as soon as the stream is destroyed.
  std::unique_ptr<Stream> sendRaw(const std::vector<ByteString>& frames) {
    auto stream = client.run([] { return Transport::current().connect({"desk"}); });
    for (const auto& frame : frames) stream->write(frame);
    return stream;
  }

  // The process number keeps test runs that happen at the same time out of each other's directory.
  const std::string root = testing::TempDir() + "msgport" + std::to_string(Process::current().identity().processID);
  // It is null in a live run. It has to stand before `machine`, which is set up in the world that
  // is current by then.
  const std::unique_ptr<Simulation> simulation =
      GetParam() == Where::simulated ? std::make_unique<Simulation>() : nullptr;
  LogCapture log;
  // The journals are declared before the processes and so destroyed after them, because handlers
  // in those processes write to them.
  Journal journal;
  Journal serverJournal;
  std::atomic<bool> isOpen = true;
  std::atomic<int> mostAtOnce = 0;
  Machine machine{World::current(), "machine"};
  std::optional<Process> server;
  Process client{machine, identity("/bin/client")};
  SerialQueue clientQueue = client.run([] { return SerialQueue{"client"}; });
};

INSTANTIATE_TEST_SUITE_P(, Msgport, testing::Values(Where::simulated, Where::live),
                         [](const auto& info) { return textOf(info.param); });

TEST_P(Msgport, AnswersEachCallOnceAndInOrder) {
  const auto connection = visit([&](Connection& desk) {
    desk.call<&Desk::add>(1, 2, journal.noting("sum: "));
    desk.call<&Desk::shower>(2, false);
    desk.call<&Desk::ignore>(journal.noting());
    desk.call<&Desk::measure>(ByteString(900'000), journal.noting());
    desk.call<&Desk::holdOn>(journal.noting("held: "));
  });
  // The answer to `holdOn` is still missing here. It comes below as "held: invalidated", after the
  // connection's own end has been told and before the failure of the call that was made too late.
  EXPECT_THAT(journal.take(5), ElementsAre("sum: 3", "0", "1", "unanswered", "900000"));

  connection->invalidate();
  connection->call<&Desk::add>(1, 2, journal.noting("late: "));
  EXPECT_THAT(journal.take(3), ElementsAre("ended: invalidated", "held: invalidated", "late: invalidated"));
  EXPECT_THAT(serverJournal.take(1), ElementsAre("peerGone"));
}

TEST_P(Msgport, CallsThatFindNoObjectOrAreTooLongFailAlone) {
  visit([&](Connection& desk) {
    // The argument alone is as long as a whole frame may be, so there is no room left for the rest
    // of the call.
    desk.call<&Desk::measure>(ByteString(frame::largestSize), journal.noting());
    // This call has no reply, so that it finds no object is seen only by the next one still being
    // answered.
    desk.call<&Visitor::drop>(1, ByteString{});
    desk.call<&Desk::add>(1, 2, journal.noting());
    desk.call<&Desk::goHome>();
    desk.call<&Desk::add>(1, 2, journal.noting());
  });
  EXPECT_THAT(journal.take(3), ElementsAre("tooLong", "3", "unanswered"));
}

TEST_P(Msgport, WhatWasSentBeforeInvalidatingArrives) {
  constexpr int moreThanASocketHolds = 20;
  visit([&](Connection& desk) { desk.call<&Desk::shower>(moreThanASocketHolds, true); });
  const auto events = journal.take(moreThanASocketHolds + 1);
  // This has to stop the test, since `back` must not be called on an empty vector.
  ASSERT_EQ(events.size(), moreThanASocketHolds + 1);
  EXPECT_EQ(events.back(), "ended: peerGone");
}

TEST_P(Msgport, AClientLearnsWhyItDoesNotGetIn) {
  EXPECT_EQ(sumAt({"nobody"}), "noSuchService");
  // A name that contains a path leads nowhere, just like one at which nobody listens.
  EXPECT_EQ(sumAt({"../morvanesys/desk"}), "noSuchService");
  isOpen = false;
  EXPECT_EQ(sumAt(), "refused");
}

TEST_P(Msgport, AnEndpointTravelsAndIsGoodOnlyWithItsOwner) {
  Endpoint door;
  visit([&](Connection& desk) {
    desk.call<&Desk::backDoor>([&](Answer<Endpoint> answer) {
      // The endpoint is stored before the note is made. The test reads it only after taking that
      // note, so the two threads never touch it at the same time.
      door = std::get<Endpoint>(answer);
      journal.note("told");
    });
  });
  journal.take(1);
  EXPECT_EQ(sumAt(door), "3");
  // The same endpoint with another owner's number must no longer lead to the listener that is
  // still there.
  ++door.anonymousOwner.value();
  EXPECT_EQ(sumAt(door), "noSuchService");
}

TEST_P(Msgport, ANameIsFreeOnlyOnceItsServerIsDead) {
  const auto listen = [&] { Listener::named("desk", clientQueue, admitting({})); };
  // The running server still holds the name, so a second listener cannot have it. After `kill`
  // below, the same name can be taken again.
  EXPECT_THROW(client.run(listen), std::system_error);
  visit([&](Connection& desk) {
    desk.call<&Desk::holdOn>(journal.noting("held: "));
    desk.call<&Desk::add>(1, 2, journal.noting());
  });
  EXPECT_THAT(journal.take(1), ElementsAre("3"));

  server->kill();
  EXPECT_THAT(journal.take(2), ElementsAre("ended: peerGone", "held: peerGone"));
  EXPECT_EQ(sumAt(), "noSuchService");
  startServer();
  EXPECT_EQ(sumAt(), "3");
}

TEST_P(Msgport, NonsenseCostsOnlyItsSenderTheConnection) {
  const auto hello = *frame::make(frame::Hello{});
  const auto call = [](std::string method, auto... arguments) {
    return *frame::make(frame::Call{"Desk", std::move(method), 1}, encode(std::tuple{arguments...}));
  };
  // Each case is a separate client, with the words its complaint must contain. In the first, the
  // start of the text is taken for the length of a frame: the four bytes "GET " make more than
  // half a billion in either byte order. The last one returns a result for call 7, though the
  // server has called nobody.
  const std::pair<std::vector<ByteString>, std::string_view> cases[] = {
      {{copyOf(asBytes("GET / HTTP/1.1\r\n"))}, "is too long"},
      {{call("add", 1, 2)}, "a hello must come first"},
      {{*frame::make(frame::Hello{.version = 99})}, "speaks version 99"},
      {{hello, call("rob")}, "rob: Desk has no such call"},
      {{hello, call("add", 1, true)}, "add: a value has the wrong type"},
      {{hello, call("add", 1, 2, 3)}, "add: more follows"},
      {{hello, *frame::make(frame::Return{7})}, "a call that was not made"},
  };
  for (const auto& [frames, complaint] : cases) {
    // The stream stays open until the end of the round. Otherwise the server might see "peerGone"
    // instead of "malformed".
    const auto stream = sendRaw(frames);
    EXPECT_THAT(serverJournal.take(1), ElementsAre("malformed")) << complaint;
    EXPECT_EQ(log.count(complaint), 1) << complaint;
  }
  // In a live run the other end of the socket belongs to the test's own process, so the log must
  // name that one.
  const auto& culprit = simulation ? client : Process::current();
  EXPECT_EQ(log.count(fmt::format("process {} ({}", culprit.identity().processID, culprit.identity().executable)),
            std::size(cases));
  EXPECT_EQ(sumAt(), "3");
}

TEST_P(Msgport, AClientThatNeverReadsIsDropped) {
  // The messages add up to about twice the account. The hello claims a `Visitor`, or the server
  // would send none of them, and nobody ever reads the stream.
  constexpr int flood = 2 * Connection::largestAccount / ballastSize;
  const auto stream = sendRaw({*frame::make(frame::Hello{.delegateProtocol = "Visitor"}),
                               *frame::make(frame::Call{"Desk", "shower"}, encode(std::tuple{flood, false}))});
  EXPECT_THAT(serverJournal.take(1), ElementsAre("overrun"));
  EXPECT_EQ(log.count("does not read its messages"), 1);
  EXPECT_EQ(sumAt(), "3");
}

TEST_P(Msgport, AClientMayMakeManyLargeCallsAtOnce) {
  // Here the client itself has twice the account's worth of bytes waiting to be sent. That must
  // slow it down but not end its connection.
  constexpr std::size_t count = 2 * Connection::largestAccount / ballastSize;
  visit([&](Connection& desk) {
    for (std::size_t call = 0; call < count; ++call)
      desk.call<&Desk::measure>(ByteString(ballastSize), journal.noting());
  });
  EXPECT_EQ(journal.take(count), std::vector(count, std::to_string(ballastSize)));
}

TEST_P(Msgport, ManySlowCallsKeepTheirOrderAndLetOtherClientsIn) {
  constexpr int count = 40;
  std::vector<std::string> expected;
  const auto connection = visit([&](Connection& desk) {
    for (int number = 0; number < count; ++number) {
      desk.call<&Desk::dawdle>(number, journal.noting());
      expected.push_back(std::to_string(number));
    }
  });
  // Once the first answer is there, most of the 40 × 25 ms = 1 s of work still lies ahead. The
  // second client's "100" must come before the last of it, and differs from the numbers 0 to 39,
  // so it can be removed before their order is compared.
  auto answers = journal.take(1);
  visit([&](Connection& desk) { desk.call<&Desk::add>(100, 0, journal.noting()); });
  std::ranges::copy(journal.take(count + 1 - answers.size()), std::back_inserter(answers));

  EXPECT_NE(answers.back(), "100");
  std::erase(answers, "100");
  EXPECT_EQ(answers, expected);
  connection->call<&Desk::add>(1, 2, journal.noting());
  EXPECT_THAT(journal.take(1), ElementsAre("3"));
}

TEST_P(Msgport, WhoeverFloodsAListenerWaitsAndLosesNothing) {
  constexpr int count = 2000;
  visit([&](Connection& desk) {
    for (int call = 0; call < count; ++call) desk.call<&Desk::takeTime>(journal.noting());
  });
  EXPECT_EQ(journal.take(count), std::vector<std::string>(count, "0"));
  // If the listener took calls as fast as they come, nearly all 2000 could be open at once. Fewer
  // than 500 shows that it stops taking them.
  EXPECT_LT(mostAtOnce, count / 4);

  constexpr int moreThanTheLargestBacklog = 2 * Connection::largestAccount / ballastSize;
  // The connection is not resumed yet, so the client reads none of the answers. The listener must
  // then leave further calls untaken, rather than pile up answers and drop the client, and still
  // serve others meanwhile.
  const auto connection = client.run([&] { return Connection::open({"desk"}, clientQueue); });
  for (int call = 0; call < moreThanTheLargestBacklog; ++call) connection->call<&Desk::fetch>(journal.noting());
  EXPECT_EQ(sumAt(), "3");
  connection->resume();
  EXPECT_EQ(journal.take(moreThanTheLargestBacklog).size(), moreThanTheLargestBacklog);
  EXPECT_EQ(log.count("does not read its messages"), 0);
}

TEST_P(Msgport, TheEndOfAClientIsSeenBehindItsUnreadCalls) {
  auto flood = *frame::make(frame::Hello{});
  // The calls cost as much if nobody awaits their answers.
  for (int call = 0; call < 1000; ++call) append(flood, *frame::make(frame::Call{"Desk", "takeTime"}));
  // These calls are never answered, so their cost does not go down by itself. A listener that
  // looked for the end of the stream only after taking every call would never find it.
  for (std::uint64_t id = 1; id < 1000; ++id) append(flood, *frame::make(frame::Call{"Desk", "holdOn", id}));
  // The returned stream is dropped at once, which is how this client leaves.
  sendRaw({flood});
  EXPECT_THAT(serverJournal.take(1), ElementsAre("peerGone"));
  EXPECT_LT(mostAtOnce, 500);
}

TEST_P(Msgport, AClientWhoseCallsMustWaitStaysWhileOthersComeAndGo) {
  std::function<void()> callAgain;
  const auto busy = visit([](Connection&) {});
  // Each answer leads to the next call, so the 400 calls started below stay open all the time. A
  // failure stops the chain, which lets the test end it by invalidating.
  callAgain = [&] {
    busy->call<&Desk::takeTime>([&](const Answer<int>& answer) {
      if (std::holds_alternative<int>(answer)) callAgain();
    });
  };
  for (int call = 0; call < 400; ++call) callAgain();

  for (const auto end = now() + 1s; now() < end; sleepFor(1ms)) {
    constexpr int count = 20;
    Journal sums;
    for (int visitor = 0; visitor < count; ++visitor) {
      const auto visit = client.run([&] { return Connection::open({"desk"}, clientQueue); });
      // The handler owns its connection until the answer comes. It notes "3" whatever the answer
      // is, as only the number of finished visits matters here.
      visit->call<&Desk::add>(1, 2, [&, visit](const Answer<int>&) {
        visit->invalidate();
        sums.note("3");
      });
      visit->resume();
    }
    ASSERT_EQ(sums.take(count).size(), count);
  }
  // Nothing has been noted, so the busy client is still connected.
  EXPECT_THAT(journal.take(0), ElementsAre());
  busy->invalidate();
  EXPECT_THAT(journal.take(1), ElementsAre("ended: invalidated"));
  // Handlers that are still in the queue refer to local variables of this test. They must have run
  // before it returns.
  clientQueue.runAndWait([] {});
}

TEST_P(Msgport, TheCallsOfAClientThatHasGoneDoNotKeepItsListenerBusyForLong) {
  auto flood = *frame::make(frame::Hello{});
  for (int call = 0; call < 3000; ++call) append(flood, *frame::make(frame::Call{"Desk", "ponder"}));
  for (int call = 0; call < 400; ++call)
    append(flood, *frame::make(frame::Call{"Desk", "dawdle"}, encode(std::tuple{1})));
  const auto start = now();
  sendRaw({flood});
  EXPECT_THAT(serverJournal.take(1), ElementsAre("peerGone"));
  // All the calls together would take 3000 × 1 ms + 400 × 25 ms = 13 s. Staying below 9 s means
  // that the listener skips some of them once the client has gone.
  EXPECT_LT(now() - start, TimeInterval{9s});
}

TEST(Proxy, CallsAnObjectOfThisProcessWhileItLives) {
  Journal journal;
  auto clerk = std::make_shared<Clerk>(nullptr, Endpoint{});
  const Proxy<Desk> desk{clerk};
  desk.call<&Desk::add>(1, 2, journal.noting());
  // The proxy does not keep the object alive, so the next call finds none and is told
  // "unanswered".
  clerk.reset();
  desk.call<&Desk::add>(1, 2, journal.noting());
  EXPECT_THAT(journal.take(2), ElementsAre("3", "unanswered"));
}

Listener openDesk(const SerialQueue& queue) {
  auto listener = Listener::anonymous(queue, [](const std::shared_ptr<Connection>& connection) {
    connection->setExportedObject(ExportedObject::as<Desk>(std::make_shared<Clerk>(connection, Endpoint{})));
    connection->resume();
    return true;
  });
  listener.resume();
  return listener;
}

TEST(Connection, AQuietClientIsServedSoonBesideManyBusyOnes) {
  Simulation simulation;
  const SerialQueue client{"client"};
  const auto listener = openDesk(SerialQueue{"server"});
  const auto visit = [&](const auto& call) {
    const auto connection = Connection::open(listener.endpoint(), client);
    call(*connection);
    connection->resume();
  };
  // This is 60 × 100 × 1 ms = 6 s of work. Served in order of arrival, the quiet client would wait
  // for all of it, but it must have its answer within 1 s.
  for (int busy = 0; busy < 60; ++busy) {
    visit([](Connection& desk) {
      for (int count = 0; count < 100; ++count) desk.call<&Desk::ponder>();
    });
  }
  const auto began = now();
  Journal journal;
  visit([&](Connection& desk) { desk.call<&Desk::add>(1, 2, journal.noting()); });
  EXPECT_THAT(journal.take(1), ElementsAre("3"));
  EXPECT_LT(now() - began, TimeInterval{1s});
}

TEST(Connection, ManyBusyClientsOfAUserMakeAnotherUserWaitNoLongerThanOne) {
  Simulation simulation;
  const auto listener = openDesk(SerialQueue{"server"});
  Process greedy{Machine::current(), {.executable = "/bin/client", .userID = 1000}};
  Process modest{Machine::current(), {.executable = "/bin/client", .userID = 1001}};
  const auto visit = [&](Process& user) {
    return user.run([&] {
      auto connection = Connection::open(listener.endpoint(), SerialQueue{"client"});
      connection->resume();
      return connection;
    });
  };
  constexpr std::size_t count = 100;
  std::vector<std::shared_ptr<Connection>> busy;
  std::vector<int> answers(count);
  // Keeps one call of 25 ms open on each connection. If each connection had its own turn, the
  // other user would wait up to 100 × 25 ms = 2.5 s.
  const std::function<void(std::size_t)> callAgain = [&](std::size_t number) {
    busy[number]->call<&Desk::dawdle>(0, [&, number](const Answer<int>& answer) {
      if (!std::holds_alternative<int>(answer)) return;
      ++answers[number];
      callAgain(number);
    });
  };
  for (std::size_t number = 0; number < count; ++number) {
    busy.push_back(visit(greedy));
    callAgain(number);
  }
  simulation.runFor(1s);

  const auto quiet = visit(modest);
  for (int call = 0; call < 10; ++call) {
    const auto began = now();
    Journal journal;
    quiet->call<&Desk::add>(1, 2, journal.noting());
    EXPECT_THAT(journal.take(1), ElementsAre("3"));
    EXPECT_LT(now() - began, TimeInterval{100ms});
  }

  // Every second connection ends, which leaves 50. In 10 s the listener serves 10 s / 25 ms = 400
  // calls, so each of them should get 8. The second before the count starts lets the change take
  // effect.
  for (std::size_t number = 0; number < count; number += 2) busy[number]->invalidate();
  simulation.runFor(1s);
  answers.assign(count, 0);
  simulation.runFor(10s);
  for (std::size_t number = 1; number < count; number += 2) EXPECT_NEAR(answers[number], 8, 1) << number;

  // A large call comes in many portions, but waits for its turn only once.
  Journal journal;
  visit(greedy)->call<&Desk::measure>(ByteString(900'000), journal.noting());
  EXPECT_THAT(journal.take(1), ElementsAre("900000"));
}

TEST(Connection, GivesUpAListenerThatHangsButNoneThatThinksOrIsBusy) {
  Simulation simulation;
  const SerialQueue server{"server"}, client{"client"};
  const auto listener = openDesk(server);

  Journal journal;
  const auto connection = Connection::open(listener.endpoint(), client);
  connection->setInvalidationHandler(journal.noting("ended: "));
  connection->call<&Desk::holdOn>(journal.noting("held: "));
  constexpr int moreThanAListenerTakes = 1000;
  for (int call = 0; call < moreThanAListenerTakes; ++call) connection->call<&Desk::holdOn>([](const Answer<int>&) {});
  connection->resume();
  // Blocks the given queues for the interval and returns what was noted. The extra minute gives a
  // timeout the chance to strike after the queues are free again.
  const auto eventsAfterBlocking = [&](std::initializer_list<SerialQueue> queues, TimeInterval interval) {
    for (const auto& queue : queues) queue.async([=] { sleepFor(interval); });
    simulation.runFor(interval + 1min);
    return journal.take(0);
  };
  EXPECT_THAT(eventsAfterBlocking({}, 10min), ElementsAre());
  // The preset limit is 15 s, so 9 s of silence are tolerated and the 20 s below are not.
  EXPECT_THAT(eventsAfterBlocking({server}, 9s), ElementsAre());
  // The client was blocked as well and could not have heard anything, so this silence must not
  // count against the listener.
  EXPECT_THAT(eventsAfterBlocking({server, client}, 10min), ElementsAre()) << "as if the machine had slept";
  EXPECT_THAT(eventsAfterBlocking({server}, 20s), ElementsAre("ended: unresponsive", "held: unresponsive"));
}

TEST(Connection, TheClientsOfAUserShareWhatTheyMayCost) {
  Simulation simulation;
  std::vector<std::shared_ptr<Clerk>> clerks;
  auto listener = Listener::anonymous(SerialQueue{"server"}, [&](const std::shared_ptr<Connection>& connection) {
    clerks.push_back(std::make_shared<Clerk>(connection, Endpoint{}));
    connection->setExportedObject(ExportedObject::as<Desk>(clerks.back()));
    connection->resume();
    return true;
  });
  listener.resume();
  Process greedy{Machine::current(), {.executable = "/bin/client", .userID = 1000}};
  Process modest{Machine::current(), {.executable = "/bin/client", .userID = 1001}};
  Journal journal;
  const auto visit = [&](Process& user, const auto& calls) {
    return user.run([&] {
      auto connection = Connection::open(listener.endpoint(), SerialQueue{"client"},
                                         ExportedObject::as<Visitor>(std::make_shared<NotingVisitor>(journal)));
      calls(*connection);
      return connection;
    });
  };
  const auto sumOverClerks = [&](const auto& size) {
    return std::accumulate(clerks.begin(), clerks.end(), std::size_t{0},
                           [&](std::size_t sum, const auto& clerk) { return sum + size(*clerk); });
  };

  constexpr std::size_t visitors = 60, callsOfEach = 200;
  std::size_t answered = 0;
  for (std::size_t visitor = 0; visitor < visitors; ++visitor) {
    visit(greedy, [&](Connection& desk) {
      for (std::size_t call = 0; call < callsOfEach; ++call) {
        // Only real results count; a call that fails would leave the sum short.
        desk.call<&Desk::holdOn>([&](const Answer<int>& answer) { answered += answer == Answer<int>{0}; });
      }
    })->resume();
  }
  simulation.settle();
  // Of the 60 × 200 = 12,000 calls, the listener must have taken fewer than 6000.
  EXPECT_LT(sumOverClerks([](const Clerk& clerk) { return clerk.held.size(); }), visitors * callsOfEach / 2);
  // The other user has an account of their own. The newcomer of the greedy user finds a full one,
  // but each connection may still have a few calls at a time, so both get their sum.
  for (auto* user : {&modest, &greedy}) {
    visit(*user, [&](Connection& desk) {
      desk.call<&Desk::holdOn>([](const Answer<int>&) {});
      desk.call<&Desk::add>(1, 2, journal.noting());
    })->resume();
    EXPECT_THAT(journal.take(1), ElementsAre("3"));
  }
  // One call of each connection per round is enough to finish in 200 rounds. Emptying `held` makes
  // room for the calls that the listener takes once the earlier ones are answered.
  for (std::size_t round = 0; round < callsOfEach && answered < visitors * callsOfEach; ++round) {
    for (const auto& clerk : clerks) {
      for (auto& reply : std::exchange(clerk->held, {})) reply(0);
    }
    simulation.settle();
  }
  EXPECT_EQ(answered, visitors * callsOfEach);

  for (std::size_t deaf = 0; deaf < visitors; ++deaf) {
    // These clients are never resumed and so read nothing. Together they ask for 60 × 10 × 100,000
    // bytes = 60 MB, of which the server may keep less than two accounts' worth waiting.
    visit(greedy, [](Connection& desk) { desk.call<&Desk::shower>(10, false); });
  }
  simulation.settle();
  EXPECT_LT(sumOverClerks([](const Clerk& clerk) { return clerk.connection->backlogSize(); }),
            2 * Connection::largestAccount);
}

TEST(Listener, TellsAClientWhoseProgramIsUnknownThatThisIsWhyItIsRefused) {
  Simulation simulation;
  auto listener = Listener::anonymous(SerialQueue{"server"}, [](const auto&) { return false; });
  listener.resume();
  Process client{Machine::current(), {.executable = ""}};
  const auto connection = client.run([&] { return Connection::open(listener.endpoint(), SerialQueue{"client"}); });
  const auto reason = waitForResult<Failure>([&](auto done) {
    // The handler is set before `resume`, because the failure is not delivered until then. The
    // delegate merely returns false, which other clients see as `refused`.
    connection->setInvalidationHandler(done);
    connection->resume();
  });
  EXPECT_EQ(reason, Failure::unidentified);
}

}  // namespace
}  // namespace platform::msgport
