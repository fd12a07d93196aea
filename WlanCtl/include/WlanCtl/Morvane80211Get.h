#pragma once

#include "WlanCtl/Morvane80211Handle.h"
#include "WlanCtl/Morvane80211RequestTypes.h"

#ifdef __cplusplus
extern "C" {
#endif

/// Reads one request into `value`, which the caller owns. Depending on `type`, `value` is
///
/// - a 32-bit integer, a double or a buffer, with its length as `size`;
/// - a `MorvaneValueRef` to data, a text or an array, which is appended to, or to a dictionary, in which keys are set
///   and from which some types take their arguments. Pass 8 as `size`.
///
/// `index` is the argument of `MORVANE80211_IOC_CARD_SPECIFIC`, and otherwise ignored.
int32_t Morvane80211Get(Morvane80211Ref handle, int32_t type, int32_t index, void* value, uint32_t size);

/// Reads one request into a new value, which the caller releases; it is NULL after a failure. `reference` is a
/// dictionary with "MODE" for `MORVANE80211_IOC_PHY_SUB_MODE` or with "STATION_MAC" for `MORVANE80211_IOC_STA_STATS`,
/// and is otherwise ignored.
int32_t Morvane80211CopyValue(Morvane80211Ref handle, int32_t type, MorvaneValueRef reference, MorvaneValueRef* value);
/// Copies the joined network, as a dictionary in the form of a scan result.
int32_t Morvane80211CopyCurrentNetwork(Morvane80211Ref handle, MorvaneValueRef* network);
/// Copies a dictionary with the power state and as much of the link's state as the driver reports.
int32_t Morvane80211GetInfoCopy(Morvane80211Ref handle, MorvaneValueRef* info);

/// Sets `*isOn` to 1 if any radio of the chip is on, and otherwise to 0.
int32_t Morvane80211GetPower(Morvane80211Ref handle, uint8_t* isOn);
/// Switches all radios of the chip on or off.
int32_t Morvane80211SetPower(Morvane80211Ref handle, int32_t isOn);

/// Gives the highest rate that the link can reach, in Mbit/s. An unknown rate is given as 0, with status 0.
int32_t Morvane80211MaxLinkSpeed(Morvane80211Ref handle, uint32_t* speed);
/// Copies the status out of the data of a leaky-AP record, as a number. The caller releases it even after a failure.
int32_t Morvane80211CopyLeakyAPStatus(MorvaneValueRef record, MorvaneValueRef* status);

#ifdef __cplusplus
}
#endif
