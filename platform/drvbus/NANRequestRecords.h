#pragma once

#include "platform/drvbus/InterfaceRecords.h"
#include "platform/drvbus/LowLatencyTrafficRecord.h"

namespace platform::drvbus {

struct morvane80211_nan_device_capability {
  std::uint8_t num_tx_chains;
  std::uint8_t num_rx_chains;
  std::uint8_t operation_mode_ht_vht;
  std::uint8_t supported_bands;
  std::uint16_t max_channel_switch_time;  ///< Milliseconds.
  std::uint8_t nan_restore_supported;
  std::uint8_t max_publishers;
  std::uint8_t max_subscribers;
  std::uint8_t max_peer_entries;
  std::uint8_t max_dp_sessions;
  std::uint8_t max_avail_maps;
  std::uint8_t max_nan_interfaces;
  std::uint8_t pad;
};
static_assert(sizeof(morvane80211_nan_device_capability) == 14);

struct morvane80211_nan_enable {
  std::uint8_t enable;
};
static_assert(sizeof(morvane80211_nan_enable) == 1);

struct morvane80211_nan_cluster_id {
  ether_addr config_clusterId;
  ether_addr current_clusterId;
};
static_assert(sizeof(morvane80211_nan_cluster_id) == 12);

struct morvane80211_nan_master_pref {
  std::uint8_t config_master_pref;
  std::uint8_t curr_master_pref;
};
static_assert(sizeof(morvane80211_nan_master_pref) == 2);

struct morvane80211_nan_random_factor {
  std::uint8_t config_random_factor;
  std::uint8_t curr_random_factor;
};
static_assert(sizeof(morvane80211_nan_random_factor) == 2);

/// The intervals are counted in discovery windows: 0, 1, 4, 8 or 16.
struct morvane80211_nan_dw_awake_period {
  std::uint8_t period_24G;
  std::uint8_t period_5G;
};
static_assert(sizeof(morvane80211_nan_dw_awake_period) == 2);

struct morvane80211_nan_host_election {
  std::uint8_t enabled;
};
static_assert(sizeof(morvane80211_nan_host_election) == 1);

struct morvane80211_nan_master_channel {
  std::uint8_t channel;
};
static_assert(sizeof(morvane80211_nan_master_channel) == 1);
using morvane80211_nan_primary_master_channel = morvane80211_nan_master_channel;
using morvane80211_nan_secondary_master_channel = morvane80211_nan_master_channel;

enum class morvane80211_nan_device_role : std::uint32_t { automatic, anchorMaster, master, nonMaster };

struct morvane80211_nan_sync_master {
  std::uint8_t flag;
  std::uint8_t hop_count;
  ether_addr addr;
  ether_addr cluster_id;
  std::uint16_t channel;
  std::uint32_t ltsf_h;
  std::uint32_t ltsf_l;
  std::uint32_t rtsf_h;
  std::uint32_t rtsf_l;
  std::array<std::uint8_t, 8> amr;  ///< The anchor master rank: preference, random factor, address.
  std::uint32_t ambtt;
};
static_assert(sizeof(morvane80211_nan_sync_master) == 44);

struct morvane80211_nan_role_cfg {
  std::uint8_t role;  ///< A `morvane80211_nan_device_role`.
  std::array<std::uint8_t, 3> pad;
  morvane80211_nan_sync_master masterInfo;
};
static_assert(sizeof(morvane80211_nan_role_cfg) == 48);

using nan_service_hash = std::array<std::uint8_t, 6>;

struct morvane80211_nan_service_name {
  char name[255];
  std::uint8_t pad;
  std::uint16_t length;
};
static_assert(sizeof(morvane80211_nan_service_name) == 258);

struct morvane80211_nan_matching_filter {
  std::array<std::uint8_t, 32> filter;
  std::uint16_t length;
};
static_assert(sizeof(morvane80211_nan_matching_filter) == 34);
using nan_matching_filter_list = std::array<morvane80211_nan_matching_filter, 16>;

struct morvane80211_nan_service_info {
  std::array<std::uint8_t, 2048> info;
  std::uint16_t length;
};
static_assert(sizeof(morvane80211_nan_service_info) == 2050);

enum class morvane80211_nan_data_qos_types : std::uint32_t { adaptive, tier1, tier2, tier3, tier4, realtime };

struct morvane80211_nan_qos_requirements {
  std::uint16_t tid;
  std::uint16_t pad1;
  std::uint32_t srv_data_packt_size;
  std::uint16_t data_rate;
  std::uint16_t max_srv_internal;
  std::uint8_t low_latency_required;
  std::array<std::uint8_t, 3> pad2;
  morvane80211_nan_data_qos_types type;
};
static_assert(sizeof(morvane80211_nan_qos_requirements) == 20);

/// The `ttl` of a publish or subscribe that runs until it is cancelled.
inline constexpr std::uint32_t nanEndlessTTL = 0xFFFF'FFFF;

/// Starts a publish, or changes the running one of that `publish_id`.
struct morvane80211_nan_publish_data {
  static constexpr bool isSecret = true;
  enum class Type : std::uint8_t { unsolicited = 1, solicited = 2, unsolicitedAndSolicited = 3 };
  enum class Transmission : std::uint8_t { multicast = 1, unicast = 2 };
  enum Flag : std::uint32_t { ranging = 0x02, fastDiscovery = 0x30 };

  nan_service_hash service_hash;
  morvane80211_nan_service_name name;
  nan_matching_filter_list matching_filter_tx;
  nan_matching_filter_list matching_filter_rx;
  morvane80211_nan_service_info service_specific_info;
  std::uint8_t matching_filter_tx_count;
  std::uint8_t matching_filter_rx_count;
  std::uint8_t matching_filter_flag;  ///< 0 answers when the filters are equal, 1 when they differ.
  Type publish_type;
  Transmission solicited_tx_type;
  std::uint8_t publish_id;
  std::uint8_t awake_dw_interval;
  std::array<std::uint8_t, 3> pad1;
  std::int32_t discovery_range;
  std::uint32_t announcement_period;
  std::uint32_t ttl;
  std::uint32_t event_condition_flags;  ///< 1 asks for `Event::nanPublishReplied`.
  std::uint32_t flags;
  std::uint16_t control;  ///< The control field of the service descriptor extension (SDEA).
  std::uint16_t ingress_range_limit;
  std::uint16_t egress_range_limit;
  std::uint8_t cipher_suite_id;  ///< 0 without security.
  std::array<std::uint8_t, 32> key;
  std::uint8_t pad2;
  morvane80211_nan_qos_requirements qos;
  std::uint8_t service_update_indicator;
  std::array<std::uint8_t, 8> interface_identifier;
  std::uint8_t pad3;
  morvane80211_nan_service_info data_service_specific_info;
  ether_addr responder_data_address;
  std::array<std::uint8_t, 16> pmkid;
  std::uint16_t pad4;
};
static_assert(sizeof(morvane80211_nan_publish_data) == 5576);
static_assert(offsetof(morvane80211_nan_publish_data, service_specific_info) == 1352);
static_assert(offsetof(morvane80211_nan_publish_data, publish_id) == 3407);
static_assert(offsetof(morvane80211_nan_publish_data, cipher_suite_id) == 3438);
static_assert(offsetof(morvane80211_nan_publish_data, data_service_specific_info) == 3502);

/// Starts a subscribe, or changes the running one of that `subscribe_id`.
struct morvane80211_nan_subscribe_data {
  enum class Type : std::uint8_t { passive = 1, active = 2 };
  enum Flag : std::uint32_t { ranging = 0x02, bloomFilterExcludes = 0x04, hasBloomFilter = 0x08, fastDiscovery = 0xC0 };

  nan_service_hash service_hash;
  morvane80211_nan_service_name name;
  nan_matching_filter_list matching_filter_tx;
  nan_matching_filter_list matching_filter_rx;
  morvane80211_nan_service_info service_specific_info;
  std::array<ether_addr, 16> mac_address_filter_list;
  std::uint8_t mac_address_filter_count;
  std::uint8_t matching_filter_tx_count;
  std::uint8_t matching_filter_rx_count;
  std::uint8_t matching_filter_flag;
  Type subscribe_type;
  std::uint8_t subscribe_id;
  std::uint8_t awake_dw_interval;
  std::array<std::uint8_t, 3> pad1;
  std::uint32_t bloom_filter_length;
  std::uint8_t bloom_idx;
  std::array<std::uint8_t, 64> bloom_filter;
  std::array<std::uint8_t, 3> pad2;
  std::int32_t discovery_range;
  std::uint32_t query_period;
  std::uint32_t ttl;
  std::uint32_t flags;
  std::uint16_t control;
  std::uint16_t ingress_range_limit;
  std::uint16_t egress_range_limit;
  std::uint16_t pad3;
};
static_assert(sizeof(morvane80211_nan_subscribe_data) == 3604);
static_assert(offsetof(morvane80211_nan_subscribe_data, mac_address_filter_list) == 3402);
static_assert(offsetof(morvane80211_nan_subscribe_data, subscribe_id) == 3503);
static_assert(offsetof(morvane80211_nan_subscribe_data, discovery_range) == 3580);

struct morvane80211_nan_cancel_publish_data {
  std::uint8_t publish_id;
};
static_assert(sizeof(morvane80211_nan_cancel_publish_data) == 1);

struct morvane80211_nan_cancel_subscribe_data {
  std::uint8_t subscribe_id;
};
static_assert(sizeof(morvane80211_nan_cancel_subscribe_data) == 1);

struct morvane80211_nan_follow_up_transmit_data {
  std::uint8_t local_service_id;
  std::uint8_t requestor_instance_id;
  std::uint16_t follow_up_token;
  ether_addr destination_address;
  morvane80211_nan_service_info service_specific_info;
};
static_assert(sizeof(morvane80211_nan_follow_up_transmit_data) == 2060);

struct [[gnu::packed]] morvane80211_nan_oob_act_frm_payload {
  std::uint16_t length;
  std::array<std::uint8_t, 960> data;
};
static_assert(sizeof(morvane80211_nan_oob_act_frm_payload) == 962);

struct [[gnu::packed]] morvane80211_nan_oob_act_frm_data {
  std::uint64_t bitmap;  ///< The slots in which the frame may be sent.
  ether_addr dstAddr;
  ether_addr srcAddr;
  ether_addr bssid;
  std::uint8_t mapid;
  std::uint16_t timeout;
  std::uint32_t securityType;  ///< 1 for a protected frame.
  std::uint16_t token;
  morvane80211_nan_oob_act_frm_payload payload;
};
static_assert(sizeof(morvane80211_nan_oob_act_frm_data) == 997);

enum class morvane80211_nan_dp_status : std::uint8_t { continued, accepted, rejected };

struct morvane80211_nan_dp_request {
  static constexpr bool isSecret = true;

  std::uint8_t dp_id;
  std::uint8_t dialog_token;
  std::uint8_t responder_publish_id;
  std::uint8_t initiator_subscribe_id;
  nan_service_hash service_hash;
  std::uint8_t confirm_required;
  ether_addr initiator_data_address;
  ether_addr responder_nan_addr;
  std::uint8_t pad1;
  morvane80211_nan_service_info service_specific_info;
  std::uint8_t cipher_suite_id;
  std::array<std::uint8_t, 32> key;
  std::uint8_t pad2;
  morvane80211_nan_qos_requirements qos;
  std::array<std::uint8_t, 8> interface_identifier;
  std::array<std::uint8_t, 16> pmkid;
};
static_assert(sizeof(morvane80211_nan_dp_request) == 2152);
static_assert(offsetof(morvane80211_nan_dp_request, cipher_suite_id) == 2074);

struct morvane80211_nan_dp_response {
  static constexpr bool isSecret = true;

  std::uint8_t dp_id;
  morvane80211_nan_dp_status status;
  std::uint8_t publishId;
  std::uint8_t reasonCode;
  nan_service_hash service_hash;
  ether_addr initiator_data_address;
  ether_addr initiator_mgmt_address;
  ether_addr responder_data_address;
  ether_addr mcast_address;
  morvane80211_nan_service_info service_specific_info;
  morvane80211_nan_qos_requirements unicast_qos_req;
  morvane80211_nan_qos_requirements mcast_qos_req;
  std::uint8_t cipher_suite_id;
  std::array<std::uint8_t, 32> key;
  std::array<std::uint8_t, 16> pmkid;
  std::array<std::uint8_t, 3> pad;
};
static_assert(sizeof(morvane80211_nan_dp_response) == 2176);
static_assert(offsetof(morvane80211_nan_dp_response, cipher_suite_id) == 2124);

struct morvane80211_nan_dp_confirm {
  std::uint8_t dp_id;
  morvane80211_nan_dp_status status;
  ether_addr initiator_data_address;
};
static_assert(sizeof(morvane80211_nan_dp_confirm) == 8);

struct morvane80211_nan_dp_terminate {
  std::uint8_t dp_id;
  std::uint8_t dialog_token;
  std::uint16_t pad;
  std::uint32_t reason_code;
  ether_addr initiator_data_address;
  ether_addr peer_address;
};
static_assert(sizeof(morvane80211_nan_dp_terminate) == 20);

struct morvane80211_nan_dp_identifier {
  std::uint8_t dp_id;
  ether_addr initiator_data_address;
};
static_assert(sizeof(morvane80211_nan_dp_identifier) == 7);

struct morvane80211_nan_keep_alive_dp_identifer {
  std::uint32_t flags;
  std::uint8_t sessionCount;
  std::array<morvane80211_nan_dp_identifier, 8> dp_identifer;
  std::array<std::uint8_t, 3> pad;
};
static_assert(sizeof(morvane80211_nan_keep_alive_dp_identifer) == 64);

struct morvane80211_nan_dp_link_status {
  std::uint8_t dp_id;
  ether_addr initiator_data_address;
  std::uint8_t pad;
  std::uint32_t link_status;  ///< 0 idle, 1 active.
};
static_assert(sizeof(morvane80211_nan_dp_link_status) == 12);

struct morvane80211_nan_ps_restriction {
  static constexpr std::uint32_t daemon = 1;  ///< A value of `entity`.

  std::uint8_t enable;
  std::array<std::uint8_t, 3> pad;
  std::uint32_t entity;  ///< It says who sends the request.
};
static_assert(sizeof(morvane80211_nan_ps_restriction) == 8);

struct morvane80211_nan_ir_status {
  enum class Role : std::uint32_t { provider = 1, requester = 2 };

  std::uint8_t status;
  std::array<std::uint8_t, 3> pad1;
  Role role;
  std::uint8_t networkRequesters;
  std::array<std::uint8_t, 3> pad2;
};
static_assert(sizeof(morvane80211_nan_ir_status) == 12);

struct morvane80211_nan_availability_time_bmap {
  std::uint16_t offset;
  std::uint8_t period;
  std::uint8_t bitDuration;
  std::uint8_t time_bmap_length;
  std::array<std::uint8_t, 64> time_bmap;
  std::uint8_t pad;
};
static_assert(sizeof(morvane80211_nan_availability_time_bmap) == 70);

struct morvane80211_nan_forced_disc_beacon_tx_availability_params {
  std::uint8_t map_id;
  std::uint8_t pad;
  morvane80211_nan_availability_time_bmap time_bmap;
};
static_assert(sizeof(morvane80211_nan_forced_disc_beacon_tx_availability_params) == 72);

struct morvane80211_nan_forced_disc_beacon_transmission {
  std::uint8_t enable;
  std::array<std::uint8_t, 3> pad1;
  std::uint32_t beacon_interval;  ///< In time units (TU) of 1024 microseconds.
  std::uint8_t num_map_ids;
  std::uint8_t pad2;
  std::array<morvane80211_nan_forced_disc_beacon_tx_availability_params, 2> slots;
  std::uint16_t pad3;
  std::uint32_t reason;
};
static_assert(sizeof(morvane80211_nan_forced_disc_beacon_transmission) == 160);
static_assert(offsetof(morvane80211_nan_forced_disc_beacon_transmission, slots) == 10);

/// The answer to `Request::nanDataSessionStatistics`. The caller fills in `peerAddress` before it asks.
struct morvane80211_nan_data_session_statistics {
  ether_addr peerAddress;
  std::uint16_t pad1;
  std::uint32_t infrastructureChannel;
  std::uint8_t preferred2GChannelsCount;
  std::uint8_t preferred5GChannelsCount;
  std::uint8_t dfsChannelsCount;
  std::uint8_t pad2;
  std::uint32_t csaCount;
  std::uint32_t quietIECount;
  std::uint64_t txErrorCount;
  std::uint64_t packetsOn5GCount;
  std::uint64_t packetsOn2GCount;
  std::uint64_t packetsOverridenOn5GCount;
  std::uint64_t packetsNAVOn2GCount;
  std::uint64_t packetsHOFOn2GCount;
  std::uint64_t txExpiredCount;
  std::uint64_t txNoBuffCount;
  std::uint64_t txNoACKCount;
  std::uint64_t txFailedCount;
  std::uint64_t txNoResourcesCount;
  std::uint64_t txIOErrorCount;
  std::uint64_t txMBFreeCount;
  std::uint64_t txChipModeErrorCount;
  std::uint64_t txNoRemotePeerCount;
  std::uint64_t txInternalErrorCount;
  std::uint64_t txDroppedCount;
  std::uint64_t txFirmwareFreePacketCount;
  std::uint64_t txMaxRetriesCount;
  std::uint64_t txForceLifetimeExpiredCount;
  std::uint32_t channelSequenceMismatchOn2GCount;
  std::uint32_t channelSequenceMismatchOn5GCount;
  std::uint32_t infraScanCount;
  std::uint32_t infraAssocCount;
  std::uint32_t infraDisassocCount;
  std::uint32_t pad3;
  std::array<std::uint8_t, 2> countryCode;
  std::array<std::uint8_t, 6> pad4;
  std::array<histogramBin_s, 10> txCCA;
  std::array<histogramBin_s, 4> rxRSSI;
  std::array<histogramBin_s, 10> rxIPCDelay;
  std::array<histogramBin_s, 10> rxFWDelay;
  std::array<histogramBin_s, 4> txPacketExpiry;
  std::array<histogramBin_s, 5> txConsecutiveErrors;
};
static_assert(sizeof(morvane80211_nan_data_session_statistics) == 1248);
static_assert(offsetof(morvane80211_nan_data_session_statistics, channelSequenceMismatchOn2GCount) == 184);
static_assert(offsetof(morvane80211_nan_data_session_statistics, countryCode) == 208);

}  // namespace platform::drvbus
