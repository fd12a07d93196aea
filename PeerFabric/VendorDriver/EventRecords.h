#pragma once

#include <boost/endian/buffers.hpp>

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/VendorDriver/Codes.h"

// An event of the vendor is a header, for some events the metadata of a received frame, and one XTLV that holds the
// event's record. Header and metadata are big-endian, and all else is little-endian. A record's `tailLength()` counts
// the bytes that follow it inside the XTLV.
namespace peerlink::vendor {

using boost::endian::big_int32_buf_t, boost::endian::big_uint16_buf_t, boost::endian::big_uint32_buf_t;

struct wl_event_msg_t {
  big_uint16_buf_t version;
  big_uint16_buf_t flags;
  big_int32_buf_t event_type;
  big_uint32_buf_t status;
  big_uint32_buf_t reason;  ///< In a NAN event, this is one of `wl_nan_events`.
  big_uint32_buf_t auth_type;
  big_uint32_buf_t datalen;
  WiFiAddress addr;
  char ifname[16];
  std::uint8_t ifidx;
  std::uint8_t bsscfgidx;
};
static_assert(sizeof(wl_event_msg_t) == 48);

struct ReceiveFrameHeaderV1 {
  big_uint16_buf_t version;
  big_uint16_buf_t channel;
  big_int32_buf_t rssi;
  big_uint32_buf_t mactime;
  big_uint32_buf_t rate;
};
static_assert(sizeof(ReceiveFrameHeaderV1) == 16);

struct wl_event_rx_frame_data_v2 {
  big_uint16_buf_t version;
  big_uint16_buf_t len;
  big_uint16_buf_t channel;
  big_uint16_buf_t pad;
  big_int32_buf_t rssi;
  big_uint32_buf_t mactime;
  big_uint32_buf_t rate;
  std::int8_t per_core_rssi[4];
};
static_assert(sizeof(wl_event_rx_frame_data_v2) == 24);

/// NAN attributes follow.
struct wl_nan_event_disc_result {
  static constexpr auto element = Element::discoveryResult;

  std::uint8_t pub_id;
  std::uint8_t sub_id;
  WiFiAddress pub_mac;
  std::int8_t publish_rssi;
  std::uint8_t attr_num;
  std::uint16_t attr_list_len;

  std::size_t tailLength() const { return attr_list_len; }
};
static_assert(sizeof(wl_nan_event_disc_result) == 12);

/// NAN attributes follow.
struct wl_nan_event_replied {
  static constexpr auto element = Element::publishReplied;

  WiFiAddress sub_mac;
  std::uint8_t pub_id;
  std::uint8_t sub_id;
  std::int8_t sub_rssi;
  std::uint8_t attr_num;
  std::uint16_t attr_list_len;

  std::size_t tailLength() const { return attr_list_len; }
};
static_assert(sizeof(wl_nan_event_replied) == 12);

/// A received follow-up. NAN attributes follow.
struct wl_nan_ev_receive {
  static constexpr auto element = Element::followUpReceived;

  WiFiAddress remote_addr;
  std::uint8_t local_id;
  std::uint8_t remote_id;
  std::int8_t fup_rssi;
  std::uint8_t attr_num;
  std::uint16_t attr_list_len;

  std::size_t tailLength() const { return attr_list_len; }
};
static_assert(sizeof(wl_nan_ev_receive) == 12);

struct InstanceEnded {
  static constexpr auto element = Element::instanceEnded;
  enum class Reason : std::uint8_t { timeout = 1, userRequest = 2 };
  enum class ServiceType : std::uint8_t { publish = 0, subscribe = 1 };

  std::uint8_t instanceID;
  Reason reason;
  ServiceType serviceType;
  std::uint8_t reserved[5];
};
static_assert(sizeof(InstanceEnded) == 8);

struct wl_nan_conf_status {
  static constexpr auto element = Element::clusterStatus;

  WiFiAddress nmi;
  std::uint8_t enabled;
  std::uint8_t role;
  WiFiAddress cid;
  std::uint8_t social_chans[2];
  std::uint8_t mr[8];
  std::uint8_t amr[8];
  std::uint32_t ambtt;
  std::uint32_t cluster_tsf_h;
  std::uint32_t cluster_tsf_l;
  std::uint8_t election_mode;
  std::uint8_t hop_count;
  std::uint8_t imr[8];
  std::uint8_t status;
  std::uint8_t pad[3];
  std::uint16_t opt_tlvs_len;
};
static_assert(sizeof(wl_nan_conf_status) == 60);

/// The record of every step in a datapath's life. XTLVs follow.
struct wl_nan_ev_datapath_cmn {
  static constexpr auto element = Element::datapath;
  static constexpr std::uint8_t multicastType = 1;
  static constexpr std::uint8_t timedOutStatus = 6;

  std::uint8_t type;
  std::uint8_t ndp_id;
  std::uint8_t pub_id;
  std::uint8_t security;
  WiFiAddress initiator_ndi;
  WiFiAddress responder_ndi;
  WiFiAddress peer_nmi;
  std::uint8_t status;
  std::uint8_t role;
  std::uint8_t nmsg_id[8];
  std::uint8_t mc_id;
  std::uint8_t event_cause;
  std::uint16_t opt_tlv_len;

  std::size_t tailLength() const { return opt_tlv_len; }
};
static_assert(sizeof(wl_nan_ev_datapath_cmn) == 36);

struct wl_tsf {
  std::uint32_t tsf_l;
  std::uint32_t tsf_h;
};

/// The beacon follows.
struct wl_nan_ev_rx_bcn {
  static constexpr auto element = Element::beacon;

  wl_tsf tsf;
  std::uint16_t bcn_len;
  std::uint8_t pad[2];

  std::size_t tailLength() const { return bcn_len; }
};
static_assert(sizeof(wl_nan_ev_rx_bcn) == 12);

/// The outcome of a transmission. XTLVs follow, which tell whose frame it was.
struct wl_nan_event_txs {
  static constexpr auto element = Element::transmitStatus;
  enum class Status : std::uint8_t { failure = 0, success = 1 };
  enum class Reason : std::uint8_t { success = 1, timeout = 2, dropped = 3, retriesExceeded = 4 };

  Status status;
  Reason reason_code;
  std::uint16_t host_seq;
  std::uint8_t type;
  std::uint8_t pad;
  std::uint16_t opt_tlvs_len;

  std::size_t tailLength() const { return opt_tlvs_len; }
};
static_assert(sizeof(wl_nan_event_txs) == 8);

struct wl_nan_data_dp_txs {
  std::uint8_t ndp_id;
  std::uint8_t pad;
  WiFiAddress indi;
};
static_assert(sizeof(wl_nan_data_dp_txs) == 8);

struct FollowUpTransmitStatus {
  std::uint8_t localInstanceID;
  std::uint8_t peerInstanceID;
};
static_assert(sizeof(FollowUpTransmitStatus) == 2);

struct wl_nan_host_assist_req {
  static constexpr auto element = Element::hostAssistRequest;

  WiFiAddress peer_nmi;
  WiFiAddress initiator_ndi;
  std::uint8_t indp_id;
  std::uint8_t frm_type;
  std::uint8_t reason;
  std::uint8_t pub_id;
  std::uint8_t pad[2];
};
static_assert(sizeof(wl_nan_host_assist_req) == 18);

struct OutOfBandFrameStatus {
  static constexpr auto element = Element::outOfBandFrame;

  std::uint8_t status;
  std::uint8_t reason;
  std::uint16_t token;
};
static_assert(sizeof(OutOfBandFrameStatus) == 4);

/// The action frame follows.
struct wl_nan_event_oob_af_rx {
  static constexpr auto element = Element::outOfBandFrame;

  WiFiAddress sa;
  WiFiAddress da;
  WiFiAddress bssid;
  std::uint16_t payload_len;

  std::size_t tailLength() const { return payload_len; }
};
static_assert(sizeof(wl_nan_event_oob_af_rx) == 20);

}  // namespace peerlink::vendor
