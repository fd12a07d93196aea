#pragma once

#include "WlanCtl/Morvane80211Handle.h"

#ifdef __cplusplus
extern "C" {
#endif

/// Asks the driver to send one Access Network Query Protocol (ANQP) query to a set of access points, in Generic
/// Advertisement Service (GAS) frames. The answers come with event 57, as an array with one dictionary for each access
/// point, and only to the handle that has asked. A handle has one query at a time: ask again only after its event.
/// `parameters` holds
///
/// - "GAS_PROTOCOL": 0, for ANQP;
/// - "GAS_QUERY": 1 to 255 numbers, Hotspot 2.0 subtypes below 256 and IEEE info IDs from there on;
/// - "GAS_NETWORKS": 1 to 63 dictionaries with "BSSID" and "CHANNEL".
int32_t Morvane80211GasRequest(Morvane80211Ref handle, MorvaneValueRef parameters);

// The calls below are for clients that run the GAS exchange themselves. Each builder appends to `data`, which the
// caller still owns.

/// Appends the 72 bytes that precede the frame in an action-frame record. The three values are the channel, the dwell
/// time in milliseconds and a token; the first two must not be 0.
int32_t Deskware_Morvane80211ANQPAppendMorvaneActionFrameHeader(Morvane80211Ref handle, const char* bssid,
                                                                uint32_t firstValue, uint32_t secondValue,
                                                                uint32_t thirdValue, MorvaneValueRef data);
int32_t Deskware_Morvane80211ANQPAppendGASInitialRequestHeader(uint8_t dialogToken, uint16_t queryLength,
                                                               MorvaneValueRef data);
/// In both query lists, an array element that is not a number of the entry's width is written as 0.
int32_t Deskware_Morvane80211ANQPAppendIEEEQueryList(MorvaneValueRef infoIDs, MorvaneValueRef data);
int32_t Deskware_Morvane80211ANQPAppendHS20QueryList(MorvaneValueRef subtypes, MorvaneValueRef data);
int32_t Deskware_Morvane80211ANQPAppendGASComebackRequest(uint8_t dialogToken, MorvaneValueRef data);

// Each parser sets keys in `result`, the caller's dictionary. After `kM11FormatErr` the keys set so far remain.

/// Parses an action-frame record into "ACT_FRM_BSSID", "ACT_FRM_CATEGORY", "ACT_FRM_ACTION_TYPE" and the keys of a GAS
/// response.
int32_t Deskware_Morvane80211ANQPParseActionFrame(const void* record, uint32_t length, MorvaneValueRef result);
/// `frame` starts at the category field. Sets "GAS_DIALOG_TOKEN", "GAS_STATUS", "GAS_COMEBACK_DELAY" and
/// "GAS_RESPONSE_DATA".
int32_t Deskware_Morvane80211ANQPParseGASInitialResponse(const void* frame, uint32_t length, MorvaneValueRef result);
/// Sets the keys of an initial response, and also "GAS_FRAGMENT_ID" and "GAS_MORE_FRAGMENTS".
int32_t Deskware_Morvane80211ANQPParseGASComebackResponse(const void* frame, uint32_t length, MorvaneValueRef result);
/// Parses the ANQP elements in the response data. An element with malformed contents is left out.
int32_t Deskware_Morvane80211ANQPParseANQPData(const void* elements, uint32_t length, MorvaneValueRef result);

#ifdef __cplusplus
}
#endif
