#pragma once

#include "WlanCtl/WlanCtlAPI/Join/KeyManagement.h"

namespace wlanctl {

/// The cipher suite types of IEEE 802.11. The WPA element has only those up to 5.
namespace cipherType {
enum : std::uint8_t { wep40 = 1, tkip = 2, ccmp = 4, wep104 = 5, gcmp128 = 8, gcmp256 = 9 };
}  // namespace cipherType

// These write the station's own element into the record: the network's group cipher, the strongest pairwise cipher that
// both sides support, and `keyManagement`. They return a status.

std::int32_t buildRSNElement(Association& association, const KeyManagement& keyManagement);
std::int32_t buildWPAElement(Association& association, const KeyManagement& keyManagement);

}  // namespace wlanctl
