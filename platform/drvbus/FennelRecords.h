#pragma once

#include "platform/drvbus/InterfaceRecords.h"

namespace platform::drvbus {

struct morvane80211_fennel_sync_enabled {
  std::uint32_t version;
  std::uint32_t flags;
  std::uint32_t enabled;
};
static_assert(sizeof(morvane80211_fennel_sync_enabled) == 12);

struct morvane80211_fennel_strategy {
  std::uint32_t version;
  std::uint32_t strategy;
  std::uint32_t param;
  std::uint32_t pad;
  std::uint64_t lastStateChange;
};
static_assert(sizeof(morvane80211_fennel_strategy) == 24);

struct morvane80211_fennel_preferred_channels {
  std::uint32_t version;
  std::uint16_t preferred;
  std::uint16_t master;
  std::uint16_t secondary_preferred;
  std::uint16_t pad;
};
static_assert(sizeof(morvane80211_fennel_preferred_channels) == 12);

/// The answer to `Request::fennelSyncChannelSequence` and the payload of `Event::fennelChannelSequenceChanged`.
struct morvane80211_fennel_sync_channel_sequence {
  std::uint32_t version;
  std::uint8_t flags;
  std::uint8_t length;
  std::uint8_t encoding;
  std::uint8_t step_count;
  std::uint8_t duplicate_count;
  std::uint8_t fillChanNum;
  std::uint16_t pad;
  std::array<morvane80211_channel, 32> channel;
  std::uint32_t strategy;
};
static_assert(sizeof(morvane80211_fennel_sync_channel_sequence) == 400);

struct morvane80211_fennel_peer_traffic_registration {
  std::uint32_t version;
  ether_addr address;
  std::uint16_t pad1;
  std::uint32_t unique_id_length;
  char unique_id[128];
  std::uint32_t desired_latency;
  std::uint32_t desired_bandwidth;
  std::array<std::uint8_t, interfaceNameSize> ifname;  ///< The daemon puts the six bytes of an SSID hash here.
  std::uint32_t active;
  std::uint32_t rtPeerIndication;
  std::uint16_t desired_channel;
  std::uint16_t desired_sec_channel;
  std::uint16_t port;
  std::uint16_t pad2;
};
static_assert(sizeof(morvane80211_fennel_peer_traffic_registration) == 184);
static_assert(offsetof(morvane80211_fennel_peer_traffic_registration, desired_latency) == 144);
static_assert(offsetof(morvane80211_fennel_peer_traffic_registration, active) == 168);

struct morvane80211_fennel_UMI_data {
  std::uint32_t version;
  std::uint32_t umiOption;
  ether_addr peer;
  std::uint16_t pad;
};
static_assert(sizeof(morvane80211_fennel_UMI_data) == 16);

struct morvane80211_fennel_oper_mode {
  std::uint32_t version;
  std::uint32_t mode;
};
static_assert(sizeof(morvane80211_fennel_oper_mode) == 8);

struct morvane80211_fennel_social_time_slots {
  std::uint32_t version;
  std::uint8_t enabled;
  std::array<std::uint8_t, 3> pad;
};
static_assert(sizeof(morvane80211_fennel_social_time_slots) == 8);

/// This header is followed by `data_len` bytes: one service-request (type 1) or service-response (type 2) element.
struct morvane80211_peer_service_request {
  std::uint32_t version;
  ether_addr peer;
  std::uint8_t delete_request;
  std::uint8_t aw_offset;
  std::uint32_t token;
  std::uint16_t data_len;
  std::uint16_t expect_fragmented_response;
};
static_assert(sizeof(morvane80211_peer_service_request) == 20);

struct fennel_peer_advert_add {
  std::uint16_t aw_counter;
  std::uint16_t tx_counter;
  std::uint16_t tx_delay;
  std::uint16_t period_tu;
  std::uint16_t aw_cmn_length;
  std::uint16_t aw_ext_length;
  std::uint16_t aw_period;
  std::int8_t rssi;
  std::uint8_t guard_time;
  std::uint8_t presence_mode;
  std::uint8_t age;
  std::uint8_t dist_top;
  std::uint8_t pad;
  std::uint32_t ms;
  std::uint32_t self_metrics;
  std::uint32_t top_master_metrics;
  ether_addr top_master;
  ether_addr addr;
};
static_assert(sizeof(fennel_peer_advert_add) == 44);

/// Sets a named control of the Fennel link. The record is too large for a thread's stack.
struct morvane80211_fennel_control {
  std::uint32_t version;
  char name[128];
  std::uint32_t pad;
  std::uint64_t value;
  std::array<std::uint8_t, 243'728> reserved;
};
static_assert(sizeof(morvane80211_fennel_control) == 243'872);
static_assert(offsetof(morvane80211_fennel_control, value) == 136);

struct morvane80211_fennel_ppp_done {
  std::uint32_t version;
  ether_addr peerMac;
  std::uint16_t pad;
};
static_assert(sizeof(morvane80211_fennel_ppp_done) == 12);

struct morvane80211_peer_presence_indication {
  static constexpr std::uint32_t lost = 1;  ///< A value of `state`.

  ether_addr address;
  std::uint16_t handle;
  std::uint32_t state;
  std::int32_t rssi;
  std::int32_t link_quality;
  std::array<std::uint8_t, 48> opaque;
};
static_assert(sizeof(morvane80211_peer_presence_indication) == 68);

/// What the driver knows of a received action frame. The frame follows it.
struct morvane80211_act_frm_hdr {
  ether_addr addr;
  ether_addr bssid;
  morvane80211_channel chan;
  std::uint32_t flags;
  std::uint32_t dwell_ms;
  std::uint32_t lifetime_ms;
  std::uint32_t token;
  std::uint32_t rate;
  std::int32_t rssi;
  std::uint32_t mactime;
  std::uint32_t pad;
  std::uint64_t TSF;
  std::int32_t chain_rssi_present;
  std::array<std::int8_t, 4> chain_rssi;
};
static_assert(sizeof(morvane80211_act_frm_hdr) == 72);

struct morvane80211_fennel_service_reg_soft_error_event {
  std::uint32_t anomalyBitmap;
  std::uint32_t serviceNameLen;
  std::array<std::uint8_t, 256> serviceName;  ///< The key of a DNS record.
};
static_assert(sizeof(morvane80211_fennel_service_reg_soft_error_event) == 264);

struct morvane80211_p2p_thread_coex_event {
  std::uint8_t channelSeqWith2pt4Ghzband;
  std::uint8_t realTimeTrafficStart;
};
static_assert(sizeof(morvane80211_p2p_thread_coex_event) == 2);

struct morvane80211_fennel_stats_p2p_failure {
  std::uint32_t version;
  char service[32];
  std::uint32_t reason;  ///< 0 stuck in retro mode, 1 stuck in a scan, 2 continuous transmit failures.
};
static_assert(sizeof(morvane80211_fennel_stats_p2p_failure) == 40);

}  // namespace platform::drvbus
