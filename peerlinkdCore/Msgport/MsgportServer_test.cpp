#include <gmock/gmock.h>

#include "frameworks/hopkit/PeerlinkMsgportConnection.h"
#include "frameworks/hopkit/WiFiAwareMsgport.h"
#include "peerlinkdCore/Msgport/MsgportResponder.h"
#include "platform/log/Log.h"
#include "testing/AwaitResult.h"
#include "testing/Node.h"

namespace peerlink {
namespace {

namespace frame = platform::msgport::frame;
using hopkit::Error, hopkit::PeerlinkEndpointType;
using platform::msgport::Answer, platform::msgport::Connection, platform::msgport::encode, platform::msgport::Endpoint,
    platform::msgport::Failure;

class FrontDoor : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(simulation.runUntil([&] { return bystander.isRunning(); }));
  }

  void TearDown() override {
    const Subscription newcomer{{"chat"}, node.client.queue};
    EXPECT_TRUE(simulation.runUntil([&] { return newcomer.isRunning(); }));
    EXPECT_TRUE(bystander.isRunning());
  }

  Answer<Endpoint> lookUp(Node::Client& client, PeerlinkEndpointType type, std::string name = "rogue") {
    return platform::awaitResult<Answer<Endpoint>>(simulation, [&](auto done) {
      const auto connection =
          client.process.run([&] { return Connection::open({"morvanesys.peerlinkd"}, client.queue); });
      connection->template call<&hopkit::PeerlinkMsgportListenerProtocol::endpointForType>(type, name, done);
      connection->resume();
    });
  }

  Endpoint nanEndpoint(std::string name = "rogue") {
    return std::get<Endpoint>(lookUp(rogue, PeerlinkEndpointType::nan, std::move(name)));
  }

  /// A bare stream that has said hello, and that nobody reads.
  auto connect(Node::Client& client, const Endpoint& endpoint) {
    auto stream = client.process.run([&] { return platform::msgport::Transport::current().connect(endpoint); });
    stream->write(*frame::make(frame::Hello{}));
    simulation.settle();
    return stream;
  }

  static std::string processID(const Node::Client& client) {
    return std::to_string(client.process.identity().processID);
  }

  platform::Simulation simulation;
  platform::LogCapture log;
  Node node{simulation, "alice"};
  Node::Client rogue{node};
  Publication bystander{{"news"}, node.client.queue};
};

TEST_F(FrontDoor, AnUnentitledClientGetsInNowhere) {
  Node::Client stranger{node, "/home/eve/client"};
  const Subscription attempt{{"chat"}, stranger.queue};
  simulation.settle();
  ASSERT_EQ(attempt.ending, Error{Failure::refused});
  EXPECT_THAT(
      stranger.process.run([&] { return attempt.ending->description(); }),
      testing::HasSubstr(
          "/home/eve/client of user 1000: give it the entitlement \"morvanesys.peerlinkd\" in /etc/morvanesys/"));

  connect(stranger, nanEndpoint());
  EXPECT_EQ(log.count("Rejecting Msgport connection from unentitled process with PID " + processID(stranger)), 2);
}

TEST_F(FrontDoor, AskingForAnUnknownEndpointEndsTheConnection) {
  EXPECT_EQ(lookUp(rogue, PeerlinkEndpointType{3}), Answer<Endpoint>{Failure::peerGone});
}

TEST_F(FrontDoor, ASessionBearsTheNameOnlyOfTheLastToAsk) {
  const auto endpoint = nanEndpoint("two\nlines");
  connect(rogue, endpoint);
  connect(node.client, endpoint);
  EXPECT_TRUE(log.contains("Received new incoming MsgportSession[two\\"));
  EXPECT_TRUE(log.contains("Received new incoming MsgportSession[" + processID(node.client) + "]"));
}

TEST_F(FrontDoor, NonsenseEndsItsSenderSession) {
  const auto stream = connect(rogue, nanEndpoint());
  const frame::Call call{"PeerlinkMsgportProtocol", "queryAverageRSSIForFennelPeer", 1};
  stream->write(*frame::make(call, encode(std::tuple{ByteString(5), ByteString(16)})));
  simulation.settle();
  EXPECT_TRUE(log.contains("Closing the connection to process " + processID(rogue)));
  EXPECT_TRUE(log.contains("MsgportSession[rogue] before we could process its request"));
  EXPECT_TRUE(log.contains("MsgportSession[rogue] was destroyed"));
}

TEST_F(FrontDoor, AClientThatNeverReadsWaitsAndTakesItsServiceAlong) {
  auto stream = connect(rogue, nanEndpoint());
  stream->write(*frame::make(frame::Call{"PeerlinkMsgportProtocol", "createSubscribe", 1},
                             encode(hopkit::WiFiAwareSubscribeConfiguration{"chat"})));
  ByteString unsent;
  for (int round = 0; round < 100; ++round) {
    const auto call = *frame::make(frame::Call{"", "", 2});
    while (unsent.size() < 150'000) append(unsent, call);
    unsent.erase(unsent.begin(), unsent.begin() + stream->write(unsent));
    simulation.settle();
  }
  EXPECT_EQ(stream->write(unsent), 0U) << "The daemon reads no more";
  EXPECT_EQ(node.census().subscribes, 1U);
  stream.reset();
  simulation.runFor(1s);
  EXPECT_EQ(node.census().subscribes, 0U);
  EXPECT_TRUE(log.contains("MsgportSession[rogue] was destroyed"));
}

struct Greeter {
  static constexpr std::string_view protocolName = "Greeter";
  virtual ~Greeter() = default;
  virtual void greet(Reply<std::string> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(Greeter, (), (greet))

struct GreetingResponder final : MsgportResponder, Greeter {
  GreetingResponder(std::shared_ptr<MsgportSession> session, int& farewells)
      : MsgportResponder{std::move(session)}, farewells{farewells} {}

  void greet(Reply<std::string> reply) override { reply(session()->description()); }
  void clientHasGone() override { ++farewells; }

  int& farewells;
};

TEST(MsgportResponder, LivesAsLongAsItsClient) {
  platform::Simulation simulation;
  int farewells = 0;
  std::weak_ptr<GreetingResponder> responder;
  auto listener = platform::msgport::Listener::anonymous(p2pMain(), [&](const auto& connection) {
    const auto session = MsgportSession::accept(connection, "guest");
    responder = MsgportResponder::takeOver<Greeter, GreetingResponder>(session, farewells);
    session->resume();
    return true;
  });
  listener.resume();

  const auto client = Connection::open(listener.endpoint(), SerialQueue{"client"});
  client->resume();
  const auto greeting =
      platform::awaitResult<Answer<std::string>>(simulation, [&](auto done) { client->call<&Greeter::greet>(done); });
  EXPECT_EQ(textOf(greeting), "MsgportSession[guest]");

  client->invalidate();
  simulation.settle();
  EXPECT_EQ(farewells, 1);
  EXPECT_TRUE(responder.expired());
}

}  // namespace
}  // namespace peerlink
