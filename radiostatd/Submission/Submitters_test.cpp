#include "radiostatd/Submission/Submitters.h"

#include "frameworks/radiostat/Templates.h"
#include "platform/sinks/Sink.h"
#include "platform/system/Directories.h"
#include "radiostatd/Submission/MessageStore.h"
#include "testing/BothWorlds.h"

namespace radiostatd {
namespace {

struct SubmittersTest : testing::Test, TestMachine {
  SubmittersTest() : TestMachine{true} {}

  auto submitterOf(GroupType group) {
    return makeSubmitter(group, store, queue, [this](const auto& changed) { configurations.push_back(changed); });
  }

  std::optional<RSError> ingestAndSubmit(GroupType group, const Message& message) {
    store.updateMessage(message);
    return submitterOf(group)->submitMessage(message);
  }

  /// The signature under which bug capture has got the report; empty when it has not.
  std::string signatureOf(const Message& report) {
    const auto before = sinks::faultgrab.records("tester").size();
    EXPECT_FALSE(ingestAndSubmit(GroupType::datapathDiagnostics, report));
    const auto records = sinks::faultgrab.records("tester");
    if (records.size() == before) return "";
    return fmt::format("{}/{}/{}", records.back()["type"], records.back()["subType"], records.back()["subtypeContext"]);
  }

  const SerialQueue queue{"engine"};
  RSMessageTelemStore store;
  std::vector<TelemConfiguration> configurations;
};

TEST_F(SubmittersTest, AMessageReachesItsSinkOrGivesAnErrorAndLeavesTheStoreEitherWay) {
  auto message = makeMessage("RS");
  message.set("RS_rxDuration", 7);
  for (const auto& [group, sink] : {std::pair{GroupType::metricsService, sinks::telem},
                                    {GroupType::locationReporter, sinks::placefinder},
                                    {GroupType::networkActivity, sinks::symptoms}}) {
    SCOPED_TRACE(sink.name());
    EXPECT_FALSE(ingestAndSubmit(group, message));
    EXPECT_EQ(store.storeSize(), 0);
    sink.setState(Sink::State::refusing);
    EXPECT_EQ(ingestAndSubmit(group, message), RSError{ErrorCode::submissionModelFailure});
    EXPECT_EQ(store.storeSize(), 0);
    ASSERT_EQ(sink.records("tester").size(), 1);
  }
  EXPECT_EQ(sinks::telem.records("tester")[0]["metricID"], message.metricID());
  EXPECT_EQ(sinks::telem.records("tester")[0]["metric"]["rxDuration"], 7);
  EXPECT_EQ(messageFromArchive(sinks::symptoms.records("tester")[0]["extraQualifier"].as<ByteString>().value()),
            message);

  message.setMetricID(0);
  EXPECT_EQ(ingestAndSubmit(GroupType::metricsService, message), RSError{ErrorCode::undeterminedSubmissionIdentifier});
  EXPECT_EQ(ingestAndSubmit(GroupType::radiostat, message), RSError{ErrorCode::unsupportedByEndpoint});
  EXPECT_TRUE(store.messageForUUID(message.uuid()));
}

TEST_F(SubmittersTest, ReportsEachConfigurationOfTheMetricsServiceOnce) {
  const TelemServerConnection service{RSTelemMessageSubmitter::componentID};
  const TelemConfiguration first{.configured = {1, 2}, .interested = {2}}, second{.configured = {3}};
  service.configure(first);
  auto submitter = submitterOf(GroupType::metricsService);
  simulation->settle();
  TelemServerConnection{RSTelemMessageSubmitter::componentID + 1}.configure(second);
  simulation->settle();
  Files::current().replace(configurationDirectory() / "telem.json", asBytes("{"));
  simulation->settle();
  service.configure(second);
  simulation->settle();
  service.configure(first);
  submitter.reset();
  simulation->settle();
  EXPECT_EQ(configurations, (std::vector{first, second}));
}

TEST_F(SubmittersTest, NamesAStallAfterItsFirstActionAndItsMostFrequentFailure) {
  auto report = makeMessage("DPSR");
  EXPECT_EQ(signatureOf(report), "DNS.Stall/None/");
  const std::pair<int, const char*> actions[] = {{0x38, ""},
                                                 {0xC0, "DNS.Stall/sDNS.Reset/"},
                                                 {0x80, "DNS.Stall/sDNS.Reassoc/"},
                                                 {0x6, "DPS.Stall/sDPS/NoTE"},
                                                 {0x44, "DPS.Stall/fDPS/NoTE"}};
  for (const auto& [action, signature] : actions) {
    report.edit("DPSR_dpsEpiloge").set("DPSE_action", action);
    EXPECT_EQ(signatureOf(report), signature);
  }

  auto& snapshot = report.edit("DPSR_snapshot");
  snapshot.edit("DPSS_txCompletionSnapshotBE").set("DPSPACTCS_noAck", 3);
  auto& voice = snapshot.edit("DPSS_txCompletionSnapshotVO");
  voice.set("DPSPACTCS_noAck", 2);
  voice.set("DPSPACTCS_forceLifetimeExp", 5);
  EXPECT_EQ(signatureOf(report), "DPS.Stall/fDPS/TE4");
  voice.set("DPSPACTCS_forceLifetimeExp", 6);
  EXPECT_EQ(signatureOf(report), "DPS.Stall/fDPS/TE10");
  const auto event = sinks::faultgrab.records("tester").back()["events"].as<Array>().value().at(0);
  EXPECT_EQ(event["snapshot"]["txCompletionSnapshotBE"]["noAck"], 3);
  EXPECT_TRUE(store.messageForUUID(report.uuid()));

  sinks::faultgrab.setState(Sink::State::absent);
  EXPECT_EQ(ingestAndSubmit(GroupType::datapathDiagnostics, report), RSError{ErrorCode::submissionModelFailure});
}

TEST_F(SubmittersTest, ReportsSlowWiFiOnlyForKnownReasons) {
  auto report = makeMessage("SWFR");
  EXPECT_EQ(signatureOf(report), "Slow WiFi/Slow WiFi/recoveryReason 0x0");
  report.edit("SWFR_slowNotice").set("RSTTELEMSWFN_recoveryReason", 17);
  EXPECT_EQ(signatureOf(report), "Slow WiFi/Slow WiFi/recoveryReason 0x11");
  report.edit("SWFR_slowNotice").set("RSTTELEMSWFN_recoveryReason", 18);
  EXPECT_EQ(signatureOf(report), "");
  EXPECT_EQ(signatureOf(makeMessage("DPSN")), "");
}

}  // namespace
}  // namespace radiostatd
