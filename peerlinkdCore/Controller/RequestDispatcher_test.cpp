#include <gmock/gmock.h>

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "PeerFabric/Fennel/FennelPeer.h"
#include "frameworks/hopkit/FennelMsgportDelegates.h"
#include "frameworks/hopkit/PeerlinkClient.h"
#include "frameworks/hopkit/PeerlinkFennelStateMonitor.h"
#include "frameworks/hopkit/PeerlinkMsgportConnection.h"
#include "peerlinkdCore/Components/FennelControls.h"
#include "platform/log/Log.h"
#include "testing/AwaitResult.h"
#include "testing/Node.h"

namespace peerlink {
namespace {

using hopkit::Error, hopkit::PeerlinkClient, hopkit::PeerlinkEndpointType, hopkit::Result;
using platform::Dictionary, platform::msgport::Answer, platform::msgport::Failure;
using testing::ElementsAre;
using Requests = hopkit::PeerlinkMsgportProtocol;
using enum PeerlinkEndpointType;

constexpr hopkit::WiFiMACAddress knownPeer{{2, 0, 0, 0, 0, 1}};

class FakeFennel final : public FennelControls {
 public:
  explicit FakeFennel(std::shared_ptr<FennelWiFiDriver> driver) : driver_{std::move(driver)} {
    peer_.average2_4RSSI = -60;
  }

  FennelWiFiDriver& driver() override { return *driver_; }
  const FennelPeer* peer(const WiFiAddress& address) const override {
    return address.address == knownPeer.data ? &peer_ : nullptr;
  }
  hopkit::PeerlinkFennelState stateObject(bool withSequence) override {
    return {.interfaceName = driver_->interfaceName(),
            .channelSequence = std::vector<hopkit::WiFiChannel>(withSequence ? 16 : 0)};
  }
  Dictionary lowLatencyStatisticsDictionary() override { return {{"LL_STATS_SAME_SSID", true}}; }
  std::int32_t queryVidcastConnectivity(const WiFiAddress&) override { return 16; }

  void monitorState(const std::shared_ptr<MsgportSession>& session,
                    const hopkit::PeerlinkFennelStateMonitorConfiguration& configuration) override {
    using Delegate = hopkit::PeerlinkFennelStateMonitorMsgportDelegate;
    session->setInvalidationHandler([this] { calls.emplace_back("monitor gone"); });
    calls.push_back(fmt::format("monitor {:#x}", configuration.options));
    session->remoteObjectProxy<Delegate>().call<&Delegate::updatedRealtimeMode>(true);
  }

  void queryPeers(const std::shared_ptr<MsgportSession>& session, Reply<PeerlinkError> reply) override {
    using Delegate = hopkit::PeerlinkFennelPeerQueryMsgportDelegate;
    session->remoteObjectProxy<Delegate>().call<&Delegate::addedPeer>(
        Dictionary{{"name", "tv"}}, [reply = std::move(reply)](const auto&) mutable { reply(PeerlinkError::success); });
  }

  void reserveTrafficRegistrations(const Registration&) override {}
  void unreserveTrafficRegistrations(const Registration&) override {}
  void setTrafficRegistration(const Registration&) override {}
  void updateTrafficRegistration(const Registration&) override {}
  void clearTrafficRegistration(const Registration&) override {}
  void beginTransaction(hopkit::PeerlinkSPITransactionType) override {}
  void endTransaction(hopkit::PeerlinkSPITransactionType) override {}
  void suspend() override {}
  void resume() override {}

  void serveSonarOffload(const std::shared_ptr<MsgportSession>&) override {}
  void updatedPowerState(bool isOn) override { calls.emplace_back(isOn ? "on" : "off"); }
  void shutDown() override { calls.emplace_back("shut down"); }

  std::vector<std::string> calls;

 private:
  std::shared_ptr<FennelWiFiDriver> driver_;
  FennelPeer peer_{WiFiAddress::fromMacAddress(knownPeer)};
};

class Dispatcher : public testing::Test {
 protected:
  /// The text of the answer to one request on an endpoint.
  template <auto request, class... Argument>
  std::string ask(PeerlinkEndpointType endpoint, Argument... argument) {
    return askOn<request>({endpoint, node->client.queue}, argument...);
  }

  template <auto request, class... Argument>
  std::string askOn(const hopkit::PeerlinkMsgportConnection& connection, Argument... argument) {
    return platform::awaitResult<std::string>(simulation, [&](auto done) {
      connection.call<request>(argument..., [done](const auto& answer) { done(textOf(answer)); });
    });
  }

  template <class T, class... Parameter>
  Result<T> query(void (PeerlinkClient::*method)(Parameter...) const, const auto&... argument) {
    return platform::awaitResult<Result<T>>(
        simulation, [&](auto done) { (PeerlinkClient{node->client.queue}.*method)(argument..., done); });
  }

  void start(Node::Setup setup = {}) { node.emplace(simulation, "alice", std::move(setup)); }

  void startWithFennel() {
    start({.factories = {.fennelInterface = [this](auto driver, auto) -> std::shared_ptr<FennelControls> {
             ++fennelAttempts;
             if (!isFennelReady) return nullptr;
             auto made = std::make_shared<FakeFennel>(std::move(driver));
             fake = made.get();
             return made;
           }}});
  }

  platform::Simulation simulation;
  platform::LogCapture log;
  std::optional<Node> node;
  bool isFennelReady = true;
  int fennelAttempts = 0;
  FakeFennel* fake = nullptr;
};

TEST_F(Dispatcher, ARequestOnTheWrongEndpointTouchesNoLink) {
  startWithFennel();
  node->radio().recordRequests();
  const hopkit::FennelTrafficRegistrationConfiguration connectivity{hopkit::services::vidcastConnectivity};
  EXPECT_EQ(ask<&Requests::createSubscribe>(peerToPeer, hopkit::WiFiAwareSubscribeConfiguration{"chat"}),
            "Invalid Request");
  EXPECT_EQ(ask<&Requests::createPublish>(fennel, hopkit::WiFiAwarePublishConfiguration{"chat"}), "Invalid Request");
  EXPECT_EQ(ask<&Requests::queryCurrentDeviceCapabilities>(fennel), "none");
  EXPECT_EQ(ask<&Requests::queryPeers>(nan), "Invalid Request");
  EXPECT_EQ(ask<&Requests::queryFennelState>(nan), "none");
  EXPECT_EQ(ask<&Requests::queryAverageRSSIForFennelPeer>(nan, knownPeer), "0");
  EXPECT_EQ(ask<&Requests::queryVidcastConnectivity>(nan, connectivity), "22");
  EXPECT_EQ(ask<&Requests::dump>(peerToPeer, std::vector<std::string>{"all"}, 3), "Invalid Request");
  EXPECT_EQ(fennelAttempts, 0);
  EXPECT_TRUE(node->radio().requests().empty());
}

TEST_F(Dispatcher, WhatIsAbsentSaysSo) {
  start({.preferences = {{"nan", false}, {"fennel", false}}});
  EXPECT_EQ(ask<&Requests::createSubscribe>(nan, hopkit::WiFiAwareSubscribeConfiguration{"chat"}), "Unavailable");
  EXPECT_TRUE(log.contains("Failed to accept MsgportSession[client] because there is no NAN interface"));
  EXPECT_EQ(query<hopkit::WiFiAwareDeviceCapabilities>(&PeerlinkClient::queryDeviceCapabilities).error(),
            Error{PeerlinkError::unavailable});
  EXPECT_EQ(query<std::vector<Dictionary>>(&PeerlinkClient::queryFennelPeers).error(),
            Error{PeerlinkError::unavailable});
  EXPECT_EQ(query<Dictionary>(&PeerlinkClient::queryFennelStatistics).value(), Dictionary{});
  EXPECT_EQ(query<std::int32_t>(&PeerlinkClient::queryVidcastConnectivity, knownPeer).value(), 102);
  EXPECT_THAT(query<std::vector<std::string>>(&PeerlinkClient::queryActiveServices).value(), ElementsAre());

  node->client.process.kill();
  simulation.settle();
  EXPECT_FALSE(log.contains("was invalidated"));
}

TEST_F(Dispatcher, EachResponderIsMadeOnItsOwnEndpointOnly) {
  using Responder = hopkit::PeerlinkMsgportResponderType;
  start();
  const std::tuple<PeerlinkEndpointType, Responder, std::string_view> requests[] = {
      {peerToPeer, Responder::transaction, "Success"},
      {peerToPeer, Responder::trafficPolicy, "Success"},
      {fennel, Responder::transaction, "Invalid Request"},
      {nan, Responder::trafficPolicy, "Invalid Request"},
      {nan, Responder::fennelSonarOffload, "Invalid Request"},
      {fennel, Responder::wiFiAwareSonarOffload, "Invalid Request"},
      {peerToPeer, Responder{5}, "Invalid Request"},
  };
  for (const auto& [endpoint, type, answer] : requests)
    EXPECT_EQ(ask<&Requests::createMsgportResponder>(endpoint, type), answer) << rawValue(type);
}

TEST_F(Dispatcher, ANANInterfaceThatFailedIsNotTriedAgain) {
  start();
  node->radio().refuse({.status = platform::errors::busy, .number = platform::drvbus::Request::virtualInterfaceCreate});
  EXPECT_EQ(ask<&Requests::createSubscribe>(nan, hopkit::WiFiAwareSubscribeConfiguration{"chat"}), "Unavailable");
  node->radio().stopRefusing();
  EXPECT_EQ(ask<&Requests::createSubscribe>(nan, hopkit::WiFiAwareSubscribeConfiguration{"chat"}), "Unavailable");
}

TEST_F(Dispatcher, ASessionServesOneRequest) {
  start();
  const hopkit::WiFiAwareSubscribeConfiguration nameless;
  const hopkit::PeerlinkMsgportConnection connection{nan, node->client.queue};
  EXPECT_EQ(askOn<&Requests::createSubscribe>(connection, nameless), "Invalid Request");
  EXPECT_EQ(askOn<&Requests::queryCurrentDeviceCapabilities>(connection), "unanswered");
}

TEST_F(Dispatcher, TellsWhatTheRadioCanDo) {
  start();
  const auto capabilities =
      query<hopkit::WiFiAwareDeviceCapabilities>(&PeerlinkClient::queryDeviceCapabilities).value();
  EXPECT_EQ(capabilities.operatingChannel, 6);
  EXPECT_EQ(capabilities.operatingClass, 81);
  EXPECT_THAT(capabilities.supportedCipherSuites, testing::Contains(1));
  EXPECT_TRUE(capabilities.supportsDataTransfer);
  EXPECT_EQ(capabilities.supportedBands, 0x14);
  EXPECT_EQ(capabilities.discoveryInterfaceName, "nan0");
}

TEST_F(Dispatcher, PassesFennelQueriesOn) {
  startWithFennel();
  const auto state = query<hopkit::PeerlinkFennelState>(&PeerlinkClient::queryFennelState).value();
  EXPECT_EQ(state.interfaceName, "fennel0");
  EXPECT_EQ(state.channelSequence.size(), 16);
  EXPECT_EQ(query<std::int32_t>(&PeerlinkClient::queryAverageRSSI, knownPeer).value(), -60);
  EXPECT_EQ(query<std::int32_t>(&PeerlinkClient::queryAverageRSSI, hopkit::WiFiMACAddress{}).value(), 0);
  EXPECT_THAT(query<std::vector<Dictionary>>(&PeerlinkClient::queryFennelPeers).value(),
              ElementsAre(Dictionary{{"name", "tv"}}));
  EXPECT_FALSE(query<Dictionary>(&PeerlinkClient::queryFennelStatistics).value().empty());
  EXPECT_EQ(query<Dictionary>(&PeerlinkClient::queryFennelLowLatencyStatistics).value()["LL_STATS_SAME_SSID"], true);
  EXPECT_EQ(query<std::int32_t>(&PeerlinkClient::queryVidcastConnectivity, knownPeer).value(), 16);
  EXPECT_EQ(ask<&Requests::queryVidcastConnectivity>(fennel, hopkit::FennelTrafficRegistrationConfiguration{"Vidcast"}),
            "102");
  EXPECT_EQ(fennelAttempts, 1);
}

TEST_F(Dispatcher, AMonitorTakesItsSessionOver) {
  startWithFennel();
  bool isRealtime = false;
  {
    const hopkit::PeerlinkFennelStateMonitor monitor{node->client.queue,
                                                     {.updatedRealtimeMode = [&](bool isOn) { isRealtime = isOn; }}};
    ASSERT_TRUE(simulation.runUntil([&] { return isRealtime; }));
  }
  simulation.settle();
  EXPECT_THAT(fake->calls, ElementsAre("monitor 0x4", "monitor gone"));
}

TEST_F(Dispatcher, AMissingFennelInterfaceIsTriedAgainOnlyWhenThePowerChanges) {
  isFennelReady = false;
  startWithFennel();
  EXPECT_EQ(ask<&Requests::queryFennelState>(fennel), "none");
  isFennelReady = true;
  EXPECT_EQ(ask<&Requests::queryFennelState>(fennel), "none");

  for (const bool isOn : {false, true}) {
    node->radio().setPower(isOn);
    simulation.runFor(1s);
  }
  EXPECT_EQ(fennelAttempts, 2);
  platform::SignalSource::send(platform::Signal::terminate, node->daemon());
  ASSERT_TRUE(simulation.runUntil([&] { return node->daemon().hasEnded() || fake->calls.size() == 3; }));
  ASSERT_FALSE(node->daemon().hasEnded());
  EXPECT_THAT(fake->calls, ElementsAre("off", "on", "shut down"));
}

}  // namespace
}  // namespace peerlink
