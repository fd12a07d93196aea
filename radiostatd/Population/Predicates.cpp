/*
 * Holds the fixed table of legend queries that decides which channels are known at all. Each row
 * pairs a pattern for the group with one for the subgroup, and a channel must match both; an empty
 * pattern accepts everything. The order of the rows is the order of the queries, and the flags
 * tell how a row is treated when it is asked again or finds nothing. `description()` turns a row
 * into the text that identifies it elsewhere, so the texts of a row serve both as filter and as
 * name.
 */
#include "radiostatd/Population/Predicates.h"

namespace radiostatd {
namespace {

using enum Predicate::Flags;

// This is a prefix, so it accepts "Interface en0" and also longer groups such as "Interface en0
// Peer 00:00:00:00:00:00". Rows that use it depend on their subgroup text to keep the selection
// small.
constexpr LegendQuery::Pattern infrastructure{.beginsWith = "Interface en"};
// Whatever this accepts, `infrastructure` accepts as well. A channel can therefore be selected by
// two rows, for instance a subgroup in such a group that begins with "Rx" and contains "CCA".
constexpr LegendQuery::Pattern infrastructureChip{.beginsWith = "Interface en", .contains = "Chip"};
// Both ends are fixed and the interface number between them is free. The data path counters of
// this group are split over two rows by a letter: "DataPath BE" contains "B" but no "V", so just
// one of the two selects it.
constexpr LegendQuery::Pattern accessPoint{.beginsWith = "Interface en", .endsWith = "Peer 00:00:00:00:00:00"};

/// A reply to a legend query has little room, so each row must select few channels.
constexpr Predicate allPredicates[] = {
    {{.is = "Fennel Metrics"}, {.is = "Fennel Snapshot"}},
    {{.is = "BT Coex"}, {}},
    {{.beginsWith = "Channel Switch: Slice"}, {}},
    {{.is = "Commander"}, {}},
    {{.is = "Controller"}, {.is = "Driver Availability"}},
    {accessPoint, {.beginsWith = "RSSI"}},
    {accessPoint, {.is = "TxCompletion Latency"}, mutates},
    {accessPoint, {.beginsWith = "TxCompletion Snapshot"}},
    {accessPoint, {.is = "Completions"}},
    {infrastructure, {.is = "Association Join Counters"}},
    {infrastructure, {.is = "Data Packets"}},
    {infrastructure, {.is = "Data Bytes"}},
    {infrastructure, {.is = "Data Path Stuck"}},
    {infrastructure, {.contains = "LQM"}},
    {infrastructure, {.contains = "Average"}},
    {infrastructure, {.beginsWith = "QBSS"}},
    {infrastructure, {.contains = "Phy Mode"}},
    {infrastructure, {.contains = "NSS"}},
    {infrastructure, {.beginsWith = "Manager Config"}},
    {{.is = "Interface fennel0"}, {.beginsWith = "Manager Config"}},
    {{.is = "Interface fennel0"}, {.is = "Fennel Schedule"}},
    {{.is = "Interface fennel0"}, {.is = "Data Packets"}},
    {{.is = "Interface fennel0"}, {.is = "Data Bytes"}},
    {{.is = "Interface fennel0"}, {.is = "Action Frames"}},
    {{.is = "Interface fennel0"}, {.is = "TxCompletion Latency"}, mutates},
    {{.beginsWith = "Countertaper API"}, {.is = "UpdateReport Calls"}},
    {{.is = "WLAN Power"}, {.beginsWith = "Phy Scan"}},
    {{.is = "WLAN Power"}, {.beginsWith = "Phy Activity"}},
    {{.is = "WLAN Power"}, {.beginsWith = "PM Awake"}},
    {accessPoint, {.beginsWith = "DataPath", .contains = "V"}, mutates},
    {accessPoint, {.beginsWith = "DataPath", .contains = "B"}, mutates},
    {{.is = "Chip"}, {.is = "Tx Counters"}},
    {{.is = "Chip"}, {.is = "Bytes Transferred"}},
    {{.is = "Chip"}, {.is = "dot11 MIB Counters"}},
    {{.is = "Chip"}, {.beginsWith = "Rx"}},
    {{.is = "Chip"}, {.contains = "WPA2"}},
    {infrastructureChip, {.beginsWith = "Chip"}},
    {infrastructureChip, {.beginsWith = "Tx"}},
    {infrastructureChip, {.beginsWith = "Rx"}},
    {infrastructure, {.is = "OFDM Desense"}},
    {infrastructure, {.is = "Noise Floor"}},
    {infrastructure, {.contains = "CCA"}},
    {{.beginsWith = "Interface ap"}, {.is = "TxCompletion Latency"}, mutates | rare},
    {{.beginsWith = "Interface ap"}, {.beginsWith = "Manager Config"}, rare},
    {{.beginsWith = "Interface ap"}, {.is = "Data Packets"}, rare},
    {{.beginsWith = "Interface ap"}, {.is = "Data Bytes"}, rare},
    {{.beginsWith = "BT LE Connection Stats Slice"}, {}},
    {{.is = "AMPDU"}, {.is = "Tx MPDU in AMPDU Usage"}, mutates},
    {{.is = "AMPDU"}, {.is = "Rx MPDU in AMPDU Usage"}, mutates},
    {{.is = "AMPDU"}, {.is = "Tx MPDU in SU AMPDU Usage"}, mutates},
    {{.is = "AMPDU"}, {.is = "Rx MPDU in SU AMPDU Usage"}, mutates},
    {{.is = "AMPDU"}, {.is = "Tx MPDU in OFDMA AMPDU Usage"}, mutates},
    {{.is = "AMPDU"}, {.is = "Rx MPDU in OFDMA AMPDU Usage"}, mutates},
    {{.is = "AMPDU"}, {.is = "Tx MPDU in MU-MIMO AMPDU Usage"}, mutates},
    {{.is = "AMPDU"}, {.is = "Rx MPDU in MU-MIMO AMPDU Usage"}, mutates},
    {{.is = "Rate"}, {.is = "Rx MCS Success"}, mutates},
    {{.is = "Rate"}, {.is = "Tx MCS Success"}, mutates},
    {{.is = "Rate"}, {.is = "Rx VHT Success"}, mutates},
    {{.is = "Rate"}, {.is = "Tx VHT Success"}, mutates},
    {{.is = "Rate"}, {.is = "Rx HE Success"}, mutates},
    {{.is = "Rate"}, {.is = "Tx HE Success"}, mutates},
    {{.beginsWith = "Rx MPDU Lost Slice"}, {.is = "Counters"}},
    {{.beginsWith = "Rx MPDU WME Slice"}, {.is = "Counters"}},
    {{.beginsWith = "Tx MPDU WME Slice"}, {.is = "Counters"}},
    {{.beginsWith = "Slice"}, {.contains = "Count Per Scan Type - since LinkUp"}, mutates},
    {{.beginsWith = "Slice"}, {.contains = "Dur   Per Scan Type - since LinkUp"}, mutates},
    {{.beginsWith = "Slice"}, {.contains = "Count Per Scan Mode"}},
    {{.beginsWith = "Slice 0"}, {.beginsWith = "Rx", .endsWith = "Counters"}},
    {{.beginsWith = "Slice 1"}, {.beginsWith = "Rx", .endsWith = "Counters"}},
    {{.beginsWith = "Slice 0"}, {.beginsWith = "Tx", .endsWith = "Counters"}},
    {{.beginsWith = "Slice 1"}, {.beginsWith = "Tx", .endsWith = "Counters"}},
    {{.beginsWith = "Slice"}, {.endsWith = "OFDMA RU Counters"}},
    {{.beginsWith = "Slice"}, {.is = "OMI Counters"}},
    {{.beginsWith = "Slice Frames: slice"}, {.contains = "Control Frame Counters"}},
    {{.beginsWith = "Slice Frames: slice"}, {.contains = "Data Frame Counters"}},
    {{.is = "Chip Frames"}, {.beginsWith = "Tx", .endsWith = "Counters"}},
    {{.beginsWith = "Slice"}, {.contains = "MIB"}},
    {{.beginsWith = "TDM Slice"}, {.is = "TDM Counters"}},
    {{.beginsWith = "TVPM"}, {}},
    {{.beginsWith = "RC", .contains = "Coex"}, {}},
    {{.beginsWith = "TX STATUS"}, {.is = "TX Backoff Stuck"}, mutates | rare},
    {{.beginsWith = "WiFi Quality Score Slice"}, {.is = "Counters"}},
};

}  // namespace

// The row for the group "Commander" gives "G: ,,,Commander g: ,,,": unset texts stay empty but
// keep their commas, and `is` comes last. Editing a text changes the name, so entries stored under
// the old one no longer belong to the row. The flags are left out, so two rows that differ only in
// flags would share a name.
std::string Predicate::description() const {
  return fmt::format("G: {} g: {}", group.description(), subgroup.description());
}

// The span refers to a constant array that lives as long as the process, so callers may keep it.
// Adding, removing or moving rows shifts the indices, and the tests rely on 82 rows with BT Coex
// at index 1.
std::span<const Predicate> predicates() { return allPredicates; }

}  // namespace radiostatd
