#pragma once

#include "WlanCtl/Morvane80211Handle.h"

#ifdef __cplusplus
extern "C" {
#endif

// `network` is a result of a scan, to which the caller may add:
//
//   "FORCE_BSSID"                          only the access point of its "BSSID" will do
//   "AUTH_SEL_OVERRIDE"                    a key-management suite type, in place of the strongest that is offered
//   "ALLOW_WPA2_PSK", "ALLOW_OWE_TSN"      the driver may fall back from SAE or OWE
//   "WPS_ASSOCIATE"                        join without security, to run WPS
//   "WEP40", "WEPOPENSYSTEM"               which WEP attempt to begin with
//   "ASSOC_FLAGS", "TRANS_DISABLED_FLAGS_ASSOC", "BAND_PREFERENCE", "COLOCATED_NETWORK_SCOPE_ID"    for the driver

/// Blocks until the driver reports the outcome, for up to 10 seconds an attempt; WEP may need several attempts.
/// `password` is UTF-8 or null; an open network is refused if one is given. A handle runs one join at a time, and so
/// does the radio: if another program joins a network meanwhile, the outcome is that of the later join.
int32_t Morvane80211Associate(Morvane80211Ref handle, MorvaneValueRef network, const char* password);
/// Joins like the call above, and adds "ASSOC_RET_OPEN_SYSTEM" and "ASSOC_RET_40_BIT_WEP" to `details`, which is the
/// caller's dictionary or null.
int32_t Morvane80211Associate2(Morvane80211Ref handle, MorvaneValueRef network, const char* password,
                               MorvaneValueRef details);
int32_t Morvane80211Disassociate(Morvane80211Ref handle);

/// Fills the caller's `key` from a passphrase of 8 to 63 characters or from 64 hexadecimal digits. `isPassphrase`,
/// which may be null, tells which it was. `reserved` is not used.
int32_t Morvane80211ParseWPAPassword(const char* password, uint8_t key[32], void* reserved, uint8_t* isPassphrase,
                                     const uint8_t* ssid, size_t ssidLength);
/// Derives the pre-shared key (PSK) of IEEE 802.11i. A passphrase of 64 bytes or more leaves `key` unchanged.
void IEEE80211iPasswordHash(const char* passphrase, size_t length, const uint8_t* ssid, size_t ssidLength,
                            uint8_t key[32]);

#ifdef __cplusplus
}
#endif
