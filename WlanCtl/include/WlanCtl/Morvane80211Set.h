#pragma once

#include "WlanCtl/Morvane80211Handle.h"
#include "WlanCtl/Morvane80211RequestTypes.h"

#ifdef __cplusplus
extern "C" {
#endif

/// Writes request `type`. The caller owns `value`. Depending on the type it is the address of an `int32_t` (`size` 4),
/// a `MorvaneValueRef` (`size` not 0), the address of a driver record (`size` its length) or null. The few types that
/// have a result, such as the name of a new interface, store it in the caller's dictionary. `index` is used only by the
/// card-specific request and by the two that start ranging and set its identifier.
int32_t Morvane80211Set(Morvane80211Ref handle, int32_t type, int32_t index, void* value, uint32_t size);

/// Sets one named property of the driver. `key` has at most 79 characters.
int32_t Morvane80211SetProperty(Morvane80211Ref handle, const char* key, MorvaneValueRef property);

/// Continues the CRC-32 of IEEE 802.3 from `start`. The complements at both ends are left to the caller.
uint32_t nan_crc32(uint32_t start, const uint8_t* bytes, size_t length);

#ifdef __cplusplus
}
#endif
