#pragma once

#include "WlanCtl/Morvane80211Handle.h"
#include "platform/value/MorvaneValue.h"

#ifdef __cplusplus
extern "C" {
#endif

// A handle runs one scan at a time. `parameters` is null or a dictionary, all of whose keys are optional:
//
//   "SSID_STR" or "SCAN_SHORT_SSID", "BSSID"       one network to ask for, or else
//   "SCAN_SSID_LIST", "SCAN_BSSID_LIST"            up to 9 and 15 texts
//   "SCAN_CHANNELS"                                dictionaries with "CHANNEL" and "CHANNEL_FLAGS"; all when absent
//   "SCAN_TYPE"                                    1 active (the default), 2 passive, 3 what the radio has cached
//   "SCAN_MERGE"                                   one access point for each SSID; true by default
//   "SCAN_CLOSED_NETWORKS"                         also those that hide their SSID
//   "SCAN_NUM_SCANS"                               passes; 1 by default
//   "SCAN_BSS_TYPE", "SCAN_PHY_MODE", "SCAN_DWELL_TIME", "SCAN_REST_TIME", "SCAN_FLAGS"    numbers for the driver
//   "SCAN_LOW_PRIORITY", "SCAN_LOW_LATENCY", "SCAN_PRIO_OVERRIDE", "SCAN_IS_THROTTLED", "SCAN_INC_OFFCHANNEL_BSS"
//   "SCAN_6GHZ_FOLLOWUP", "SCAN_INCL_FILS_DISC_FRAMES", "SCAN_SKIP_FILS_DISC_PERIOD", "SCAN_INCL_ORIG_RNR"
//
// A result is a dictionary with "SSID", "SSID_STR", "BSSID", "RSSI", "CHANNEL", "CHANNEL_FLAGS", "CHANNEL_WIDTH" and
// more, and with the keys of Morvane80211Elements.h for the elements that the network sends.

/// Blocks for up to 20 seconds a pass, also to let the scans of other clients end. `*results` becomes an array that the
/// caller releases, or null on failure.
int32_t Morvane80211Scan(Morvane80211Ref handle, MorvaneValueRef* results, MorvaneValueRef parameters);

/// Starts the scan with a copy of `parameters` and returns. At the scan-done event, the event callback borrows the
/// array of results.
int32_t Morvane80211ScanAsync(Morvane80211Ref handle, MorvaneValueRef parameters);

/// `results` holds everything found so far, and is valid only during the call.
typedef void (*Morvane80211ScanCallback)(int32_t status, Morvane80211Ref handle, MorvaneValueRef results,
                                         void* context);

/// Scans "SCAN_CHANNELS" one by one and blocks until the last is done. It calls back on this thread for each new
/// result.
int32_t Morvane80211ScanDynamic(Morvane80211Ref handle, MorvaneValueRef parameters, Morvane80211ScanCallback callback,
                                void* context);

#ifdef __cplusplus
}
#endif
