#pragma once

#include <stdint.h>

#include "platform/value/MorvaneValue.h"

#ifdef __cplusplus
extern "C" {
#endif

// Each parser looks for its information element (IE) in `bytes`, a sequence of elements, and sets the keys named in its
// comment in `result`, the caller's dictionary. It sets nothing when it fails or when the element is absent; absence is
// not a failure. A parser marked "strict" refuses more than 1024 bytes, and a truncated element that precedes its own.
// Any thread may call.

// IEEE 802.11 and Wi-Fi Alliance elements

/// "SSID" and "SSID_STR".
int32_t Morvane80211ParseSSIDIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "CHANNEL".
int32_t Morvane80211ParseDSIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "80211D_IE".
int32_t Morvane80211Parse80211dIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "QBSS_LOAD_IE". Strict.
int32_t Morvane80211ParseQBSSLoadIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "MOBILITY_DOMAIN_IE". Takes at most 1024 bytes.
int32_t Morvane80211ParseMobilityDomainIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "EXT_CAPS", for a network that offers BSS transitions. Strict.
int32_t Morvane80211ParseExtCapsIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "HT_CAPS_IE".
int32_t Morvane80211ParseHT_Caps(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "HT_IE".
int32_t Morvane80211ParseHT_IE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "VHT_CAPS" as scan results have it, with "INFO" and "SUPPORTED_MCS_SET".
int32_t Morvane80211ParseVhtCapsIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "VHT_CAPS" with "VHT_CAPS" and "VHT_SUPPORTED_MCS_SET".
int32_t Morvane80211ParseVHT_Caps(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "VHT_OP".
int32_t Morvane80211ParseVhtOpIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "HE_CAP", "HE_OP", "HE_MU_EDCA" and "HE_QBSS_LOAD": the last whole element of each kind, as data.
int32_t Morvane80211ParseHE_IEs(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "11U_INTERWORKING_IE".
int32_t Morvane80211ParseInterworkingIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "HOTSPOT20_IE".
int32_t Morvane80211ParseHS20IE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "WPA_IE"; `kM11NotSupportedErr` when there is none. Suites are given by their type, and those of another OUI as 255.
int32_t Morvane80211ParseWPAIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "RSN_IE", in the same way.
int32_t Morvane80211ParseRSNIE(const void* bytes, uint32_t length, MorvaneValueRef result);

// Vendor elements

/// "MORVANE_IE", which base stations send.
int32_t Morvane80211ParseMorvaneIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "HANDWARE_IE", which phones send. All elements of this kind are read.
int32_t Morvane80211ParseMorvaneHandwareIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "MORVANE_DEVICE_IE".
int32_t Morvane80211ParseMorvaneDeviceIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "MORVANE_GABLE_IE", which an access point sends when it shares its connection. The last such element is read.
int32_t Morvane80211ParseMorvaneGABLEIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "MORVANE_P2P_IE", from all elements of this kind joined. A key that `result` already has is kept.
int32_t Morvane80211ParseMorvaneP2PIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "P2P_IE" (Wi-Fi Direct), from all elements of this kind joined. A key that `result` already has is kept.
int32_t Morvane80211ParseP2PIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "WPS_BEACON_IE" or "WPS_PROB_RESP_IE" (Wi-Fi Protected Setup), from all elements of this kind joined.
int32_t Morvane80211ParseWPS_IE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "SES_IE".
int32_t Morvane80211ParseSES_IE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "FAST_ENTERPRISE_NETWORK". Strict.
int32_t Morvane80211ParseLookoutIE(const void* bytes, uint32_t length, MorvaneValueRef result);

// Discovery of 6 GHz networks

/// "RNR_IE", the Reduced Neighbor Report.
int32_t Morvane80211ParseRNRIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "MBO_OCE_IE", for Multiband Operation and Optimized Connectivity Experience.
int32_t Morvane80211ParseMBOOCEIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "HE_OP_IE".
int32_t Morvane80211ParseHEOperationIE(const void* bytes, uint32_t length, MorvaneValueRef result);
/// "FILS_DISC_INFO" and "RNR_IE", from a Fast Initial Link Setup (FILS) discovery frame. `bytes` starts at the frame's
/// category field.
int32_t Morvane80211ParseFILSDiscoveryFrame(const void* bytes, uint32_t length, MorvaneValueRef result);

/// Computes the short SSID, the 32-bit number that stands for the data `ssid` on 6 GHz. The caller releases the result;
/// `shortSSID` may be null.
int32_t Morvane80211CalculateShortSSIDCopy(MorvaneValueRef ssid, MorvaneValueRef* shortSSID);

#ifdef __cplusplus
}
#endif
