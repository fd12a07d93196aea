#pragma once

#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

/// The fields of the driver's NAN records that are both set and read back.
namespace wlanctl::fields {

/// Optional when set; left out when the driver gives it empty or longer than its room.
inline constexpr unsigned whenFilled = mayBeAbsent | unlessZero | unlessOverlong;

/// Service-specific information: 2,048 bytes of room, then their count.
constexpr Field serviceInfo(std::uint32_t offset, const char* key = "SERVICE_SPECIFIC_INFO") {
  constexpr std::uint32_t room = 2048;
  return {offset, data(room).countedAt(offset + room, 2), key, whenFilled};
}

inline constexpr Field matchingFilter{0, data(32).countedAt(32, 2), nullptr, whenFilled};
inline constexpr Kind matchingFilters = slot(34, matchingFilter).times(16);

// Publish and subscribe records begin alike.
inline constexpr Field serviceHash{0, data(6), "SERVICE_HASH"};
inline constexpr Field serviceName{6, text(256).countedAt(262, 2), "SERVICE_NAME", whenFilled};

inline constexpr Field publishID{3407, i8, "PUBLISH_ID"};
inline constexpr Field publishFields[] = {
    {264, matchingFilters.countedAt(3402, 1), "MATCHING_FILTER_TX", whenFilled},
    {808, matchingFilters.countedAt(3403, 1), "MATCHING_FILTER_RX", whenFilled},
    serviceInfo(1352),
    {3404, i8, "MATCHING_FILTER_FLAG", mayBeAbsent},
    {3405, i8, "PUBLISH_TYPE", mayBeAbsent},
    {3406, i8, "SOLICITED_TX_TYPE", mayBeAbsent},
    {3408, i8, "AWAKE_DW_INTERVAL", mayBeAbsent},
    {3412, i32, "DISCOVERY_RANGE", mayBeAbsent},
    {3416, i32, "ANNOUNCEMENT_PERIOD", mayBeAbsent},
    {3420, i32, "TTL", mayBeAbsent},
    {3424, i32, "EVENT_CONDITION_FLAGS", mayBeAbsent},
    {3428, i32, "FLAGS", mayBeAbsent},
    {3432, i16, "CONTROL", mayBeAbsent},
    {3434, i16, "INGRESS_RANGE_LIMIT", mayBeAbsent},
    {3436, i16, "EGRESS_RANGE_LIMIT", mayBeAbsent},
    serviceInfo(3502, "NDP_SERVICE_SPECIFIC_INFO"),
};

inline constexpr Field subscribeID{3503, i8, "SUBSCRIBE_ID"};
inline constexpr Field subscribeFields[] = {
    {264, matchingFilters.countedAt(3499, 1), "MATCHING_FILTER_TX", whenFilled},
    {808, matchingFilters.countedAt(3500, 1), "MATCHING_FILTER_RX", whenFilled},
    serviceInfo(1352),
    {3402, data(6).times(16).countedAt(3498, 1), "MAC_ADDR_FILTER_LIST", whenFilled},
    {3501, i8, "MATCHING_FILTER_FLAG", mayBeAbsent},
    {3502, i8, "SUBSCRIBE_TYPE", mayBeAbsent},
    {3504, i8, "AWAKE_DW_INTERVAL", mayBeAbsent},
    {3512, i8, "BLOOM_INDEX", mayBeAbsent},
    {3513, data(64).countedAt(3508), "BLOOM_FILTER", whenFilled},
    {3580, i32, "DISCOVERY_RANGE", mayBeAbsent},
    {3584, i32, "QUERY_PERIOD", mayBeAbsent},
    {3588, i32, "TTL", mayBeAbsent},
    {3592, i32, "FLAGS", mayBeAbsent},
};

}  // namespace wlanctl::fields
