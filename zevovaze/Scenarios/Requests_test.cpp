/*
 * Checks which clients may make which requests of the agent, and what becomes of joins, questions
 * and stored passwords when another program, another user or a disconnection comes into play. The
 * fixture's default client belongs to a user without administrator rights; tests make further
 * clients that differ in program or user and compare the codes they get back. A request made with
 * ask is answered before the test goes on, while send and join leave it open, so that the test can
 * act in between and await the result later.
 */
#include <list>

#include <gmock/gmock.h>

#include "platform/log/Log.h"
#include "testing/Arbitrary.h"
#include "testing/ScriptedDaemon.h"
#include "zevovaze/Agent/UIService.h"

namespace zevovaze {
namespace {

struct ClientRequests : testing::Test {
  using Requests = UIProxyRequests;
  using Kind = wavepanes::Action::Kind;
  static constexpr auto notFound = static_cast<std::int32_t>(CredentialStatus::itemNotFound);

  // Reads the store directly as the agent's user, so a test sees what is really kept there and not
  // what a request reports.
  std::optional<Password> storedPassword() {
    return node.asUser([&] { return wifiCredstore::findPassword(ssid).secret; });
  }
  void storeAtticPassword() {
    node.changeSecrets([&](auto& secrets) { return secrets.setPassword(ssid, password); });
  }

  /// Returns the codes of the requests that only an administrator may make.
  std::vector<std::int64_t> administratorsRequests(UIProgram& client) const {
    const RdNetworkProfile profile{.ssidData = ssid};
    // This request answers with an outcome and a result, so the outcome has to be taken out of the
    // tuple; the other four return it alone.
    return {codeOf(std::get<0>(client.ask<&Requests::createDiagnosticsReport>())),
            codeOf(client.ask<&Requests::setWiFiDebugLoggingEnabled>(false)),
            codeOf(client.ask<&Requests::addCloudWiFiProfile>(profile)),
            codeOf(client.ask<&Requests::updateCloudWiFiProfile>(profile)),
            codeOf(client.ask<&Requests::removeCloudWiFiProfile>(ssid))};
  }

  // The node refers to the simulation, so the simulation is declared first and destroyed last.
  Simulation simulation;
  AgentNode node{simulation, {.isAdministrator = false}};
  const SSID ssid = ssidOf("Attic");
  const Password password = passwordOf(atticPassword);
};

TEST_F(ClientRequests, AnAdministratorsRequestsGoByTheClientsUser) {
  EXPECT_THAT(administratorsRequests(node.client), testing::Each(authorization::denied));
  auto root = node.makeClient({.program = "", .userID = rootUserID});
  // Root need not succeed, since a request may still fail for other reasons. What counts is that
  // it is not denied.
  EXPECT_THAT(administratorsRequests(root), testing::Each(testing::Ne(authorization::denied)));
  EXPECT_FALSE(std::get<1>(root.ask<&Requests::queryIsSkyshelfRunning>()));
}

TEST_F(ClientRequests, EachIsCheckedAgainstItsRow) {
  const LogCapture log;
  std::size_t requestCount = 0;
  // The list of methods comes from the interface itself, so a request added to UIProxyRequests is
  // covered without a change here.
  boost::mp11::mp_for_each<msgport::detail::MethodsOf<Requests>>([&](auto request) {
    Arbitrary{{}}.call<decltype(request)::pointer>(*node.client.connection);
    simulation.settle();
    // The count must grow by exactly one for each request, so a missing line fails the test and so
    // does a doubled one.
    EXPECT_EQ(log.count("request received from pid"), ++requestCount) << request.name << " is served without a check";
  });
}

TEST_F(ClientRequests, ARefusedJoinLeavesThePendingOneWithItsOwner) {
  const LogCapture log;
  auto& owner = node.client;
  const auto row = owner.find("Attic");
  const auto pending = owner.join(row, {.isDelegated = true});
  // The join counts as pending once its prompt has reached the owner. Without this wait the
  // refusals below might come before there is anything to disturb.
  ASSERT_TRUE(simulation.runUntil([&] { return !owner.joinPrompts.empty(); }));

  auto ordinary = node.makeClient({.program = ordinaryProgram});
  EXPECT_EQ(codeOf(ordinary.await(ordinary.join(row, {.isDelegated = true}))), errors::notPermitted);
  EXPECT_TRUE(log.contains("without the entitlement morvanesys.private.wifi-ui.join-delegate"));
  node.configure("radiantd.json", {{"AutoJoin", false}, {"RequireAdministratorForAssociation", true}});
  // Even the owner's own second join, refused under the new configuration, must not replace the
  // first.
  EXPECT_EQ(codeOf(owner.await(owner.join(row, {.isDelegated = true}))), authorization::denied);
  EXPECT_EQ(codeOf(owner.ask<&Requests::createIBSSNetwork>(ssidOf("Mine"), std::uint8_t{11})), authorization::denied);

  EXPECT_FALSE(pending->has_value());
  EXPECT_EQ(owner.ask<&Requests::userDidDismissJoinUI>(owner.uuid), std::nullopt);
  EXPECT_EQ(codeOf(owner.await(pending)), errors::cancelled);
}

TEST_F(ClientRequests, NobodyElseCanAnswerOrEndAClientsJoinAndNoOtherUserTouchesASecret) {
  // As an administrator the other user cannot be refused for lack of that right, so the refusals
  // below must have another cause.
  node.administer([] { addSimulatedUserToGroup(otherUser, authorization::administratorGroup); });
  const auto row = node.client.find("Attic");
  const auto pending = node.client.join(row, {.isDelegated = true});
  ASSERT_TRUE(simulation.runUntil([&] { return !node.client.joinPrompts.empty(); }));
  storeAtticPassword();

  // The first round is a second client of the same user, the next a client of another user. Both
  // know the right uuid, and that alone does not let them answer.
  for (const auto userID : {agentUser, otherUser}) {
    auto other = node.makeClient({.userID = userID});
    const auto uuid = node.client.uuid;
    EXPECT_EQ(codeOf(other.ask<&Requests::userDidJoin>(JoinConfiguration{}, uuid)), errors::invalidArgument);
    EXPECT_EQ(codeOf(other.ask<&Requests::userDidConfirmJoin>(false, uuid)), errors::invalidArgument);
    EXPECT_EQ(codeOf(other.ask<&Requests::userDidDismissJoinUI>(uuid)), errors::invalidArgument);
  }

  // This program may manage passwords without a question when the agent's user runs it, so here
  // the refusal is due to the user.
  auto stranger = node.makeClient({.program = passwordsProgram, .userID = otherUser});
  const auto [refusal, secret] = stranger.ask<&Requests::queryUserWiFiCredstorePassword>(ssid);
  auto codes = administratorsRequests(stranger);
  codes.insert(codes.end(), {codeOf(refusal), codeOf(stranger.await(stranger.join(row))),
                             codeOf(stranger.ask<&Requests::setUserWiFiCredstorePassword>(ssid, passwordOf("mine"))),
                             codeOf(stranger.ask<&Requests::deleteUserWiFiCredstorePassword>(ssid)),
                             codeOf(stranger.ask<&Requests::displayWiFiRecommendationUI>())});
  // The code is notPermitted even for the administrators' requests, where the agent's own user
  // without that right gets denied.
  EXPECT_THAT(codes, testing::Each(errors::notPermitted));
  EXPECT_FALSE(secret.has_value());
  EXPECT_TRUE(storedPassword() == password);
  EXPECT_FALSE(pending->has_value());

  // A client that stops monitoring can no longer be prompted, and its pending join ends as
  // cancelled.
  node.client.ask<&Requests::stopMonitoringEvents>();
  EXPECT_EQ(codeOf(node.client.await(pending)), errors::cancelled);
}

TEST_F(ClientRequests, AnEntitledClientManagesPasswordsWithoutAQuestion) {
  const LogCapture log;
  // With no presenter a question could not be accepted, so the successes below show that none was
  // needed.
  node.presenter.disconnect();
  auto client = node.makeClient({.program = passwordsProgram});
  const auto query = [&] { return client.ask<&Requests::queryUserWiFiCredstorePassword>(ssid); };
  EXPECT_EQ(client.ask<&Requests::setUserWiFiCredstorePassword>(ssid, password), std::nullopt);
  EXPECT_TRUE(std::get<1>(query()) == password);
  EXPECT_EQ(client.ask<&Requests::deleteUserWiFiCredstorePassword>(ssid), std::nullopt);
  EXPECT_EQ(codeOf(std::get<0>(query())), notFound);
  // A lone 0xFF byte is not valid UTF-8, and a password for such a name is rejected.
  EXPECT_EQ(codeOf(client.ask<&Requests::setUserWiFiCredstorePassword>(SSID{0xFF}, password)), -50);
  EXPECT_FALSE(log.contains(atticPassword));
}

TEST_F(ClientRequests, AnyOtherClientNeedsTheUsersConsentEachTime) {
  auto& client = node.client;
  // Nothing is stored yet, so the answer comes without a question to the user.
  EXPECT_EQ(codeOf(std::get<0>(client.ask<&Requests::queryUserWiFiCredstorePassword>(ssid))), notFound);
  storeAtticPassword();

  // The accepted round comes first, so the second also shows that an earlier consent is not
  // remembered.
  for (const auto answer : {Kind::accept, Kind::cancel}) {
    // The request must stay open here, because its answer depends on the question that is answered
    // next.
    const auto query = client.send<&Requests::queryUserWiFiCredstorePassword>(ssid);
    const auto question = std::get<wavepanes::AccessQuestion>(node.presenter.answer({.kind = answer}));
    EXPECT_EQ(question.itemName, "Attic");
    EXPECT_EQ(question.clientPath, menuProgram);
    const auto [refusal, secret] = client.await(query);
    EXPECT_EQ(codeOf(refusal), answer == Kind::accept ? 0 : authorization::denied);
    EXPECT_EQ(secret == password, answer == Kind::accept);
  }

  // When nobody can show the question, that counts as a refusal, and the stored password stays as
  // it was.
  node.presenter.disconnect();
  EXPECT_EQ(codeOf(client.ask<&Requests::setUserWiFiCredstorePassword>(ssid, passwordOf("mine"))),
            authorization::denied);
  EXPECT_EQ(codeOf(client.ask<&Requests::deleteUserWiFiCredstorePassword>(ssid)), authorization::denied);
  EXPECT_TRUE(storedPassword() == password);
}

TEST_F(ClientRequests, AClientTakesItsQuestionsAlong) {
  auto& client = node.client;
  // Two requests are open, so the disconnection has to withdraw every question of the client and
  // not just one.
  for (int count = 0; count < 2; ++count) client.send<&Requests::deleteUserWiFiCredstorePassword>(ssid);
  simulation.settle();
  EXPECT_FALSE(node.presenter.questions.empty());
  client.disconnect();
  simulation.settle();
  EXPECT_TRUE(node.presenter.questions.empty());
}

TEST_F(ClientRequests, NamelessClientsAndAUsersSurplusOnesAreRefused) {
  // The client is a temporary of the calling expression, so its connection ends with the check and
  // takes up no place in later ones.
  const auto isServed = [&](UIProgram&& client) {
    const auto answer = client.send<&Requests::queryWiFiUIState>();
    simulation.settle();
    return !std::holds_alternative<msgport::Failure>(answer->value());
  };
  EXPECT_FALSE(isServed(node.makeClient({.program = ""})));

  // A list builds each client in place and never moves it as the crowd grows.
  std::list<UIProgram> crowd;
  while (crowd.size() < msgport::Listener::mostConnections) {
    crowd.emplace_back(simulation, node.machine, UIProgramOptions{.userID = otherUser});
  }
  EXPECT_FALSE(isServed(node.makeClient({.userID = otherUser})));
  // The limit is counted per user, so the agent's user is still served while the other user's
  // places are full.
  EXPECT_TRUE(isServed(node.makeClient()));
  crowd.pop_back();
  // The place becomes free once the agent has handled the disconnection.
  simulation.settle();
  EXPECT_TRUE(isServed(node.makeClient({.userID = otherUser})));
}

TEST_F(ClientRequests, AFloodOfRequestsSilencesOnlyItsOwnLogLine) {
  const LogCapture log;
  // Twice the allowance is sent, so the limiter must drop some of these lines, while the line
  // about the new connection still gets through.
  for (std::size_t count = 0; count < 2 * LogLimiter::linesPerPeriod; ++count) node.client.uiState();
  node.makeClient();
  EXPECT_LE(log.count("QUERY UI STATE request received from pid"), LogLimiter::linesPerPeriod);
  EXPECT_TRUE(log.contains(
      fmt::format("<zevovaze[{}]> logConnection: ADDED Msgport CONNECTION menu", node.agent().identity().processID)));
}

TEST_F(ClientRequests, TheDaemonStoresAPasswordAndShowsAStrangersMessageHarmlessly) {
  ScriptedDaemon daemon{simulation, node};
  EXPECT_EQ(daemon.ask<&UserAgent::setWiFiPasswordForUserCredstore>(password, ssid), std::nullopt);
  EXPECT_TRUE(storedPassword() == password);
  EXPECT_EQ(daemon.ask<&UserAgent::dumpWiFiLogs>(), std::nullopt);

  // The escape character and the line break each become U+FFFD, while the harmless rest of the
  // sequence, "[2J", stays as text.
  daemon.agent->call<&UserAgent::showDHCPMessage>("Pay\x1B[2J now", ssidOf("At\ntic"));
  const auto info = node.presenter.awaitDialog<wavepanes::RdInfoDialog>();
  EXPECT_EQ(info.title, "At\uFFFDtic");
  EXPECT_EQ(info.description, "Pay\uFFFD[2J now");
}

}  // namespace
}  // namespace zevovaze
