#include "radiostatd/Usage/WorkReport.h"

#include "platform/queue/Random.h"
#include "platform/sinks/EventSink.h"
#include "radiostatd/Recovery/Tunables.h"

namespace radiostatd {
namespace {

constexpr LogHandle workReportLogger{"morvanesys.radiostat", "workreport"};
constexpr auto workReportEvent = "morvanesys.radiostatd.workreport";
constexpr auto reportNumber = "Telemetry: Work Report Window";
constexpr std::uint64_t hoursInDay = 24, hoursInWeek = 7 * hoursInDay;

struct ReportedCounter {
  std::string_view eventKey;
  std::string_view ledgerKey;
};

constexpr ReportedCounter engineCounters[] = {
    {"ap_AgeOutAnalytics", "AnalyticsProcessor: Age Out Analytics"},
    {"ap_ApProfileForBSSID", "AnalyticsProcessor: AP Profile For BSSID"},
    {"ap_ProcessDatapathMetricsStream", "AnalyticsProcessor: Datapath Metrics Stream"},
    {"ap_ProcessRSM", "AnalyticsProcessor: Process RSM File"},
    {"ap_ProcessRSMessageMetric", "AnalyticsProcessor: Process RS Message Metric"},
    {"ap_Prune", "AnalyticsProcessor: Prune"},
    {"ap_SummarizeForNetwork", "AnalyticsProcessor: Summarize Analytics For Network"},
    {"client_ClearMessageStore", "Client: Clear Message Store"},
    {"client_ClientConfigChangeDelegate", "Client: Client Config Change Deligate"},
    {"client_ConvertWiFiStatsIntoPercentile", "Client: Convert WiFi Stats into Percentile"},
    {"client_EstablishConnection", "Client: Establish Connection"},
    {"client_GetDeviceAnalyticsConfiguration", "Client: Get Device Analytics Config"},
    {"client_GetDpsStats", "Client: Get DPS Stats"},
    {"client_GetMessageForUUID", "Client: Get New Message For UUID"},
    {"client_GetMessageModelForGroup", "Client: Get Message Model For Group"},
    {"client_GetNewMessageForKey", "Client: Get New Message For Key"},
    {"client_GetUsageStats", "Client: Get Usage Stats"},
    {"client_IngestMessage", "Client: Ingest Message"},
    {"client_IssueCountertapManagementCommand", "Client: Issue Countertap Managemen Command"},
    {"client_KillDaemon", "Client: Kill Daemon"},
    {"client_lqmRuinlogNotify", "Client: LQM Ruinlog Notify"},
    {"client_lqmRuinlogReceive", "Client: LQM Ruinlog Receive"},
    {"client_RegisterForQueryableMessage", "Client: Register for Queryable Message"},
    {"client_RegisterMessageGroup", "Client: Register Message Group"},
    {"client_SendMemoryPressureRequest", "Client: Send Memory Pressure Request"},
    {"client_SetDeviceAnalyticsConfiguration", "Client: Set Device Analytics Config"},
    {"client_SubmitMessage", "Client: Submit Message"},
    {"client_SubmitRadiostatMessage", "Client: Submit Radiostat Message"},
    {"client_SummarizeDeviceAnalyticsForNetwork", "Client: Summarize Device Analytics For Network"},
    {"client_TrapCrashMiniTracerDump", "Client: Trap Crash Mini Tracer Dump"},
    {"client_Trigger11axPerfStudy", "Client: Trigger 11ax Perf Study"},
    {"client_TriggerDatapathDiagnostic", "Client: Trigger Datapath Diagnostic"},
    {"client_TriggerDeviceAnalyticsStoreMigration", "Client: Trigger Device Analytics Store Migration"},
    {"client_TriggerQueryForNWActivity", "Client: Trigger Query for NW Activity"},
    {"debug_profileUptime", "Profile: Deepwatch Enabled (s)"},
    {"dispatch_RxMemoryCritical", "Dispatch: Received Memory Critical"},
    {"dispatch_RxMemoryWarning", "Dispatch: Received Memory Warning"},
    {"engine_PersistCalls", "Persist Calls"},
    {"engine_TerminationGraceful", "Terminations - Graceful"},
    {"engine_TerminationUnknown", "Terminations - Unknown"},
    {"engine_UnpersistedCalls", "Unpersisted Count"},
    {"engine_Uptime", "Estimated Uptime (s)"},
    {"log_Datapath", "Log: DatapathMetricStream Trigger"},
    {"log_WorkReport", "Log: Work Report"},
    {"process_StorageDirtied", "Process: storage_dirtied kB"},
    {"process_CPUTime", "Process: cpu_time ns"},
};

constexpr ReportedCounter populatorCounters[] = {
    {"ctp_BuildStructuredDict", "Build Structured Dict Calls"},
    {"ctp_CreateSamples", "CreateSamples Calls"},
    {"ctp_CreateSamplesFailed", "CreateSamples Failed Calls"},
    {"ctp_CreateSubscription", "CreateSubscription Calls"},
    {"ctp_CreateSubscriptionFailed", "CreateSubscription Failed Calls"},
    {"ctp_FindChannels", "Find Channels Calls"},
    {"ctp_FullTeardown", "CTP Full Teardown Count"},
    {"ctp_FullTeardownFailed", "CTP Full Teardown Failed Count"},
    {"ctp_FullTeardownRecovered", "CTP Full Teardown Recovered Count"},
    {"ctp_LegendQuery", "Legend Query Calls"},
    {"ctp_LegendQueryFailed", "Legend Query Failed"},
    {"ctp_PersistCalls", "Persist Calls"},
    {"ctp_PopulationFailed", "CTP Population Failed Count"},
    {"ctp_PopulationSuccess", "CTP Population Success Count"},
    {"ctp_PopulationViaIterator", "CTP Population via Iterate"},
    {"ctp_PopulationViaDictionary", "CTP Population via Dict"},
    {"ctp_RequestDetermine", "External: Determine Channels Calls"},
    {"ctp_RequestPopulate", "Populate Countertaper Calls"},
    {"ctp_RescanDenied", "Rescan Denied"},
    {"ctp_RescanExplore", "Rescan Reason: Explore Count"},
    {"ctp_RescanHintSignals", "Rescan Signal Count"},
    {"ctp_RescanLowChannel", "Rescan Reason: Low Channel Count"},
    {"ctp_RescanNewPhy", "Rescan Reason: New Phy Count"},
    {"ctp_RescanPerformed", "Rescan Permitted: Last Rescan Count"},
    {"ctp_StaleDriverID", "Fault Detection: Stale DriverID Count"},
    {"ctp_TerminationGraceful", "Terminations - Graceful"},
    {"ctp_TerminationUnknown", "Terminations - Unknown"},
    {"ctp_UnpersistedCalls", "Unpersisted Count"},
    {"ctp_Unprepared", "CTP Unprepared For Sample Count"},
    {"ctp_UpdateSamples", "UpdateSamples Calls"},
    {"ctp_UpdateSamplesFailed", "UpdateSamples Failed Calls"},
    {"ctp_Uptime", "Estimated Uptime (s)"},
};

/// A counter that is missing is 0. One that has gone back was begun anew, and counts from 0.
void addIncreases(Dictionary& payload, std::span<const ReportedCounter> counters, const Value& before,
                  const Value& after) {
  for (const auto& [eventKey, ledgerKey] : counters) {
    const auto from = before[ledgerKey].number<std::uint64_t>().value_or(0);
    const auto to = after[ledgerKey].number<std::uint64_t>().value_or(0);
    payload.set(eventKey, to >= from ? to - from : to);
  }
}

/// Only dates and the numbers that are not 0 are worth a line. The log limits the lines of each `where` by themselves.
void logWorkReport(const Dictionary& entries, std::size_t indent, const std::string& prefix,
                   std::source_location where = std::source_location::current()) {
  constexpr std::size_t indentStep = 4;
  const auto write = [&](const std::string& line) { workReportLogger.write(LogLevel::normal, line, where); };

  if (entries.empty()) write("Zero keys found in dictionary entry " + prefix);
  for (const auto& [key, value] : entries) {
    if (const auto* nested = value.get<Dictionary>()) {
      logWorkReport(*nested, indent + indentStep, prefix + ' ' + key.description(), where);
    } else if ((value.isNumber() && value != 0) || value == true || value.get<Date>()) {
      write(fmt::format("{:{}}{} {} : {}", "", indent, prefix, key.description(), value.description()));
    }
  }
}

std::uint64_t randomBelow(std::uint64_t limit) { return randomInFullRange<std::uint64_t>() % limit; }

}  // namespace

WorkReport::WorkReport(const SerialQueue& queue, UsageLedger& engineUsage, std::function<Dictionary()> takeSnapshot)
    : engineUsage_{engineUsage},
      takeSnapshot_{std::move(takeSnapshot)},
      markedInFirstDay_{randomBelow(hoursInDay)},
      markedInFirstWeek_{hoursInDay + randomBelow(hoursInWeek - hoursInDay)} {
  const std::chrono::duration<std::uint64_t> period{
      std::max<std::uint64_t>(RecommendationPreferences::sharedObject().work_report_seconds(), 1)};
  timer_ = {period, queue, period, [this] { report(); }};
}

void WorkReport::report() {
  logger.log("Performing scheduled _reportHourlyWorkReport");
  engineUsage_.count(reportNumber);
  auto event = payload(std::exchange(snapshot_, takeSnapshot_()));
  const bool isLogged = RecommendationPreferences::sharedObject().work_report_logs_enabled();
  if (isLogged) {
    engineUsage_.count("Log: Work Report");
    logWorkReport(event, 0, "Interval Work Report");
    // Together they may have more lines than the log takes from one statement.
    logWorkReport({{engineModule, snapshot_[engineModule]}}, 0, "Current Accumulation");
    logWorkReport({{populatorModule, snapshot_[populatorModule]}}, 0, "Current Accumulation");
  }
  eventSink::sendLazy(workReportEvent, [&] {
    if (!isLogged) engineUsage_.count("Telemetry: Work Report Accepted");
    logger.log("Sending telemetry for {}", workReportEvent);
    return event;
  });
}

Dictionary WorkReport::payload(const Dictionary& previous) const {
  const auto& engine = snapshot_[engineModule];
  Dictionary event{{"reportingInterval", RecommendationPreferences::sharedObject().work_report_seconds()},
                   {"build_Debug", false},
                   {"singleAgg_InFirstDay", engine[reportNumber] == markedInFirstDay_},
                   {"singleAgg_InFirstWeek", engine[reportNumber] == markedInFirstWeek_}};
  addIncreases(event, engineCounters, previous[engineModule], engine);
  addIncreases(event, populatorCounters, previous[populatorModule], snapshot_[populatorModule]);
  event.set("debug_profileInstalled", event["debug_profileUptime"] != 0);

  for (const auto& [eventKey, ledgerKey] : {ReportedCounter{"process_CurrentMemory", "Process: current_mem kB"},
                                            ReportedCounter{"process_PeakMemory", "Process: lifetime_peak kB"}}) {
    if (engine[ledgerKey].isNumber()) event.set(eventKey, engine[ledgerKey]);
  }
  if (const auto seconds = *event["engine_Uptime"].number<float>(); seconds > 0) {
    constexpr float nanosecondsInMillisecond = 1e6;
    const auto busyMilliseconds = *event["process_CPUTime"].number<float>() / nanosecondsInMillisecond;
    event.set("process_RunningDuty_ms_per_s", busyMilliseconds / seconds);
  }
  return event;
}

}  // namespace radiostatd
