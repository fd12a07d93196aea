/*
 * Ties dictionary keys to places in the publish and subscribe records, so that one description
 * serves for writing a record and for reading it. A row holds an offset, a kind, a key and the
 * rules for a missing or empty value. The ID, the hash and the name stand apart from the two
 * tables, because a get sends the ID as its question and reads the hash and name in a step that
 * both records share.
 */
#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Fields/Member.h"
#include "platform/drvbus/NANRequestRecords.h"

/// These tables describe the driver's Neighbor Awareness Networking (NAN) records that are both set and read back.
namespace wlanctl::fields {

/// Such a field is optional in a set, and left out of a get if it is empty or longer than its capacity.
inline constexpr unsigned whenFilled = mayBeAbsent | unlessZero | unlessOverlong;

using Publish = drvbus::morvane80211_nan_publish_data;
using Subscribe = drvbus::morvane80211_nan_subscribe_data;
using ServiceInfo = drvbus::morvane80211_nan_service_info;
using ServiceName = drvbus::morvane80211_nan_service_name;
using MatchingFilter = drvbus::morvane80211_nan_matching_filter;

/// The row for the service-specific information that starts at `offset`.
constexpr Field serviceInfo(std::uint32_t offset, const char* key = "SERVICE_SPECIFIC_INFO") {
  // The data is taken from `offset` itself, so `info` has to be the first member of its struct.
  // The place of the length is reckoned from the start of the whole record, hence the sum.
  const auto info =
      data(sizeof(ServiceInfo::info)).countedAt(offset + offsetof(ServiceInfo, length), sizeof(ServiceInfo::length));
  return {offset, info, key, whenFilled};
}

// It has no key because it describes one element of a list, and its offsets count from the start
// of that element, not of the record.
inline constexpr Field matchingFilter{MEMBER(MatchingFilter, filter).countedBy(MEMBER(MatchingFilter, length)), nullptr,
                                      whenFilled};
// The number of slots comes from the driver's own list type and so follows a change there.
inline constexpr Kind matchingFilters =
    slot(sizeof(MatchingFilter), matchingFilter).times(std::tuple_size_v<drvbus::nan_matching_filter_list>);

// Publish and subscribe records begin alike. The padding after a name holds the closing zero of the longest one.
static_assert(offsetof(Publish, name) == offsetof(Subscribe, name));
// The offset is that of a publish record, yet subscribe records are read with it too, so the hash
// must lie at the same place in both.
inline constexpr Field serviceHash{MEMBER(Publish, service_hash), "SERVICE_HASH"};
// The room for the text is measured up to `length`, not by the size of the name array, which is
// what takes in the padding.
inline constexpr Field serviceName{
    MEMBER(Publish, name).as(text(offsetof(ServiceName, length))).countedBy(MEMBER(Publish, name.length)),
    "SERVICE_NAME", whenFilled};

inline constexpr Field publishID{MEMBER(Publish, publish_id), "PUBLISH_ID"};
// Plain numbers lack `unlessZero`, so a get reports a TTL of 0 as 0, while a filter list with a
// count of 0 is left out. The two blocks of service information need different keys, or one would
// replace the other in the dictionary.
inline constexpr Field publishFields[] = {
    {MEMBER(Publish, matching_filter_tx).as(matchingFilters).countedBy(MEMBER(Publish, matching_filter_tx_count)),
     "MATCHING_FILTER_TX", whenFilled},
    {MEMBER(Publish, matching_filter_rx).as(matchingFilters).countedBy(MEMBER(Publish, matching_filter_rx_count)),
     "MATCHING_FILTER_RX", whenFilled},
    serviceInfo(offsetof(Publish, service_specific_info)),
    {MEMBER(Publish, matching_filter_flag), "MATCHING_FILTER_FLAG", mayBeAbsent},
    {MEMBER(Publish, publish_type), "PUBLISH_TYPE", mayBeAbsent},
    {MEMBER(Publish, solicited_tx_type), "SOLICITED_TX_TYPE", mayBeAbsent},
    {MEMBER(Publish, awake_dw_interval), "AWAKE_DW_INTERVAL", mayBeAbsent},
    {MEMBER(Publish, discovery_range), "DISCOVERY_RANGE", mayBeAbsent},
    {MEMBER(Publish, announcement_period), "ANNOUNCEMENT_PERIOD", mayBeAbsent},
    {MEMBER(Publish, ttl), "TTL", mayBeAbsent},
    {MEMBER(Publish, event_condition_flags), "EVENT_CONDITION_FLAGS", mayBeAbsent},
    {MEMBER(Publish, flags), "FLAGS", mayBeAbsent},
    {MEMBER(Publish, control), "CONTROL", mayBeAbsent},
    {MEMBER(Publish, ingress_range_limit), "INGRESS_RANGE_LIMIT", mayBeAbsent},
    {MEMBER(Publish, egress_range_limit), "EGRESS_RANGE_LIMIT", mayBeAbsent},
    serviceInfo(offsetof(Publish, data_service_specific_info), "NDP_SERVICE_SPECIFIC_INFO"),
};

inline constexpr Field subscribeID{MEMBER(Subscribe, subscribe_id), "SUBSCRIBE_ID"};
// Many keys match those of `publishFields`, but the offsets must come from `Subscribe`, since only
// the beginnings of the two records are alike.
inline constexpr Field subscribeFields[] = {
    {MEMBER(Subscribe, matching_filter_tx).as(matchingFilters).countedBy(MEMBER(Subscribe, matching_filter_tx_count)),
     "MATCHING_FILTER_TX", whenFilled},
    {MEMBER(Subscribe, matching_filter_rx).as(matchingFilters).countedBy(MEMBER(Subscribe, matching_filter_rx_count)),
     "MATCHING_FILTER_RX", whenFilled},
    serviceInfo(offsetof(Subscribe, service_specific_info)),
    {MEMBER(Subscribe, mac_address_filter_list).countedBy(MEMBER(Subscribe, mac_address_filter_count)),
     "MAC_ADDR_FILTER_LIST", whenFilled},
    {MEMBER(Subscribe, matching_filter_flag), "MATCHING_FILTER_FLAG", mayBeAbsent},
    {MEMBER(Subscribe, subscribe_type), "SUBSCRIBE_TYPE", mayBeAbsent},
    {MEMBER(Subscribe, awake_dw_interval), "AWAKE_DW_INTERVAL", mayBeAbsent},
    {MEMBER(Subscribe, bloom_idx), "BLOOM_INDEX", mayBeAbsent},
    {MEMBER(Subscribe, bloom_filter).countedBy(MEMBER(Subscribe, bloom_filter_length)), "BLOOM_FILTER", whenFilled},
    {MEMBER(Subscribe, discovery_range), "DISCOVERY_RANGE", mayBeAbsent},
    {MEMBER(Subscribe, query_period), "QUERY_PERIOD", mayBeAbsent},
    {MEMBER(Subscribe, ttl), "TTL", mayBeAbsent},
    {MEMBER(Subscribe, flags), "FLAGS", mayBeAbsent},
};

}  // namespace wlanctl::fields
