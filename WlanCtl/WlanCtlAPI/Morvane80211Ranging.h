#pragma once

#include "WlanCtl/WlanCtlAPI/Morvane80211Handle.h"

#ifdef __cplusplus
extern "C" {
#endif

/// Measures the distance to up to four peers. Each element of the array `peers` is an address, as text or data, or a
/// dictionary with "STATION_MAC" and the "RANGING_" settings. The driver takes the timeout in whole seconds; less than
/// one means five. The results come with event 83, as an array with one dictionary for each peer.
int32_t Morvane80211RangeAsync(Morvane80211Ref handle, MorvaneValueRef peers, double timeout);
/// `peers` may be null.
int32_t Morvane80211RangingStopAsync(Morvane80211Ref handle, MorvaneValueRef peers);

/// "RANGING_FEATURES" and "RANGING_SUPP_CHANNELS": a dictionary, the caller's; NULL after a failure.
int32_t Morvane80211CopyRangingCapabilities(Morvane80211Ref handle, MorvaneValueRef* capabilities);
/// Spells out a "RANGING_PHY_ERROR" in the caller's buffer, cut to its size and always closed with a zero.
int32_t Morvane80211GetRangingPhyErrorString(uint32_t errorBits, char* buffer, size_t size);

/// The channels that the Fennel link and its master prefer: a dictionary, the caller's; NULL after a failure.
int32_t Morvane80211CopyFennelPreferredChannels(Morvane80211Ref handle, MorvaneValueRef* channels);

#ifdef __cplusplus
}
#endif
