/*
 * Fills four messages on how the radio shares the air with Bluetooth and with an LTE modem. Each
 * populate function goes over the whole sample set on its own, and they share only the constant
 * tables and helpers. Plain counters are stored through name tables, while channels with states
 * are matched by hand, because a state yields a duration or a number of transitions and not one
 * value. A channel that matches nothing is passed over.
 */
#include "radiostatd/Population/Fills/NameTable.h"
#include "radiostatd/Population/Fills/Population.h"

namespace radiostatd {
namespace {

/// "eSCO" must stand before "SCO", with which it ends.
constexpr NamedField bluetoothRequests[] = {
    {"ACL", "MMBTCS_requestsACL"},
    {"eSCO", "MMBTCS_requestseSCO"},
    {"SCO", "MMBTCS_requestsSCO"},
    {"A2DP", "MMBTCS_requestsA2DP"},
    {"Sniff", "MMBTCS_requestsSniff"},
    {"Page Scan", "MMBTCS_requestsPageScan"},
    {"Inquity Scan", "MMBTCS_requestsInquiryScan"},
    {"Page", "MMBTCS_requestsPage"},
    {"Inquiry", "MMBTCS_requestsInquiry"},
    {"MSS", "MMBTCS_requestsMSS"},
    {"PARK", "MMBTCS_requestsPARK"},
    {"BLE", "MMBTCS_requestsBLE"},
    {"BLE Scan", "MMBTCS_requestsBLEScan"},
    {"Other", "MMBTCS_requestsOther"},
};

constexpr NamedField bluetoothCounters[] = {
    {"Antenna Requests", "MMBTCS_antennaRequests"},    {"Antenna Grants", "MMBTCS_antennaGrants"},
    {"WLAN Preempted", "MMBTCS_wlanPreempted"},        {"PSNULL exceeded", "MMBTCS_psnullExceeded"},
    {"High UCode Latency", "MMBTCS_highUcodeLatency"},
};

// Without a path the rows are stored in the statistics message itself. The subgroups are matched
// exactly, unlike those of the states below.
constexpr NameTable bluetoothTables[] = {
    {.subgroup = {Match::is, "Antenna Request Reason"}, .rows = bluetoothRequests},
    {.subgroup = {Match::is, "Counters"}, .rows = bluetoothCounters},
};

/// Both names are beginnings.
struct BluetoothState {
  // Compared with starts_with, so a subgroup such as "Antenna Ownership while on 2GHz" would match
  // "Antenna Ownership" too.
  std::string_view subgroup;
  std::string_view state;
  MessageKey field;
};

// Neither state of a pair begins with the other, so a state matches at most one row of its pair.
constexpr BluetoothState bluetoothStates[] = {
    {"TDM State", "On", "MMBTCS_tdmStateOn"},
    {"TDM State", "Off", "MMBTCS_tdmStateOff"},
    {"Enabled State", "On", "MMBTCS_enbledStateOn"},
    {"Enabled State", "Off", "MMBTCS_enbledStateOff"},
    {"Hybrid State", "On", "MMBTCS_hybridStateOn"},
    {"Hybrid State", "Off", "MMBTCS_hybridStateOff"},
    {"Antenna Ownership", "BT", "MMBTCS_antennaOwnership2BT"},
    {"Antenna Ownership", "Wlan", "MMBTCS_antennaOwnership2WLAN"},
};

// An LTE modem asks the radio to stop transmitting (blanking) with messages of type 4 and 7 of the wireless coexistence
// interface (WCI-2).
constexpr NamedField type4Requests[] = {
    {"Tx Blanking Requests", "LTECTB_type4BlankingCount"},
    {"Tx Resume Requests", "LTECTB_type4ResumeCount"},
};
// The channel names equal those of type 4. Only the subgroup tells the two apart, which is why
// each type has a table of its own.
constexpr NamedField type7Requests[] = {
    {"Tx Blanking Requests", "LTECTB_type7BlankingCount"},
    {"Tx Resume Requests", "LTECTB_type7ResumeCount"},
};
constexpr NameTable blankingTables[] = {
    {.subgroup = {Match::is, "Type 4 Requests"}, .match = Match::contains, .rows = type4Requests},
    {.subgroup = {Match::is, "Type 7 Requests"}, .match = Match::contains, .rows = type7Requests},
};

constexpr NamedField wci2WLANCounters[] = {
    {"WLAN Rx Pri assertions Duration", "LTEWCI2C_wlanRxPriTimeInMS"},
    {"WLAN Rx Pri assertions Count", "LTEWCI2C_wlanRxPriCount"},
    {"WLAN Timesharing Duration", "LTEWCI2C_timeSharingWLANTimeInMS"},
    {"WLAN Timesharking Count", "LTEWCI2C_timeSharingWLANIntervalCount"},
    {"WLAN Control frames Tx due to LTE", "LTEWCI2C_wlanProtectionFramesDueToLTECoexCount"},
};
// Reads the same two channels as type4Requests, but for the fields of another message.
constexpr NamedField wci2Type4Requests[] = {
    {"Tx Blanking Requests", "LTEWCI2C_type4HonouredCount"},
    {"Tx Resume Requests", "LTEWCI2C_type4DueToTimerExpiryCount"},
};
constexpr NamedField wci2PowerLimits[] = {
    {"Power Limit Request", "LTEWCI2C_lteTxPowerLimitCount"},
    {"Power Limit Dur", "LTEWCI2C_lteTxPowerLimitTimeInMS"},
};
constexpr NameTable wci2Tables[] = {
    {.subgroup = {Match::contains, "WLAN Specific Counters"}, .match = Match::contains, .rows = wci2WLANCounters},
    {.subgroup = {Match::is, "Type 4 Requests"}, .match = Match::contains, .rows = wci2Type4Requests},
};
// Names no subgroup, so the rows are told apart by channel name alone.
constexpr NameTable wci2PowerLimitTables[] = {{.match = Match::contains, .rows = wci2PowerLimits}};

// These names are searched for inside the channel's name, so the leading "Tx" matters: "Tx Reassoc
// Request" does not contain "Tx Assoc Request", and the two cannot be confused.
constexpr NamedField framesUnderLTELoad[] = {
    {"Tx Assoc Request", "LTECB_txassocreq"},      {"Tx Assoc Response", "LTECB_txassocrsp"},
    {"Rx Data Frames", "LTECB_rxframe"},           {"Tx RTS", "LTECB_txrts"},
    {"Tx Retransmissions", "LTECB_txretrans"},     {"Tx Reassoc Request", "LTECB_txreassocreq"},
    {"Tx Reassoc Response", "LTECB_txreassocrsp"}, {"Tx Deauth", "LTECB_txdeauth"},
    {"Tx Data Frames", "LTECB_txframe"},           {"CTS not Rxd in response to RTS", "LTECB_ctsnotrxafterrts"},
    {"Rx Retry bit set", "LTECB_rxrtry"},
};

// One set of rows serves three bins; the path picks the bin into which the counts go.
constexpr NameTable lteLoadTable(const char* subgroup, MessageKey bin) {
  return {.subgroup = {Match::contains, subgroup}, .path = {bin}, .match = Match::contains, .rows = framesUnderLTELoad};
}

// None of the three subgroup names contains another, so their order is free.
constexpr NameTable lteLoadTables[] = {
    lteLoadTable("Heavy LTE Frame Counters", "LTECC_heavyLTECoexBin"),
    lteLoadTable("Light LTE Frame Counters", "LTECC_lightLTECoexBin"),
    lteLoadTable("No LTE Frame Counters", "LTECC_noLTECoexBin"),
};

// Stores the time spent in a state whose name begins with "Blanking". A channel without such a
// state, or without any states, leaves the field untouched.
void storeBlankingTime(Message& message, NumberKey field, const SampledChannel& channel) {
  for (std::size_t state = 0; state < channel.states.size(); ++state) {
    if (channel.states[state].starts_with("Blanking")) message.set(field, channel.residencyInMilliseconds(state));
  }
}

}  // namespace

void populateBTCoexStats(Message& stats, Population& population) {
  for (const auto& channel : population.samples.channels()) {
    // Each channel is tried both as a counter and, below, by its states, with no need to know its
    // kind beforehand.
    storeByName(stats, channel, bluetoothTables);
    for (std::size_t state = 0; state < channel.states.size(); ++state) {
      for (const auto& row : bluetoothStates) {
        // Both beginnings must fit. The rows are all tried for each state, because "On" and "Off"
        // recur under several subgroups and only the pair decides.
        if (!channel.subgroup.starts_with(row.subgroup) || !channel.states[state].starts_with(row.state)) continue;
        // The submessage is edited only after a match, so a state that the driver does not report
        // leaves no empty entry.
        stats.edit(row.field).set("MMSM_stateChanges", channel.transitions(state));
        stats.edit(row.field).set("MMSM_stateDuration", channel.residencyInMilliseconds(state));
      }
    }
  }
}

void populateLTECoexTxBlanking(Message& blanking, Population& population) {
  for (const auto& channel : population.samples.channels()) {
    storeByName(blanking, channel, blankingTables);
    // The metric has one field for the time of both types, and the later channel wins.
    if (containsText(channel.subgroup, "Type 4 State") || containsText(channel.subgroup, "Type 7 State")) {
      storeBlankingTime(blanking, "LTECTB_type4BlankingTimeInMS", channel);
    }
  }
}

void populateLTEWCI2Counters(Message& counters, Population& population) {
  for (const auto& channel : population.samples.channels()) {
    storeByName(counters, channel, wci2Tables);
    storeByName(counters, channel, wci2PowerLimitTables);
    // Only the time of type 4 is read for this message, in contrast to populateLTECoexTxBlanking,
    // which takes type 7 as well.
    if (containsText(channel.subgroup, "Type 4 State"))
      storeBlankingTime(counters, "LTEWCI2C_type4HonouredTimeInMS", channel);
  }
}

void populateLTECoexCounters(Message& counters, Population& population) {
  // All values here are plain counters, so the whole sample set can be handed over without a loop
  // over states.
  storeByName(counters, population.samples, lteLoadTables);
}

}  // namespace radiostatd
