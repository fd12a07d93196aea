/*
 * Fills the thermal, dual band and scan statistics, which the driver counts separately for each
 * slice of the chip. Each populate function hands forEachBySlice() a list, the marker that
 * precedes the slice number in group names, and a function that stores one channel.
 * forEachBySlice() walks the whole sample set and picks the slice's element; the store function
 * then matches the channel against the tables and ignores it if nothing fits.
 */
#include <cstdlib>

#include "frameworks/radiostat/MessageForms.h"
#include "radiostatd/Base/Log.h"
#include "radiostatd/Population/Fills/NameTable.h"
#include "radiostatd/Population/Fills/Population.h"

namespace radiostatd {
namespace {

/// CLTM is closed-loop thermal management, which the driver calls TVPM.
constexpr NamedField thermalValues[] = {
    {"Tx Duty Cycle (%)", "CLTMSS_txDutyCycle"},         {"Tx Power Backoff (1/4dBm)", "CLTMSS_txPowerBackoff"},
    {"Active Chains", "CLTMSS_numActiveChains"},         {"Temperature (C)", "CLTMSS_temperature"},
    {"Battery Voltage (10xV)", "CLTMSS_batteryVoltage"}, {"TVPM Updates", "CLTMSS_updateCount"},
};
constexpr NameTable thermalTables[] = {{.rows = thermalValues}};

/// These rows name subgroups, not channels. Each state adds its share of the time, in hundredths of a percent.
constexpr NamedField thermalDistributions[] = {
    {"Tx Duty Cycle (%)", "CLTMSS_txDutyCycleBucketeds"},
    {"Tx Power Backoff", "CLTMSS_txPowerBackoffBucketeds"},
    {"Active Chains", "CLTMSS_numActiveChainsBucketeds"},
    {"Temperature (C)", "CLTMSS_temperatureBucketeds"},
    {"Battery Voltage (10xV)", "CLTMSS_batteryVoltageBucketeds"},
    {"PPM", "CLTMSS_ppmBucketeds"},
    {"CTLM Index", "CLTMSS_cltmIndexBucketeds"},
};

/// SDB is simultaneous dual band, in which the slices take turns to transmit.
constexpr NamedField dualBandCounters[] = {
    {"TXA Defer Duration", "SDBSS_txDeferDuration"},
    {"TXA On Duration", "SDBSS_txaDuration"},
    {"TXA Priority Duration", "SDBSS_txPriDuration"},
    {"TXA Set On", "SDBSS_txaONCount"},
    {"TXA Timeout Count", "SDBSS_txaTimeoutCount"},
    {"Path Off Requests", "SDBSS_txaPORCount"},
    {"Path Unmute Requests", "SDBSS_txPathEnableReqCount"},
    {"Path Mute Requests", "SDBSS_txPathMuteCount"},
    {"Active Tx Muted", "SDBSS_txMuteCount"},
    {"Active Tx Power Backedoff", "SDBSS_ackTxPowerBackoffCount"},
    {"TXA Priority Taken", "SDBSS_txPriorityCount"},
    {"TXA Defer Count", "SDBSS_txDeferredCount"},
};
// Rows match as parts of a channel's name, so the driver may put more text around them.
constexpr NameTable dualBandTables[] = {{.match = Match::contains, .rows = dualBandCounters}};

// Both texts are sought within subgroup names, by storeScans() and by scanTables. The run of
// spaces in the second one is part of the driver's text and must stay.
constexpr std::string_view scanCounts = "Count Per Scan Type - since LinkUp";
constexpr std::string_view scanDurations = "Dur   Per Scan Type - since LinkUp";

// The first two texts are sought within channel names, and the last one appears only in the debug
// log.
struct ScanType {
  std::string_view count;
  std::string_view duration;
  std::string_view logName;
};

/// A row's position is its "MSO_scanType".
constexpr ScanType scanTypes[] = {
    {"User Scan Cnt - since LinkUp", "User Scan Dur - since LinkUp", "user"},
    {"Assoc Scan Cnt - since LinkUp", "Assoc Scan Dur - since LinkUp", "assoc"},
    {"Roam Scan Cnt - since LinkUp", "Roam Scan Dur - since LinkUp", "roam"},
    {"PNO Scan Cnt - since LinkUp", "PNO Scan Dur - since LinkUp", "pno"},
    {"Other Scan Cnt - since LinkUp", "Other Scan Dur - since LinkUp", "other"},
};

constexpr NamedField scansWhileRoaming[] = {{"Scan While Roam Cnt - since LinkUp", "TelemSSPS_numScanWifiCritical"}};
constexpr NamedField scanSessions[] = {{"Session Dur - since LinkUp", "TelemSSPS_avgAgeScan"}};
// All three modes go to the same field. The second name ends in a space, which a channel's name
// must contain as well to match.
constexpr NamedField scanModes[] = {
    {"High Accuracy Scan Cnt", "TelemSSPS_numScanModes"},
    {"Low Span Scan Cnt ", "TelemSSPS_numScanModes"},
    {"Low Power Scan Cnt", "TelemSSPS_numScanModes"},
};
// storeScans() turns to these tables only for channels that belong to none of the scan types, such
// as "Scan While Roam Cnt - since LinkUp".
constexpr NameTable scanTables[] = {
    {.subgroup = {Match::contains, scanCounts}, .match = Match::contains, .rows = scansWhileRoaming},
    {.subgroup = {Match::contains, scanDurations}, .match = Match::contains, .rows = scanSessions},
    {.subgroup = {Match::contains, "Count Per Scan Mode"}, .match = Match::contains, .rows = scanModes},
};

/// Gives each channel to `store` with its slice's element of `list`. The slice is the number that follows the last
/// `marker` in the group's name, or else 0, and the elements stand in the order in which the slices first occur.
void forEachBySlice(Message& message, MessagesKey list, const Population& population, std::string_view marker,
                    void (*store)(Message& slice, const SampledChannel&)) {
  // Maps a slice number to its position in the list. If slice 1 occurs first and slice 0 second,
  // the map holds 1 -> 0 and 0 -> 1, so the position is not the slice number. The list must be
  // empty at the start, or the positions would point to the wrong elements.
  std::map<long, std::size_t> positions;
  for (const auto& channel : population.samples.channels()) {
    const auto found = channel.group.rfind(marker);
    // Without a marker the parsing starts at the beginning of the group's name, where strtol gives
    // 0 for text that is not a number. It also skips leading blanks, so the marker "Slice" works
    // for "Slice 1" without a space of its own.
    const auto* number = channel.group.c_str() + (found == std::string::npos ? 0 : found + marker.size());
    // The size is taken before the insertion, so a new slice gets the position that the append
    // below creates. Channels of unrelated groups count as slice 0 and can create its element too.
    const auto [position, isNew] = positions.try_emplace(std::strtol(number, nullptr, 10), positions.size());
    if (isNew) message.append(list);
    store(message.editList(list)[position->second], channel);
  }
}

// Tries the channel as a single value first, and then, if it has states, as a distribution whose
// row is found by the end of its subgroup's name.
void storeThermal(Message& slice, const SampledChannel& channel) {
  storeByName(slice, channel, thermalTables);
  const auto* row = channel.states.empty() ? nullptr : findRow(thermalDistributions, Match::endsWith, channel.subgroup);
  if (!row) return;
  // States with a share of zero are appended too, so that the order of the numbers follows that of
  // the states. The cast cuts off the rest: a share of 0.12345 becomes 1234.
  for (std::size_t state = 0; state < channel.states.size(); ++state) {
    slice.append(NumbersKey{row->field}, static_cast<std::uint32_t>(channel.dutyCycle(state) * 10'000));
  }
}

// Gives null if no scan of this type has been stored for the slice. The pointer leads into the
// slice's list, so use it before anything else is appended there.
Message* findScanObject(Message& slice, std::size_t type) {
  for (auto& object : slice.editList("TelemSSPS_scanObjects")) {
    if (object.u32("MSO_scanType") == type) return &object;
  }
  return nullptr;
}

// Stores a count or a duration in the object of its scan type and leaves the rest to scanTables. A
// channel "Roam Scan Cnt - since LinkUp" with the value 3 gives an object with "MSO_scanType" 2
// and "MSO_numScans" 3.
void storeScans(Message& slice, const SampledChannel& channel) {
  // forEachBySlice() also passes channels whose group has no marker, as slice 0. Testing for
  // "Slice" here keeps their values out of that slice.
  if (channel.format != countertap::Format::simple || !containsText(channel.group, "Slice")) return;
  for (std::size_t type = 0; type < std::size(scanTypes); ++type) {
    if (containsText(channel.subgroup, scanCounts) && containsText(channel.name, scanTypes[type].count)) {
      auto* object = findScanObject(slice, type);
      if (!object) object = &slice.append("TelemSSPS_scanObjects");
      object->set("MSO_scanType", type);
      return object->set("MSO_numScans", channel.simpleValue());
    }
    if (containsText(channel.subgroup, scanDurations) && containsText(channel.name, scanTypes[type].duration)) {
      auto* object = findScanObject(slice, type);
      // Only a count creates an object. A duration that comes before the count of its type is
      // dropped, so the result depends on the order of the channels.
      if (!object) return;
      object->set("MSO_durScans", channel.simpleValue());
      return logger.logDebug("MSO {}Scan message: {}", scanTypes[type].logName,
                             Deferred{[&] { return description(*object); }});
    }
  }
  if (storeByName(slice, channel, scanTables)) logger.logDebug("TelemSSPS {}: {}", channel.name, channel.simpleValue());
}

}  // namespace

void populateCLTM(Message& thermal, Population& population) {
  forEachBySlice(thermal, "CLTM_sliceStats", population, "TVPM Slice ", storeThermal);
}

void populateSDB(Message& dualBand, Population& population) {
  forEachBySlice(dualBand, "SDB_sliceStats", population, "TDM Slice ",
                 [](Message& slice, const SampledChannel& channel) { storeByName(slice, channel, dualBandTables); });
}

void populateScanStats(Message& stats, Population& population) {
  logger.logDebug("Populating Scan Stats");
  forEachBySlice(stats, "MSS_scanStats", population, "Slice", storeScans);
}

}  // namespace radiostatd
