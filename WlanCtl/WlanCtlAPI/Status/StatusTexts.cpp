#include "WlanCtl/Morvane80211Status.h"
#include "WlanCtl/WlanCtlAPI/Status/NameTable.h"
#include "platform/errors/ErrorNumber.h"

namespace wlanctl {
namespace {

constexpr NamedNumber libraryStatuses[] = {
    {0, "No Error"},
    {kM11ParamErr, "Parameter error"},
    {kM11NoMemoryErr, "Unable to allocate memory"},
    {kM11UnknownErr, "Unknown error"},
    {kM11NotSupportedErr, "Operation not supported"},
    {kM11FormatErr, "Format error"},
    {kM11TimeoutErr, "Timeout"},
    {kM11UnspecifiedFailureErr, "Unspecified failure"},
    {kM11UnsupportedCapabilitiesErr, "Unsupported capabilities"},
    {kM11ReassociationDeniedErr, "Reassociation denied"},
    {kM11AssociationDeniedErr, "Association denied"},
    {kM11AuthAlgorithmUnsupportedErr, "Authentication algorithm unsupported"},
    {kM11InvalidAuthSequenceNumberErr, "Invalid authentication sequence number"},
    {kM11ChallengeFailureErr, "Challenge failure"},
    {kM11APFullErr, "AP full"},
    {kM11UnsupportedRateSetErr, "Unsupported rate set"},
    {kM11ShortSlotUnsupportedErr, "Short slot unsupported"},
    {kM11DSSSOFDMUnsupportedErr, "DSSS/OFDM Unsupported"},
    {kM11InvalidElementErr, "Invalid information element"},
    {kM11InvalidGroupCipherErr, "Invalid group cipher"},
    {kM11InvalidPairwiseCipherErr, "Invalid pairwise cipher"},
    {kM11InvalidAKMPErr, "Invalid AKMP"},
    {kM11UnsupportedRSNVersionErr, "Unsupported RSN version"},
    {kM11InvalidRSNCapabilitiesErr, "Invalid RSN capabilities"},
    {kM11CipherSuiteRejectedErr, "Cipher suite rejected"},
    {kM11InvalidPMKErr, "Invalid PMK"},
    {kM11SupplicantTimeoutErr, "Supplicant timeout"},
    {kM11HTFeaturesUnsupportedErr, "Associating station does not support required 802.11n features"},
    {kM11PCOTransitionUnsupportedErr, "Station does not support PCO transition time required by AP"},
    {kM11NotBoundErr, "Ref not bound"},
    {kM11IPCErr, "IPC error"},
    {kM11NotPermittedErr, "Operation not permitted"},
    {kM11GenericErr, "Error"},
};

constexpr NamedNumber ieeeStatuses[] = {
    {0, "success"},
    {1, "unspecified failure"},
    {10, "unsupported capabilities"},
    {11, "reassociation denied"},
    {12, "association denied"},
    {13, "authentication algorithm unsupported"},
    {14, "invalid authentication sequence number"},
    {15, "challenge failure"},
    {16, "timeout"},
    {17, "access point full"},
    {18, "unsupported rate set"},
    {25, "short slot unsupported"},
    {26, "DSSS-OFDM unsupported"},
    {27, "no HT"},
    {28, "PC0 TT Not Support"},
    {40, "invalid IE"},
    {41, "invalid group cipher"},
    {42, "invalid pairwise cipher"},
    {43, "invalid AKMP"},
    {44, "unsupported RSN version"},
    {45, "invalid RSN capabilities"},
    {46, "cipher suite rejected"},
    {59, "GAS adv proto not supported"},
    {60, "no outstanding GAS req"},
    {61, "no Adv server response"},
    {62, "GAS query timeout"},
    {63, "GAS response too big"},
    {64, "Adv server not available"},
    {65, "info not avilable"},
    {66, "GAS Query Tx failure"},
    {67, "req refused via SSPN"},
    {68, "req refused no emerg services"},
    {30, "rejected temporarily, try again later"},
    {33, "denied because of insufficient bandwidth to handle another QoS STA"},
    {34, "denied due to poor channel conditions"},
    {35, "denied QoS not supported"},
    {37, "request declined"},
    {82, "rejected with suggested BSS transition"},
    {83, "rejected with recommended schedule"},
    {92, "refused due to some external reason"},
    {93, "AP out of memory"},
    {99, "denied with suggested band and channel"},
    {1000, "Infra BSS not found during join/scan"},
    {1001, "No ACK in auth from the BSS"},
    {1002, "No response in auth from the BSS"},
    {1003, "No ACK in assoc from the BSS"},
    {1004, "No response in assoc from the BSS"},
    {1005, "Missing M1, failure sending M2, missing M3 or no ACK M4"},
    {1006, "Missing the first beacon after association"},
    {1007, "Join timeout"},
    {1008, "Integrity Check Value (ICV) Error"},
    {1009, "Join Aborted"},
    {65535, "Unavailable"},
};

constexpr NamedNumber ieeeReasons[] = {
    {1, "Unspecified"},
    {2, "Previous authentication no longer valid"},
    {3, "Deauthenticated because station leaving"},
    {4, "Disassociated due to inactivity"},
    {5, "Disassociated because AP is overloaded"},
    {6, "Frame received from nonauthenticated STA"},
    {7, "Frame received from nonassociated STA"},
    {8, "Disassociated because station leaving"},
    {9, "Station requesting association is not authenticated"},
    {10, "Power Capability element is unacceptable"},
    {11, "Supported Channels element is unacceptable"},
    {13, "Invalid information element"},
    {14, "MIC failure"},
    {15, "4-Way Handshake timeout"},
    {16, "Group Key Handshake timeout"},
    {17, "IE in 4-Way different from IE in AssocReq/ProbeResp/Beacon"},
    {18, "Invalid group cipher"},
    {19, "Invalid pairwise cipher"},
    {20, "Invalid AKMP"},
    {21, "Unsupported RSN information element version"},
    {22, "Invalid RSN information element capabilities"},
    {23, "802.1X authentication failed"},
    {24, "Cipher suite rejected"},
    {31, "No bandwidth"},
    {32, "Unspecified, QoS-related reason"},
    {33, "QoS AP lacks bandwidth"},
    {34, "Excessive number of frames need to be acknowledged"},
    {35, "STA is transmitting outside the limits of its TXOPs"},
    {36, "Requested from peer STA as the STA is leaving the BSS"},
    {37, "Requested from peer STA as it does not want to use the mechanism"},
    {38, "Peer STA received frames using a mechanism for which setup is required"},
    {39, "Requested from peer STA due to timeout"},
    {45, "Peer STA does not support the requested cipher suite"},
};

constexpr NamedNumber linkStateReasons[] = {{1, "Unspecified"}, {2, "MAC Address Changed"}};

}  // namespace

extern "C" std::int32_t Morvane80211LastError() { return platform::lastError(); }

extern "C" const char* Morvane80211ErrToStr(std::int32_t status) {
  const auto* text = platform::knownErrorText(status);
  return text != nullptr ? text : nameIn(libraryStatuses, status, "Unknown error");
}

extern "C" const char* convertIEEEStatusToString(std::uint32_t status) {
  return nameIn(ieeeStatuses, status, "unknown IEEE status");
}

extern "C" const char* convertIEEEReasonToString(std::uint32_t reason) {
  return nameIn(ieeeReasons, reason, "unknown IEEE reason");
}

extern "C" const char* convertLinkStateReasonToString(std::uint32_t reason) {
  return nameIn(linkStateReasons, reason, "unknown reason");
}

}  // namespace wlanctl
