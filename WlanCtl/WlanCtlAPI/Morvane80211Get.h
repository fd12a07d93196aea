#pragma once

#include "WlanCtl/WlanCtlAPI/Morvane80211Handle.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211RequestTypes.h"

#ifdef __cplusplus
extern "C" {
#endif

/// Reads one request into `value`, which stays the caller's. The type decides what that must be:
///
/// - a 32-bit integer, a double or a buffer, with its length as `size`;
/// - a `MorvaneValueRef` to data, a text or an array, which is appended to, or to a dictionary, in which keys are set
///   and from which some types take their arguments. Pass 8 as `size`.
///
/// `index` is the argument of `MORVANE80211_IOC_CARD_SPECIFIC`, and otherwise ignored.
int32_t Morvane80211Get(Morvane80211Ref handle, int32_t type, int32_t index, void* value, uint32_t size);

/// Reads one request into a new value, the caller's; NULL after a failure. `reference` is a dictionary with "MODE" for
/// `MORVANE80211_IOC_PHY_SUB_MODE` or with "STATION_MAC" for `MORVANE80211_IOC_STA_STATS`, and otherwise ignored.
int32_t Morvane80211CopyValue(Morvane80211Ref handle, int32_t type, MorvaneValueRef reference, MorvaneValueRef* value);
/// The joined network as a scan would give it: a dictionary, the caller's.
int32_t Morvane80211CopyCurrentNetwork(Morvane80211Ref handle, MorvaneValueRef* network);
/// The power and as much of the link's state as the driver tells: a dictionary, the caller's.
int32_t Morvane80211GetInfoCopy(Morvane80211Ref handle, MorvaneValueRef* info);

/// 1 when any radio of the chip is on, else 0.
int32_t Morvane80211GetPower(Morvane80211Ref handle, uint8_t* isOn);
/// Switches all of them.
int32_t Morvane80211SetPower(Morvane80211Ref handle, int32_t isOn);

/// The highest rate that the link can reach, in Mbit/s; 0, with status 0, when that cannot be told.
int32_t Morvane80211MaxLinkSpeed(Morvane80211Ref handle, uint32_t* speed);
/// The status within the data of a leaky-AP record: a number, the caller's also after a failure.
int32_t Morvane80211CopyLeakyAPStatus(MorvaneValueRef record, MorvaneValueRef* status);

#ifdef __cplusplus
}
#endif
