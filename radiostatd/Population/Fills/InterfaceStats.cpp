/*
 * Fills the statistics message of one infrastructure interface. Constant tables pair message
 * fields with channels, and fill applies them to a channel group. The interface's own group
 * supplies the association counters and the general rows, a second group with the suffix " Chip"
 * supplies the chip's traffic, and a peer entry is appended last. Missing groups and subgroups do
 * not stop the work, so a partly filled message is a normal result.
 */
#include "radiostatd/Population/Fills/Population.h"
#include "radiostatd/Population/Fills/TrafficChannels.h"

namespace radiostatd {
namespace {

// The rows name no subgroup, because the caller passes fill the one it found. The second text is a
// lookup key and not a label, so tidying its spelling changes which channel is looked for.
constexpr Fill associationCounters[] = {
    {"NWAA_authSuccess", "Auth Success"},
    {"NWAA_authFailed", "Auth Failed"},
    {"NWAA_assocSuccess", "Assoc Success"},
    {"NWAA_assocFailed", "Assoc Failed"},
    {"NWAA_reassocSuccess", "Reassoc Success"},
    {"NWAA_reassocFailed", "Reassoc Failed"},
    {"NWAA_linkChanged", "Link Changed"},
    {"NWAA_roamSuccess", "Roam Success"},
    {"NWAA_roamFailed", "Roam Failed"},
    {"NWAA_assocDoneSuccess", "Assoc Done Success"},
    {"NWAA_assocDoneFailed", "Assoc Done Failed"},
    {"NWAA_assocReady", "Assoc Ready"},
    {"NWAA_ssidChanged", "SSID Changed"},
    {"NWAA_bssidChanged", "BSSID Changed"},
    {"NWAA_deauthReceived", "Deauth Received"},
    {"NWAA_disassocReceived", "Dissasoc Received"},
    {"NWAA_decryptError", "Decrypt Error"},
    {"NWAA_pruned", "Pruned"},
    {"NWAA_supplicant", "Supplicant"},
    {"NWAA_macAddrChanged", "MAC Addr Changed"},
    {"NWAA_rssiChanged", "RSSI Changed"},
    {"NWAA_homeChanQualChanged", "Home Channel Qual Changed"},
    {"NWAA_chanSwitchEvent", "Channel Switch Event"},
    {"NWAA_roamPrep", "Roam Prep"},
    {"NWAA_roamScanStart", "Roam Scan Start"},
    {"NWAA_roamScanEnd", "Roam Scan End"},
    {"NWAA_scanResults", "Scan Results"},
    {"NWAA_scanSummary", "Scan Summary"},
    {"NWAA_scanDone", "Scan Done"},
    {"NWAA_scanInternalDone", "Scan Internal Done"},
    {"NWAA_bssDisallowEvent", "BSS Disallow Event"},
    {"NWAA_slowWiFiSymptom", "Slow WiFi Symptom"},
    {"NWAA_dpsSymptom", "DPS Symptom"},
    {"NWAA_ruinlogTrig", "Ruinlog Triggered"},
    {"NWAA_rc1Stats", "RC1 Stats"},
    {"NWAA_rc2Stats", "RC2 Stats"},
    {"NWAA_escoTrafficInd", "ESCO Traffic Indication"},
};

constexpr Fill infrastructureInterface[] = {
    {"NWAIS_enabled", {"Manager Config", "Enabled"}, Fill::ifSubgroup},
    {"NWAIS_enableStates", {"Manager Config", "Enabled State"}, Fill::ifSubgroup},
    traffic("NWAIS_bytes", "Data Bytes", trafficChannels::bytes),
    traffic("NWAIS_packets", "Data Packets", trafficChannels::packets),
    {"NWAIS_phymodes", {"Phy Mode", "PhyMode State"}, Fill::ifSubgroup},
    {"NWAIS_nss", {"NSS", "NSS State"}, Fill::ifSubgroup},
    {"NWAIS_consecutivedps", {"Data Path Stuck", "Consecutive DPS Detected"}, Fill::ifSubgroup},
    {"NWAIS_dps", {"Data Path Stuck", "DPS Detected"}, Fill::ifSubgroup},
};

// Targets the same two field keys as the data rows of infrastructureInterface, but reads receive
// and transmit from separate subgroups. Swapping the two fill calls below would change the order
// in which these keys are written.
constexpr Fill infrastructureChipTraffic[] = {
    traffic("NWAIS_packets", "Rx Data Frame Counters", trafficChannels::rxChipFrames),
    traffic("NWAIS_bytes", "Rx Data Byte Counters", trafficChannels::rxChipBytes),
    traffic("NWAIS_packets", "Tx Data Frame Counters", trafficChannels::txChipFrames),
    traffic("NWAIS_bytes", "Tx Data Byte Counters", trafficChannels::txChipBytes),
};

// The subgroup's real name may have more text around the usual one, so it is searched for by
// content. If nothing is found, the usual name stands in, which gives expect a name to check. The
// sub-message is edited only after that check, so an absent subgroup leaves NWAIS_assoc untouched.
void populateAssociationCounters(Message& interface, const ChannelGroup& group) {
  constexpr std::string_view usualName = "Association Join Counters";
  const auto subgroup = group.subgroupContaining(usualName).value_or(usualName);
  if (group.expect(subgroup)) fill(interface.edit("NWAIS_assoc"), group, subgroup, associationCounters);
}

}  // namespace

void populateNWActivityInterfaceStats(Message& interface, Population& population) {
  const auto group = population.interfaceGroup();
  interface.set("NWAIS_role", population.interfaceName);
  populateAssociationCounters(interface, group);

  if (!group.subgroup("Manager Config")) logger.logError("Infra hasn't been enabled yet, rescan needed, continuing");
  for (const auto* subgroup : {"Data Bytes", "Data Packets"}) {
    if (!group.subgroup(subgroup)) logger.logError("Infra Missing {} subgroup, continuing", subgroup);
  }
  fill(interface, group, infrastructureInterface);

  const auto chip = population.interfaceGroup(" Chip");
  if (!chip) logger.logError("Infra Missing {} group, continuing", chip.name());
  fill(interface, chip, infrastructureChipTraffic);

  // The entry is appended before the call runs, so it exists whatever the peer code finds.
  populateNWActivityPeerStats(interface.append("NWAIS_peers"), population);
}

}  // namespace radiostatd
