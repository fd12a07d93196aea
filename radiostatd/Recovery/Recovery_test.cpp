/*
 * Checks the quick and the slow recovery engines against synthetic samples on a simulated machine.
 * `Stall` builds a sample pair that earns a reset as it stands; each case then changes one or two
 * details to reach a certain refusal. The fixture owns both engines, so budgets, counters and a
 * loaded model last through a test unless it clears them. Several tests move the simulated clock
 * to the exact edge of an interval, so they depend on the order and length of their steps.
 */
#include "frameworks/radiostat/Timestamp.h"
#include "platform/settings/UserDefaults.h"
#include "platform/system/Screen.h"
#include "radiostatd/Recovery/QuickRecovery.h"
#include "radiostatd/Recovery/SlowRecovery.h"
#include "radiostatd/Recovery/StallFeatures.h"
#include "testing/BothWorlds.h"
#include "testing/StallModel.h"

namespace radiostatd {
namespace {

using enum QuickResetDecision;
using enum QuickDpsSuppression;

/// Two samples, a second apart, of a link on a quiet channel whose best-effort queue is stuck.
struct Stall {
  Stall() {
    // Both samples start out the same. Changes made later go to the second one, so they appear as
    // growth between the two.
    for (auto* sample : {&first, &second}) {
      auto& stats = sample->edit("DPSCS_peerStats");
      for (int bin = 0; bin < 8; ++bin) {
        stats.append("NWAPS_ccas").set("NWASB_state", fmt::format("CCA {}%", bin * 10));
        stats.append("NWAPS_rssis");
        stats.append("NWAPS_snrs");
      }
      // The codes run from 2 to 5, which puts the stuck category, code 3, at index 1, where
      // `bestEffort` looks for it.
      for (const int code : {2, 3, 4, 5}) {
        auto& entry = stats.append("NWAPS_acCompletions");
        entry.set("NWAPACTC_ac", code);
        // This is the shortest time that no longer counts as a recent success for the quick reset.
        entry.set("NWAPACTC_durSinceLastSuccessfulComp", 6500);
        entry.set("NWAPACTC_qeuedPackets", code == 3 ? 40 : 0);
        // This lies exactly on the limit of the slow recovery: one of its cases shows that 14999
        // is no longer a stall.
        entry.set("NWAPACTC_durSinceLastEnqueueAtLastCheck", 15'000);
      }
    }
    dwellIn("NWAPS_ccas", 1);
    // Bin 5 is a strong enough signal that missing acknowledgements alone do not look like a
    // disconnect.
    dwellIn("NWAPS_rssis", 5);
    expire(20);
  }

  Message& peer() { return second.edit("DPSCS_peerStats"); }
  Message& completions() { return peer().edit("NWAPS_completions"); }
  Message& bestEffort() { return peer().editList("NWAPS_acCompletions")[1]; }

  void dwellIn(MessagesKey histogram, int chosen) {
    // The time goes to the chosen bin and the others get 0. An index of -1 matches no bin, so the
    // histogram equals that of the first sample and the pair looks stale.
    for (int index = 0; auto& bin : peer().editList(histogram))
      bin.set("NWASB_residentTime", index++ == chosen ? 1000 : 0);
  }
  // The count is kept in two places, for the category and for the link as a whole, and the
  // features draw on both.
  void expire(int frames) {
    bestEffort().set("NWAPACTC_expiredComp", frames);
    completions().set("NWATC_expired", frames);
  }
  void useFennel(int use, std::uint64_t secondsAgo, bool isDualBand = false) {
    auto& fennel = snapshot.edit("DPSS_fennelSnapshot");
    fennel.set("DPSFENNELS_use", use);
    fennel.set("DPSFENNELS_sdb", isDualBand);
    // The stamp is in milliseconds, hence the factor of 1000.
    fennel.set("DPSFENNELS_ts", getTelemTimestamp() - secondsAgo * 1000);
  }
  void loseAcknowledgements(int rssiBin) {
    // Expired frames count as a local failure, which would rule out the disconnect that this sets
    // up.
    expire(0);
    dwellIn("NWAPS_rssis", rssiBin);
    completions().set("NWATC_noack", 40);
  }

  Message first{"DPSCS"}, second{"DPSCS"}, snapshot{"DPSS"};
  // This name is not among the legacy chip sets, so the ordinary channel threshold applies.
  std::string chipSet = "7100";
  std::uint32_t notifiedCCA = 20;
};

// The simulated machine is a base class, so it exists before the engines, which are members, are
// constructed.
struct RecoveryTest : testing::Test, TestMachine {
  RecoveryTest() : TestMachine{true} { installStallModel(); }

  void tune(std::string_view key, Value value) {
    standardUserDefaults().set(std::string{key}, std::move(value));
    simulation->settle();
  }

  QuickResetDecision decideQuickly(const Stall& stall = {}) {
    // A new message for each decision keeps fields of an earlier one from passing for results of
    // this one.
    statistics = Message{"RSTTELEMRSQDS"};
    return quick.recommendReset({.samples = {stall.first, stall.second},
                                 .snapshot = stall.snapshot,
                                 .chipSet = stall.chipSet,
                                 .originalCCA = stall.notifiedCCA},
                                statistics);
  }
  QuickDpsSuppression reason() const { return QuickDpsSuppression{statistics.i32("RSTTELEMRSQDS_suppressedReason")}; }

  std::optional<SlowRecommendation> decideSlowly(std::size_t count, const Stall& stall = {}) {
    // The first sample is repeated and the changed one comes last, so the whole growth falls
    // between the last two. `count` must be at least 1, or the subtraction wraps.
    std::vector samples(count - 1, stall.first);
    samples.push_back(stall.second);
    return slow.recommendActionFromData(samples);
  }

  DPSQuickRecoveryRecommendationEngine quick;
  RecommendationEngine slow;
  Message statistics{"RSTTELEMRSQDS"};
};

TEST_F(RecoveryTest, FeaturesAreTheGrowthBetweenTwoSamples) {
  Stall stall;
  stall.first.edit("DPSCS_peerStats").edit("NWAPS_completions").set("NWATC_noack", 10);
  // The counter falls from 10 to 4. The difference of -6 wraps in 32 bits to 4294967290, the value
  // expected below.
  stall.completions().set("NWATC_noack", 4);
  stall.second.edit("DPSCS_controllerStats").edit("NWACS_btCoex").set("NWABC_grant", 7);
  stall.second.edit("DPSCS_controllerStats").edit("NWACS_scanActivity").set("NWASA_roamDur", 8);
  auto categories = stall.peer().editList("NWAPS_acCompletions");
  categories[3].set("NWAPACTC_failedComp", 9);
  // The swap moves the entry with 9 failures from the last place to the first, yet they are still
  // expected under TxVI, so the position in the list must not decide the feature.
  std::swap(categories[0], categories[3]);
  // Time in this bin and in SNR bin 0 leaves no feature other than 0, while RSSI bin 5 from the
  // constructor appears as `rssi_bin` 4.
  stall.dwellIn("NWAPS_ccas", 7);
  stall.dwellIn("NWAPS_snrs", 0);
  std::vector notifications(2, Message{"DPSN"});
  notifications[0].set("DPSN_symptom", StallSymptom::linkUp);
  notifications[0].set("DPSN_problemAC", 2);
  notifications[1].set("DPSN_problemAC", 5);

  auto features = computeFeatures({stall.first, stall.second}, notifications);
  // The full number is checked before the zeros are dropped, so a feature that was left out
  // altogether would still be noticed.
  EXPECT_EQ(features.size(), 35);
  std::erase_if(features, [](const auto& feature) { return feature.second == 0; });
  EXPECT_EQ(features, (WiFiStallDetectInput{{"AC_problem_bitfield", 5},
                                            {"TxBE_expiredCompletions", 20},
                                            {"TxVI_failedCompletions", 9},
                                            {"bt_grant", 7},
                                            {"completions_expired", 20},
                                            {"completions_noack", 4294967290},
                                            {"roam_duration", 8},
                                            {"rssi_bin", 4}}));
}

TEST_F(RecoveryTest, EachCheckOfTheQuickResetHasItsReasonAndSpendsNoBudget) {
  // The rows come in pairs around a limit: a notified CCA of 62 or 63, RSSI bin 2 or 3, Fennel use
  // of 40 or 41, and its age of 15 or 16 seconds. Rows with the screen off skip the model and so
  // reach the thresholds directly. The same stall without expired frames is refused by the model
  // with the screen on and reset with it off.
  const struct {
    bool isScreenOn;
    // The changes capture nothing, so plain function pointers can hold them.
    void (*change)(Stall&);
    QuickDpsSuppression reason;
  } cases[] = {
      {true, [](Stall&) {}, kNotSuppressed},
      {true, [](Stall& s) { s.bestEffort().set("NWAPACTC_durSinceLastSuccessfulComp", 6499); },
       kValidationFailureTxSuccessInAtleastOneAC},
      {true, [](Stall& s) { s.dwellIn("NWAPS_ccas", -1); }, kValidationFailureOtherErr},
      {true, [](Stall& s) { s.peer().clear("NWAPS_acCompletions"); }, kValidationFailureOtherErr},
      {true, [](Stall& s) { s.expire(0); }, kMLPrediction},
      {true, [](Stall& s) { s.loseAcknowledgements(5); }, kMLPrediction},
      {false, [](Stall& s) { s.expire(0); }, kNotSuppressed},
      {false, [](Stall& s) { s.dwellIn("NWAPS_ccas", 3); }, kNotSuppressed},
      {false, [](Stall& s) { s.dwellIn("NWAPS_ccas", 4); }, kCcaThresholdReached},
      {false, [](Stall& s) { s.notifiedCCA = 62; }, kNotSuppressed},
      {false, [](Stall& s) { s.notifiedCCA = 63; }, kCcaThresholdReached},
      {false, [](Stall& s) { s.notifiedCCA = 50, s.chipSet = "4355"; }, kCcaThresholdReached},
      {false, [](Stall& s) { s.loseAcknowledgements(2); }, kTriggerDisconnectSuspected},
      {false, [](Stall& s) { s.loseAcknowledgements(3); }, kNotSuppressed},
      {false, [](Stall& s) { s.loseAcknowledgements(2), s.completions().set("NWATC_txfailure", 1); }, kNotSuppressed},
      {false, [](Stall& s) { s.useFennel(41, 15); }, kHighFennelActivitySuspected},
      {false, [](Stall& s) { s.useFennel(41, 16); }, kNotSuppressed},
      {false, [](Stall& s) { s.useFennel(40, 1); }, kNotSuppressed},
      {false, [](Stall& s) { s.useFennel(41, 1, /*isDualBand=*/true); }, kNotSuppressed},
  };
  for (const auto& row : cases) {
    SCOPED_TRACE(&row - cases);
    // The rows share one engine. Without an empty budget, an earlier recommendation would turn a
    // later one into a refusal.
    quick.budget.restore({});
    setScreenBlanked(!row.isScreenOn);
    Stall stall;
    row.change(stall);
    const bool isReset = row.reason == kNotSuppressed;
    EXPECT_EQ(decideQuickly(stall), isReset ? kQuickResetRecommended : kQuickResetNone);
    EXPECT_EQ(reason(), row.reason);
    EXPECT_EQ(statistics.flag("RSTTELEMRSQDS_quickDpsResetRecommendation"), isReset);
    // A reset leaves three entries: the trigger's date, the date of the allowance and its counter.
    // After a refusal there is just the trigger's date, which shows that nothing was spent.
    EXPECT_EQ(quick.budget.entries().size(), isReset ? 3 : 1);
  }
}

TEST_F(RecoveryTest, TunablesOverruleTheModel) {
  // The model still predicts a stall but falls short of 99 percent, so the reason names the
  // probability and not the prediction.
  tune("prediction_probability_threshold_deskware", 99);
  EXPECT_EQ(decideQuickly(), kQuickResetNone);
  EXPECT_EQ(reason(), kPredictionProbability);

  Stall passing;
  passing.expire(0);
  // A success 0 ms ago would fail the validation, and without expired frames the model sees no
  // stall. The bypass has to overrule both, as well as the threshold of 99 that is still set.
  passing.bestEffort().set("NWAPACTC_durSinceLastSuccessfulComp", 0);
  tune("disable_fast_dps_validation_for_test", true);
  EXPECT_EQ(decideQuickly(passing), kQuickResetRecommended);
  // The statistics keep the model's own answer although the decision went against it.
  EXPECT_FALSE(statistics.flag("RSTTELEMRSQDS_stallPrediction"));

  // The bypass is still on, so this also shows that disabling takes precedence over it.
  tune("disable_fast_dps_wd", true);
  EXPECT_EQ(decideQuickly(), kQuickResetNone);
  EXPECT_EQ(reason(), kQuickDpsDisabled);
}

TEST_F(RecoveryTest, WithoutAUsableModelThereIsNoQuickReset) {
  // With the screen off no prediction is needed, and still a missing or malformed model must
  // prevent the reset.
  setScreenBlanked(true);
  Files::current().remove(installedStallModel());
  EXPECT_EQ(decideQuickly(), kQuickResetNone);
  Files::current().replace(installedStallModel(), asBytes(R"({"Bias": "high", "Weights": {}})"));
  EXPECT_EQ(decideQuickly(), kQuickResetNone);
  // Both attempts ended at the loading of the model, before a decision was concluded, so the book
  // has no outcome.
  EXPECT_TRUE(quick.dpsStats.entries().empty());

  // This model loads, but it is for other features.
  setScreenBlanked(false);
  Files::current().replace(installedStallModel(), asBytes(R"({"Bias": 9, "Weights": {"cca_bin": 1}})"));
  EXPECT_EQ(decideQuickly(), kQuickResetNone);
  // This refusal comes after loading, so it is concluded and recorded, unlike the two above.
  EXPECT_FALSE(quick.dpsStats.entries().empty());
}

TEST_F(RecoveryTest, TheModelBesideTheProgramStandsInForADamagedOneOnly) {
  const Path program = Process::current().identity().executable;
  // The intact model is copied beside the executable under the same file name, before the
  // installed one is removed.
  Files::current().replace(program.parent_path() / installedStallModel().filename(),
                           Files::current().read(installedStallModel()).value());
  Files::current().remove(installedStallModel());
  // A missing model gets no substitute. The same engine then tries again below, where a damaged
  // file does get one.
  EXPECT_EQ(decideQuickly(), kQuickResetNone);
  Files::current().replace(installedStallModel(), asBytes("{"));
  EXPECT_EQ(decideQuickly(), kQuickResetRecommended);
}

TEST_F(RecoveryTest, QuickResetsUseTheBudgetsOfBothScreenStates) {
  EXPECT_EQ(decideQuickly(), kQuickResetRecommended);
  // The first reset used the screen-on budget at minute 0, and this one, at minute 100, falls back
  // on the screen-off budget.
  simulation->runFor(100min);
  EXPECT_EQ(decideQuickly(), kQuickResetRecommended);
  EXPECT_EQ(statistics.u64("RSTTELEMRSQDS_quickDpsTimeSincePreviousTriggerMinutes"), 100);
  // One second is missing to minute 1440 since the first reset, and the second is 1340 minutes
  // old, so neither budget is free.
  simulation->runFor(1340min - 1s);
  EXPECT_EQ(decideQuickly(), kQuickResetNoBudget);
  EXPECT_EQ(quick.updateDpsStats({})["dps_lastQuickRecoverySuppressionReason"], rawValue(kBudgetThresholdReached));
  // At exactly 1440 minutes the screen-on budget is available again, which makes it two screen-on
  // allowances below.
  simulation->runFor(1s);
  EXPECT_EQ(decideQuickly(), kQuickResetRecommended);

  const auto counters = quick.updateDpsStats({});
  EXPECT_EQ(counters["dps_numRecommendedScreenOnQuickRecoveryWD"], 2);
  EXPECT_EQ(counters["dps_numRecommendedScreenOffQuickRecoveryWD"], 1);
  // The one refusal is counted for the present screen state, though both budgets were asked.
  EXPECT_EQ(counters["dps_numSuppressedScreenOnQuickRecoveryWD"], 1);

  // The stamps now lie in the future. They must not block resets until the clock catches up, and
  // no interval can be reported from them.
  simulation->setWallClock(wallClock() - 48h);
  EXPECT_EQ(decideQuickly(), kQuickResetRecommended);
  EXPECT_FALSE(statistics.has("RSTTELEMRSQDS_quickDpsTimeSincePreviousTriggerMinutes"));
}

TEST_F(RecoveryTest, DNSSymptomsAreCheckedInOrderAndRationedByScreenState) {
  using enum SymptomsDnsRecovery;
  using enum SymptomsDnsSuppression;
  const auto device = [](const char* isLocal, int rssi) {
    return Dictionary{
        {"LocalDevice", isLocal},
        {"LQMSummary", Dictionary{{"RSSI", rssi}, {"CCA", 40}, {"NetScore", 20}, {"DataStallScore", 90}}}};
  };
  // The evidence starts with an objection for each check. The steps below remove them one at a
  // time, so each result names the next check in the order.
  SymptomsEvidence evidence{.isCriticalAppInUse = true,
                            .averageCCA = 36,
                            .peerDiagnostics = Array{device("NO", -70)},
                            .isFennelActivitySuspected = true};
  const auto decide = [&] {
    Message written{"RSTTELEMRSSDS"};
    const auto recovery = quick.recommendSymptomsDpsRecovery(evidence, written);
    // The statistics have no code for a spent budget and show 0, the same as for no recovery. The
    // other outcomes have the same number in both enumerations.
    EXPECT_EQ(written.i32("RSTTELEMRSSDS_symptomsDnsRecommendation"), recovery == NoBudget ? 0 : rawValue(recovery));
    return std::pair{recovery, SymptomsDnsSuppression{written.i32("RSTTELEMRSSDS_suppressedReason")}};
  };

  EXPECT_EQ(decide(), std::pair(None, kSymptomsDnsCriticalAppInUse));
  evidence.isCriticalAppInUse = false;
  EXPECT_EQ(decide(), std::pair(None, kSymptomsDnsSymptomsConditionsRecovered));
  evidence.areConditionsPoor = true;
  EXPECT_EQ(decide(), std::pair(None, kSymptomsDnsAverageCcaAboveThreshold));
  // An average of 36 is too high and 35 is accepted.
  evidence.averageCCA = 35;
  EXPECT_EQ(decide(), std::pair(None, kSymptomsDnsPeerDiagnosticsStudy));
  // An empty entry and the local device with its strong -40 are passed over, and -71 from another
  // device raises no objection, where -70 did.
  evidence.peerDiagnostics = Array{Value{}, device("YES", -40), device("NO", -71)};
  EXPECT_EQ(decide(), std::pair(None, kSymptomsDnsFennelActivitySuspected));
  evidence.isFennelActivitySuspected = false;
  EXPECT_EQ(decide(), std::pair(Reset, kSymptomsDnsNotSuppressed));
  // The same evidence is refused at once, because the reset above spent the screen-on budget and
  // the screen-off one is not borrowed.
  EXPECT_EQ(decide(), std::pair(NoBudget, kSymptomsDnsBudgetThresholdReached));
  setScreenBlanked(true);
  // With a reachable gateway the answer changes from a reset to joining again, paid from the
  // screen-off budget.
  evidence.isGatewayReachable = true;
  EXPECT_EQ(decide(), std::pair(Reassoc, kSymptomsDnsNotSuppressed));
}

TEST_F(RecoveryTest, PeerDiagnosticsForADNSStallHaveABudgetOfTheirOwn) {
  using enum PeerDiagnosticsType;
  EXPECT_TRUE(quick.isPeerDiagnosticsTriggerAllowed(datapathStall));
  simulation->runFor(29min);
  // Slow Wi-Fi is held back by the trigger for a datapath stall 29 minutes earlier, while the DNS
  // stall below is still free to go.
  EXPECT_FALSE(quick.isPeerDiagnosticsTriggerAllowed(slowWiFi));
  EXPECT_TRUE(quick.isPeerDiagnosticsTriggerAllowed(dnsStall));
  simulation->runFor(1min);
  // Thirty minutes after the first trigger the shared budget is free, so the refused attempt in
  // between did not restart the interval.
  EXPECT_TRUE(quick.isPeerDiagnosticsTriggerAllowed(slowWiFi));
}

TEST_F(RecoveryTest, SlowRecoveryNeedsAStuckCategoryOnAQuietChannel) {
  using enum SlowRecommendation::Verdict;
  // In the second row, bin 4 with 1001 ms outweighs bin 1 with 1000, and the verdict moves from
  // low to medium CCA. The longest time decides here, not the first bin that changed. Bin 5 counts
  // as busy, and so does a histogram without change. The last three rows each take away one sign
  // of a stuck queue.
  const struct {
    void (*change)(Stall&);
    SlowRecommendation expected;
  } cases[] = {
      {[](Stall&) {}, {fullCapture, "Data Path Stuck~Low CCA"}},
      {[](Stall& s) { s.peer().editList("NWAPS_ccas")[4].set("NWASB_residentTime", 1001); },
       {fullCapture, "Data Path Stuck~Med CCA"}},
      {[](Stall& s) { s.dwellIn("NWAPS_ccas", 5); }, {channelBusy}},
      {[](Stall& s) { s.dwellIn("NWAPS_ccas", -1); }, {channelBusy}},
      {[](Stall& s) { s.bestEffort().set("NWAPACTC_success", 1); }, {notStalled}},
      {[](Stall& s) { s.bestEffort().set("NWAPACTC_qeuedPackets", 0); }, {notStalled}},
      {[](Stall& s) { s.bestEffort().set("NWAPACTC_durSinceLastEnqueueAtLastCheck", 14'999); }, {notStalled}},
  };
  for (const auto& row : cases) {
    Stall stall;
    row.change(stall);
    EXPECT_EQ(decideSlowly(5, stall), row.expected) << &row - cases;
  }
  // The rows share one engine and its book, so these counters add up over the whole table.
  EXPECT_EQ(slow.budget.entries()["dps_numRecommendedCapture"], 4);
  EXPECT_EQ(slow.budget.entries()["dps_numSuppressedCapture"], 2);
  // With seven samples no decision is due, so there is no verdict at all, not even "not stalled".
  EXPECT_EQ(decideSlowly(7), std::nullopt);

  Stall healthy;
  // A category that transmits would not count as stalled, so the capture below can come only from
  // the tunable.
  healthy.bestEffort().set("NWAPACTC_success", 100);
  tune("force_dps_recommend_always", true);
  EXPECT_EQ(decideSlowly(5, healthy).value().verdict, fullCapture);
  tune("disable_dps_wd", true);
  // The tunable answers even at seven samples, and it outranks the forced recommendation, which is
  // still set.
  EXPECT_EQ(decideSlowly(7).value().verdict, disabled);
}

TEST_F(RecoveryTest, TrapsAreRationedEvenAfterTheClockWasSetBack) {
  using enum SlowRecommendation::Verdict;
  EXPECT_EQ(decideSlowly(10).value().verdict, trapWatchdog);
  simulation->runFor(360min);
  // At exactly 360 minutes the trap is still refused, and one second later it is allowed.
  EXPECT_EQ(decideSlowly(10).value().verdict, noWatchdogBudget);
  simulation->runFor(1s);
  EXPECT_EQ(decideSlowly(10).value().verdict, trapWatchdog);
  // The last trap now lies 48 hours in the future. It must not block the next one, which is dated
  // by the new clock and so holds back the one after it.
  simulation->setWallClock(wallClock() - 48h);
  EXPECT_EQ(decideSlowly(10).value().verdict, trapWatchdog);
  EXPECT_EQ(decideSlowly(10).value().verdict, noWatchdogBudget);
  // The two refusals are the one at 360 minutes and the one directly after the clock was set back.
  EXPECT_EQ(slow.budget.entries()["dps_numSuppressedWD"], 2);
}

}  // namespace
}  // namespace radiostatd
