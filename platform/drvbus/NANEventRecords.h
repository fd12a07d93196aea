#pragma once

#include "platform/drvbus/NANRequestRecords.h"

namespace platform::drvbus {

/// An event that carries a received frame or its attributes has a header and a tail. The header's last field is the
/// tail's 16-bit length, and the tail starts directly behind that field, at `tailOffset`. In some headers that offset
/// lies inside the closing padding. The whole payload is longer than the padded header.
template <class Header>
concept HeaderWithTail = Header::tailOffset <= sizeof(Header);

struct morvane80211_nan_beacon_recvd_event_data {
  static constexpr std::size_t tailOffset = 30;

  std::int32_t rssi;
  morvane80211_channel channel;
  std::uint8_t rate;
  std::array<std::uint8_t, 3> pad;
  std::uint32_t local_tsf_offset_h;
  std::uint32_t local_tsf_offset_l;
  std::uint16_t length;
};
static_assert(sizeof(morvane80211_nan_beacon_recvd_event_data) == 32);

struct morvane80211_nan_discovery_result_received_event_data {
  static constexpr std::size_t tailOffset = 26;

  std::uint8_t subscribe_id;
  std::uint8_t publisher_id;
  ether_addr peer_nan_address;
  std::int8_t publish_rssi;
  std::array<std::uint8_t, 3> pad;
  morvane80211_channel channel;
  std::uint16_t publish_attribute_list_length;
};
static_assert(sizeof(morvane80211_nan_discovery_result_received_event_data) == 28);

struct morvane80211_nan_publish_replied_private_event_data {
  static constexpr std::size_t tailOffset = 26;

  std::uint8_t publish_id;
  ether_addr peer_nan_address;
  std::uint8_t peer_subscriber_id;
  std::int8_t subscribe_rssi;
  std::array<std::uint8_t, 3> pad;
  morvane80211_channel channel;
  std::uint16_t subscribe_attribute_list_length;
};
static_assert(sizeof(morvane80211_nan_publish_replied_private_event_data) == 28);

struct morvane80211_nan_follow_up_received_event_data {
  static constexpr std::size_t tailOffset = 26;

  std::uint8_t local_service_id;
  std::uint8_t peer_service_id;
  ether_addr peer_nan_address;
  std::int8_t follow_up_rssi;
  std::array<std::uint8_t, 3> pad;
  morvane80211_channel channel;
  std::uint16_t attribute_list_length;
};
static_assert(sizeof(morvane80211_nan_follow_up_received_event_data) == 28);

struct morvane80211_nan_dp_request_recvd_event_data {
  static constexpr std::size_t tailOffset = 18;

  std::uint8_t dp_id;
  std::uint8_t publish_id;
  std::uint8_t security;
  ether_addr initiator_mgmt_address;
  ether_addr initiator_data_address;
  std::uint8_t pad;
  std::uint16_t attribute_list_length;
};
static_assert(sizeof(morvane80211_nan_dp_request_recvd_event_data) == 18);

struct morvane80211_nan_dp_resp_recvd_event_data {
  static constexpr std::size_t tailOffset = 22;

  std::uint8_t dp_id;
  std::uint8_t publish_id;
  ether_addr initiator_data_address;
  ether_addr responder_mgmt_address;
  ether_addr responder_data_address;
  std::uint16_t attribute_list_length;
};
static_assert(sizeof(morvane80211_nan_dp_resp_recvd_event_data) == 22);

struct morvane80211_nan_dp_confirm_recvd_event_data {
  static constexpr std::size_t tailOffset = 16;

  std::uint8_t dp_id;
  morvane80211_nan_dp_status status;
  ether_addr initiator_mgmt_address;
  ether_addr initiator_data_address;
  std::uint16_t attribute_list_length;
};
static_assert(sizeof(morvane80211_nan_dp_confirm_recvd_event_data) == 16);

struct morvane80211_nan_device_role_changed_event_data {
  static constexpr std::uint32_t sync = 1;  ///< The `state` of a non-master that sends synchronisation beacons.

  morvane80211_nan_device_role role;
  std::uint32_t state;
  std::uint8_t hopCount;
  std::array<std::uint8_t, 3> pad;
};
static_assert(sizeof(morvane80211_nan_device_role_changed_event_data) == 12);

struct morvane80211_nan_cluster_changed_event_data {
  ether_addr cluster_id;
};
static_assert(sizeof(morvane80211_nan_cluster_changed_event_data) == 6);

struct morvane80211_nan_follow_up_tx_complete_event_data {
  enum class Status : std::uint32_t { success, timedOut, dropped, retriesExceeded };

  std::uint8_t local_service_id;
  std::uint8_t peer_service_id;
  std::uint16_t pad1;
  std::uint32_t follow_up_token;
  Status status;
  ether_addr peer_nan_address;
  std::uint16_t pad2;
};
static_assert(sizeof(morvane80211_nan_follow_up_tx_complete_event_data) == 20);

/// Why a publish or subscribe ended. The driver has more numbers than these.
enum class morvane80211_nan_termination_reason : std::uint8_t {
  timeout = 1,
  userRequest = 2,
  failure = 4,
  shutdown = 6
};

struct morvane80211_nan_publish_terminated_event_data {
  std::uint8_t publish_id;
  morvane80211_nan_termination_reason reason;
};
static_assert(sizeof(morvane80211_nan_publish_terminated_event_data) == 2);

struct morvane80211_nan_subscribe_terminated_event_data {
  std::uint8_t subscribe_id;
  morvane80211_nan_termination_reason reason;
};
static_assert(sizeof(morvane80211_nan_subscribe_terminated_event_data) == 2);

struct morvane80211_nan_data_path_established_event_data {
  enum class Type : std::uint8_t { unicast, multicast };

  Type type;
  std::uint8_t dp_id;
  std::uint8_t pub_id;
  ether_addr initiator_data_address;
  ether_addr responder_data_address;
  ether_addr peer_mgmt_address;
  std::array<std::uint8_t, 8> peer_interface_identifier;
  std::uint8_t pad;
  morvane80211_nan_service_info service_specific_info;
};
static_assert(sizeof(morvane80211_nan_data_path_established_event_data) == 2080);

/// The driver has more numbers than these, up to 20.
enum class morvane80211_nan_data_path_end_reason : std::uint32_t { userRequest = 0, timeout = 1, failure = 2 };

struct morvane80211_nan_data_path_end_event_data {
  std::uint8_t dp_id;
  std::uint8_t publish_id;
  std::uint16_t pad1;
  morvane80211_nan_data_path_end_reason reason;
  ether_addr initiator_data_address;
  ether_addr peer_data_address;
  ether_addr peer_mgmt_address;
  std::uint16_t pad2;
};
static_assert(sizeof(morvane80211_nan_data_path_end_event_data) == 28);

enum class morvane80211_nan_dp_host_assist_reason : std::uint32_t {
  noCRB = 1,
  ndcAvailabilityMismatch,
  immutableAvailabilityMismatch,
  rangingAvailabilityMismatch,
  qosNotSatisfied,
  ndiMissing,
  peerCacheFull,
  pmkMissing,
  ndiAndPMKMissing,
};

struct morvane80211_nan_dp_host_assist_event_data {
  std::uint8_t dp_id;
  std::uint8_t publish_id;
  ether_addr initiator_data_address;
  ether_addr peer_mgmt_address;
  std::uint8_t frame_type;
  std::uint8_t frame_subtype;
  morvane80211_nan_dp_host_assist_reason reason;
};
static_assert(sizeof(morvane80211_nan_dp_host_assist_event_data) == 20);

struct [[gnu::packed]] morvane80211_nan_oob_act_frm_tx_status {
  enum class Result : std::uint32_t { success = 1, noAcknowledgement, expired, disabled };
  enum class Reason : std::uint32_t { bitmapSchedule = 1, timeout, disabled };

  std::uint16_t token;
  Result result;
  Reason reason;
};
static_assert(sizeof(morvane80211_nan_oob_act_frm_tx_status) == 10);

struct [[gnu::packed]] morvane80211_nan_oob_act_frm_rx_data {
  ether_addr dstAddr;
  ether_addr srcAddr;
  ether_addr bssid;
  morvane80211_channel channel;
  std::int8_t rxRssi;
  morvane80211_nan_oob_act_frm_payload payload;
};
static_assert(sizeof(morvane80211_nan_oob_act_frm_rx_data) == 993);

struct morvane80211_nan_preferred_channels_changed_event {
  std::uint32_t num_channels;
  std::array<std::uint32_t, 8> preferredChannels;
};
static_assert(sizeof(morvane80211_nan_preferred_channels_changed_event) == 36);

}  // namespace platform::drvbus
