/*
 * Checks whom a listener admits when connections or descriptors run out. The first two tests run
 * in a simulation, where clients of several users compete for the listener's places. The other two
 * run on the real host, use up the descriptors of the test process and expect the connection to
 * end as `busy`. There, whatever needs descriptors of its own, such as a queue, has to exist
 * before they are used up.
 */
#include "platform/msgport/Listener.h"

#include <fcntl.h>
#include <sys/resource.h>

#include <gtest/gtest.h>

#include "platform/files/Descriptor.h"
#include "platform/log/Log.h"
#include "platform/queue/WaitForResult.h"
#include "platform/system/Users.h"
#include "testing/BothWorlds.h"
#include "testing/Entitlements.h"
#include "testing/LiveProgram.h"

namespace platform::msgport {
namespace {

// The handler is set before the connection resumes, so that an ending which comes at once is not
// missed.
Failure endingOf(const std::shared_ptr<Connection>& connection) {
  return waitForResult<Failure>([&](auto done) {
    connection->setInvalidationHandler(done);
    connection->resume();
  });
}

TEST(Listener, SharesItsConnectionsFairlyAmongUsers) {
  Simulation simulation;
  auto listener = Listener::named("desk", SerialQueue{"server"}, [](const auto& connection) {
    connection->resume();
    return true;
  });
  listener.resume();
  std::map<std::uint32_t, Process> users;
  std::map<std::uint32_t, std::size_t> open;
  const auto visit = [&](std::uint32_t userID, std::size_t times) {
    auto& user = users.try_emplace(userID, Machine::current(), Process::Identity{"/bin/client", userID}).first->second;
    for (; times > 0; --times) {
      const auto connection = user.run([] { return Connection::open({"desk"}, SerialQueue{"client"}); });
      connection->setInvalidationHandler([&open, userID](Failure reason) {
        EXPECT_EQ(reason, Failure::busy);
        --open[userID];
      });
      connection->resume();
      ++open[userID];
    }
    simulation.settle();
  };
  using Open = std::map<std::uint32_t, std::size_t>;
  constexpr auto all = Listener::mostConnections;
  visit(1000, all + 1);
  EXPECT_EQ(open, (Open{{1000, all}}));
  // User 1001 takes places from user 1000 until both have 64. The other 64 attempts find nobody
  // with more and are turned away.
  visit(1001, all);
  EXPECT_EQ(open, (Open{{1000, all / 2}, {1001, all / 2}}));
  visit(1002, 1);
  visit(rootUserID, 1);
  // User 1002 displaces one connection, but it is left open whose, so the sum is checked: 64 + 64
  // - 1 = 127.
  EXPECT_EQ(open[1000] + open[1001], all - 1);
  EXPECT_EQ(open[1002] + open[rootUserID], 2);
}

struct Reader {
  static constexpr std::string_view protocolName = "Reader";
  void read(const ByteString&) {}
};
BOOST_DESCRIBE_STRUCT(Reader, (), (read))

TEST(Listener, AClientThatDoesNotReadMakesRoomAtOnce) {
  Simulation simulation;
  auto listener = Listener::named("desk", SerialQueue{"server"}, [](const auto& connection) {
    // A simulated pipe has room for 204,800 bytes, so at least 45,200 stay in the listener's
    // backlog while the client does not read.
    constexpr std::size_t moreThanASocketHolds = 250'000;
    connection->template call<&Reader::read>(ByteString(moreThanASocketHolds));
    return true;
  });
  listener.resume();
  std::vector<std::unique_ptr<Stream>> deaf;
  const auto visit = [&](Process user) {
    deaf.push_back(user.run([] { return Transport::current().connect({"desk"}); }));
    // Only 1 ms passes after the last visit, far less than the 5 s for which a closed outbox may
    // wait on its peer.
    simulation.runFor(1ms);
  };
  for (std::size_t count = 0; count < Listener::mostConnections; ++count) visit({Machine::current(), {"/bin/a", 1000}});
  visit({Machine::current(), {"/bin/b", 1001}});
  EXPECT_EQ(std::ranges::count_if(deaf, &Stream::hasHungUp), 1);
}

/// Leaves the process with only so many descriptors that it can still open.
class Shortage {
 public:
  explicit Shortage(std::size_t left) {
    getrlimit(RLIMIT_NOFILE, &before_);
    const rlimit low{.rlim_cur = 256, .rlim_max = before_.rlim_max};
    setrlimit(RLIMIT_NOFILE, &low);
    do files_.emplace_back(open("/dev/null", O_CLOEXEC));
    while (files_.back());
    // The last element is the open that failed, so it goes too. If 246 opens succeed, there are
    // 247 elements; with `left` at 2, 244 stay and two descriptors are free.
    files_.resize(files_.size() - 1 - left);
  }
  Shortage(const Shortage&) = delete;
  ~Shortage() { setrlimit(RLIMIT_NOFILE, &before_); }

 private:
  rlimit before_{};
  std::vector<Descriptor> files_;
};

TEST(Listener, TellsAnEntitledClientWhenItLacksDescriptors) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "The sanitizers need descriptors of their own to examine an object";
#endif
  const TestMachine machine{/*isSimulated=*/false};
  const LogCapture log;
  Peer self{.processID = getpid()};
  identifyProgram(self);
  grantEntitlements(self.executable, {{"talk", true}});
  const SerialQueue queue{"server"};
  auto listener = Listener::named("desk", queue, [](const auto& client) { return isEntitled(client->peer(), "talk"); });
  listener.resume();
  queue.runAndWait([] {});

  const SerialQueue clientQueue{"client"};
  constexpr std::size_t oneForEachEnd = 2;
  std::optional<Shortage> shortage{std::in_place, oneForEachEnd};
  const auto connection = Connection::open({"desk"}, clientQueue);
  eventually([&] { return log.contains("Turning away"); }, 5s);
  // With descriptors free again, `busy` has to be the listener's answer and not the client's own
  // shortage.
  shortage.reset();
  EXPECT_EQ(endingOf(connection), Failure::busy);

  EXPECT_TRUE(isEntitled(self, "talk"));
  shortage.emplace(0);
  EXPECT_TRUE(isEntitled(self, "talk"));
}

TEST(Connection, AProgramWithoutDescriptorsLearnsOfItAndGoesOn) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "The sanitizers need descriptors of their own to examine an object";
#endif
  const TestMachine machine{/*isSimulated=*/false};
  const SerialQueue queue{"client"};
  const auto listener = Listener::anonymous(queue, [](const auto&) { return true; });
  const auto connection = Connection::open(listener.endpoint(), queue);
  // It is declared last and so destroyed first, which gives the descriptors back before the
  // connection and the listener are torn down.
  const Shortage shortage{0};
  EXPECT_THROW(SerialQueue{"another"}, std::runtime_error);
  EXPECT_EQ(endingOf(connection), Failure::busy);
}

}  // namespace
}  // namespace platform::msgport
