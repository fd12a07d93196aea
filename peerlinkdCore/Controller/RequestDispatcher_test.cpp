/*
 * Sends requests to the daemon of a simulated node and compares the answers. `ask` and `askOn`
 * make a raw call on a chosen endpoint and give the answer as text, so that codes, numbers and
 * optionals can all be compared with strings; `query` goes through `PeerlinkClient`, as a program
 * would, and gives a value or an error. Every test calls `start` first, because there is no node
 * before that. Where a request must not reach a link, the radio records what it is asked, and the
 * record has to stay empty.
 */
#include <gmock/gmock.h>

#include "frameworks/hopkit/PeerlinkClient.h"
#include "frameworks/hopkit/PeerlinkMsgportConnection.h"
#include "frameworks/hopkit/PeerlinkUIAgentMsgportDelegate.h"
#include "platform/log/Log.h"
#include "testing/AwaitResult.h"
#include "testing/FennelNode.h"

namespace peerlink {
namespace {

using hopkit::Error, hopkit::PeerlinkClient, hopkit::PeerlinkEndpointType, hopkit::Result;
using platform::Dictionary, platform::msgport::Answer, platform::msgport::Failure;
using testing::ElementsAre;
using Requests = hopkit::PeerlinkMsgportProtocol;
using enum PeerlinkEndpointType;

constexpr hopkit::WiFiMACAddress knownPeer{{2, 0, 0, 0, 0, 1}};

class Dispatcher : public testing::Test {
 protected:
  /// The text of the answer to one request on an endpoint.
  template <auto request, class... Argument>
  std::string ask(PeerlinkEndpointType endpoint, Argument... argument) {
    // Makes a new connection for each call, because a session serves one request. A test that
    // wants two requests on one session has to use `askOn`.
    return askOn<request>({endpoint, node->client.queue}, argument...);
  }

  template <auto request, class... Argument>
  std::string askOn(const hopkit::PeerlinkMsgportConnection& connection, Argument... argument) {
    return platform::awaitResult<std::string>(simulation, [&](auto done) {
      // The callback takes any type because the requests answer with different ones; `textOf`
      // brings them all to a string, and `done` ends the wait.
      connection.call<request>(argument..., [done](const auto& answer) { done(textOf(answer)); });
    });
  }

  // `Parameter` includes the callback at the end of the method's list, so the arguments need a
  // pack of their own.
  template <class T, class... Parameter>
  Result<T> query(void (PeerlinkClient::*method)(Parameter...) const, const auto&... argument) {
    return platform::awaitResult<Result<T>>(
        simulation, [&](auto done) { (PeerlinkClient{node->client.queue}.*method)(argument..., done); });
  }

  // The helpers above dereference `node`, so this must come before them. The setup is given here
  // because radio and preferences have to be settled before the daemon comes up.
  void start(Node::Setup setup = {}) { node.emplace(simulation, "alice", 0, std::move(setup)); }

  // Declared before `node`, which is built on it, and therefore destroyed after it.
  platform::Simulation simulation;
  platform::LogCapture log;
  std::optional<FennelNode> node;
};

TEST_F(Dispatcher, ARequestOnTheWrongEndpointTouchesNoLink) {
  start();
  // Recording begins after the start, so what the daemon asked of the radio until then does not
  // count.
  node->radio().recordRequests();
  // The identifier is the one that the dispatcher accepts, so the endpoint is the only thing wrong
  // with the request below, and the answer is 22 and not 102.
  const hopkit::FennelTrafficRegistrationConfiguration connectivity{hopkit::services::vidcastConnectivity};
  EXPECT_EQ(ask<&Requests::createSubscribe>(peerToPeer, hopkit::WiFiAwareSubscribeConfiguration{"chat"}),
            "Invalid Request");
  EXPECT_EQ(ask<&Requests::createPublish>(fennel, hopkit::WiFiAwarePublishConfiguration{"chat"}), "Invalid Request");
  // Some replies cannot carry a code. Their refusal shows as an empty answer: "none" for an
  // optional here, "0" for the signal strength below.
  EXPECT_EQ(ask<&Requests::queryCurrentDeviceCapabilities>(fennel), "none");
  EXPECT_EQ(ask<&Requests::queryPeers>(nan), "Invalid Request");
  EXPECT_EQ(ask<&Requests::queryFennelState>(nan), "none");
  EXPECT_EQ(ask<&Requests::queryAverageRSSIForFennelPeer>(nan, knownPeer), "0");
  EXPECT_EQ(ask<&Requests::queryVidcastConnectivity>(nan, connectivity), "22");
  // `dump` does not look at the endpoint; it gives this answer on all of them.
  EXPECT_EQ(ask<&Requests::dump>(peerToPeer, std::vector<std::string>{"all"}, 3), "Invalid Request");
  EXPECT_TRUE(node->radio().requests().empty());
}

TEST_F(Dispatcher, AProgramThatMayOnlyBeAUIAgentTouchesNoLinkEither) {
  using Responder = hopkit::PeerlinkMsgportResponderType;
  start();
  // Replaces the entitlement table, so that the client's program is listed with the UI agent
  // entitlement and no other.
  platform::Process{node->machine, {"/usr/bin/administrator"}}.run([] {
    const Dictionary entry{{"Program", Node::Client::entitledProgram},
                           {"Entitlements", Dictionary{{hopkit::uiAgentEntitlement, true}}}};
    platform::writeConfigurationFile(platform::msgport::entitlementTablePath(), {{"Clients", platform::Array{entry}}});
  });
  node->radio().recordRequests();
  // From here on the endpoints are the right ones, so a refusal can only come from the missing
  // entitlement.
  EXPECT_EQ(ask<&Requests::createSubscribe>(nan, hopkit::WiFiAwareSubscribeConfiguration{"chat"}), "Invalid Request");
  EXPECT_EQ(ask<&Requests::queryCurrentDeviceCapabilities>(nan), "none");
  EXPECT_EQ(ask<&Requests::queryPeers>(fennel), "Invalid Request");
  // Each type is paired with the endpoint where it belongs, so the queue check would let it pass.
  // The UI agent is left out, since this client may be one.
  for (const auto& [endpoint, type] : {std::pair{peerToPeer, Responder::transaction},
                                       {peerToPeer, Responder::trafficPolicy},
                                       {fennel, Responder::fennelSonarOffload},
                                       {nan, Responder::wiFiAwareSonarOffload}}) {
    EXPECT_EQ(ask<&Requests::createMsgportResponder>(endpoint, type), "Invalid Request") << rawValue(type);
  }
  EXPECT_TRUE(node->radio().requests().empty());
}

TEST_F(Dispatcher, WhatIsAbsentSaysSo) {
  start({.preferences = {{"nan", false}, {"fennel", false}}});
  // The endpoint and the entitlement are in order, so the answer is "Unavailable" and not "Invalid
  // Request": the client learns that the link is missing and not that it asked wrongly.
  EXPECT_EQ(ask<&Requests::createSubscribe>(nan, hopkit::WiFiAwareSubscribeConfiguration{"chat"}), "Unavailable");
  EXPECT_TRUE(log.contains("Failed to accept MsgportSession[client] because there is no NAN interface"));
  // The dispatcher answers this query with an empty optional, and the client library makes an
  // error of it.
  EXPECT_EQ(query<hopkit::WiFiAwareDeviceCapabilities>(&PeerlinkClient::queryDeviceCapabilities).error(),
            Error{PeerlinkError::unavailable});
  EXPECT_EQ(query<std::vector<Dictionary>>(&PeerlinkClient::queryFennelPeers).error(),
            Error{PeerlinkError::unavailable});
  // Here the absence does not show as an error: the query succeeds with an empty dictionary.
  EXPECT_EQ(query<Dictionary>(&PeerlinkClient::queryFennelStatistics).value(), Dictionary{});
  // Without a Fennel interface the dispatcher answers `operationNotSupported`, which is 102.
  EXPECT_EQ(query<std::int32_t>(&PeerlinkClient::queryVidcastConnectivity, knownPeer).value(), 102);
  EXPECT_THAT(query<std::vector<std::string>>(&PeerlinkClient::queryActiveServices).value(), ElementsAre());

  // Nothing was set up for this client, so its death must not be logged as the loss of a session
  // in use.
  node->client.process.kill();
  simulation.settle();
  EXPECT_FALSE(log.contains("was invalidated"));
}

TEST_F(Dispatcher, EachResponderIsMadeOnItsOwnEndpointOnly) {
  using Responder = hopkit::PeerlinkMsgportResponderType;
  start();
  // Right endpoints come first, then wrong ones. The last row has a raw value that names no type.
  // `queueOfResponder` would send it to this very endpoint, so the refusal must come from the
  // check of the type.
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

TEST_F(Dispatcher, ANANInterfaceThatFailedIsTriedAgain) {
  start();
  // Without an interface of its own in the radio the daemon has no NAN to offer. The refusal names
  // no number of times and lasts until `stopRefusing`.
  node->radio().refuse({.status = platform::errors::busy, .number = platform::drvbus::Request::virtualInterfaceCreate});
  EXPECT_EQ(ask<&Requests::createSubscribe>(nan, hopkit::WiFiAwareSubscribeConfiguration{"chat"}), "Unavailable");
  node->radio().stopRefusing();
  // The daemon was not restarted in between, so this succeeds only if a failed interface is not
  // remembered but tried anew for a later request.
  EXPECT_EQ(ask<&Requests::createSubscribe>(nan, hopkit::WiFiAwareSubscribeConfiguration{"chat"}), "Success");
}

TEST_F(Dispatcher, NANIsUnavailableUntilTheServicesOfAKilledDaemonAreOff) {
  using platform::drvbus::Request;
  start();
  // This service is up in the radio when its daemon is replaced, and the new daemon knows it only
  // as a leftover.
  const Publication abandoned{{.serviceName = "old"}, node->client.queue};
  simulation.settle();
  // Keeps the new daemon from switching NAN, and with it the old service, off.
  node->radio().refuse({.number = Request::nanEnable});
  node->startDaemon();
  // If NAN were offered now, the abandoned service would stay on the air beside the new ones.
  EXPECT_EQ(ask<&Requests::createSubscribe>(nan, hopkit::WiFiAwareSubscribeConfiguration{"chat"}), "Unavailable");
  node->radio().stopRefusing();

  Node neighbor{simulation, "neighbor"};
  // The two searches belong together: `own` shows that NAN works again on the node, and `search`
  // shows that the old service did not come back with it.
  const Subscription own{{.serviceName = "chat"}, node->client.queue}, search{{"old"}, neighbor.client.queue};
  simulation.runFor(3s);
  EXPECT_TRUE(own.isRunning());
  EXPECT_TRUE(search.found.empty());
}

TEST_F(Dispatcher, ASessionServesOneRequest) {
  start();
  // The endpoint and the entitlement are right, so this request is refused for its content. A
  // request that fails later than the first checks must use up the session too.
  const hopkit::WiFiAwareSubscribeConfiguration nameless;
  const hopkit::PeerlinkMsgportConnection connection{nan, node->client.queue};
  EXPECT_EQ(askOn<&Requests::createSubscribe>(connection, nameless), "Invalid Request");
  // The first request removed the exported object, so nobody is left to answer this one, although
  // it would be valid on a new session.
  EXPECT_EQ(askOn<&Requests::queryCurrentDeviceCapabilities>(connection), "unanswered");
}

TEST_F(Dispatcher, TellsWhatTheRadioCanDo) {
  start();
  const auto capabilities =
      query<hopkit::WiFiAwareDeviceCapabilities>(&PeerlinkClient::queryDeviceCapabilities).value();
  EXPECT_EQ(capabilities.operatingChannel, 6);
  // Looked up from the channel above, so the two values have to fit together: channel 6 with 20
  // MHz belongs to class 81.
  EXPECT_EQ(capabilities.operatingClass, 81);
  EXPECT_THAT(capabilities.supportedCipherSuites, testing::Contains(1));
  EXPECT_TRUE(capabilities.supportsDataTransfer);
  EXPECT_EQ(capabilities.supportedBands, 0x14);
  EXPECT_EQ(capabilities.discoveryInterfaceName, "nan0");
}

TEST_F(Dispatcher, PassesFennelQueriesOn) {
  start();
  // The registration comes first and is given time to settle before a frame from the same address
  // arrives. The average of -50 read below rests on that one frame.
  node->withFennel([](auto& interface) { interface.setTrafficRegistration({hopkit::services::tandem, knownPeer}); });
  simulation.settle();
  node->withFennel([](auto& interface) { interface.handle(fennelFrameFrom(WiFiAddress::fromMacAddress(knownPeer))); });

  const auto state = query<hopkit::PeerlinkFennelState>(&PeerlinkClient::queryFennelState).value();
  EXPECT_EQ(state.interfaceName, "fennel0");
  EXPECT_EQ(state.channelSequence.size(), 16);
  EXPECT_EQ(query<std::int32_t>(&PeerlinkClient::queryAverageRSSI, knownPeer).value(), -50);
  // An address that belongs to no peer gives 0 and not an error.
  EXPECT_EQ(query<std::int32_t>(&PeerlinkClient::queryAverageRSSI, hopkit::WiFiMACAddress{}).value(), 0);
  EXPECT_FALSE(query<Dictionary>(&PeerlinkClient::queryFennelStatistics).value().empty());
  EXPECT_EQ(query<Dictionary>(&PeerlinkClient::queryFennelLowLatencyStatistics)
                .value()["LL_STATS_INFRA_DISCONNECTED_POLICY_COUNT"]
                .integer<int>(),
            0);
  // The number comes from the interface itself, since the dispatcher's own answers would be 22 or
  // 102.
  EXPECT_EQ(query<std::int32_t>(&PeerlinkClient::queryVidcastConnectivity, knownPeer).value(), 16);
  // The endpoint is right but the identifier is another, so the dispatcher answers without asking
  // the interface.
  EXPECT_EQ(ask<&Requests::queryVidcastConnectivity>(fennel, hopkit::FennelTrafficRegistrationConfiguration{"Vidcast"}),
            "102");
}

TEST_F(Dispatcher, AMissingFennelInterfaceIsTriedAgainWhenThePowerChanges) {
  start();
  // Takes the interface away and also refuses a new one, so that the request below finds none and
  // cannot get one either.
  node->radio().removeInterface(standins::radio::Role::fennel);
  node->radio().refuse({.status = platform::errors::busy, .number = platform::drvbus::Request::virtualInterfaceCreate});
  EXPECT_EQ(ask<&Requests::queryFennelState>(fennel), "none");
  node->radio().stopRefusing();

  // Off must come before on: the radio is on already, and switching it on again would be no
  // change. The second after each step lets the daemon handle it.
  for (const bool isOn : {false, true}) {
    node->radio().setPower(isOn);
    simulation.runFor(1s);
  }
  EXPECT_TRUE(log.contains("WiFi powered off, setting link down"));
  EXPECT_TRUE(log.contains("WiFi powered on, setting link up"));
  // The content of the state does not matter here, only that there is an interface to give one.
  EXPECT_NE(ask<&Requests::queryFennelState>(fennel), "none");
}

}  // namespace
}  // namespace peerlink
