#pragma once

#include "WlanCtl/WlanCtlAPI/Morvane80211Handle.h"

#ifdef __cplusplus
extern "C" {
#endif

/// Has the driver put one ANQP query to a set of access points. The answers come with event 57, as an array with one
/// dictionary for each. `parameters` holds
///
/// - "GAS_PROTOCOL": 0, for ANQP;
/// - "GAS_QUERY": 1 to 255 numbers, Hotspot 2.0 subtypes below 256 and IEEE info IDs from there on;
/// - "GAS_NETWORKS": 1 to 63 dictionaries with "BSSID" and "CHANNEL".
int32_t Morvane80211GasRequest(Morvane80211Ref handle, MorvaneValueRef parameters);

// For clients that run the exchange themselves. Each builder appends to `data`, which stays the caller's.

/// The 72 bytes in front of the frame in an action-frame record. The values pass to the driver; the first two must not
/// be 0.
int32_t Deskware_Morvane80211ANQPAppendMorvaneActionFrameHeader(Morvane80211Ref handle, const char* bssid,
                                                                uint32_t firstValue, uint32_t secondValue,
                                                                uint32_t thirdValue, MorvaneValueRef data);
int32_t Deskware_Morvane80211ANQPAppendGASInitialRequestHeader(uint8_t dialogToken, uint16_t queryLength,
                                                               MorvaneValueRef data);
/// In both arrays, what is no number of the entry's width becomes 0.
int32_t Deskware_Morvane80211ANQPAppendIEEEQueryList(MorvaneValueRef infoIDs, MorvaneValueRef data);
int32_t Deskware_Morvane80211ANQPAppendHS20QueryList(MorvaneValueRef subtypes, MorvaneValueRef data);
int32_t Deskware_Morvane80211ANQPAppendGASComebackRequest(uint8_t dialogToken, MorvaneValueRef data);

// Each parser sets keys in `result`, a dictionary of the caller. After `kM11FormatErr` those set so far stay.

/// An action-frame record: "ACT_FRM_BSSID", "ACT_FRM_CATEGORY", "ACT_FRM_ACTION_TYPE", and the keys of a GAS response.
int32_t Deskware_Morvane80211ANQPParseActionFrame(const void* record, uint32_t length, MorvaneValueRef result);
/// From the category on: "GAS_DIALOG_TOKEN", "GAS_STATUS", "GAS_COMEBACK_DELAY" and "GAS_RESPONSE_DATA".
int32_t Deskware_Morvane80211ANQPParseGASInitialResponse(const void* frame, uint32_t length, MorvaneValueRef result);
/// The same, and "GAS_FRAGMENT_ID" and "GAS_MORE_FRAGMENTS".
int32_t Deskware_Morvane80211ANQPParseGASComebackResponse(const void* frame, uint32_t length, MorvaneValueRef result);
/// The ANQP elements of the response data. One that is malformed inside is left out.
int32_t Deskware_Morvane80211ANQPParseANQPData(const void* elements, uint32_t length, MorvaneValueRef result);

#ifdef __cplusplus
}
#endif
