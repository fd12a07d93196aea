#include <gmock/gmock.h>

#include "frameworks/radiostat/MessageForms.h"
#include "frameworks/radiostat/RadiostatMsgport.h"
#include "frameworks/radiostat/Templates.h"
#include "platform/log/Log.h"
#include "platform/msgport/Connection.h"
#include "platform/queue/Condition.h"
#include "platform/sinks/Reporters.h"
#include "platform/sinks/Sink.h"
#include "radiostatd/Percentiles/DistributionStore.h"
#include "radiostatd/Submission/TelemSubmitter.h"
#include "testing/AnalyticsNode.h"
#include "testing/AwaitResult.h"

namespace radiostatd {
namespace {

using msgport::Failure;
using Daemon = RSMsgportConnectionDelegate;
using Program = AnalyticsNode::Program;

class Requests : public testing::Test {
 protected:
  /// A connection without `Client`, which can break the rules.
  struct RawClient {
    RawClient(Requests& test, Program& program)
        : simulation{test.simulation}, connection{program.process.run([&] {
            return msgport::Connection::open({std::string{serviceName}}, program.queue);
          })} {
      connection->resume();
    }

    /// A call that fails gives the error that `Client` would report.
    template <auto method>
    WireResponse call(auto... argument) const {
      const auto answer = awaitResult<msgport::Answer<WireResponse>>(
          simulation, [&](auto done) { connection->call<method>(argument..., done); });
      const auto* failure = std::get_if<Failure>(&answer);
      return failure ? WireResponse{.error = connectionError(*failure)} : std::get<WireResponse>(answer);
    }

    Simulation& simulation;
    const std::shared_ptr<msgport::Connection> connection;
  };

  void registerGroups(Program& holder, std::initializer_list<GroupType> groups) {
    for (const auto group : groups) ASSERT_FALSE(holder.ask(&Client::registerMessageGroup, group));
  }

  Value engineUsage() { return program.ask(&Client::getUsageStats).result.value()["Module_Engine"]; }

  std::vector<Dictionary> recordsOf(const Sink& sink) {
    return node.administer([&] { return sink.records("radiostatd"); });
  }

  Simulation simulation;
  AnalyticsNode node{simulation};
  Program& program = node.program;
  const TelemServerConnection metricsService{RSTelemMessageSubmitter::componentID};
};

TEST_F(Requests, NeedTheirEntitlementsAndAreNotCountedWithoutThem) {
  Program stranger{node, "/usr/bin/stranger"}, ordinary{node, Program::ordinary};
  EXPECT_EQ(stranger.ask(&Client::getUsageStats).error, connectionError(Failure::refused));

  registerGroups(ordinary, {GroupType::networkActivity});
  for (const auto& error :
       {ordinary.ask(&Client::killDaemon), ordinary.ask(&Client::clearMessageStore),
        ordinary.ask(&Client::sendMemoryPressureRequest), ordinary.ask(&Client::trigger11axPerfStudy),
        ordinary.ask(&Client::trapCrashMiniTracerDumpReady, "en0"), ordinary.ask(&Client::lqmRuinlogNotify, "en0"),
        ordinary.ask(&Client::lqmRuinlogReceiveBlock, ByteString{1}, "en0")}) {
    EXPECT_EQ(error, connectionError(Failure::unanswered));
  }
  EXPECT_EQ(ordinary.ask(&Client::issueCountertapManagementCommand, ManagementCommand::persist).error,
            ErrorCode::clientNotEntitled);

  std::vector<std::string> counted;
  for (const auto& [key, value] : engineUsage().as<Dictionary>().value_or(Dictionary{})) {
    if (key.description().starts_with("Client: ")) counted.push_back(key.description());
  }
  EXPECT_THAT(counted, testing::ElementsAre("Client: Establish Connection", "Client: Get Usage Stats",
                                            "Client: Register Message Group"));
}

/// A new request that skips its rule would join this list.
TEST_F(Requests, OnlyAFewAreServedWithoutAGroupOrARight) {
  Program ordinary{node, Program::ordinary};
  const RawClient client{*this, ordinary};
  std::vector<std::string> served;
  boost::mp11::mp_for_each<msgport::detail::MethodsOf<Daemon>>([&](auto request) {
    typename msgport::detail::SignatureOf<decltype(request)::pointer>::Values values;
    const auto response =
        std::apply([&](auto... value) { return client.call<decltype(request)::pointer>(value...); }, values);
    if (!response.error) served.emplace_back(request.name);
  });
  EXPECT_THAT(served,
              testing::ElementsAre("establishConnection", "triggerQueryForNWActivity", "getDpsStats", "getUsageStats"));
}

TEST_F(Requests, NeedTheirGroup) {
  const auto message = makeMessage("MWFS");
  EXPECT_EQ(program.ask(&Client::ingestMessage, message), ErrorCode::notRegistered);
  EXPECT_EQ(program.ask(&Client::getMessageForUUID, message.uuid()).error, ErrorCode::notRegistered);

  registerGroups(program, {GroupType::locationReporter});
  constexpr auto other = GroupType::metricsService;
  for (const auto& error :
       {program.ask(&Client::getNewMessage, "MWFS", other).error, program.ask(&Client::getMessagesModel, other).error,
        program.ask(&Client::submitMessage, message, other), program.ask(&Client::submitRadiostatMessage, RSMessage{}),
        program.ask(&Client::registerQueryableMetric, 7), program.ask(&Client::requestConfiguration),
        program.ask(&Client::queryNetworkActivity).error,
        program.ask(&Client::convertWiFiStatsIntoPercentile, Dictionary{}, 0).error,
        program.ask(&Client::triggerDatapathDiagnostics, makeMessage("DPSN"), ReplyStyle::whenDone),
        program.ask(&Client::setDeviceAnalyticsConfiguration, Dictionary{}),
        program.ask(&Client::getDeviceAnalyticsConfiguration).error,
        program.ask(&Client::summarizeDeviceAnalyticsForNetwork, "Attic", 1).error,
        program.ask(&Client::triggerDeviceAnalyticsStoreMigration),
        program.ask(&Client::issueCountertapManagementCommand, ManagementCommand::persist).error}) {
    EXPECT_EQ(error, ErrorCode::notRegistered);
  }
}

TEST_F(Requests, ANewHolderEvictsTheOldOneFromAllGroupsUnlessItsRegistrationFails) {
  Program rival{node};
  registerGroups(program, {GroupType::locationReporter, GroupType::networkActivity, GroupType::networkActivity});
  EXPECT_EQ(engineUsage()["Client: Register Message Group"], 2);

  for (const auto group : {GroupType::none, GroupType{6}, GroupType{-1}}) {
    EXPECT_EQ(rival.ask(&Client::registerMessageGroup, group), ErrorCode::unsupportedByEndpoint);
  }
  EXPECT_FALSE(program.ask(&Client::submitMessage, makeMessage("MWFS"), GroupType::locationReporter));

  registerGroups(rival, {GroupType::networkActivity});
  EXPECT_EQ(program.ask(&Client::submitMessage, makeMessage("MWFS"), GroupType::locationReporter),
            ErrorCode::notRegistered);
}

TEST_F(Requests, AHolderKeepsItsGroupWhileTheSinkIsAbsent) {
  constexpr auto group = GroupType::networkActivity;
  registerGroups(program, {group});
  const auto setState = [&](Sink::State state) { node.administer([&] { sinks::symptoms.setState(state); }); };
  setState(Sink::State::absent);
  node.startDaemon();
  EXPECT_EQ(program.ask(&Client::submitMessage, makeMessage("RS"), group), ErrorCode::submissionModelFailure);
  setState(Sink::State::working);
  EXPECT_FALSE(program.ask(&Client::submitMessage, makeMessage("RS"), group));
}

TEST_F(Requests, AMessageWaitsInTheStoreUntilItIsSubmitted) {
  constexpr auto group = GroupType::metricsService;
  registerGroups(program, {group});
  auto message = program.ask(&Client::getNewMessage, "MWFS", group).result.value();
  EXPECT_NE(program.ask(&Client::getNewMessage, "MWFS", group).result.value().uuid(), message.uuid());
  message.edit("MWFS_wifiStats").set("S_avgRssi", -52);

  EXPECT_FALSE(program.ask(&Client::ingestMessage, message));
  EXPECT_EQ(program.ask(&Client::getMessageForUUID, message.uuid()).result, message);
  EXPECT_FALSE(program.ask(&Client::submitMessage, message, group));
  EXPECT_EQ(recordsOf(sinks::telem).size(), 1);
  EXPECT_EQ(program.ask(&Client::getMessageForUUID, message.uuid()).error, ErrorCode::messageNoMessageForUUID);

  program.ask(&Client::ingestMessage, message);
  EXPECT_FALSE(program.ask(&Client::clearMessageStore));
  node.startDaemon();
  EXPECT_EQ(program.ask(&Client::getMessageForUUID, message.uuid()).error, ErrorCode::messageNoMessageForUUID);

  const auto unknown = program.ask(&Client::getNewMessage, "../MWFS", group);
  EXPECT_FALSE(unknown.result || unknown.error);
}

TEST_F(Requests, TheModelComesFromTheInstalledFiles) {
  constexpr auto group = GroupType::datapathDiagnostics;
  registerGroups(program, {group});
  EXPECT_EQ(program.ask(&Client::getMessagesModel, group).error, ErrorCode::fileSystemError);

  node.administer([] { writeModels(resourceDirectory()); });
  const auto [model, error] = program.ask(&Client::getMessagesModel, group);
  EXPECT_FALSE(error);
  EXPECT_TRUE(model.value().at("DPSN").is("DPSN"));
}

TEST_F(Requests, PercentilesWithoutAUsableTableAreAnInternalError) {
  registerGroups(program, {GroupType::networkActivity});
  EXPECT_EQ(program.ask(&Client::convertWiFiStatsIntoPercentile, Dictionary{}, 0).error, ErrorCode::internalError);
  node.administer([] {
    const auto table = NWActivityDistributionStoreDescriptor::directory() / "NWActivity_cdf_allActivities.sqlite";
    Files::current().replace(table, asBytes("no database"));
  });
  EXPECT_EQ(program.ask(&Client::convertWiFiStatsIntoPercentile, Dictionary{}, 0).error, ErrorCode::internalError);
}

TEST_F(Requests, OnlyMarkedValuesOfAMarkedMetricBecomeAnEvent) {
  registerGroups(program, {GroupType::radiostat});
  RSMessage metric{"roam"};
  EXPECT_EQ(program.ask(&Client::submitRadiostatMessage, metric), ErrorCode::lacksRequiredArgument);

  metric.add("private", 1, 0);
  metric.options = RSMessage::sendAsEvent;
  EXPECT_FALSE(program.ask(&Client::submitRadiostatMessage, metric));
  metric.add("durationMS", 120);
  EXPECT_FALSE(program.ask(&Client::submitRadiostatMessage, metric));
  metric.options = 0;
  EXPECT_FALSE(program.ask(&Client::submitRadiostatMessage, metric));
  EXPECT_THAT(node.events("roam"), testing::ElementsAre(Dictionary{{"durationMS", 120}}));
}

TEST_F(Requests, ALinkChangeCountsAlsoWithoutValues) {
  registerGroups(program, {GroupType::radiostat});
  EXPECT_FALSE(program.ask(&Client::submitRadiostatMessage, RSMessage{std::string{kRSMessageMetricNameLinkChange}}));
  EXPECT_EQ(program.ask(&Client::getUsageStats).result.value()["Module_CTP"]["Rescan Signal Count"], 1);
}

TEST_F(Requests, WhicheverInstanceOfAProgramIsLeftIsReached) {
  struct Instance {
    std::optional<Program> program;
    Client::MetricIDs configured;
    int queries = 0;
  };
  for (const std::uint32_t leaving : {0, 1}) {
    std::array<Instance, 2> instances;
    for (auto& instance : instances) {
      instance.program.emplace(
          node, Program::ordinary,
          Client::Options{"manager", [&](const auto& configured, const auto&) { instance.configured = configured; },
                          [&](auto) { return ++instance.queries == 0; }});
      registerGroups(*instance.program, {GroupType::metricsService});
      EXPECT_FALSE(instance.program->ask(&Client::registerQueryableMetric, 7));
    }
    auto& left = instances[1 - leaving];
    left.queries = 0;
    const auto query = [&] { postNotice(metricsService.queryNotice(7)); };
    instances[leaving].program->queue.async([] { sleepFor(1h); });
    node.administer(query);
    simulation.settle();
    instances[leaving].program.reset();
    simulation.settle();
    EXPECT_EQ(left.queries, 1) << "also if the other one has left without a reply";

    node.administer([&] {
      metricsService.configure({.configured = {leaving}});
      query();
    });
    simulation.settle();
    EXPECT_THAT(left.configured, testing::ElementsAre(leaving));
    EXPECT_EQ(left.queries, 2);
  }
}

TEST_F(Requests, AClientHearsWhatIsConfiguredAfterARestartOfTheDaemon) {
  Client::MetricIDs heard;
  Program manager{
      node, Program::ordinary, {"manager", [&](const auto&, const auto& interested) { heard = interested; }}};
  registerGroups(manager, {GroupType::metricsService});
  const auto configure = [&](std::uint32_t interested) {
    node.administer([&] { metricsService.configure({.configured = {7, 8, 9}, .interested = {interested}}); });
    simulation.settle();
  };
  node.startDaemon();
  configure(8);
  EXPECT_THAT(heard, testing::ElementsAre(8));

  // A busy client learns that it is wanted before it learns that the former daemon has gone.
  manager.queue.async([] { sleepFor(1s); });
  configure(7);
  node.startDaemon();
  configure(9);
  simulation.runFor(2s);
  EXPECT_THAT(heard, testing::ElementsAre(9));
}

TEST_F(Requests, ATokenNeverNamesANoticeThatTheDaemonPosts) {
  Program guest{node, Program::ordinary};
  const RawClient raw{*this, guest};
  constexpr auto group = GroupType::metricsService;
  const auto countNotices = [&] {
    return node.administer([] { return Files::current().list(runtimeDirectory() / "notices").size(); });
  };
  const auto before = countNotices();
  for (const std::uint32_t metricID : {1, 2, 3}) {
    raw.call<&Daemon::establishConnection>(fmt::format("morvanesys.another.service{}", metricID));
    raw.call<&Daemon::registerMessageGroup>(group);
    raw.call<&Daemon::clientConfigChangeDelegateSet>(group);
    EXPECT_EQ(countNotices(), before + (metricID > 1)) << "a client that is connected needs no notice";
    raw.call<&Daemon::establishConnection>("changed");
    node.administer([&] { metricsService.configure({.configured = {metricID}}); });
    simulation.settle();
    EXPECT_EQ(countNotices(), before + 1);
  }
}

TEST_F(Requests, ARestartedDaemonWakesTheClientThatOwesAQueriedMetric) {
  const auto metric = makeMessage("MWFS");
  Program manager{node, Program::ordinary, {.token = "manager", .metricQueried = [&](std::uint32_t metricID) {
                                              manager.client.submitMessage(metric, GroupType::metricsService);
                                              return metricID == metric.metricID();
                                            }}};
  registerGroups(manager, {GroupType::metricsService});
  EXPECT_FALSE(manager.ask(&Client::registerQueryableMetric, metric.metricID()));
  EXPECT_FALSE(manager.ask(&Client::registerQueryableMetric, metric.metricID()));

  node.terminateDaemon();
  simulation.runFor(2s);  // The client finds that the daemon is not running.
  node.startDaemon();
  node.administer([&] { postNotice(metricsService.queryNotice(metric.metricID())); });
  simulation.runFor(29s);
  EXPECT_EQ(recordsOf(sinks::telem).size(), 0);
  simulation.runFor(2s);
  EXPECT_EQ(recordsOf(sinks::telem).size(), 1);
  simulation.runFor(5min);
  EXPECT_EQ(recordsOf(sinks::telem).size(), 1) << "a query that was answered must not time out";
}

TEST_F(Requests, TheMetricsServiceIsAnsweredWhenTheClientThatItHasAskedHangsAndLosesItsGroup) {
  const Program hanging{node, Program::ordinary, {.metricQueried = [](auto) {
                          sleepFor(1h);
                          return true;
                        }}};
  hanging.client.registerMessageGroup(GroupType::metricsService);
  hanging.client.registerQueryableMetric(7);
  simulation.settle();
  node.administer([&] { postNotice(metricsService.queryNotice(7)); });
  simulation.settle();
  EXPECT_EQ(recordsOf(sinks::telem).size(), 0);
  registerGroups(program, {GroupType::metricsService});
  EXPECT_EQ(recordsOf(sinks::telem).size(), 1);
}

TEST_F(Requests, DumpsAreAcknowledgedAlsoForAnInterfaceThatDoesNotExist) {
  const auto countLogs = [&] { return recordsOf(sinks::ruinlog).size(); };
  for (const auto& name : {std::string{"../../etc"}, std::string(100'000, 'w'), std::string{}}) {
    EXPECT_FALSE(program.ask(&Client::trapCrashMiniTracerDumpReady, name));
    EXPECT_FALSE(program.ask(&Client::lqmRuinlogNotify, name));
    EXPECT_FALSE(program.ask(&Client::lqmRuinlogReceiveBlock, ByteString{1, 2}, name));
  }
  EXPECT_EQ(countLogs(), 0);
  EXPECT_FALSE(program.ask(&Client::lqmRuinlogReceiveBlock, ByteString{1, 2}, "en0"));
  EXPECT_EQ(countLogs(), 1);
}

TEST_F(Requests, DeviceAnalyticsKeepTheirIntervalsAndNothingElse) {
  registerGroups(program, {GroupType::radiostat});
  EXPECT_EQ(program.ask(&Client::setDeviceAnalyticsConfiguration, Dictionary{{"other", 1}}),
            ErrorCode::lacksRequiredArgument);
  EXPECT_FALSE(
      program.ask(&Client::setDeviceAnalyticsConfiguration,
                  Dictionary{{deviceAnalytics::processingInterval, 3600}, {deviceAnalytics::testDateDiffDays, 3}}));
  EXPECT_EQ(program.ask(&Client::getDeviceAnalyticsConfiguration).result,
            (Dictionary{{deviceAnalytics::processingInterval, 3600},
                        {deviceAnalytics::ageOutInterval, 4233600},
                        {deviceAnalytics::testDateDiffDays, 0},
                        {deviceAnalytics::deploymentMetricDiffDays, 0}}));
  const auto summary = program.ask(&Client::summarizeDeviceAnalyticsForNetwork, "Attic", 7);
  EXPECT_FALSE(summary.result || summary.error);
  EXPECT_EQ(program.ask(&Client::triggerDeviceAnalyticsStoreMigration), ErrorCode::unsupportedByEndpoint);
}

TEST_F(Requests, TheHandshakeMakesATokenThatNeverReachesTheLog) {
  const LogCapture log;
  RawClient raw{*this, program};
  constexpr auto group = GroupType::metricsService;
  EXPECT_EQ(raw.call<&Daemon::registerMessageGroup>(group).error, ErrorCode::internalError);
  EXPECT_EQ(raw.call<&Daemon::registerForQueryableMessage>(Dictionary{}, group).error, ErrorCode::notRegistered);
  for (const auto& token : {std::string{}, std::string(longestToken + 1, 't')}) {
    EXPECT_EQ(raw.call<&Daemon::establishConnection>(token).error, ErrorCode::lacksRequiredArgument);
  }

  const auto token = raw.call<&Daemon::establishConnection>(std::nullopt).result.as<std::string>().value();
  EXPECT_TRUE(UUID::parse(token));
  EXPECT_FALSE(raw.call<&Daemon::registerMessageGroup>(group).error);
  EXPECT_EQ(raw.call<&Daemon::registerForQueryableMessage>(Dictionary{}, group).error,
            ErrorCode::incorrectNumberOfQueryableIdentifiers);
  EXPECT_EQ(raw.call<&Daemon::submitMessage>(Value{}, GroupType::radiostat).error, ErrorCode::notRegistered);

  Program successor{node, Program::ordinary, {.token = token}};
  EXPECT_FALSE(successor.ask(&Client::requestConfiguration));
  EXPECT_FALSE(log.contains(token));
}

TEST_F(Requests, AHostileOneGetsAnErrorAndHarmsNobodyElse) {
  const auto kept = makeMessage("MWFS");
  registerGroups(program, {GroupType::metricsService});
  program.ask(&Client::ingestMessage, kept);

  Program hostile{node, Program::ordinary};
  RawClient raw{*this, hostile};
  raw.call<&Daemon::establishConnection>("hostile");
  raw.call<&Daemon::registerMessageGroup>(GroupType::locationReporter);
  Value nested;
  for (auto depth = 0; depth < 200; ++depth) nested = Array{std::move(nested)};

  EXPECT_EQ(raw.call<&Daemon::ingestMessage>(Value{}).error, ErrorCode::lacksRequiredArgument);
  EXPECT_EQ(raw.call<&Daemon::ingestMessage>(42).error, ErrorCode::submissionModelFailure);
  EXPECT_EQ(raw.call<&Daemon::submitMessage>(Dictionary{{"key", "RSEngine"}}, GroupType::locationReporter).error,
            ErrorCode::submissionModelFailure);
  EXPECT_EQ(raw.call<&Daemon::ingestMessage>(ByteString(2 << 20)).error, connectionError(Failure::tooLong));
  auto bulky = makeMessage("NWA");
  bulky.set("NWA_apProfile", std::string(900'000, 'x'));
  EXPECT_EQ(raw.call<&Daemon::ingestMessage>(toDictionary(bulky)).error, ErrorCode::submissionModelFailure);
  EXPECT_EQ(raw.call<&Daemon::ingestMessage>(nested).error, connectionError(Failure::malformed));

  EXPECT_EQ(program.ask(&Client::getMessageForUUID, kept.uuid()).result, kept);
}

}  // namespace
}  // namespace radiostatd
