/*
 * Lets a crowd of clients and their daemon run into random trouble for a minute and then checks
 * the books. Each request leaves a Call that its answer fills in, and each ingested message a
 * Metric, so that what the clients were told can be compared with what the sinks hold. The fixture
 * keeps these, and the reset records too, outside the programs and the daemon, so they outlast
 * each kill. The counts are compared only after the faults are switched off and late work has had
 * time to end.
 */
#include <deque>
#include <list>

#include <gmock/gmock.h>

#include "frameworks/radiostat/Templates.h"
#include "frameworks/radiostat/Timestamp.h"
#include "platform/notices/Notices.h"
#include "platform/queue/EdgeFaults.h"
#include "platform/sinks/Sink.h"
#include "radiostatd/Recovery/Verdicts.h"
#include "radiostatd/Submission/TelemSubmitter.h"
#include "testing/AnalyticsNode.h"
#include "testing/Seeds.h"
#include "testing/StallModel.h"

namespace radiostatd {
namespace {

/// What a client knows of one of its requests. A lost connection tells it nothing.
struct Call {
  // A call that is still unanswered, or answered twice, has not succeeded. An error of another
  // domain is neither success nor refusal: it leaves open whether the daemon has acted.
  bool hasSucceeded() const { return answers == 1 && !error; }
  bool hasBeenRefused() const { return error && error->domain == errorDomain; }

  int answers = 0;
  std::optional<ErrorObject> error;
};

/// A message that is submitted once at most, and that the sinks' records tell by its number.
struct Metric {
  // The number travels in the message itself, which is how countRecords("rxDuration", number)
  // finds it again in the sinks.
  explicit Metric(std::size_t number) : number{number} { message.set("RS_rxDuration", number); }

  const std::size_t number;
  Message message = makeMessage("RS");
  Call* ingestion = nullptr;
  // Stays null until the metric is submitted, which also marks it as free to be submitted.
  Call* submission = nullptr;
};

/// Clients of one daemon take groups from each other, leave and submit metrics, answer the metrics service and report
/// stalls, while they and the daemon are killed and the driver is busy or late.
class AnalyticsCrowd : public testing::TestWithParam<std::uint64_t> {
 protected:
  struct Customer {
    Customer(AnalyticsCrowd& crowd, const std::string& name, GroupType group)
        : name{name}, group{group}, program{crowd.node, AnalyticsNode::Program::privileged, crowd.optionsOf(*this)} {
      crowd.registerGroup(*this);
    }
    ~Customer() { program.process.kill(); }  // without a word to the daemon

    const std::string name;
    const GroupType group;
    // Declared before the program, so the list exists before the program can call back and is
    // destroyed after it.
    std::vector<Call*> calls;
    AnalyticsNode::Program program;
  };

  AnalyticsCrowd() {
    using enum standins::radio::AccessCategory;
    node.administer(installStallModel);
    node.radio().join("Attic");
    node.radio().setFault("Attic", {.stalled = {bestEffort, background, video, voice}});
    // Each reset request is noted with its input, which countResets later searches for the reason,
    // and is answered with 0.
    node.radio().script(drvbus::Request::chipReset, radioport::Direction::set, [&](const auto& call) {
      resets.emplace_back(call.input.begin(), call.input.end());
      return 0;
    });
    node.startDaemon();
    customers.emplace_back(*this, "anna", GroupType::metricsService);
    customers.emplace_back(*this, "ben", GroupType::locationReporter);
    customers.emplace_back(*this, "carl", GroupType::metricsService);
  }

  // Sends a request and returns its record. The handler keeps a plain pointer, which stays good
  // because a deque that only grows at its end never moves its elements. Answers are counted
  // rather than flagged, so that a second one shows.
  template <class... Parameter>
  Call* call(Customer& customer, void (Client::*request)(Parameter...) const, const auto&... argument) {
    auto* call = customer.calls.emplace_back(&calls.emplace_back());
    (customer.program.client.*request)(argument..., [call](const auto& error) {
      ++call->answers;
      call->error = error;
    });
    return call;
  }

  Client::Options optionsOf(Customer& customer) {
    return {.token = customer.name, .metricQueried = [&](auto) {
              // Willing in two of three cases. The message is submitted before the consent is
              // returned.
              const bool isWilling = randomBelow(3) > 0;
              if (isWilling) call(customer, &Client::submitMessage, queried, GroupType::metricsService);
              return isWilling;
            }};
  }

  void query() {
    node.administer([&] {
      postNotice(TelemServerConnection{RSTelemMessageSubmitter::componentID}.queryNotice(queried.metricID()));
    });
  }

  void registerGroup(Customer& customer) {
    call(customer, &Client::registerMessageGroup, customer.group);
    call(customer, &Client::registerQueryableMetric, queried.metricID());
  }

  void act(Customer& customer) {
    switch (randomBelow(8)) {
      case 0:
        return registerGroup(customer);
      case 1:
        return query();
      case 2:
        call(customer, &Client::reportNetworkActivity);
        return;
      case 3: {
        auto notice = makeMessage("DPSN");
        notice.set("DPSN_timestamp", getTelemTimestamp());
        notice.set("DPSN_problemAC", 0b1111);
        notice.set("DPSN_symptom", randomBelow(2) == 0 ? StallSymptom::datapathStall : StallSymptom::dnsSymptoms);
        call(customer, &Client::triggerDatapathDiagnostics, notice, ReplyStyle::atOnce);
        return;
      }
      case 4:
        // Numbers start at 1 and stay unique, since no metric is ever removed.
        metrics.emplace_back(metrics.size() + 1);
        metrics.back().ingestion = call(customer, &Client::ingestMessage, metrics.back().message);
        return;
      case 5:
        call(customer, &Client::trigger11axPerfStudy);
        return;
      default:
        if (metrics.empty()) return;
        // Any answer to the ingestion will do, also an error, so messages that were never stored
        // get submitted too. A metric is submitted once at most, whatever the outcome: after a
        // lost connection a second attempt could rightly produce a second record, and the final
        // counts would prove nothing.
        if (auto& metric = anyOf(metrics); metric.ingestion->answers == 1 && !metric.submission) {
          metric.submission = call(customer, &Client::submitMessage, metric.message, customer.group);
        }
    }
  }

  void terminateDaemon() {
    const auto start = now();
    EXPECT_EQ(node.terminateDaemon(), 143);
    EXPECT_LE(now() - start, 10s);
  }

  // Of twenty draws one ends the daemon in order, two replace it by force, one replaces a client,
  // and the other sixteen let a random client act.
  void causeTrouble() {
    switch (randomBelow(20)) {
      case 0:
        terminateDaemon();
        return node.startDaemon();
      case 1:
        // Waits for one more reset than there were when the wait began, for 3 s at most. The
        // daemon is then killed right after it has asked for a reset, which puts its budgets to
        // the test.
        simulation.runUntil([&, before = resets.size()] { return resets.size() > before; }, 3s);
        return node.startDaemon();  // This kills the former one.
      case 2:
        return node.startDaemon();
      case 3:
        // The successor takes the same name and group while its predecessor still lives, and only
        // then is the latter killed. The list is therefore never empty when anyOf() picks from it.
        customers.emplace_back(*this, customers.front().name, customers.front().group);
        return customers.pop_front();
      default:
        return act(anyOf(customers));
    }
  }

  /// Counts what the sinks have got with that value, be it in the record or in its metric.
  std::size_t countRecords(std::string_view key, const Value& value) {
    // A record counts once even if both places match, but the same metric in both sinks counts
    // twice.
    std::size_t count = 0;
    for (const auto& sink : {sinks::telem, sinks::placefinder}) {
      for (const Value record : node.administer([&] { return sink.records("radiostatd"); })) {
        count += record[key] == value || record["metric"][key] == value ? 1 : 0;
      }
    }
    return count;
  }

  std::size_t countResets(std::string_view reason) {
    return std::ranges::count_if(
        resets, [&](const auto& reset) { return asText(reset).find(reason) != std::string_view::npos; });
  }

  // Members are destroyed from the last to the first: the customers go before the calls their
  // handlers write to, and the simulation goes after all that runs in it.
  platform::Simulation simulation{GetParam()};
  AnalyticsNode node{simulation};
  const Message queried = makeMessage("MWFS");
  std::vector<ByteString> resets;  ///< The records with which the daemon has asked for them.
  std::deque<Call> calls;
  std::deque<Metric> metrics;
  std::list<Customer> customers;
};
INSTANTIATE_TEST_SUITE_P(Seeds, AnalyticsCrowd, seeds(4));

TEST_P(AnalyticsCrowd, NothingIsLostOrCountedTwiceAndNoBudgetIsExceeded) {
  // The seed picks the mix of faults. Seed 7 gives 7 % 3 * 10 = 10 for refusals and entry 7 % 4 =
  // 3, thus 50, for delays; seed 12 gives 0 for both.
  EdgeFaults::current().setRate(EdgeFault::driverRequestIsRefused, GetParam() % 3 * 10);
  EdgeFaults::current().setRate(EdgeFault::driverRequestIsLate, std::array{0, 1, 0, 50}[GetParam() % 4]);
  for (const auto calm = now() + 1min; now() < calm;) {
    causeTrouble();
    if (randomBelow(4) > 0) {
      // The condition counts its own checks: a draw of 2 holds at the third one. The next trouble
      // can thus strike between two steps of unfinished work, while the other branch lets up to
      // 2999 ms pass.
      simulation.runUntil([tasks = randomBelow(30)]() mutable { return tasks-- == 0; }, 0s);
    } else {
      simulation.runFor(1ms * randomBelow(3000));
    }
  }
  EdgeFaults::current().setRate(EdgeFault::driverRequestIsRefused, 0);
  EdgeFaults::current().setRate(EdgeFault::driverRequestIsLate, 0);
  simulation.runFor(5min);

  // A newcomer shows that the daemon still serves after the trouble, and it gives the checks below
  // a client to ask with.
  customers.emplace_back(*this, "dora", GroupType::metricsService);
  auto& last = customers.back();
  simulation.runFor(1s);
  // Only the surviving customers are held to one answer for each call. Those that were killed may
  // have left calls unanswered.
  for (const auto& customer : customers) {
    for (const auto* call : customer.calls) EXPECT_EQ(call->answers, 1);
  }
  // A metric never submitted has no record, and is still stored if its ingestion succeeded. A
  // successful submission leaves exactly one record and empties the store. A refused one leaves
  // none, and one with an unknown fate may leave one but never two.
  for (const auto& [number, message, ingestion, submission] : metrics) {
    SCOPED_TRACE(number);
    const auto records = countRecords("rxDuration", number);
    const bool isStored = last.program.ask(&Client::getMessageForUUID, message.uuid()).result.has_value();
    if (!submission) {
      EXPECT_EQ(records, 0);
      EXPECT_TRUE(isStored || !ingestion->hasSucceeded());
    } else if (submission->hasSucceeded()) {
      EXPECT_EQ(records, 1);
      EXPECT_FALSE(isStored);
    } else {
      EXPECT_LE(records, submission->hasBeenRefused() ? 0 : 1);
    }
  }
  // The resets of all daemons of this run are counted together, so a budget that a restart renewed
  // would exceed these limits.
  EXPECT_LE(countResets("TrapOnQuickDPS"), 2) << "one for each state of the screen";
  EXPECT_LE(countResets("TrapOnSlowDPS"), 1);
  EXPECT_LE(countResets("TrapOnDNSSymptoms"), 1);

  // Queries during the trouble have left some number of records, hence the comparison with the
  // count before. Several customers have registered for the metric, yet one query must add just
  // one record.
  const auto answers = countRecords("metricID", queried.metricID());
  query();
  simulation.runFor(3min);
  EXPECT_EQ(countRecords("metricID", queried.metricID()), answers + 1);

  // With the daemon and then the clients gone, an alarm that is still pending would have been left
  // behind by one of them.
  terminateDaemon();
  customers.clear();
  EXPECT_EQ(simulation.pendingAlarms(), 0);
}

}  // namespace
}  // namespace radiostatd
