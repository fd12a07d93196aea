/*
 * Copies the nonzero counters of the chip and of its slices into an association message. Constant
 * tables pair a subgroup and its channel names with message fields, and one set of tables serves
 * the chip and each slice alike. The populate function goes through the sample set once, sending a
 * channel to the chip's message or to that of its slice. It then appends the slices by number and
 * has the Bluetooth statistics filled in.
 */
#include "radiostatd/Population/Fills/NameTable.h"
#include "radiostatd/Population/Fills/Population.h"

namespace radiostatd {
namespace {

// In these tables the driver's name stands on the left and the message field on the right. The
// left text is compared with channel names at run time, so even an odd spelling must stay as the
// driver has it.
constexpr NamedField chipTx[] = {
    {"Tx Bytes", "TELEMCCT_txbyte"},
    {"Tx Data Frames", "TELEMCCT_txframe"},
    {"Tx Retransmissions", "TELEMCCT_txretrans"},
    {"Tx Data Errors", "TELEMCCT_txerror"},
    {"Tx Data Runt", "TELEMCCT_txrunt"},
    {"Tx Management Frames", "TELEMCCT_txctl"},
    {"Tx Status Error", "TELEMCCT_txserr"},
    {"Tx No Buffer Error", "TELEMCCT_txnobuf"},
};

constexpr NamedField chipRx[] = {
    {"Rx Bytes", "TELEMCCR_rxbyte"},
    {"Rx Data Frames", "TELEMCCR_rxframe"},
    {"Rx Data Errors", "TELEMCCR_rxerror"},
    {"Rx Management Frames", "TELEMCCR_rxctl"},
    {"Rx Out Of Buffers", "TELEMCCR_rxnobuf"},
    {"Rx Retry bit set", "TELEMCCR_rxrtry"},
    {"Rx Non Data", "TELEMCCR_rxnondata"},
    {"Rx Bad DS", "TELEMCCR_rxbadds"},
    {"Rx Control Or Mgmt", "TELEMCCR_rxbadcm"},
    {"Rx Fragmentation Error", "TELEMCCR_rxfragerr"},
    {"Rx Runt", "TELEMCCR_rxrunt"},
    {"Rx Giant", "TELEMCCR_rxgiant"},
    {"Rx No SCB", "TELEMCCR_rxnoscb"},
    {"Rx Invalid Frame", "TELEMCCR_rxbadproto"},
    {"Rx Bad SA MAC", "TELEMCCR_rxbadsrcmac"},
    {"Rx Bad DA MAC", "TELEMCCR_rxbadda"},
    {"Rx Filtered Out Frames", "TELEMCCR_rxfilter"},
};

// Used for two subgroups, "WPA2 Counters" and "WPA2 Multicast Counters". The path in
// chipCounterTables keeps their values apart.
constexpr NamedField chipWPA2[] = {
    {"TKIP Local MIC Failures", "TELEMWPA2C_tkipmicfaill"},
    {"TKIP Counter Measures Invoked", "TELEMWPA2C_tkipcntrmsr"},
    {"TKIP Replays", "TELEMWPA2C_tkipreplay"},
    {"CCMP Format Errors", "TELEMWPA2C_ccmpfmterr"},
    {"CCMP Replays", "TELEMWPA2C_ccmpreplay"},
    {"CCMP Decrypt Errors", "TELEMWPA2C_ccmpundec"},
    {"4-way Handshake Failures", "TELEMWPA2C_fourwayfail"},
    {"WEP ICV Error Count", "TELEMWPA2C_wepicverr"},
    {"Decrypt Success Count", "TELEMWPA2C_decsuccess"},
    {"TKIP ICV Error Count", "TELEMWPA2C_tkipicverr"},
    {"WEP Excluded Count", "TELEMWPA2C_wepexcluded"},
};

constexpr NamedField chipRxMAC[] = {
    {"Rx Data Frame matching RA", "TELEMMCR_rxdfrmucastmbss"},
    {"Rx Management Frame matching RA", "TELEMMCR_rxmfrmucastmbss"},
    {"Rx Control Frame matching RA", "TELEMMCR_rxcfrmucast"},
    {"Rx Data Frame other RA", "TELEMMCR_rxdfrmocast"},
    {"Rx Management Frame other RA", "TELEMMCR_rxmfrmocast"},
    {"Rx Control Frame other RA", "TELEMMCR_rxcfrmocast"},
    {"Rx Data Frame Multicast", "TELEMMCR_rxdfrmmcast"},
    {"Rx Management Frame Multicast", "TELEMMCR_rxmfrmmcast"},
    {"Rx Control Frame Multicast", "TELEMMCR_rxcfrmmcast"},
    {"Rx RTS to MAC", "TELEMMCR_rxrtsucast"},
    {"Rx CTS to MAC", "TELEMMCR_rxctsucast"},
    {"Rx ACK to MAC", "TELEMMCR_rxackucast"},
    {"Rx RTS to Other", "TELEMMCR_rxrtsocast"},
    {"Rx CTS to Other", "TELEMMCR_rxctsocast"},
};

// "Rx Good PLCP" counts no error but belongs to the same subgroup, so the sum of these fields is
// not a number of errors.
constexpr NamedField chipRxErrors[] = {
    {"Rx Frame Too Long", "TELEMMCRE_rxfrmtoolong"},
    {"Rx Frame Too Short", "TELEMMCRE_rxfrmtooshrt"},
    {"Rx Invalid MAC Hdr", "TELEMMCRE_rxinvmachdr"},
    {"Rx Bad FCS", "TELEMMCRE_rxbadfcs"},
    {"Rx Bad PLCP", "TELEMMCRE_rxbadplcp"},
    {"Rx CRC Glitch", "TELEMMCRE_rxcrsglitch"},
    {"Rx Good PLCP", "TELEMMCRE_rxstrt"},
};

constexpr NamedField chipRxPHYErrors[] = {
    {"Rx RF Disabled", "TELEMRPE_rfdisable"},
    {"Rx bphy Rx Glitch", "TELEMRPE_bphyRxcrsglitch"},
    {"Rx bphy Bad PLCP", "TELEMRPE_bphyBadplcp"},
};

// The chip counts these frames in both directions. Each channel's name begins with "Tx" or "Rx", as its subgroup's
// does.
constexpr NamedField managementFrames[] = {
    {"Assoc Request", "TELEMMF_assocRequest"},
    {"Assoc Response", "TELEMMF_assocResponse"},
    {"Reassoc Request", "TELEMMF_reassocRequest"},
    {"Reassoc Response", "TELEMMF_reassocResponse"},
    {"Probe Request", "TELEMMF_probeRequest"},
    {"Probe Response", "TELEMMF_probeResponse"},
    {"Dissassoc", "TELEMMF_disassoc"},
    {"Auth", "TELEMMF_auth"},
    {"Deauth", "TELEMMF_deauth"},
    {"Action", "TELEMMF_action"},
    {"Beacon", "TELEMMF_beacon"},
};
// "Block Ack" must stand before "Ack", with which it ends, or its count could land in the wrong
// field.
constexpr NamedField controlFrames[] = {
    {"Block Ack Request", "TELEMCF_blockAckRequest"},
    {"Block Ack", "TELEMCF_blockAck"},
    {"PS Poll", "TELEMCF_psPoll"},
    {"RTS", "TELEMCF_rts"},
    {"CTS", "TELEMCF_cts"},
    {"Ack", "TELEMCF_ack"},
};
// The same order matters here, since "QOS NULL" ends with "NULL".
constexpr NamedField nullFrames[] = {{"QOS NULL", "TELEMDF_qoSnull"}, {"NULL", "TELEMDF_null"}};

// The path has one step, so the rows land in a submessage directly beneath the chip counters.
constexpr NameTable chipTable(const char* subgroup, std::span<const NamedField> rows, MessageKey field) {
  return {.subgroup = {Match::is, subgroup}, .path = {field}, .rows = rows};
}

// The path has two steps. A beacon count from "Rx Management Frame Counters" goes to
// MMCC_frameCounters, then MMFCS_rxManagement, then TELEMMF_beacon.
constexpr NameTable frameTable(const char* subgroup, std::span<const NamedField> rows, MessageKey field) {
  return {.subgroup = {Match::is, subgroup}, .path = {MessageKey{"MMCC_frameCounters"}, field}, .rows = rows};
}

// The frame rows name no direction, so for them the subgroup alone decides between the Tx and the
// Rx field.
constexpr NameTable chipCounterTables[] = {
    chipTable("Tx Counters", chipTx, "MMCC_txGeneralStats"),
    chipTable("Rx Counters", chipRx, "MMCC_rxGeneralStats"),
    chipTable("WPA2 Counters", chipWPA2, "MMCC_ucastWPA2Counters"),
    chipTable("WPA2 Multicast Counters", chipWPA2, "MMCC_mcastWPA2Counters"),
    chipTable("Rx MAC Counters", chipRxMAC, "MMCC_rxMACCounterStats"),
    chipTable("Rx Error Counters", chipRxErrors, "MMCC_rxMACErrorStats"),
    chipTable("Rx Phy Error Counters", chipRxPHYErrors, "MMCC_rxPhyErrors"),
    frameTable("Tx Management Frame Counters", managementFrames, "MMFCS_txManagement"),
    frameTable("Rx Management Frame Counters", managementFrames, "MMFCS_rxManagement"),
    frameTable("Tx Control Frame Counters", controlFrames, "MMFCS_txControl"),
    frameTable("Rx Control Frame Counters", controlFrames, "MMFCS_rxControl"),
    frameTable("Tx Data Frame Counters", nullFrames, "MMFCS_txData"),
    frameTable("Rx Data Frame Counters", nullFrames, "MMFCS_rxData"),
};

}  // namespace

void populateOneStatsAssociationInfo(Message& info, Population& population) {
  constexpr std::string_view slicePrefix = "Slice Frames: slice  ";
  // Takes a copy of the name, which therefore does not depend on how long the group lives. The
  // loop looks for it anywhere in a channel's group name.
  const auto chipGroup = population.interfaceGroup(" Chip").name();
  // The keys are views into the group names of the sample set, which outlives this map.
  std::map<std::string_view, Message> slices;
  for (const auto& channel : population.samples.channels()) {
    // A zero is not stored, so its field stays absent. A slice whose counters are all zero gets no
    // message.
    if (channel.simpleValue() == 0) continue;
    // The driver keeps the WPA2 counters for the whole chip, not for an interface.
    if (containsText(channel.group, chipGroup) || (channel.group == "Chip" && containsText(channel.subgroup, "WPA2"))) {
      storeByName(info.edit("MMOSAI_chipCounters"), channel, chipCounterTables);
    } else if (channel.group.starts_with(slicePrefix)) {
      // "Slice Frames: slice  1" leaves "1". Both blanks before the number belong to the prefix.
      const auto number = std::string_view{channel.group}.substr(slicePrefix.size());
      // The first channel of a slice creates its message, and later ones find that message again.
      storeByName(slices.try_emplace(number, RecordKey{"MMCC"}).first->second, channel, chipCounterTables);
    }
  }
  // Extracting an absent key gives an empty node, which ends the loop. Slices are thus appended as
  // 0, 1 and so on up to the first number without a message. Counting also gives numeric order,
  // where the map's text order would put "10" before "2".
  for (std::size_t number = 0; auto slice = slices.extract(std::to_string(number)); ++number) {
    info.append("MMOSAI_chipCountersPerSlices", std::move(slice.mapped()));
  }
  // Goes over the samples by itself, so the test for zero above does not apply to it.
  populateBTCoexStats(info.edit("MMOSAI_btCoexStats"), population);
}

}  // namespace radiostatd
