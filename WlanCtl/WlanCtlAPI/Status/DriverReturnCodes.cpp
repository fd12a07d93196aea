#include <algorithm>
#include <cstdint>
#include <iterator>

#include "WlanCtl/Morvane80211Status.h"

namespace wlanctl {
namespace {

struct DriverReturnCode {
  std::uint32_t code;
  std::int32_t errorNumber;
  const char* text;
};

constexpr DriverReturnCode driverReturnCodes[] = {
    {0xE0822801, 45, "Should Not On Thread"},
    {0xE0822802, 45, "Not In Gate"},
    {0xE0823801, 54, "Driver Watchdog"},
    {0xE0822803, 35, "Driver Booted"},
    {0xE0822804, 35, "Data Path Stuck"},
    {0xE0822806, 35, "Slow WiFi"},
    {0xE0822805, 35, "Interface Post Message Failure"},
    {0xE082280B, 35, "Configure Report Failure"},
    {0xE082280C, 35, "Update Report Failure"},
    {0xE0821801, 58, "Driver Shutdown Pending"},
    {0xE0821802, 61, "Driver Uninitialized"},
    {0xE0821803, 51, "Driver Core Initializing"},
    {0xE0821804, 82, "Driver Core Power Off"},
    {0xE0821805, 78, "Driver Core is Powering Off"},
    {0xE0823802, 54, "Driver WD Running"},
    {0xE0823803, 53, "Driver Watchdog Triggered"},
    {0xE0823804, 57, "Driver Watchdog Failed"},
    {0xE0823805, 35, "Logsnare without WD"},
    {0xE0823806, 54, "Firmware Trap"},
    {0xE0820401, 5, "operation failed"},
    {0xE0820402, 60, "operation timed out"},
    {0xE0820403, 51, "failed due to no matching network found"},
    {0xE0820404, 5, "operation was aborted"},
    {0xE0820405, 5, "protocol failure: packet not ack"},
    {0xE0820406, 5, "AUTH or ASSOC packet was unsolicited"},
    {0xE0820407, 5, "attempt to assoc to an auto auth configuration"},
    {0xE0820408, 5, "scan results are incomplete"},
    {0xE0820409, 5, "scan aborted by another scan"},
    {0xE082040A, 5, "scan aborted due to assoc in progress"},
    {0xE082040B, 5, "802.11h quiet period started"},
    {0xE082040C, 5, "user disabled scanning"},
    {0xE082040D, 5, "no allowable channels to scan"},
    {0xE082040E, 5, "scan aborted due to CCX fast roam"},
    {0xE082040F, 5, "abort channel select"},
    {0xE0820441, 6, "Family No Scan Manager"},
    {0xE0820442, 16, "Family Scan Busy"},
    {0xE0820443, 16, "Family Scan Wrong Op Mode"},
    {0xE0820444, 5, "Family Scan Request Not Existed"},
    {0xE0820445, 16, "Family Scan In Progress"},
    {0xE0820446, 5, "Family Last Scan Result"},
    {0xE0820457, 16, "Driver Blocked Scan"},
    {0xE0820459, 16, "Fault Reporter Block Scan"},
    {0xE0820458, 16, "Driver Proximity Interface Refuse Scan"},
    {0xE082045A, 5, "Scan result was tx blanked"},
    {0xE082045B, 51, "network found but filtered out by roam score logic"},
    {0xE0822401, 16, "Driver Join Busy"},
    {0xE0822402, 5, "No Such Network"},
    {0xE0822403, 45, "Driver Not Associated"},
    {0xE0822404, 16, "AP requires retry"},
    {0xE0822405, 16, "Fault Reporter Block Join"},
    {0xE0822406, 35, "Join Timeout"},
    {0xE0822407, 35, "Join Abort"},
    {0xE0821401, 5, "MbufRelease"},
    {0xE0823400, 5, "Encryption Mismatch"},
    {0xE0823401, 5, "AP Uses BCast BSSID"},
    {0xE0823402, 5, "MAC Deny List"},
    {0xE0823403, 5, "Not in MAC Allow List"},
    {0xE0823404, 5, "AP Not Allowed Due to Regulatory Restrictions"},
    {0xE0823405, 5, "AP STA mismatch on STA locale spectrum management"},
    {0xE0823406, 5, "AP on Radar Channel of STA"},
    {0xE0823407, 5, "No Support for AP RSN"},
    {0xE0823408, 5, "No Common Rates"},
    {0xE0823409, 5, "STA lacks basic rates"},
    {0xE082340A, 5, "Cipher Not Supported"},
    {0xE082340B, 5, "AP is known as STA"},
    {0xE082340C, 5, "AP is known as WDS Peer"},
    {0xE082340D, 5, "QBSS load AAC too low"},
    {0xE082340E, 5, "Home AP"},
    {0xE0820C00, 5, "Initial Association"},
    {0xE0820C01, 5, "Low RSSI"},
    {0xE0820C02, 5, "Deauth Indication"},
    {0xE0820C03, 5, "Dissasoc Indication"},
    {0xE0820C04, 5, "Beacons Lost"},
    {0xE0820C05, 5, "Fast Roam Failure"},
    {0xE0820C06, 5, "Directed by AP"},
    {0xE0820C07, 5, "TSPEC Rejection"},
    {0xE0820C08, 5, "Found better AP"},
    {0xE0820C09, 5, "Min TX rate too long"},
    {0xE0820C0A, 5, "STA hears AP, AP cant hear STA"},
    {0xE0820C0B, 5, "BSS transition request by AP"},
    {0xE0820C0C, 5, "Low Rssi and Channel Usage"},
    {0xE0820C0D, 5, "Radar Detected by Sta"},
    {0xE0820C0E, 5, "CSA request by AP"},
    {0xE0820C0F, 5, "Estimated Tput is low"},
    {0xE0820C10, 5, "Silent Roam"},
    {0xE0820C11, 5, "Inactivity"},
    {0xE0820C12, 5, "Roam scan Timeout"},
    {0xE0820C13, 5, "Reassoc"},
    {0xE0820C15, 5, "Host Trigger"},
    {0xE0822C00, 5, "PSK SUP Other Error"},
    {0xE0822C01, 5, "PSK SUP Decrypt Key Data"},
    {0xE0822C02, 5, "PSK SUP Bad UCast Wep128"},
    {0xE0822C03, 5, "PSK SUP Bad UCast Wep40"},
    {0xE0822C04, 5, "PSK SUP Unsupported Key len"},
    {0xE0822C05, 5, "PSK SUP Cipher Mismatch pairwise key"},
    {0xE0822C06, 5, "PSK SUP Message 3 Too Many IE"},
    {0xE0822C07, 5, "PSK SUP Message 3 IE Mismatch"},
    {0xE0822C08, 5, "PSK SUP install flag unset in 4 Way Handshake"},
    {0xE0822C09, 5, "PSK SUP Message 3 GTK missing"},
    {0xE0822C0A, 5, "PSK SUP MCast Cipher Mismatch"},
    {0xE0822C0B, 5, "PSK SUP Message 1 GTK missing"},
    {0xE0822C0C, 5, "PSK SUP GTK Decrypt Failure"},
    {0xE0822C0D, 5, "PSK SUP Message Send Failure"},
    {0xE0822C0E, 5, "PSK SUP Received FC Deauth"},
    {0xE0822C0F, 5, "PSK SUP WPA PSK 4 Way Handshake Timeout"},
    {0xE0821C00, 5, "Beacon Loss"},
    {0xE0821C01, 5, "Dissasoc"},
    {0xE0821C02, 5, "Assoc recreate failed"},
    {0xE0821C03, 5, "BSS Config Down"},
    {0xE0823C01, 5, "Deauthed"},
    {0xE0823C02, 5, "Beacon Loss"},
    {0xE0823C03, 5, "Internal Error"},
    {0xE0823C06, 5, "Assoc Failed"},
    {0xE0820215, 5, "Supplicant Invalid PMK"},
    {0xE0820216, 5, "Supplicant Timeout"},
    {0xE0822201, 13, "FENNEL Vidcast not recommended"},
    {0xE0822202, 97, "FENNEL Vidcast out of range"},
    {0xE0822203, 51, "FENNEL AW Start events missing"},
    {0xE0822204, 5, "FENNEL Nearby device triggered"},
    {0xE0822205, 5, "FENNEL FwIovarMaxPeerError"},
    {0xE0822206, 83, "FENNEL Channel6 Invalid"},
    {0xE0822207, 83, "Fennel Channel sequence mismatch"},
    {0xE0822208, 5, "FENNEL Tx Completion After AWEnd"},
    {0xE0822209, 5, "FENNEL Tx Latency too high"},
    {0xE082220A, 83, "FENNEL Enable-Disable race"},
    {0xE082220C, 83, "FENNEL Elec"},
    {0xE082220D, 83, "FENNEL ScanningState stuck on"},
    {0xE082220E, 5, "AW Sanity Failure"},
    {0xE082220F, 83, "FENNEL Back to Back sequence numbers"},
    {0xE0822210, 83, "FENNEL sequence numbers not updated by FW"},
    {0xE0822211, 83, "FENNEL Continous Sync Error with TimeSyncPeer"},
    {0xE0822212, 5, "FENNEL AW Start events missing During RealTime"},
    {0xE0822213, 83, "FENNEL high Tx failure"},
    {0xE0822214, 5, "FENNEL Scan request During RealTime"},
    {0xE0822215, 5, "Tandem had issues"},
    {0xE0822216, 5, "FW peer caching issues"},
    {0xE0822218, 83, "FENNEL RealTime Peer deleted while RealTime session"},
    {0xE0822219, 5, "FENNEL ON for too long"},
    {0xE082221B, 5, "FENNEL ranging channel not 2.4GHz"},
    {0xE082221C, 5, "FENNEL suspend timer and flags mismatch"},
    {0xE0823201, 5, "Ranging session was aborted"},
    {0xE0820A01, 5, "SlowWiFiRecovery reassoc"},
    {0xE0820A02, 5, "SlowWiFiRecovery recalibration"},
    {0xE0820A03, 5, "SlowWiFiRecovery mac/phy reset"},
    {0xE0820A04, 5, "SlowWiFiRecovery watchdog"},
    {0xE0820A05, 5, "SlowWiFi assert"},
    {0xE082221D, 5, "Spurious Callview call notification"},
    {0xE0822A01, 5, "DNSFailureRecovery reassoc"},
    {0xE082221E, 5, "InterfaceMonitorTimer Dead"},
    {0xE082221F, 5, "peer CPC decrement delay"},
    {0xE0822220, 5, "MAC Address mismatch"},
    {0xE0822221, 5, "FENNEL Ext Len Invalid"},
    {0xE0822222, 5, "FENNEL Tx Failure"},
};

// Two groups of codes carry a number of the 802.11 standard in their low bits.
constexpr std::uint32_t groupMask = 0x3E00;
constexpr std::uint32_t ieeeStatusGroup = 0x1000;
constexpr std::uint32_t ieeeReasonGroup = 0x3000;
constexpr std::uint32_t ieeeNumberMask = 0x01FF;

const DriverReturnCode* findRow(std::uint32_t code) {
  const auto* row = std::ranges::find(driverReturnCodes, code, &DriverReturnCode::code);
  return row != std::end(driverReturnCodes) ? row : nullptr;
}

}  // namespace

extern "C" const char* convertMorvane80211ReturnToString(std::uint32_t driverCode) {
  const auto group = driverCode & groupMask;
  if (group == ieeeStatusGroup) return convertIEEEStatusToString(driverCode & ieeeNumberMask);
  if (group == ieeeReasonGroup) return convertIEEEReasonToString(driverCode & ieeeNumberMask);
  const auto* row = findRow(driverCode);
  return row != nullptr ? row->text : "unknown Morvane80211 ReturnToString";
}

extern "C" std::int32_t convertMorvane80211ReturnToErrno(std::uint32_t driverCode) {
  const auto group = driverCode & groupMask;
  if (group == ieeeStatusGroup || group == ieeeReasonGroup)
    return static_cast<std::int32_t>(driverCode & ieeeNumberMask);
  const auto* row = findRow(driverCode);
  return row != nullptr ? row->errorNumber : 0;
}

}  // namespace wlanctl
