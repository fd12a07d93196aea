/*
 * Runs the radio server in a simulated process and calls it as other processes would, to check who
 * gets in, what each caller may do and how the server copes with odd or slow clients. The fixture
 * starts the server and gives two programs one entitlement each through a configuration file. A
 * test then makes clients of a chosen executable and user, and `ask` sends one call and drives the
 * simulation until an answer or a failure is there. Events reach a client through the observer
 * that it exports, which counts them by code.
 */
#include "standins/radio/Server/RadioServer.h"

#include <gmock/gmock.h>

#include "platform/log/Log.h"
#include "platform/msgport/Entitlements.h"
#include "platform/queue/Simulation.h"
#include "platform/radioport/RadioConnection.h"
#include "platform/system/Setting.h"
#include "standins/radio/Server/RadioControlProtocol.h"
#include "testing/AwaitResult.h"

namespace standins::radio {
namespace {

using msgport::Answer, msgport::Failure;
using radioport::RadioProtocol;

struct EventCounter final : radioport::RadioObserver {
  void interfaces(const radioport::InterfaceTable&) override {}
  void event(Role, drvbus::Event code, const ByteString&) override { ++counts[code]; }

  // A code that never came has no entry, so an empty map means that no event arrived at all.
  std::map<drvbus::Event, std::size_t> counts;
};

struct RadioServerTest : testing::Test {
  static constexpr std::uint32_t radioUser = 500, otherUser = 1000;

  RadioServerTest() {
    server.run([&] {
      // The table goes by the program's path, so a client of any user gets the entitlement if its
      // executable matches.
      const Dictionary row{{"Program", "/bin/entitled"},
                           {"Entitlements", Dictionary{{radioport::radioEntitlement, true}}}};
      const Dictionary observer{{"Program", "/bin/observer"},
                                {"Entitlements", Dictionary{{radioport::radioObservingEntitlement, true}}}};
      writeConfigurationFile(msgport::entitlementTablePath(), {{"Clients", Array{row, observer}}});
      server.keep(std::make_shared<RadioServer>(radio));
    });
  }

  /// A process with a connection to one of the radio's services.
  struct Client {
    // The connection is opened inside the new process, so that the server sees that process's
    // executable and user as the caller.
    Client(Process::Identity identity, std::string_view service = radioport::radioServiceName)
        : process{Machine::current(), std::move(identity)}, connection{process.run([&] {
            return msgport::Connection::open({std::string{service}}, SerialQueue{"client"},
                                             msgport::ExportedObject::as<radioport::RadioObserver>(events));
          })} {}

    // This stays ahead of the connection, whose initializer exports it: members are initialized in
    // the order of their declaration.
    const std::shared_ptr<EventCounter> events = std::make_shared<EventCounter>();
    Process process;
    const std::shared_ptr<msgport::Connection> connection;
  };

  // Returns a variant with the method's result at index 0, or a Failure if the call ended without
  // a reply.
  template <auto method>
  auto ask(Client& client, auto... argument) {
    client.connection->resume();
    return awaitResult<Answer<msgport::detail::ResultOf<method>>>(
        simulation, [&](auto done) { client.connection->call<method>(argument..., done); });
  }

  // As the first member, the simulation exists before the radio and the machine are looked up, and
  // is destroyed after the server process.
  Simulation simulation;
  LogCapture log;
  VirtualRadio& radio = VirtualRadio::current();
  Process server{Machine::current(), {"/bin/morvaneradio", radioUser}};
};

TEST_F(RadioServerTest, AnObserverLearnsTheJoinedNetworkAndChangesNothing) {
  radio.putNetwork({"Attic", {2, 1, 1, 1, 1, 1}, 36});
  Client observer{{"/bin/observer", otherUser}};
  EXPECT_EQ(ask<&RadioProtocol::attach>(observer).index(), 0);
  radio.join("Attic");
  // The observing session drops the reply, which the caller sees as unanswered. That the network
  // is still joined shows in the next call.
  EXPECT_EQ(std::get<Failure>(ask<&RadioProtocol::leave>(observer)), Failure::unanswered);
  EXPECT_EQ(asText(std::get<0>(ask<&RadioProtocol::joinedNetwork>(observer)).value().ssid), "Attic");
  // The observer had attached before the join, so an event of the join would have been counted
  // here.
  EXPECT_THAT(observer.events->counts, testing::IsEmpty());
}

TEST_F(RadioServerTest, AdmitsEntitledProgramsToTheDriverButNotToTheSurroundings) {
  const struct {
    Process::Identity identity;
    // User 0 and the radio's own user may use both services without an entitlement. The
    // entitlement opens the driver's service to another user, but not the control service.
    bool mayUse, mayControl;
  } rows[] = {
      {{"/bin/any", 0}, true, true},
      {{"/bin/any", radioUser}, true, true},
      {{"/bin/entitled", otherUser}, true, false},
      {{"/bin/any", otherUser}, false, false},
  };
  for (const auto& [identity, mayUse, mayControl] : rows) {
    SCOPED_TRACE(identity.executable + " of user " + std::to_string(identity.userID));
    Client user{identity}, controller{identity, radioControlServiceName};
    EXPECT_EQ(!std::holds_alternative<Failure>(ask<&RadioProtocol::attach>(user)), mayUse);
    const auto result = ask<&RadioControlProtocol::perform>(controller, std::vector<std::string>{"reset"});
    EXPECT_EQ(!std::holds_alternative<Failure>(result), mayControl);
  }
  // The first two rows may control, so the reset is carried out twice.
  EXPECT_EQ(log.count("Resetting the chip"), 2U);
  // Only the last row is turned away from the driver's service. Refusals by the control service do
  // not add to this count.
  EXPECT_EQ(log.count("it lacks the entitlement morvanesys.radio.observe, "), 1U) << "the least that lets it in";
}

TEST_F(RadioServerTest, AHoldOnTheStationOutlastsItsConnection) {
  radio.putNetwork({"Attic", {2, 1, 1, 1, 1, 1}, 36});
  Process holder{Machine::current(), {"/bin/holder"}};
  const auto connection =
      holder.run([] { return std::make_shared<radioport::RadioConnection>(std::make_shared<EventCounter>()); });
  holder.run([&] { SerialQueue{"holder"}.async([&] { connection->start(); }); });
  simulation.runUntil([&] { return connection->attached() != nullptr; });

  connection->isHoldingStationOff = true;
  radio.join("Attic");
  // Only the connection ends here; the process lives on, so its hold must too. The two simulated
  // seconds give the radio time for a join that must not happen.
  connection->attached()->invalidate();
  simulation.runFor(2s);
  EXPECT_FALSE(radio.network());
  // The end of the process releases the hold, after which the radio joins the network without
  // being asked again.
  holder.kill();
  EXPECT_TRUE(simulation.runUntil([&] { return radio.network().has_value(); }, 1s));
}

TEST_F(RadioServerTest, RefusesCallsThatNoFrontWouldMake) {
  Client client{{"/bin/hostile", 0}};
  const auto statusOf = [&](const radioport::RequestCall& call) {
    return std::get<radioport::RequestResult>(ask<&RadioProtocol::request>(client, call)).status;
  };
  // The capacity is above the largest request, so the call is refused for its size, whatever its
  // number.
  EXPECT_EQ(statusOf({.number = drvbus::Request::power, .outputCapacity = UINT32_MAX}), errors::messageTooLong);
  EXPECT_EQ(statusOf({.role = Role{200}, .number = drvbus::Request::power}), errors::deviceNotConfigured);

  // The record carries an address from the client's memory, which the server must not follow.
  const drvbus::RequestRecord withPointer{"en0", 1, 0, 64, &client};
  EXPECT_EQ(std::get<0>(ask<&RadioProtocol::control>(client, drvbus::getCommand, copyOf(bytesOf(withPointer)))),
            errors::inappropriateRequest);
  // Three bytes are too short for the record that this code takes, and likewise for the neighbor
  // message below.
  EXPECT_EQ(std::get<0>(ask<&RadioProtocol::control>(client, net::ioctls::setFlags, ByteString(3))),
            errors::invalidArgument);
  EXPECT_EQ(std::get<0>(ask<&RadioProtocol::changeNeighbor>(client, ByteString(3))), errors::invalidArgument);
}

TEST_F(RadioServerTest, DropsAndCountsTheEventsOfAClientThatIsBehindAndKeepsItsConnection) {
  Client client{{"/bin/slow", 0}};
  ask<&RadioProtocol::attach>(client);

  // No task runs meanwhile, so the client reads none of these 16 MB.
  constexpr std::size_t burst = 4096;
  for (std::size_t sent = 0; sent < burst; ++sent) {
    radio.injectEvent(Role::fennel, drvbus::Event::fennelActionFrame, ByteString(drvbus::largestEventPayload));
  }
  // This one comes last, when frames of the burst have long been dropped, and must still arrive.
  radio.injectEvent(Role::fennel, drvbus::Event::resetInterface);
  // An answer shows that the connection has survived the backlog.
  EXPECT_FALSE(std::holds_alternative<Failure>(ask<&RadioProtocol::leave>(client)));
  auto& counts = client.events->counts;
  EXPECT_EQ(counts[drvbus::Event::resetInterface], 1U);
  // Between 1 and 255 of the 4096 frames may arrive: some were queued before the limit, and the
  // limit must hold back by far the most.
  EXPECT_THAT(counts[drvbus::Event::fennelActionFrame], testing::AllOf(testing::Gt(0U), testing::Lt(burst / 16)));
  // At least 3841 frames are lost, so the 2048 in this message is not the total.
  EXPECT_TRUE(log.contains("dropped 2048 events for process"));

  // The client has caught up by now, so a new event must reach it again.
  counts.clear();
  radio.injectEvent(Role::fennel, drvbus::Event::fennelActionFrame);
  simulation.settle();
  EXPECT_EQ(counts[drvbus::Event::fennelActionFrame], 1U);
}

}  // namespace
}  // namespace standins::radio
