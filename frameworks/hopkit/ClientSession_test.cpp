#include "frameworks/hopkit/ClientSession.h"

#include <gmock/gmock.h>

#include "frameworks/hopkit/PeerlinkUIAgent.h"
#include "frameworks/hopkit/WiFiAwareDatapath.h"
#include "platform/base/TextForm.h"
#include "platform/msgport/Listener.h"
#include "platform/queue/Condition.h"
#include "platform/system/Directories.h"
#include "testing/AwaitResult.h"

namespace hopkit {
namespace {

using namespace platform::msgport;
using platform::Dictionary, platform::SerialQueue;
using testing::ElementsAre;
using Delegate = WiFiAwareDatapathMsgportDelegate;
using Report = WiFiAwareDataSessionStatisticsReport;

/// As much of the daemon's protocol as a datapath needs.
struct DatapathRequests {
  static constexpr auto protocolName = PeerlinkMsgportProtocol::protocolName;
  virtual ~DatapathRequests() = default;
  virtual void createDatapath(WiFiAwareDatapathConfiguration configuration, Reply<PeerlinkError> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(DatapathRequests, (), (createDatapath))

/// Plays the daemon for one client, and wants a passphrase.
class FakeDaemon final : public PeerlinkMsgportListenerProtocol,
                         public DatapathRequests,
                         public WiFiAwareDatapathMsgport,
                         public std::enable_shared_from_this<FakeDaemon> {
 public:
  void start() {
    listeners_.push_back(Listener::named(peerlinkServiceName, queue, offering<PeerlinkMsgportListenerProtocol>()));
    listeners_.push_back(Listener::anonymous(queue, offering<DatapathRequests>()));
    for (auto& listener : listeners_) listener.resume();
  }

  void endpointForType(PeerlinkEndpointType, const std::string&, Reply<Endpoint> reply) override {
    reply(listeners_.back().endpoint());
  }

  void createDatapath(WiFiAwareDatapathConfiguration configuration, Reply<PeerlinkError> reply) override {
    if (!configuration.passphrase) return reply(PeerlinkError::invalidSecurityParameters);
    const auto connection = client.lock();
    connection->setExportedObject(ExportedObject::as<WiFiAwareDatapathMsgport>(shared_from_this()));
    connection->call<&Delegate::datapathConfirmed>(WiFiMACAddress{}, std::nullopt);
    reply(PeerlinkError::success);
  }

  void cancel() override {
    client.lock()->call<&Delegate::datapathTerminated>(WiFiAwareTerminationReason::userRequested);
    client.lock()->call<&Delegate::datapathConfirmed>(WiFiMACAddress{}, std::nullopt);
  }
  void reportIssue(const WiFiAwareDataSessionIssueReport&) override {}
  void updateLinkStatus(WiFiAwareDataSessionLinkStatus) override {}
  void generateStatisticsReport(Reply<CodeAnd<Report>> reply) override {
    reply({PeerlinkError::success, Report{.csaCount = 3}});
  }
  void generateCurrentNetworkRecord(Reply<CodeAnd<Dictionary>> reply) override {
    reply({PeerlinkError::invalidHandle, {}});
  }
  void setWantsPeerRSSIUpdates(bool, Reply<PeerlinkError> reply) override { reply(PeerlinkError::success); }

  const SerialQueue queue{"daemon"};
  std::weak_ptr<Connection> client;

 private:
  template <Protocol P>
  Listener::Delegate offering() {
    return [this](const std::shared_ptr<Connection>& connection) {
      client = connection;
      connection->setExportedObject(ExportedObject::as<P>(shared_from_this()));
      connection->resume();
      return true;
    };
  }

  std::vector<Listener> listeners_;
};

class Client : public testing::Test {
 protected:
  WiFiAwareDatapath open(std::optional<platform::crypto::SecretBytes> passphrase = platform::crypto::SecretBytes{8}) {
    return {{.passphrase = std::move(passphrase)},
            queue,
            {.confirmed = [this](const auto&, const auto&) { events.emplace_back("confirmed"); },
             .ended = noting("ended")}};
  }

  Completion noting(std::string what) {
    return [this, what](const std::optional<Error>& error) {
      events.push_back(what + (error ? ": " + platform::textOf(error->cause) : ""));
    };
  }

  std::vector<std::string> settle() {
    simulation.settle();
    return std::exchange(events, {});
  }

  platform::Simulation simulation;
  const SerialQueue queue{"client"};
  const std::shared_ptr<FakeDaemon> daemon = std::make_shared<FakeDaemon>();
  std::vector<std::string> events;
};

TEST_F(Client, WithoutADaemonEverythingFailsForThatReason) {
  const auto datapath = open();
  datapath.setWantsPeerRSSIUpdates(true, noting("call"));
  EXPECT_THAT(settle(), ElementsAre("ended: noSuchService", "call: noSuchService"));
}

TEST_F(Client, ARefusalIsTheEnd) {
  daemon->start();
  const auto datapath = open(std::nullopt);
  EXPECT_THAT(settle(), ElementsAre("ended: Invalid Security Parameters"));
  EXPECT_TRUE(daemon->client.expired());
}

TEST_F(Client, CallsMayComeEarlyAndNothingFollowsTheEnd) {
  daemon->start();
  const auto datapath = open();
  datapath.setWantsPeerRSSIUpdates(true, noting("call"));
  datapath.cancel();
  EXPECT_THAT(settle(), ElementsAre("confirmed", "call", "ended: User Requested"));
  datapath.setWantsPeerRSSIUpdates(true, noting("late call"));
  EXPECT_THAT(settle(), ElementsAre("late call: invalidated"));
}

TEST_F(Client, ADaemonThatWaitsForItsDriverIsNotGivenUp) {
  daemon->start();
  const auto datapath = open();
  EXPECT_THAT(settle(), ElementsAre("confirmed"));
  daemon->queue.async([] { platform::sleepFor(std::chrono::seconds{30}); });
  datapath.setWantsPeerRSSIUpdates(true, noting("call"));
  simulation.runFor(std::chrono::minutes{1});
  EXPECT_THAT(settle(), ElementsAre("call"));
}

TEST_F(Client, ACancelIsReportedEvenIfTheDaemonHangs) {
  daemon->start();
  const auto datapath = open();
  EXPECT_THAT(settle(), ElementsAre("confirmed"));
  daemon->queue.async([] { platform::sleepFor(std::chrono::minutes{5}); });
  datapath.cancel();
  simulation.runFor(std::chrono::minutes{1});
  EXPECT_THAT(settle(), ElementsAre("ended: unresponsive"));
}

TEST_F(Client, AQueryGivesItsValueOrTheCode) {
  daemon->start();
  const auto datapath = open();
  const auto report =
      platform::awaitResult<Result<Report>>(simulation, [&](auto done) { datapath.generateStatisticsReport(done); });
  const auto network = platform::awaitResult<Result<Dictionary>>(
      simulation, [&](auto done) { datapath.generateCurrentNetworkRecord(done); });
  EXPECT_EQ(report.value().csaCount, 3);
  EXPECT_EQ(network.error(), Error{PeerlinkError::invalidHandle});
  EXPECT_THROW(network.value(), std::runtime_error);
}

TEST_F(Client, AUIAgentThatFindsNoRoomTriesAgain) {
  daemon->start();
  platform::Process user{platform::Machine::current(), {"/bin/agent", 1000}};
  user.run([&] {
    std::vector<std::shared_ptr<Connection>> others(Listener::mostConnections);
    for (auto& each : others) each = Connection::open({std::string{peerlinkServiceName}}, queue);
    const PeerlinkUIAgent agent{SerialQueue{"agent"}, {.disconnected = noting("disconnected")}};
    EXPECT_THAT(settle(), ElementsAre("disconnected: busy"));
    for (const auto& each : others) each->invalidate();
    simulation.runFor(std::chrono::seconds{2});
    EXPECT_THAT(settle(), ElementsAre("disconnected: malformed")) << "what this daemon answers to any agent";
  });
}

TEST_F(Client, AUIAgentThatCannotAwaitADaemonLooksForOne) {
  platform::Files::current().replace(platform::runtimeDirectory() / "notices", {});
  const PeerlinkUIAgent agent{queue, {.disconnected = noting("disconnected")}};
  EXPECT_THAT(settle(), ElementsAre("disconnected: noSuchService"));
  daemon->start();
  simulation.runFor(std::chrono::seconds{1});
  EXPECT_THAT(settle(), ElementsAre("disconnected: malformed")) << "what this daemon answers to any agent";
}

TEST_F(Client, OnceDestroyedItIsSilentAndItsConnectionGoes) {
  daemon->start();
  open().setWantsPeerRSSIUpdates(true, noting("call"));
  EXPECT_THAT(settle(), ElementsAre());
  EXPECT_TRUE(daemon->client.expired());
}

}  // namespace
}  // namespace hopkit
