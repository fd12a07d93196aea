#include "radiostatd/Submission/QueryableRegistration.h"

#include "frameworks/radiostat/Requests.h"
#include "platform/sinks/Sink.h"
#include "testing/BothWorlds.h"

namespace radiostatd {
namespace {

using Registration = RSTelemQueryableMessageRegistration;

struct QueryableRegistrationTest : testing::Test, TestMachine, RSQueryableMessageDelegate {
  QueryableRegistrationTest() : TestMachine{true} {
    EXPECT_FALSE(enter(1));
    EXPECT_FALSE(enter(2));
  }

  bool hasConnectionForProcessToken(const std::string&) override { return isConnected; }
  void submitQueriedMetric(const std::string&, const Dictionary& identifier,
                           std::function<void(std::optional<std::int64_t>)> answer) override {
    asked.push_back(identifier[queryableMetricKey]);
    isHanging ? hanging.push_back(std::move(answer)) : answer(reply);
  }
  void sendWakeUpNotificationForProcessWithName(const std::string&) override { ++wakeUps; }

  std::shared_ptr<Registration> make() {
    return std::make_shared<Registration>("token", service, queue, *this, [this] { saved = registration->archived(); });
  }
  std::optional<RSError> enter(std::uint32_t id) { return registration->registerProcess({{queryableMetricKey, id}}); }
  void query(std::uint32_t metricID) {
    postNotice(service.queryNotice(metricID));
    simulation->settle();
  }
  static Array emptyMetrics() {
    Array metricIDs;
    for (const auto& record : sinks::telem.records("tester")) metricIDs.push_back(record["metricID"]);
    return metricIDs;
  }

  const TelemServerConnection service{9};
  const SerialQueue queue{"engine"};
  Value saved;
  std::shared_ptr<Registration> registration = make();
  bool isConnected = false;
  bool isHanging = false;
  std::vector<std::function<void(std::optional<std::int64_t>)>> hanging;
  std::int64_t reply = 0;
  Array asked;
  int wakeUps = 0;
};

TEST_F(QueryableRegistrationTest, WakesAnAbsentClientAndAtLastAnswersInItsPlace) {
  query(1);
  query(1);
  query(2);
  registration->messageSubmitted(1);
  simulation->runFor(119s);
  EXPECT_EQ(wakeUps, 3);
  EXPECT_EQ(emptyMetrics(), Array{});
  simulation->runFor(10min);
  EXPECT_EQ(wakeUps, 3);
  EXPECT_EQ(emptyMetrics(), (Array{1, 2}));
}

TEST_F(QueryableRegistrationTest, OnlyARefusedQueryIsAskedAgainAndReconnectingDoesNotMultiplyIt) {
  isConnected = true;
  reply = 1;
  query(1);
  reply = 0;
  query(2);
  for (int connection = 0; connection < 2; ++connection) {
    registration->newConnection();
    simulation->settle();
  }
  simulation->runFor(10min);
  EXPECT_EQ(asked, (Array{1, 2, 2, 2}));
  EXPECT_EQ(emptyMetrics(), (Array{1, 2})) << "a promise that is not kept leaves no query without an answer";
  EXPECT_EQ(wakeUps, 0);
}

TEST_F(QueryableRegistrationTest, OneInstanceIsAskedHoweverManyConnectAfterARestartUnlessItHangs) {
  query(1);
  isConnected = isHanging = true;
  for (int instance = 0; instance < 3; ++instance) registration->newConnection();
  EXPECT_EQ(asked, Array{1});
  simulation->runFor(10s);
  registration->newConnection();
  EXPECT_EQ(asked, (Array{1, 1}));

  const auto instances = std::exchange(hanging, {});
  instances[0](std::nullopt);
  EXPECT_EQ(asked, (Array{1, 1, 1})) << "another instance is asked in place of one that has gone";
  registration->messageSubmitted(1);
  instances[1](std::nullopt);
  EXPECT_EQ(asked, (Array{1, 1, 1})) << "unless the query has been answered";
}

TEST_F(QueryableRegistrationTest, AClientThatHangsOrLosesItsGroupLeavesNoQueryWithoutAnAnswer) {
  isConnected = isHanging = true;
  query(1);
  simulation->runFor(2min);
  EXPECT_EQ(emptyMetrics(), Array{1});
  query(1);
  query(2);
  registration->answerAllQueries();
  EXPECT_EQ(emptyMetrics(), (Array{1, 1, 2}));
}

TEST_F(QueryableRegistrationTest, OutlastsARestartAndAClockThatJumps) {
  query(1);
  registration = make();
  registration->restore(saved);
  EXPECT_EQ(enter(2), RSError{ErrorCode::queryableMetricsAlreadyRegisteredForProcess});
  for (const auto jump : {24h, -48h}) {
    simulation->setWallClock(wallClock() + jump);
    simulation->runFor(31s);
    EXPECT_EQ(emptyMetrics(), Array{}) << "the client still has time";
  }
  simulation->runFor(31s);
  EXPECT_EQ(emptyMetrics(), Array{1});

  isConnected = true;
  query(2);
  EXPECT_EQ(asked, Array{2});
}

TEST_F(QueryableRegistrationTest, HasLimits) {
  EXPECT_EQ(enter(0), RSError{ErrorCode::lacksRequiredArgument});
  for (std::uint32_t metricID = 3; metricID <= Registration::mostMetrics; ++metricID) ASSERT_FALSE(enter(metricID));
  EXPECT_EQ(enter(9999), RSError{ErrorCode::incorrectNumberOfQueryableIdentifiers});
  for (std::size_t count = 0; count <= Registration::mostPendingQueries; ++count) query(1);
  EXPECT_EQ(emptyMetrics(), Array{1});
}

}  // namespace
}  // namespace radiostatd
