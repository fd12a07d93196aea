#pragma once

#include "WlanCtl/Morvane80211Handle.h"

#ifdef __cplusplus
extern "C" {
#endif

/// Measures the distance to up to four peers. Each element of the array `peers` is an address, as text or data, or a
/// dictionary with "STATION_MAC" and the "RANGING_" settings. The driver takes the timeout in whole seconds; less than
/// one means five. The results come with event 83, as an array with one dictionary for each peer, and only to the
/// handle that has asked. A handle has one run at a time: start the next one only after its event.
int32_t Morvane80211RangeAsync(Morvane80211Ref handle, MorvaneValueRef peers, double timeout);
/// `peers` may be null.
int32_t Morvane80211RangingStopAsync(Morvane80211Ref handle, MorvaneValueRef peers);

/// Copies a dictionary with "RANGING_FEATURES" and "RANGING_SUPP_CHANNELS". The result is NULL after a failure.
int32_t Morvane80211CopyRangingCapabilities(Morvane80211Ref handle, MorvaneValueRef* capabilities);
/// Writes the text for a "RANGING_PHY_ERROR" into `buffer`, truncated to its size and always zero-terminated.
int32_t Morvane80211GetRangingPhyErrorString(uint32_t errorBits, char* buffer, size_t size);

/// Copies a dictionary of the channels that the Fennel link and its master prefer. The result is NULL after a failure.
int32_t Morvane80211CopyFennelPreferredChannels(Morvane80211Ref handle, MorvaneValueRef* channels);

#ifdef __cplusplus
}
#endif
