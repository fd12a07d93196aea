/*
 * Fills four messages, for high efficiency, WiFi link, LPRX and RxET statistics, by matching the
 * names of sampled channels against tables. The tables are tried in order by storeByName, and the
 * first matching row decides the field. The four functions differ in how they narrow the channels:
 * the first offers the whole sample set, the second picks by group, and the last two share
 * storeFirmwareCounters, which also tests the end of the channel's name.
 */
#include "radiostatd/Population/Fills/NameTable.h"
#include "radiostatd/Population/Fills/Population.h"

namespace radiostatd {
namespace {

/// HE, high efficiency, is 802.11ax. The sizes of resource units are appended in the order of their channels.
constexpr NamedField highEfficiencyCounters[] = {
    {"Rx Trigger with My AID", "TELEMHES_heRxtrigMyaid"},
    {"Rx Trigger Basic", "TELEMHES_heRxtrigBasic"},
    {"Rx Trigger MU-RTS", "TELEMHES_heRxtrigMurts"},
    {"Tx Null AMPDU in Rsp to BSRP", "TELEMHES_heRxtrigBsrp"},
    {"Rx Trigger BFM Count", "TELEMHES_heRxtrigBfmCnt"},
    {"Rx Trigger MU BAR", "TELEMHES_heRxtrigMubar"},
    {"Rx MU PPDU", "TELEMHES_heRxhemuppduCnt"},
    {"Tx TBPPDU", "TELEMHES_heTxtbppdu"},
    {"Rx SU PPDU", "TELEMHES_heRxhesuppduCnt"},
    {"Tx Null AMPDU in Rsp to Basic Trig", "TELEMHES_heNullZeroAgg"},
    {"Rx RU size 26", "TELEMHES_rxherus"},
    {"Rx RU size 52", "TELEMHES_rxherus"},
    {"Rx RU size 106", "TELEMHES_rxherus"},
    {"Rx RU size 242", "TELEMHES_rxherus"},
    {"Rx RU size 484", "TELEMHES_rxherus"},
    {"Rx RU size 996", "TELEMHES_rxherus"},
    {"Tx RU size 26", "TELEMHES_txherus"},
    {"Tx RU size 52", "TELEMHES_txherus"},
    {"Tx RU size 106", "TELEMHES_txherus"},
    {"Tx RU size 242", "TELEMHES_txherus"},
    {"Tx RU size 484", "TELEMHES_txherus"},
    {"Tx RU size 996", "TELEMHES_txherus"},
    {"Tx Null TBPPDU", "TELEMHES_heTbppduNdlimCnt"},
    {"Color miss Count", "TELEMHES_heColormissCnt"},
};

// Several requests come in pairs, one row for the change asked for and one, with an Ack field, for
// the same request sent successfully.
constexpr NamedField highEfficiencyOMI[] = {
    {"Total number of OMIs scheduled", "TELEMOMIC_heOmitxSched"},
    {"OMI Tx Success", "TELEMOMIC_heOmitxSuccess"},
    {"OMI retries as TxDone not set", "TELEMOMIC_heOmitxRetries"},
    {"Accumulated duration of OMI completion time(ms)", "TELEMOMIC_heOmitxDur"},
    {"UL MU enable/disable change request", "TELEMOMIC_heOmitxUlmucfg"},
    {"UL MU enable/disable request txed successfully", "TELEMOMIC_heOmitxUlmucfgAck"},
    {"Tx NSTS change request", "TELEMOMIC_heOmitxTxnsts"},
    {"Tx NSTS change request txed successfully", "TELEMOMIC_heOmitxTxnstsAck"},
    {"DL MU-MIMO Resound recommendation change req", "TELEMOMIC_heOmitxDlmursdrec"},
    {"DL MU-MIMO Resound recommendation request txed successfully", "TELEMOMIC_heOmitxDlmursdrecAck"},
};

// Neither table tests the group or subgroup, so channel names alone decide. The second table's
// path puts its numbers into the sub-message TELEMHES_omicntrs, which is edited only once a row
// has matched.
constexpr NameTable highEfficiencyTables[] = {
    {.rows = highEfficiencyCounters},
    {.path = {MessageKey{"TELEMHES_omicntrs"}}, .rows = highEfficiencyOMI},
};

constexpr NamedField linkBytes[] = {{"Tx Bytes", "S_txbytes"}, {"Rx Bytes", "S_rxbytes"}};
constexpr NamedField linkLatency[] = {{"Expected Peak Latency", "S_avgLatencyTx"}};
// Names are compared by their endings, so the excluded texts keep similar channels apart.
// "Effective Link Rate" also ends in "Link Rate", but the word "Effective" rules that row out and
// the search goes on to the next row. The run of spaces in "PM Associated   Dur" is part of the
// text compared.
constexpr NamedField linkGauges[] = {
    {"LQM RSSI value", "S_avgRssi"},
    {"PM Associated   Dur", "S_powerSaveDur"},
    {"Link Rate", "S_linkRateMbps", {"Effective", "Data"}},
    {"Effective Link Rate", "S_effectiveLinkRateMpbs"},
    {"Interface Avgerage CCA", "S_averageCCA"},
};
// These rows are matched anywhere in the name. "Effective Data Transfer Rate" contains the first
// row's text too, and without the exclusion it would be stored in the first field.
constexpr NamedField transferRates[] = {
    {"Data Transfer Rate", "S_dataTransferRateMpbs", {"Effective"}},
    {"Effective Data Transfer Rate", "S_effectiveDataTransferRateMpbs"},
};
constexpr NameTable linkTables[] = {
    {.group = {Match::contains, "Chip"}, .rows = linkBytes},
    {.group = {Match::contains, "Interface"}, .rows = linkLatency},
    {.rows = linkGauges},
    {.match = Match::contains, .rows = transferRates},
};

/// LPRX is the low-power receiver.
constexpr NamedField lowPowerReceiver[] = {
    {"PHY Search Duration", "LS_phySearchDuration"},
    {"PHY Search Count", "LS_phySearchCount"},
    {"PHY Active Duration", "LS_phyActiveDuration"},
    {"PHY Active Count", "LS_phyActiveCount"},
    {"Enter Count", "LS_lprxEnterCnt"},
    {"Exit Count", "LS_lprxExitCntd"},
};

/// RxET is the early termination of a reception that is meant for another station.
constexpr NamedField earlyTermination[] = {{"RxET Duration", "RS_retDuration"}, {"Total Rx Duration", "RS_rxDuration"}};

// Takes channels whose group contains the given text and whose name ends in "FW counters". Because
// that ending is shared, the rows are searched for inside the name and not at its end. A channel
// that is not of the simple format is also logged as unmatched, since storeByName returns false
// for it as well.
void storeFirmwareCounters(Message& stats, const Population& population, std::string_view group,
                           std::span<const NamedField> rows) {
  const NameTable tables[] = {{.match = Match::contains, .rows = rows}};
  for (const auto& channel : population.samples.channels()) {
    if (!containsText(channel.group, group) || !channel.name.ends_with("FW counters")) continue;
    if (!storeByName(stats, channel, tables)) {
      logger.logDebug("{}/{} channelName did not match: {}", group, stats.key(), channel.name);
    }
  }
}

}  // namespace

void populateHEStats(Message& stats, Population& population) {
  storeByName(stats, population.samples, highEfficiencyTables);
}

// The "WLAN Power" groups are let in besides the interface's own, as their names need not contain
// the interface name.
void populateWifiStats(Message& stats, Population& population) {
  for (const auto& channel : population.samples.channels()) {
    if (containsText(channel.group, population.interfaceName) || containsText(channel.group, "WLAN Power")) {
      storeByName(stats, channel, linkTables);
    }
  }
}

void populateLprxStats(Message& stats, Population& population) {
  storeFirmwareCounters(stats, population, "LPRX", lowPowerReceiver);
}

void populateRetStats(Message& stats, Population& population) {
  storeFirmwareCounters(stats, population, "RxET", earlyTermination);
}

}  // namespace radiostatd
