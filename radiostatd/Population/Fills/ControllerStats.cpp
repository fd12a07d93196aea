/*
 * Fills the controller message of a report from the channel index, one driver group after another.
 * The last function is the entry: it passes submessages to helpers, and constant rows pair message
 * fields with the driver's channel names. Where a row is not enough, the helpers pick a field by
 * slice, sort numbered channels into a list, pad names or add two slices. Groups and subgroups
 * that the driver lacks are skipped, some with a log entry, and the remaining parts are still
 * filled. Only the missing rate group is recorded here as a failure of the population.
 */
#include <charconv>

#include "radiostatd/Population/Fills/Fill.h"
#include "radiostatd/Population/Fills/Population.h"

namespace radiostatd {
namespace {

/// PNO is preferred network offload: scans that the chip runs by itself.
constexpr Fill scanActivity[] = {
    {"NWASA_userCount", "User Scan Count"},          {"NWASA_userDur", "User Scan Dur"},
    {"NWASA_roamCount", "Roam Scan Count"},          {"NWASA_roamDur", "Roam Scan Dur"},
    {"NWASA_assocCount", "Assoc Scan Count"},        {"NWASA_assocDur", "Assoc Scan Dur"},
    {"NWASA_pnoBSSIDCount", "PNO BSSID Scan Count"}, {"NWASA_pnoBSSIDDur", "PNO BSSID Scan Dur"},
    {"NWASA_pnoSSIDCount", "PNO SSID  Scan Count"},  {"NWASA_pnoSSIDDur", "PNO SSID  Scan Dur"},
    {"NWASA_otherCount", "Other Scan Count"},        {"NWASA_otherDur", "Other Scan Dur"},
};

constexpr Fill powerActivity[] = {
    {"NWAPPS_kRadioPhyReportTxDur", "Radio Tx Dur"},
    {"NWAPPS_kRadioPhyReportRxDur", "Radio Rx Dur"},
};

// Shared by the seven rows below that read this subgroup; the last three each have a subgroup of
// their own.
constexpr const char* tvpm = "Temperature Voltage Power Management";
// The message has a separate field for each slice, so a counter holds one key per slice and the
// slice number selects it.
struct ThermalCounter {
  AnyKey fields[sliceCount];
  Fill::Source source;
};
// Duty cycle, power backoff and CTLM index each occur twice, from different subgroups and for
// different fields. The units are part of the driver's channel names, such as quarters of a dBm,
// and must stay in the text.
constexpr ThermalCounter thermalManagement[] = {
    {{"NWAIF_txduty0", "NWAIF_txduty1"}, {tvpm, "Tx Duty Cycle (%)"}},
    {{"NWAIF_txpowerbackoff0", "NWAIF_txpowerbackoff1"}, {tvpm, "Tx Power Backoff (1/4dBm)"}},
    {{"NWAIF_activechains0", "NWAIF_activechains1"}, {tvpm, "Active Chains"}},
    {{"NWAIF_temp0", "NWAIF_temp1"}, {tvpm, "Temperature (C)"}},
    {{"NWAIF_voltage0", "NWAIF_voltage1"}, {tvpm, "Battery Voltage (10xV)"}},
    {{"NWAIF_ppm0", "NWAIF_ppm1"}, {tvpm, "PPM"}},
    {{"NWAIF_ctlmid0", "NWAIF_ctlmid1"}, {tvpm, "CTLM Index"}},
    {{"NWAIF_cTLMIndexs", "NWAIF_cTLMIndex1s"}, {"CTLM Index", "CTLM Index"}},
    {{"NWAIF_txPowerBackoffDBs", "NWAIF_txPowerBackoffDB1s"}, {"Tx Power Backoff", "Tx Power Backoff"}},
    {{"NWAIF_txDutyCyclePcts", "NWAIF_txDutyCyclePct1s"}, {"Tx Duty Cycle", "Tx Duty Cycle"}},
};

/// The slices share the transmit path by time division (TDM).
constexpr Fill timeDivision[] = {
    {"TDMS_txDeferDuration", "TXA Defer Duration"},
    {"TDMS_txaDuration", "TXA On Duration"},
    {"TDMS_txPriDuration", "TXA Priority Duration"},
    {"TDMS_txaONCount", "TXA Set On"},
    {"TDMS_txaTimeoutCount", "TXA Timeout Count"},
    {"TDMS_txaPORCount", "Path Off Requests"},
    {"TDMS_txPathEnableReqCount", "Path Unmute Requests"},
    {"TDMS_txPathMuteCount", "Path Mute Requests"},
    {"TDMS_txMuteCount", "Active Tx Muted"},
    {"TDMS_ackTxPowerBackoffCount", "Active Tx Power Backedoff"},
    {"TDMS_txPriorityCount", "TXA Priority Taken"},
    {"TDMS_txDeferredCount", "TXA Defer Count"},
};

constexpr Fill rc1Coexistence[] = {
    {"NWAIF_rc1Request", "RC1 Request"},
    {"NWAIF_rc1Duration", "RC1 Duration"},
    {"NWAIF_rc1wlanCrit", "WLAN Crit"},
    {"NWAIF_rc1wlanCritDuration", "WLAN Crit Duration"},
};

constexpr Fill rc2Coexistence[] = {
    {"NWAIF_rc2Request", "RC2 Request"},
    {"NWAIF_rc2Duration", "RC2 Duration"},
    {"NWAIF_rc2LongGrant", "Grant Delay Larger than 4.5ms"},
    {"NWAIF_rc2Grant", "Grant"},
    {"NWAIF_rc2cts2a", "Successfully TXed CTS2A"},
};

// These rows come from several subgroups of one group, so each names its subgroup beside its
// channel. All rows of "Extra Counters" carry ifSubgroup, which those of "Counters" do not.
constexpr Fill bluetoothCoexistence[] = {
    {"NWABC_request", {"Counters", "Antenna Requests"}},
    {"NWABC_grant", {"Counters", "Antenna Grants"}},
    {"NWABC_btabort", {"Counters", "WLAN Preempted"}},
    {"NWABC_psnullretrycount", {"Counters", "PSNULL exceeded"}},
    {"NWABC_ucodehighlatency", {"Counters", "High UCode Latency"}},
    {"NWABC_pm", {"Extra Counters", "PM Protection Success"}, Fill::ifSubgroup},
    {"NWABC_wlantxpreempt", {"Extra Counters", "WLAN Tx Preemption"}, Fill::ifSubgroup},
    {"NWABC_wlanrxpreempt", {"Extra Counters", "WLAN Rx Preemption"}, Fill::ifSubgroup},
    {"NWABC_aptxafterpm", {"Extra Counters", "AP Tx after PM Protection"}, Fill::ifSubgroup},
    {"NWABC_audiogrant", {"Extra Counters", "Periodic Audio Grant Count"}, Fill::ifSubgroup},
    {"NWABC_audiodeny", {"Extra Counters", "Periodic Audio Deny Count"}, Fill::ifSubgroup},
    {"NWABC_a2dpgrant", {"Extra Counters", "A2DP Grant Count"}, Fill::ifSubgroup},
    {"NWABC_a2dpdeny", {"Extra Counters", "A2DP Deny Count"}, Fill::ifSubgroup},
    {"NWABC_sniffgrant", {"Extra Counters", "Sniff Grant Count"}, Fill::ifSubgroup},
    {"NWABC_sniffdeny", {"Extra Counters", "Sniff Deny Count"}, Fill::ifSubgroup},
    residency("NWABC_duration", {"Antenna Ownership", "Antenna Ownership while on 2GHz"}, "BT"),
};

// populateBTCoexStats reads the same subgroup for another message. "Inquity Scan" is written alike
// in both places, as the text is compared with the driver's name.
constexpr Fill antennaRequestReasons[] = {
    {"NWABCRR_acl", "ACL"},
    {"NWABCRR_sco", "SCO"},
    {"NWABCRR_esco", "eSCO"},
    {"NWABCRR_a2dp", "A2DP"},
    {"NWABCRR_sniff", "Sniff"},
    {"NWABCRR_pagescan", "Page Scan"},
    {"NWABCRR_inquiryscan", "Inquity Scan"},
    {"NWABCRR_page", "Page"},
    {"NWABCRR_inquiry", "Inquiry"},
    {"NWABCRR_mss", "MSS"},
    {"NWABCRR_park", "PARK"},
    {"NWABCRR_blescan", "BLE Scan"},
    {"NWABCRR_ble", "BLE"},
    {"NWABCRR_other", "Other"},
};

/// A subgroup whose channels are named "<subgroup> <number>", by rate index or by the count of MPDUs in an aggregate.
struct NumberedList {
  // A repeated field, in which a value's position stands for its number.
  NumbersKey field;
  std::string_view subgroup;
  // Decides both the highest number accepted and whether the list begins with an added zero.
  enum { byRate, byAggregateSize } numbering;
};

// Both limits are inclusive. The array in fillNumberedList is sized by the second, so the first
// must not exceed it.
constexpr std::size_t highestRateIndex = 33, largestAggregate = 63;

// The subgroup text has two uses: it finds the subgroup, and it is the beginning that is cut from
// each channel's name to get at the number.
constexpr NumberedList ratesAndAggregation[] = {
    {"NWARAA_ampduAGGs", "Tx MPDU in AMPDU Usage", NumberedList::byAggregateSize},
    {"NWARAA_rxMCSSuccess", "Rx MCS Success", NumberedList::byRate},
    {"NWARAA_txMCSSuccess", "Tx MCS Success", NumberedList::byRate},
    {"NWARAA_rxVHTSuccess", "Rx VHT Success", NumberedList::byRate},
    {"NWARAA_txVHTSuccess", "Tx VHT Success", NumberedList::byRate},
    {"NWARAA_rxHESuccess", "Rx HE Success", NumberedList::byRate},
    {"NWARAA_txHESuccess", "Tx HE Success", NumberedList::byRate},
    {"NWARAA_rxampduSUs", "Rx MPDU in SU AMPDU Usage", NumberedList::byAggregateSize},
    {"NWARAA_txampduSUs", "Tx MPDU in SU AMPDU Usage", NumberedList::byAggregateSize},
    {"NWARAA_rxampduOFDMAs", "Rx MPDU in OFDMA AMPDU Usage", NumberedList::byAggregateSize},
    {"NWARAA_txampduOFDMAs", "Tx MPDU in OFDMA AMPDU Usage", NumberedList::byAggregateSize},
    {"NWARAA_rxampduMUMIMOs", "Rx MPDU in MU-MIMO AMPDU Usage", NumberedList::byAggregateSize},
    {"NWARAA_txampduMUMIMOs", "Tx MPDU in MU-MIMO AMPDU Usage", NumberedList::byAggregateSize},
};

/// The counts for each traffic identifier (TID).
constexpr NumberKey countsByTID[] = {"NWAMWME_tid0", "NWAMWME_tid1", "NWAMWME_tid2", "NWAMWME_tid3",
                                     "NWAMWME_tid4", "NWAMWME_tid5", "NWAMWME_tid6", "NWAMWME_tid7"};

/// OMI is the operating mode indication of 802.11ax.
constexpr Fill operatingModeIndications[] = {
    {"NWAOMI_scheduled", "Total number of OMIs scheduled"},
    {"NWAOMI_success", "OMI Tx Success"},
    {"NWAOMI_retries", "OMI retries as TxDone not set"},
    {"NWAOMI_completionDelay", "Accumulated duration of OMI completion time(ms)"},
    {"NWAOMI_uLMUReq", "UL MU enable/disable change request"},
    {"NWAOMI_uLMUAck", "UL MU enable/disable request txed successfully"},
    {"NWAOMI_txNSTSReq", "Tx NSTS change request"},
    {"NWAOMI_txNSTSAck", "Tx NSTS change request txed successfully"},
    {"NWAOMI_rxNSSReq", "Rx NSS change request"},
    {"NWAOMI_rxNSSAck", "Rx NSS change request txed successfully"},
    {"NWAOMI_chBWReq", "Channel Width change request"},
    {"NWAOMI_chBWAck", "Channel Width hange request txed successfully"},
    {"NWAOMI_eRSUReq", "ER SU enable/disable req"},
    {"NWAOMI_eRSUAck", "ER SU enable/disable req txed successfully"},
    {"NWAOMI_dLResoundReq", "DL MU-MIMO Resound recommendation change req"},
    {"NWAOMI_dLResoundAck", "DL MU-MIMO Resound recommendation request txed successfully"},
};

constexpr Fill driverAvailability[] = {
    {"NWACS_controllerResets", {"Driver Availability", "Driver Transitioned to Unavailable"}}};
constexpr Fill transmitStatus[] = {
    {"NWACS_backoffStuck", {"TX Backoff Stuck", "Backoff Stuck Detected"}, Fill::ifSubgroup}};
constexpr Fill commander[] = {
    {"NWACS_commandsIssued", "Commands Issued"},
    {"NWACS_commanderHalted", "Commander Quiesce"},
};
constexpr Fill reportCalls[] = {
    {"NWACS_ctpSuccess", "Success"},
    {"NWACS_ctpRS", "radiostatd"},
};
// The blanks are part of the channel's name as the driver pads it.
constexpr Fill logCaptures[] = {{"NWACS_lsCaptureDriverLogs", "                       Capture Requests"}};

void populateImpedingFunctions(Message& functions, const ChannelIndex& index) {
  for (std::size_t slice = 0; slice < sliceCount; ++slice) {
    const auto group = index.group(sliceName("TVPM Slice ", slice));
    if (!group) continue;
    for (const auto& [fields, source] : thermalManagement) {
      // Builds a row for this slice only. With slice 1 the duty cycle goes to NWAIF_txduty1,
      // though the channel has the same name as in slice 0.
      const Fill row{fields[slice], source};
      fill(functions, group, {&row, 1});
    }
  }
  for (std::size_t slice = 0; slice < sliceCount; ++slice) {
    // Unlike the thermal counters, these go into a list with one entry per slice, so slice 0 must
    // come first.
    const auto group = index.group(sliceName("TDM Slice ", slice));
    if (!group) continue;
    // The field exists only if slice 0 was filled in the round before. Without it an entry for
    // slice 1 would have no predecessor in the list. The return leaves the whole function, so the
    // RC1 and RC2 counters are not filled either.
    if (slice > 0 && !functions.has("NWAIF_sdbtdm")) {
      return logger.logError("TDM_sliceStats should exist when looking at slice 1");
    }
    fill(sliceEntry(functions.edit("NWAIF_sdbtdm"), "TDM_sliceStats", slice), group, "TDM Counters", timeDivision);
  }
  if (const auto group = index.group("RC1 Coex")) fill(functions, group, "Counters", rc1Coexistence);
  if (const auto group = index.group("RC2 Coex")) fill(functions, group, "Counters", rc2Coexistence);
}

// Works in two passes. The first puts each channel at the index its name ends with, and the second
// appends the values in rising order, whatever order the driver reports them in.
void fillNumberedList(Message& message, const NumberedList& list, const ChannelSubgroup& subgroup) {
  // Null marks a number for which no channel was found.
  std::array<const SampledChannel*, largestAggregate + 1> byNumber{};
  const auto highest = list.numbering == NumberedList::byRate ? highestRateIndex : largestAggregate;
  for (const auto* channel : subgroup.channels) {
    auto name = std::string_view{channel->name};
    // The blank after the subgroup's name must be there too. Testing the beginning first also
    // keeps substr within the name, as it throws for a start past the end.
    if (!name.starts_with(list.subgroup) || !name.substr(list.subgroup.size()).starts_with(' ')) continue;
    name.remove_prefix(list.subgroup.size() + 1);
    std::size_t number = 0;
    const auto [end, error] = std::from_chars(name.begin(), name.end(), number);
    // The rest must be a number and nothing else: "7" passes, while "7a", "-1", an empty rest or a
    // number too large for the type does not. The limit keeps the index inside the array. If two
    // names give the same number, the later channel stays.
    if (error == std::errc{} && end == name.end() && number <= highest) byNumber[number] = channel;
  }

  // No aggregate is empty, so a zero stands at position 0 and position n counts the aggregates of n MPDUs.
  const bool startsWithZero = list.numbering == NumberedList::byAggregateSize;
  // For aggregates the search starts at 1, so a channel numbered 0 is ignored in favour of the
  // added zero.
  for (const auto* channel : std::span{byNumber}.subspan(startsWithZero ? 1 : 0)) {
    // A number without a channel appends nothing. Position and number therefore agree as long as
    // the driver's numbers have no gap.
    if (!channel) continue;
    // The zero is added just before the first real value, so a list without usable channels stays
    // absent. Counts of 5 and 3 for sizes 1 and 2 give the list 0, 5, 3.
    if (startsWithZero && !message.has(list.field)) message.append(list.field, 0);
    message.append(list.field, channel->simpleValue());
  }
}

void populateRateAndAggregation(Message& controller, Population& population) {
  // The group is recognised by what it contains and not by a fixed name. One of the three
  // subgroups is enough, and the first such group in name order is used.
  const auto rates = population.index.firstGroup([](const ChannelGroup& group) {
    return (group.subgroup("Tx MCS Success") || group.subgroup("Tx VHT Success") || group.subgroup("Tx HE Success")) &&
           !containsText(group.name(), "fennel");
  });
  if (!rates) {
    logger.logError(
        "Failed to find group that contains subgroup Tx MCS Success or Tx VHT Success or Tx HE Success, we have {}",
        population.index);
    // Leaves before any list is filled, so even the aggregate counts of the "AMPDU" group are not
    // read without a rate group.
    return population.fail(ErrorCode::heVHTMCSMissing);
  }
  // This group may be absent. Its subgroup lookup then gives null, and the loop needs no extra
  // test.
  const auto aggregates = population.index.group("AMPDU");
  for (const auto& list : ratesAndAggregation) {
    // The rate group has precedence, and "AMPDU" is asked only for what that group lacks.
    const auto* subgroup = rates->subgroup(list.subgroup);
    if (!subgroup) subgroup = aggregates.subgroup(list.subgroup);
    // The submessage is edited only when there is a list to fill.
    if (subgroup) fillNumberedList(controller.edit("NWACS_phyrate"), list, *subgroup);
  }
}

void fillByTID(Message& counts, const ChannelGroup& group, std::string_view counter) {
  for (std::size_t tid = 0; tid < std::size(countsByTID); ++tid) {
    // An empty text in a field of width 24 gives 24 blanks, so for "Tx MPDU" and identifier 3 the
    // name is those blanks followed by "Tx MPDU Tid3".
    const auto channel = fmt::format("{:24}{} Tid{}", "", counter, tid);  // The driver pads these names.
    // The row borrows the characters of the string above, which must live until fill returns.
    const Fill row{countsByTID[tid], channel.c_str()};
    fill(counts, group, "Counters", {&row, 1});
  }
}

// Each of the three groups is optional, and a missing one is passed over without a log entry. The
// slice's name may be only a part of the group's name.
void populateMPDUCounts(Message& controller, const ChannelIndex& index, std::size_t slice) {
  if (const auto group = index.groupContaining(sliceName("Tx MPDU WME Slice ", slice))) {
    fillByTID(sliceEntry(controller, "NWACS_txmpduWMEs", slice), *group, "Tx MPDU");
  }
  if (const auto group = index.groupContaining(sliceName("Rx MPDU WME Slice ", slice))) {
    fillByTID(sliceEntry(controller, "NWACS_rxmpduWMEs", slice), *group, "Rx MPDU");
  }
  if (const auto group = index.groupContaining(sliceName("Rx MPDU Lost Slice ", slice))) {
    // One entry holds both kinds of loss, so it is fetched once and its two submessages are filled
    // from the same group.
    auto& lost = sliceEntry(controller, "NWACS_rxmdpuLosts", slice);
    fillByTID(lost.edit("NWAML_bALost"), *group, "Rx LOST MPDU BA");
    fillByTID(lost.edit("NWAML_nonBALost"), *group, "Rx LOST MPDU NonBA");
  }
}

/// Counters that count only as the sum of both slices.
struct BothSlices {
  // The groups are held by value but still refer to the maps of the index, which must outlive
  // them.
  ChannelGroup first, second;

  // Gives no value when either slice lacks the channel, which keeps "missing" apart from a true
  // sum of 0. The failed lookup is logged by find, and the second slice is not asked once the
  // first has failed.
  std::optional<std::uint64_t> sum(std::string_view subgroup, std::string_view channel) const {
    const auto* one = first.find(subgroup, channel);
    const auto* other = one ? second.find(subgroup, channel) : nullptr;
    if (!other) return std::nullopt;
    // The cast comes before the addition, so the sum is formed in 64 bits.
    return static_cast<std::uint64_t>(one->simpleValue()) + other->simpleValue();
  }
};

void populateOMI(Message& controller, const BothSlices& slices) {
  constexpr std::string_view subgroup = "OMI Counters";
  // Without these counters in slice 0 there is nothing to report, and the function leaves quietly.
  // Having them in slice 0 but not in slice 1 is logged as an error.
  if (!slices.first.subgroup(subgroup)) return;
  if (!slices.second.subgroup(subgroup)) return logger.logError("Missing Slice 1 OMI Counters");
  for (const auto& row : operatingModeIndications) {
    // A channel missing from a slice costs only its own field; the loop goes on with the next row.
    // The submessage is edited only once there is a sum.
    if (const auto sum = slices.sum(subgroup, row.source.channel))
      controller.edit("NWACS_omi").set(NumberKey{row.field}, *sum);
  }
}

/// A resource unit (RU) is the part of the channel that OFDMA gives to one station.
void populateRUUsage(Message& controller, MessagesKey list, const BothSlices& slices, std::string_view subgroup) {
  // Both slices must have the subgroup. If one lacks it, the list is left out without a log entry.
  if (!slices.first.subgroup(subgroup) || !slices.second.subgroup(subgroup)) return;
  // The bins are those of slice 0, in the order of the sample set. A channel that only slice 1 has
  // is not visited.
  for (const auto* channel : slices.first.subgroup(subgroup)->channels) {
    const auto sum = slices.sum(subgroup, channel->name);
    // In contrast to populateOMI, one missing channel ends the list here; the bins set before it
    // remain.
    if (!sum) return;
    // The channel's name goes along with the sum to identify the bin.
    setHistogramBin(controller.edit("NWACS_ruUsage"), list, channel->name, *sum);
  }
}

void populateControllerCounters(Message& controller, const ChannelIndex& index) {
  constexpr NumberKey channelsVisited[sliceCount] = {"NWACS_channelsVisited0", "NWACS_channelsVisited1"};
  for (std::size_t slice = 0; slice < sliceCount; ++slice) {
    std::uint64_t visits = 0;
    // The group is a temporary, but the subgroup it returns belongs to the index, so the pointer
    // stays valid in the loop.
    if (const auto* visited = index.group(sliceName("Channel Switch: Slice ", slice)).subgroup("Channels Visited")) {
      for (const auto* channel : visited->channels) visits += channel->simpleValue();
    }
    // Set in any case, so a slice without the group reports 0 visits and the field is not absent.
    controller.set(channelsVisited[slice], visits);
  }
  fill(controller, index.group("Controller"), driverAvailability);
  fill(controller, index.group("TX STATUS"), transmitStatus);
  fill(controller, index.group("Commander"), "Counters", commander);
  fill(controller, index.group("Countertaper API"), "UpdateReport Calls", reportCalls);
  // This group belongs to the log pipe's driver, so it must be looked up there and not among the
  // radio's groups.
  fill(controller, index.logPipeGroup("Logsnare"), "Pipe DriverLogs", logCaptures);
}

}  // namespace

void populateNWActivityControllerStats(Message& controller, Population& population) {
  const auto& index = population.index;
  const auto power = index.group("WLAN Power");
  // The check logs a missing subgroup and, standing before edit, keeps an empty submessage from
  // being created.
  if (power.expect("Phy Scan")) fill(controller.edit("NWACS_scanActivity"), power, "Phy Scan", scanActivity);
  if (power.expect("Phy Activity")) fill(controller.edit("NWACS_powerActivity"), power, "Phy Activity", powerActivity);
  populateImpedingFunctions(controller.edit("NWACS_impedingFunctions"), index);
  // May record a failure in the population, yet the steps below still run and fill what they can.
  populateNWActivityAggregateMetrics(controller.edit("NWACS_aggregateMetrics"), population);

  if (const auto bluetooth = index.group("BT Coex"); bluetooth.expect()) {
    // The reference serves two calls: the counters go into the message itself, and the request
    // reasons into a submessage of it.
    auto& coexistence = controller.edit("NWACS_btCoex");
    fill(coexistence, bluetooth, bluetoothCoexistence);
    fill(coexistence.edit("NWABC_btrequestReason"), bluetooth, "Antenna Request Reason", antennaRequestReasons);
  }
  populateRateAndAggregation(controller, population);
  for (std::size_t slice = 0; slice < sliceCount; ++slice) populateMPDUCounts(controller, index, slice);

  // Either group may be absent. The functions below test for the subgroups they need before they
  // read a channel.
  const BothSlices slices{index.group("Slice 0"), index.group("Slice 1")};
  populateOMI(controller, slices);
  populateRUUsage(controller, "NWARU_txs", slices, "Tx OFDMA RU Counters");
  populateRUUsage(controller, "NWARU_rxs", slices, "Rx OFDMA RU Counters");
  populateControllerCounters(controller, index);
}

}  // namespace radiostatd
