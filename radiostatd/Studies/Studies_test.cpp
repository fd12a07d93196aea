// The studies of the real daemon, against the conditions of a simulated radio.

#include "radiostatd/Studies/Studies.h"

#include <gmock/gmock.h>

#include "frameworks/radiostat/Templates.h"
#include "frameworks/radiostat/Timestamp.h"
#include "platform/drvbus/DiagnosticRecords.h"
#include "platform/log/Log.h"
#include "platform/net/NetworkConfiguration.h"
#include "platform/sinks/Sink.h"
#include "platform/system/Screen.h"
#include "radiostatd/Events/StudyEvents.h"
#include "radiostatd/Studies/CounterSample.h"
#include "radiostatd/Studies/StallRecord.h"
#include "standins/radio/Statistics/Legend.h"
#include "testing/AnalyticsNode.h"
#include "testing/StallModel.h"

namespace radiostatd {
namespace {

using standins::radio::Fault;
using testing::ElementsAre, testing::IsEmpty;

// All four access categories stall, so no category is left whose success could speak against a
// stall. The lambda confines the `using enum` to its own scope.
const Fault stalledLink = [] {
  using enum standins::radio::AccessCategory;
  return Fault{.stalled = {bestEffort, background, video, voice}};
}();

// Works on a copy, so `stalledLink` itself stays a fault that a reset does not cure.
Fault curedByReset(Fault fault) {
  fault.isCuredByReset = true;
  return fault;
}

// The timestamp is taken here and not when the notice is sent. A test that holds the message back
// for a while therefore sends a late notice.
Message notification(StallSymptom symptom) {
  auto message = makeMessage("DPSN");
  message.set("DPSN_symptom", symptom);
  message.set("DPSN_timestamp", getTelemTimestamp());
  message.set("DPSN_problemAC", 0b1111);
  return message;
}

/// The entries of `dictionary` under the keys of `expected` must be those of `expected`.
void expectEntries(const Value& dictionary, const Dictionary& expected) {
  // Keys that `expected` does not name are ignored. An expected `Value{}` demands that the entry
  // is null.
  for (const auto& [key, value] : expected) EXPECT_EQ(dictionary[key], value) << key.description();
}

class StudiesTest : public testing::Test {
 protected:
  // The stall model is installed and the network joined before the daemon starts, so its first
  // study finds both. Recording begins last, which keeps the requests of the start-up out of
  // takeRecoveries().
  explicit StudiesTest(const Dictionary& tunables = {}) : node{simulation, tunables} {
    node.administer(installStallModel);
    radio.join("Attic");
    simulation.runFor(10s);
    node.startDaemon();
    radio.recordRequests();
  }

  // `atOnce` gets its answer while the study still runs, so the test must let simulated time pass
  // before it looks for results. A notice that is dropped also gives no error here.
  void send(const Message& notice) {
    EXPECT_FALSE(node.program.ask(&Client::triggerDatapathDiagnostics, notice, ReplyStyle::atOnce));
  }

  /// Lets the fault last for 7 s, as a driver would before it reports a stall.
  void reportStall(const Fault& fault) {
    // The fault is in place before the notice gets its timestamp, so the notice is fresh when it
    // is sent. The fault stays on the network afterwards, until a cure or another setFault() ends
    // it.
    radio.setFault("Attic", fault);
    simulation.runFor(7s);
    send(notification(StallSymptom::datapathStall));
  }

  /// Waits for the next event of that name.
  Dictionary awaitEvent(std::string_view name) {
    // Counting the earlier events first makes this wait for a new one, for 3 min at most. Time
    // moves in steps of 5 s, so the clock may stand up to 5 s past the event on return. Two events
    // within one step fail the check, as does none.
    const auto earlier = node.events(name).size();
    for (auto waited = 0s; waited < 3min && node.events(name).size() == earlier; waited += 5s) simulation.runFor(5s);
    const auto events = node.events(name);
    EXPECT_EQ(events.size(), earlier + 1);
    return events.empty() ? Dictionary{} : events.back();
  }

  /// The reasons of the resets and reassociations that the radio has been asked for since the last call.
  std::vector<std::string> takeRecoveries() {
    // Looks for the reasons in the raw data of each request, so requests that the driver refused
    // are found as well. The result is in the order of the requests, and recording starts afresh
    // at the end.
    std::vector<std::string> reasons;
    for (const auto& request : radio.requests()) {
      for (const auto* reason : {"TrapOnQuickDPS", "TrapOnSlowDPS", "TrapOnDNSSymptoms", "ReassociateOnDNSSymptoms"}) {
        if (asText(request.data).find(reason) != std::string_view::npos) reasons.emplace_back(reason);
      }
    }
    radio.recordRequests();
    return reasons;
  }

  std::vector<Dictionary> recordsOf(const Sink& sink) {
    return node.administer([&] { return sink.records("radiostatd"); });
  }
  /// The latest report that bug capture has got.
  Value capturedReport() {
    // Needs at least one record: with none, the index wraps around to the largest `size_t` and
    // at() throws, which fails the test.
    const auto records = recordsOf(sinks::faultgrab);
    return records.at(records.size() - 1)["events"].as<Array>().value().at(0);
  }
  // A value that is missing or is no array has length 0, so a check for 0 does not tell an absent
  // list from an empty one.
  static std::size_t lengthOf(const Value& list) { return list.as<Array>().value_or(Array{}).size(); }

  Simulation simulation;
  AnalyticsNode node;
  standins::radio::VirtualRadio& radio = node.radio();
};

// A datapath stall

TEST_F(StudiesTest, AStallIsCuredByAQuickResetAndReported) {
  reportStall(curedByReset(stalledLink));
  // The quick reset has to come within 3 s of the notice. Other tests rely on this when they let
  // that time pass and expect no reset.
  simulation.runFor(3s);
  EXPECT_THAT(takeRecoveries(), ElementsAre("TrapOnQuickDPS"));

  expectEntries(awaitEvent(stallEventName), {{"qDpsStudyRecommendation", true},
                                             {"qDpsSuppressionReason", "kNotSuppressed"},
                                             {"isDpsValidationDisabled", false},
                                             {"MLDecisionPath", true},
                                             {"recoveryObservedDuringStudy", true},
                                             {"sDpsSuppressionReason", "SlowDpsRecoveryObserved"},
                                             {"channel", "36"},
                                             {"isAssociatedAtStudyEnd", true}});
  // The call above has cleared the record, so this covers only the time after the quick reset: no
  // slow one may follow it.
  EXPECT_THAT(takeRecoveries(), IsEmpty());
  EXPECT_EQ(recordsOf(sinks::faultgrab).at(0)["subType"], "fDPS");
  const auto report = capturedReport();
  EXPECT_EQ(lengthOf(report["dpsCounterSamples"]), 10);
  EXPECT_FALSE(report["snapshot"].isNull());
  EXPECT_EQ(report["dpsEpiloge"]["qDpsStats"]["stallPrediction"], true);
}

// A link without a fault and one that loses some frames both still get frames through. Validation
// then turns down the quick reset, the slow one is not recommended, and bug capture gets no
// report.
TEST_F(StudiesTest, ALinkThatTransmitsIsNeverReset) {
  for (const auto& fault : {Fault{}, Fault{.loss = 30}}) {
    reportStall(fault);
    expectEntries(awaitEvent(stallEventName), {{"qDpsSuppressionReason", "kValidationFailureTxSuccessInAtleastOneAC"},
                                               {"sDpsStudyRecommendation", false}});
  }
  EXPECT_THAT(takeRecoveries(), IsEmpty());
  EXPECT_THAT(recordsOf(sinks::faultgrab), IsEmpty());
}

TEST_F(StudiesTest, BudgetsRunOutAndSurviveKills) {
  // The two quick resets of a day, one for each state of the screen.
  for (int stall = 0; stall < 2; ++stall) {
    reportStall(curedByReset(stalledLink));
    std::vector<std::string> recoveries;
    // The condition empties the record each time it is checked, so it has to keep what it took.
    // Stopping at the very moment of the reset lets the next line kill the daemon before the study
    // can go on, which shows that the budget was saved by then.
    simulation.runUntil([&] { return !(recoveries = takeRecoveries()).empty(); }, 3s);
    EXPECT_THAT(recoveries, ElementsAre("TrapOnQuickDPS"));
    node.startDaemon();  // This kills the daemon while it waits for the answer to the reset.
  }

  radio.setFault("Attic", stalledLink);
  simulation.runFor(10s);
  reportStall(stalledLink);
  // With both quick resets spent, this stall is left to the slow recovery, which has a budget of
  // its own.
  expectEntries(awaitEvent(stallEventName),
                {{"qDpsSuppressionReason", "kBudgetThresholdReached"}, {"sDpsStudyRecommendation", true}});
  EXPECT_THAT(takeRecoveries(), ElementsAre("TrapOnSlowDPS"));
  EXPECT_EQ(recordsOf(sinks::logsnare).at(0)["reason"], "Data Path Stuck~Low CCA");
  EXPECT_EQ(capturedReport()["dpsEpiloge"]["action"], 0x12);

  // Another restart, now with the slow budget spent too. The study must find that in the restored
  // state and do nothing.
  node.startDaemon();
  reportStall(stalledLink);
  EXPECT_EQ(awaitEvent(stallEventName)["sDpsSuppressionReason"], "SlowDpsNoBudget");
  EXPECT_THAT(takeRecoveries(), IsEmpty());
  // Four stalls and three restarts lie behind these counts, so the statistics must have been saved
  // and restored like the budgets.
  expectEntries(node.program.ask(&Client::getDpsStats).result.value(), {{"dps_numSuppressedScreenOnQuickRecoveryWD", 2},
                                                                        {"dps_numRecommendedWD", 2},
                                                                        {"dps_numSuppressedWD", 1},
                                                                        {"dps_lastQuickRecoverySuppressionReason", 5}});
}

// The fault outlasts the quick reset, so the link is still stalled when the slow recovery is
// considered. The quick reset alone must rule it out.
TEST_F(StudiesTest, OneStudyResetsTheChipOnlyOnce) {
  reportStall(stalledLink);
  EXPECT_EQ(awaitEvent(stallEventName)["sDpsSuppressionReason"], "SlowDpsAbortedSinceQDpsTriggered");
  EXPECT_THAT(takeRecoveries(), ElementsAre("TrapOnQuickDPS"));
}

TEST_F(StudiesTest, ACureThatTheDriverRefusesIsNotReportedAndCostsNoBudget) {
  // Two refusals stop both the quick and the slow reset, one stops only the quick, and none lets
  // the quick reset through. A refused quick reset must thus be followed by a request for a slow
  // one. That the quick reset is still asked for in the third round shows that the two refused
  // ones were not charged.
  for (const std::size_t refusals : {2, 1, 0}) {
    if (refusals > 0) radio.refuse({.number = drvbus::Request::chipReset, .times = refusals});
    reportStall(curedByReset(stalledLink));
    awaitEvent(stallEventName);
    std::vector<std::string> recoveries{"TrapOnQuickDPS"};
    if (refusals > 0) recoveries.emplace_back("TrapOnSlowDPS");
    EXPECT_EQ(takeRecoveries(), recoveries) << refusals;
  }
  radio.refuse({.number = drvbus::Request::reassociateWithLogs, .times = 1});
  // The first study's reassociation is refused and the second's is carried out. The budget pays
  // for one, as DeadDNSBehindALiveGatewayIsCuredByJoiningAgain shows, so the second request proves
  // that the refusal cost nothing.
  for (int study = 0; study < 2; ++study) {
    radio.setFault("Attic", {.isDNSDead = true});
    send(notification(StallSymptom::dnsSymptoms));
    awaitEvent(dnsEventName);
    EXPECT_THAT(takeRecoveries(), ElementsAre("ReassociateOnDNSSymptoms"));
  }

  // Bug capture gets only the reports of studies that have acted.
  std::vector<Value> actions;
  for (const auto& record : recordsOf(sinks::faultgrab)) {
    actions.push_back(record["events"].as<Array>().value().at(0)["dpsEpiloge"]["action"]);
  }
  // Five studies leave three reports: those of the stalls with one refusal and with none, and that
  // of the second DNS study. The two studies whose every request was refused are absent.
  EXPECT_THAT(actions, ElementsAre(0x2, 0x4, 0x80));
}

TEST_F(StudiesTest, ResetsAreRationedEvenIfTheDriverMakesThemAndSaysThatItHasNot) {
  // The driver resets the chip but answers with a timeout. Unlike the refusals of the test before,
  // such an answer must be charged, or a driver that behaves so could be reset without end.
  radio.refuse({.status = errors::timedOut, .number = drvbus::Request::chipReset, .isCarriedOut = true});
  std::size_t resets = 0;
  // Eight stalls are more than the budgets can pay for, so a seventh reset would show up in the
  // sum.
  for (int stall = 0; stall < 8; ++stall) {
    reportStall(stalledLink);
    awaitEvent(stallEventName);
    resets += takeRecoveries().size();
  }
  EXPECT_EQ(resets, 6);  // Each of the three budgets pays for two.
}

TEST_F(StudiesTest, AStallIsCuredAlsoIfTheDriverIsBusyForSeconds) {
  // Without an answer to its queries the study cannot sample. The refusal lasts for 12 s after the
  // notice, well past the time of a quick reset, so the samples taken afterwards can lead only to
  // the slow one.
  radio.refuse({.status = errors::busy, .number = drvbus::Request::legendQuery});
  reportStall(curedByReset(stalledLink));
  simulation.runFor(12s);
  radio.stopRefusing();
  awaitEvent(stallEventName);
  EXPECT_THAT(takeRecoveries(), ElementsAre("TrapOnSlowDPS"));
}

TEST_F(StudiesTest, AQuickResetThatIsDueIsMadeHoweverLongSavingItsBudgetTakes) {
  reportStall(curedByReset(stalledLink));
  // Stops shortly before the quick reset, which comes within 3 s of the notice. The dump requests
  // then meet a busy driver just when the reset is due.
  simulation.runFor(1900ms);
  radio.refuse({.status = errors::busy, .number = drvbus::Request::trapMiniDump});
  // Calls the client directly and not through ask(), so the test does not wait for the answers and
  // all three requests are under way together.
  for (int count = 0; count < 3; ++count) node.program.client.trapCrashMiniTracerDumpReady("en0");
  awaitEvent(stallEventName);
  EXPECT_THAT(takeRecoveries(), ElementsAre("TrapOnQuickDPS"));
}

TEST_F(StudiesTest, ALateNotificationGetsOnlyTheSlowRecovery) {
  radio.setFault("Attic", stalledLink);
  simulation.runFor(7s);
  // Stamped now but sent 4 s later. The age of the notice, and not the state of the link, is what
  // rules out the quick reset here.
  const auto late = notification(StallSymptom::datapathStall);
  simulation.runFor(4s);
  send(late);
  awaitEvent(stallEventName);
  EXPECT_THAT(takeRecoveries(), ElementsAre("TrapOnSlowDPS"));
}

TEST_F(StudiesTest, ALinkThatWasDownAtTheFirstSampleGetsNoQuickReset) {
  const LogCapture log;
  reportStall(stalledLink);
  // The link is gone right after the notice and back 1.2 s later. The test then looks 4.2 s after
  // the notice, when a quick reset would have been made.
  radio.leave();
  simulation.runFor(1200ms);
  radio.join("Attic");
  simulation.runFor(3s);
  EXPECT_TRUE(log.contains("WiFi got disassociated"));
  EXPECT_THAT(takeRecoveries(), IsEmpty());
}

// The frames are stalled just as in the first test, but a channel load of 80 accounts for it, so
// both the quick and the slow reset are held back.
TEST_F(StudiesTest, ABusyChannelExplainsAStall) {
  auto attic = radio.network().value();
  attic.channelLoad = 80;
  // Put back before reportStall() sets the fault. In the opposite order this older copy would take
  // the fault away again.
  radio.putNetwork(attic);
  node.administer([] { setScreenBlanked(true); });
  reportStall(stalledLink);
  expectEntries(awaitEvent(stallEventName),
                {{"qDpsSuppressionReason", "kCcaThresholdReached"}, {"sDpsSuppressionReason", "SlowDpsCcaThreshold"}});
  EXPECT_THAT(takeRecoveries(), IsEmpty());
}

TEST_F(StudiesTest, ASlowResetIsNotReportedAsSuppressedForWhatAnEarlierSampleShowed) {
  const auto setChannelLoad = [&](std::uint8_t percent) {
    // Reads the network anew at each call. The second call comes after reportStall(), and a copy
    // from before it would remove the fault along with the load.
    auto attic = radio.network().value();
    attic.channelLoad = percent;
    radio.putNetwork(attic);
  };
  setChannelLoad(80);
  node.administer([] { setScreenBlanked(true); });
  reportStall(stalledLink);
  // The first five samples see a load of 80 and the later ones a load of 10. The early samples
  // suppress the slow reset and the later ones allow it, so the event must not keep the reason of
  // the earlier decision.
  simulation.runFor(5100ms);
  setChannelLoad(10);
  expectEntries(awaitEvent(stallEventName), {{"sDpsStudyRecommendation", true}, {"sDpsSuppressionReason", Value{}}});
  EXPECT_THAT(takeRecoveries(), ElementsAre("TrapOnSlowDPS"));
  EXPECT_THAT(recordsOf(sinks::logsnare), IsEmpty()) << "the first five samples led to no action";
}

TEST_F(StudiesTest, SamplesThatFailDoNotRepeatTheLastDecision) {
  radio.setFault("Attic", stalledLink);
  // Sent 20 s after it was stamped, this notice is too late for a quick reset, so that no reset
  // disturbs the decisions under test.
  const auto late = notification(StallSymptom::datapathStall);
  simulation.runFor(20s);
  send(late);
  // Long enough for the first five samples and the decision that follows them, which leaves one
  // record. The radio is then unplugged, so the later samples fail, and none of them may add a
  // second record.
  simulation.runFor(5500ms);
  radio.unplug();
  simulation.runFor(3min);
  EXPECT_EQ(recordsOf(sinks::logsnare).size(), 1);
}

TEST_F(StudiesTest, ADamagedLatencyHistogramIsLogged) {
  const LogCapture log;
  Message peer{"NWAPS"};
  // Each call appends one more bin to the same message, so the bins of the first part are still
  // there in the second.
  const auto addBin = [&](int label) { peer.append("NWAPS_txLatencyBEs").set("NWAHB_bin", std::to_string(label)); };
  // Fifteen bins with distinct labels are the well-formed case, and must log nothing.
  for (int label = 0; label < 15; ++label) addBin(label);
  examinePeerMessageForIntegrity(peer);
  EXPECT_FALSE(log.contains("Malformed PeerMessage"));
  EXPECT_FALSE(log.contains("Too many txLatencyBE bins"));

  // The message now has 18 bins. Label 3 occurs three times and label 4 twice, so two labels
  // repeat although three bins were added, and the log is expected to name a duplicate twice.
  for (const int label : {3, 3, 4}) addBin(label);
  examinePeerMessageForIntegrity(peer);
  EXPECT_EQ(log.count("Duplicate bin name"), 2);
  EXPECT_EQ(log.count("Malformed PeerMessage"), 1);
  EXPECT_EQ(log.count("Too many txLatencyBE bins"), 1);
}

TEST_F(StudiesTest, NoticesJoinTheRunningStudyWithinALimit) {
  // With no study running, neither a USB event nor a stall notice with the symptom `linkUp` starts
  // one. Both are dropped without an error and must not turn up in the later report.
  send(makeMessage("USBEN"));
  send(notification(StallSymptom::linkUp));
  reportStall(curedByReset(stalledLink));
  // These join the stall study, among them the slow Wi-Fi notice, which would start a study of its
  // own if none were running.
  for (const auto* key : {"DPSAPS", "RSTTELEMRSDAAD", "RSTTELEMRSAAPI", "USBEN", "RSTTELEMSWFN", "DPSCS"}) {
    send(makeMessage(GroupType::datapathDiagnostics, key).value());
  }
  auto bulky = makeMessage("RSTTELEMRSAAPI");
  // The name alone fills the limit, so the archive as a whole exceeds it. The notice is refused
  // with an error and does not reach the study.
  bulky.set("RSTTELEMRSAAPI_modelName", std::string(Studies::largestNotice, 'x'));
  EXPECT_EQ(node.program.ask(&Client::triggerDatapathDiagnostics, bulky, ReplyStyle::atOnce),
            ErrorCode::submissionModelFailure);
  simulation.runFor(20s);
  // Sent 20 s after the stall notice, which gives `userToggleAt` its value. Their number is meant
  // to exceed what the record keeps.
  for (int count = 0; count < 100; ++count) send(notification(StallSymptom::userToggle));

  expectEntries(awaitEvent(stallEventName), {{"userToggleAt", 20}, {"problematicACs", 0b1111}});
  const auto report = capturedReport();
  EXPECT_EQ(report["dpsEpiloge"]["action"], 0x24);
  EXPECT_EQ(lengthOf(report["stallNotifications"]), StallRecord::mostNotices);
  // Ten samples are the study's own, as in the first test, and the notices sent above add one.
  EXPECT_EQ(lengthOf(report["dpsCounterSamples"]), 11);
  // One entry each: the USB event from before the study and the oversized access point notice have
  // both been left out.
  for (const auto& list : {report["probeResults"], report["usbEvents"], report["dpsEpiloge"]["associationChanges"],
                           report["dpsEpiloge"]["accessPointInfos"]}) {
    EXPECT_EQ(lengthOf(list), 1);
  }
  EXPECT_THAT(node.events(slowWiFiEventName), IsEmpty());
}

TEST_F(StudiesTest, OnlyTheClientThatAskedWaitsForAStudy) {
  const LogCapture log;
  node.program.ask(&Client::registerMessageGroup, GroupType::datapathDiagnostics);
  radio.setFault("Attic", curedByReset(stalledLink));
  simulation.runFor(7s);
  const auto start = now();
  std::optional<TimePoint> answered;
  // Called without ask(), so that time can pass and another client can act while this one still
  // waits.
  node.program.client.triggerDatapathDiagnostics(notification(StallSymptom::datapathStall), ReplyStyle::whenDone,
                                                 [&](auto error) {
                                                   EXPECT_FALSE(error);
                                                   answered = now();
                                                 });
  simulation.runFor(3s);

  // The other client even takes the group away, and keeps it.
  AnalyticsNode::Program other{node};
  EXPECT_FALSE(other.ask(&Client::registerMessageGroup, GroupType::datapathDiagnostics));
  // A study is running, so this notice joins it and is answered at once although it asks with
  // `whenDone`. It carries no symptom, which matters only when a study is to be started.
  EXPECT_FALSE(other.ask(&Client::triggerDatapathDiagnostics, makeMessage("DPSN"), ReplyStyle::whenDone));
  EXPECT_FALSE(other.ask(&Client::sendMemoryPressureRequest));
  // The clock has not moved since the second client appeared, so none of its requests waited for
  // the study. The request to free memory is accepted now but carried out only after the study.
  EXPECT_EQ(now() - start, 3s);
  EXPECT_FALSE(log.contains("caches freed"));

  awaitEvent(stallEventName);
  // The first client is answered 10 s after its request, although it lost the message group in the
  // meantime.
  EXPECT_EQ(answered.value() - start, 10s);
  EXPECT_TRUE(log.contains("caches freed"));
  EXPECT_EQ(recordsOf(sinks::faultgrab).size(), 1);
  EXPECT_FALSE(other.ask(&Client::getNewMessage, "DPSN", GroupType::datapathDiagnostics).error);
}

TEST_F(StudiesTest, AFailedSampleIsTakenAgainAndAStudyWithoutADriverEnds) {
  node.program.ask(&Client::registerMessageGroup, GroupType::networkActivity);
  // Makes a sample of the next study fail. The study must try once more and still send its event.
  node.program.ask(&Client::issueCountertapManagementCommand, ManagementCommand::forceStudyErrorFromMsg);
  const LogCapture log;
  reportStall({});
  awaitEvent(stallEventName);
  EXPECT_EQ(log.count("Attempting determineChannelsPerCTPPopulatable"), 1);

  // This study can take no samples. It must end without an event, so the count stays at the one
  // from above.
  radio.unplug();
  send(notification(StallSymptom::datapathStall));
  simulation.runFor(3min);
  EXPECT_EQ(node.events(stallEventName).size(), 1);

  radio.plugIn();
  radio.join("Attic");
  // A study left over from the unplugged radio would take this notice as one of its own, and no
  // event of a new study would follow. The event shows that the earlier study has ended.
  reportStall(curedByReset(stalledLink));
  EXPECT_EQ(awaitEvent(stallEventName)["qDpsStudyRecommendation"], true);
}

// The tunable reaches the node before the daemon starts. With validation off, the verdict of the
// stall model is no longer hidden behind the check for successful transmissions.
struct WithoutValidation : StudiesTest {
  WithoutValidation() : StudiesTest{{{"disable_fast_dps_validation_for_test", true}}} {}
};

TEST_F(WithoutValidation, TheShippedModelSaysNoToAHealthyLink) {
  for (const auto& fault : {Fault{}, Fault{.loss = 30}}) {
    reportStall(fault);
    awaitEvent(stallEventName);
    EXPECT_EQ(capturedReport()["dpsEpiloge"]["qDpsStats"]["stallPrediction"], false);
  }
  // Both studies are reported here, whereas the same two faults give no report in
  // ALinkThatTransmitsIsNeverReset, where validation is on.
  EXPECT_EQ(recordsOf(sinks::faultgrab).size(), 2);
}

// Sets the report delay to 1 s, which is shorter than the time that the samples take.
struct WithAnEarlyReport : StudiesTest {
  WithAnEarlyReport() : StudiesTest{{{"dps_report_sent_after", 1}}} {}
};

TEST_F(WithAnEarlyReport, AWaitingClientIsLetGoAndTheReportStillHasAllSamples) {
  node.program.ask(&Client::registerMessageGroup, GroupType::datapathDiagnostics);
  radio.setFault("Attic", curedByReset(stalledLink));
  simulation.runFor(7s);
  const auto start = now();
  EXPECT_FALSE(node.program.ask(&Client::triggerDatapathDiagnostics, notification(StallSymptom::datapathStall),
                                ReplyStyle::whenDone));
  // The delay of 1 s and the grace of 5 s make 6 s. The timer answers the client without an error
  // while the study goes on to its ten samples.
  EXPECT_EQ(now() - start, 6s);
  awaitEvent(stallEventName);
  EXPECT_EQ(lengthOf(capturedReport()["dpsCounterSamples"]), 10);
}

// DNS symptoms

TEST_F(StudiesTest, DeadDNSBehindALiveGatewayIsCuredByJoiningAgain) {
  // The address of the captive-probe server is saved while DNS works.
  node.terminateDaemon();
  radio.setFault("Attic", {.isDNSDead = true, .isCuredByReassociation = true});
  node.startDaemon();
  send(notification(StallSymptom::dnsSymptoms));
  // Both notices arrive before the decision, so they set the slow Wi-Fi flag and
  // `LinkUpBeforeDecision`, and leave `LinkUpAfterDecision` false.
  send(makeMessage("RSTTELEMSWFN"));
  send(notification(StallSymptom::linkUp));
  simulation.runFor(13s);
  EXPECT_THAT(takeRecoveries(), ElementsAre("ReassociateOnDNSSymptoms"));
  auto change = makeMessage("RSTTELEMRSDAAD");
  // Sent 13 s after the study began. The event gives 3 s since the decision, which places the
  // decision at 10 s.
  change.set("RSTTELEMRSDAAD_eventType", 5);
  send(change);

  expectEntries(awaitEvent(dnsEventName), {{"DnsRecoveryRecommendation", "kSymptomsDnsRecoveryTypeReassoc"},
                                           {"DnsConfigType", "kDnsServerConfigTypeAutomatic"},
                                           {"NumLocalDnsServers", 1},
                                           {"IsCaptiveServerResolved", true},
                                           {"WanHealthBeforeDecision", 100},
                                           {"LanHealthAfterDecision", 100},
                                           {"NetscoreHealthBeforeDecision", 0},
                                           {"NetscoreHealthAfterDecision", 100},
                                           {"IsSlowWiFiNotificationReceivedDuringDNSStudy", true},
                                           {"IsDPSNotificationReceivedDuringDNSStudy", false},
                                           {"LinkUpBeforeDecision", true},
                                           {"LinkUpAfterDecision", false},
                                           {"IPAcquiredTimeSinceDecisionPoint", 3}});
  EXPECT_EQ(capturedReport()["dpsEpiloge"]["symptomsDnsStats"]["stallscoreAtStudyEnd"], 100);

  // The first reassociation has used up the budget, so the same symptoms now get none. The stall
  // notice joins this study and starts none of its own, and the slow Wi-Fi flag of the study
  // before must not carry over.
  radio.setFault("Attic", {.isDNSDead = true});
  send(notification(StallSymptom::dnsSymptoms));
  send(notification(StallSymptom::datapathStall));
  expectEntries(awaitEvent(dnsEventName), {{"DnsRecoverySuppressedReason", "kSymptomsDnsBudgetThresholdReached"},
                                           {"IsSlowWiFiNotificationReceivedDuringDNSStudy", false},
                                           {"IsDPSNotificationReceivedDuringDNSStudy", true}});
  EXPECT_THAT(takeRecoveries(), IsEmpty());
}

// The gateway itself does not answer here, so the choice falls on a reset of the chip and not on
// joining the network again.
TEST_F(StudiesTest, ADeadGatewayIsCuredByAReset) {
  radio.setFault("Attic", curedByReset({.isGatewayDead = true}));
  send(notification(StallSymptom::dnsSymptoms));
  expectEntries(awaitEvent(dnsEventName), {{"LanHealthBeforeDecision", 0}, {"LanHealthAfterDecision", 100}});
  EXPECT_THAT(takeRecoveries(), ElementsAre("TrapOnDNSSymptoms"));
}

TEST_F(StudiesTest, DNSSymptomsWithAnotherCauseGetNoRecovery) {
  using standins::radio::Network;
  // Each case changes one condition that is checked before a recovery, and names the reason that
  // the event must give for it.
  const std::pair<void (*)(Network&), const char*> cases[] = {
      {[](Network& network) { network.fault = {}; }, "kSymptomsDnsSymptomsConditionsRecovered"},
      {[](Network& network) { network.isCaptive = true; }, "kSymptomsDnsWiFiNetworkIsCaptive"},
      {[](Network& network) { network.dnsServers = {"0.0.0.0"}; }, "kSymptomsDnsServerConfigurationInvalid"},
      {[](Network& network) { network.channelLoad = 60; }, "kSymptomsDnsAverageCcaAboveThreshold"},
  };
  const auto attic = radio.network().value();
  for (const auto& [change, reason] : cases) {
    auto network = attic;
    // DNS is declared dead before `change` runs, because the first case clears the whole fault to
    // show symptoms that have passed. Each round starts from the untouched copy, so no case
    // inherits the change of another.
    network.fault.isDNSDead = true;
    change(network);
    radio.putNetwork(network);
    send(notification(StallSymptom::dnsSymptoms));
    EXPECT_EQ(awaitEvent(dnsEventName)["DnsRecoverySuppressedReason"], reason);
  }
  EXPECT_THAT(takeRecoveries(), IsEmpty());
}

TEST_F(StudiesTest, CustomDNSServersCountInPlaceOfTheNetworks) {
  node.administer([] {
    net::NetworkConfiguration configuration;
    configuration.services["en0"] = {{"en0"}, {{"DNS", Dictionary{{"ServerAddresses", Array{"192.0.2.1", "::1"}}}}}};
    EXPECT_TRUE(configuration.commit());
  });
  send(notification(StallSymptom::dnsSymptoms));
  expectEntries(awaitEvent(dnsEventName),
                {{"DnsConfigType", "kDnsServerConfigTypeManual"}, {"NumRemoteDnsServers", 1}});
}

TEST_F(StudiesTest, ALinkThatWasDownDuringTheStudyGetsNoRecovery) {
  const LogCapture log;
  radio.setFault("Attic", {.isDNSDead = true});
  send(notification(StallSymptom::dnsSymptoms));
  // The link drops at 2.5 s and is back at 3.5 s, long before the decision. One sample without a
  // link is enough to rule out the recovery.
  simulation.runFor(2500ms);
  radio.leave();
  simulation.runFor(1s);
  radio.join("Attic");
  awaitEvent(dnsEventName);
  EXPECT_TRUE(log.contains("pre-decision check:: Associated:false"));
  EXPECT_THAT(takeRecoveries(), IsEmpty());
}

// Slow Wi-Fi and the 802.11ax performance study

TEST_F(StudiesTest, SlowWiFiIsSampledAndReportedWithTheLatestNotice) {
  auto notice = makeMessage("RSTTELEMSWFN");
  // The first notice starts the study and the other two join it. The report must show reason 3,
  // that of the last.
  for (const auto reason : {1, 2, 3}) {
    notice.set("RSTTELEMSWFN_recoveryReason", reason);
    send(notice);
  }
  send(makeMessage("USBEN"));
  // The stall is real but its notice only joins the slow Wi-Fi study, which makes no resets.
  reportStall(stalledLink);

  EXPECT_FALSE(awaitEvent(slowWiFiEventName).empty());
  const auto report = capturedReport();
  EXPECT_EQ(report["slowNotice"]["recoveryReason"], 3);
  EXPECT_EQ(lengthOf(report["linkQualSamples"]), 7);
  EXPECT_EQ(lengthOf(report["usbEvents"]), 1);
  EXPECT_THAT(takeRecoveries(), IsEmpty());

  node.program.ask(&Client::registerMessageGroup, GroupType::datapathDiagnostics);
  // With the radio gone the first sample fails, and the client that waits is given the error of
  // that sample.
  radio.unplug();
  EXPECT_EQ(node.program.ask(&Client::triggerDatapathDiagnostics, notice, ReplyStyle::whenDone),
            ErrorCode::internalError);
}

TEST_F(StudiesTest, OnlyAn80211axLinkMayLackTheLinkQualityMonitor) {
  using standins::radio::Call, standins::radio::Direction;
  // Renames the subgroup in each query for "LQM", so the simulated driver finds nothing under that
  // name. All other queries pass through unchanged.
  radio.script(drvbus::Request::legendQuery, Direction::get, [](Call& call) {
    auto asked = loadPrefix<drvbus::morvane80211_ctp_legend_query_t>(call.input).value();
    if (fixedFieldText(asked.subgroup.contains) == "LQM") setFixedFieldText(asked.subgroup.contains, "nothing");
    call.input = bytesOf(asked);
    return answerLegendQuery(call);
  });
  node.program.ask(&Client::registerMessageGroup, GroupType::datapathDiagnostics);
  const auto study = [&] {
    return node.program.ask(&Client::triggerDatapathDiagnostics, makeMessage("RSTTELEMSWFN"), ReplyStyle::whenDone);
  };
  const LogCapture log;
  // On an 802.11ax link the missing monitor is no failure: the study is completed without an error
  // or a second attempt, and its list of samples stays empty.
  EXPECT_FALSE(study());
  awaitEvent(slowWiFiEventName);
  EXPECT_EQ(lengthOf(capturedReport()["linkQualSamples"]), 0);
  EXPECT_FALSE(log.contains("Attempting determineChannelsPerCTPPopulatable"));

  // From here on the driver reports 802.11ac, where the same gap counts as an error. The study
  // tries once more and then gives that error to the client.
  radio.script(drvbus::Request::phyMode, Direction::get, [](Call& call) {
    constexpr std::uint32_t version = 1, mode11ac = 0x80;
    return call.answer(bytesOf(std::array{version, mode11ac, mode11ac}));
  });
  EXPECT_EQ(study(), ErrorCode::txOutputBelowExpectedMissing);
  EXPECT_EQ(log.count("Attempting determineChannelsPerCTPPopulatable"), 1);
}

TEST_F(StudiesTest, PeerDiagnosticsRunOnlyOnInternalInstallsAndWithinTheirBudget) {
  const auto lastRunAfterAStudy = [&] {
    send(makeMessage("RSTTELEMSWFN"));
    awaitEvent(slowWiFiEventName);
    return node.program.ask(&Client::getDpsStats).result.value()["pd_lastDiagnosticsTriggerForOtherIssues"];
  };
  // The installation is not yet marked as internal, so no diagnostics have run and there is no
  // time to show.
  EXPECT_TRUE(lastRunAfterAStudy().isNull());
  node.administer([] {
    writeConfigurationFile(configurationDirectory() / "system.json",
                           {{"DeviceQuery", Dictionary{{"morvane-internal-install", true}}}});
  });
  // The daemon is restarted after the change of the configuration, so that the next study runs
  // under it.
  node.startDaemon();
  const auto first = lastRunAfterAStudy();
  EXPECT_FALSE(first.isNull());
  // The second study must leave the time of the last run as it was, because the first has used the
  // budget.
  EXPECT_EQ(lastRunAfterAStudy(), first);
}

TEST_F(StudiesTest, ThePerformanceStudySubmitsTheDifferencesOfThirtySeconds) {
  auto& program = node.program;
  EXPECT_EQ(program.ask(&Client::trigger11axPerfStudy), ErrorCode::messageNotRegistered);
  program.ask(&Client::registerMessageGroup, GroupType::metricsService);
  const auto linkStatistics = [&] {
    return program.ask(&Client::getNewMessage, "S", GroupType::metricsService).result.value();
  };

  // The statistics are read directly before and after the study. No simulated time passes in
  // between, so the test can compute the same differences as the study.
  const auto before = linkStatistics();
  const auto start = now();
  EXPECT_FALSE(program.ask(&Client::trigger11axPerfStudy));
  EXPECT_EQ(now() - start, 30s);
  const auto after = linkStatistics();
  const auto metrics = recordsOf(sinks::telem);
  ASSERT_EQ(metrics.size(), 2);
  EXPECT_FALSE(metrics[0]["metric"]["hestats"].isNull());
  EXPECT_GT(after.u64("S_txbytes"), before.u64("S_txbytes"));
  // The byte counter is submitted as the growth over the 30 s, but the average signal strength as
  // its latest value, since a difference would mean nothing for it.
  expectEntries(metrics[1]["metric"]["wifiStats"],
                {{"txbytes", after.u64("S_txbytes") - before.u64("S_txbytes")}, {"avgRssi", after.i32("S_avgRssi")}});

  // These calls do not wait, so all 16 studies are still running when the next request is refused.
  // The first study has ended and no longer counts.
  for (std::size_t count = 0; count < Studies::mostPerformanceStudies; ++count) program.client.trigger11axPerfStudy();
  EXPECT_EQ(program.ask(&Client::trigger11axPerfStudy), ErrorCode::internalError);
  // All 16 end without a driver to read from, so none submits anything and the two records of the
  // first study remain.
  radio.unplug();
  simulation.runFor(1min);
  EXPECT_EQ(recordsOf(sinks::telem).size(), 2);
}

TEST_F(StudiesTest, ThePerformanceStudyDoesNotSubtractTheCountersOfAnotherDriver) {
  node.program.ask(&Client::registerMessageGroup, GroupType::metricsService);
  std::optional<ErrorObject> error;
  node.program.client.trigger11axPerfStudy([&](auto given) { error = given; });
  // The radio is replaced 25 s into the study and has joined again before the 30 s are over.
  // Counters can be read at the end, but they belong to another driver instance, so the study must
  // fail and submit nothing.
  simulation.runFor(25s);
  radio.unplug();
  radio.plugIn();
  radio.join("Attic");
  simulation.runFor(10s);
  EXPECT_EQ(error, ErrorCode::internalError);
  EXPECT_THAT(recordsOf(sinks::telem), IsEmpty());
}

}  // namespace
}  // namespace radiostatd
