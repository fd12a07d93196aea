#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/NAN/NANServiceName.h"
#include "PeerFabric/VendorDriver/Codes.h"

// The records of the vendor's commands. All their numbers are little-endian, and a default is what is always sent.
namespace peerlink::vendor {

/// Whether a record has the size that the chip expects, and no hidden padding that would leak the daemon's memory.
template <class Record>
constexpr bool hasWireSize(std::size_t size) {
  return sizeof(Record) == size && std::has_unique_object_representations_v<Record>;
}

/// The head of a batch and of its one sub-command, whose payload follows.
struct iov_batch_buf {
  std::uint16_t version = 0x8000;
  std::uint8_t count = 1;
  std::uint8_t is_set;
  Command id;
  std::uint16_t length;              ///< It counts `optionsOrStatus` and the payload, in the reply too.
  std::int32_t optionsOrStatus = 1;  ///< The chip replaces the options with its status, where 0 is success.
};
static_assert(hasWireSize<iov_batch_buf>(12));

struct XTLVHeader {
  Element type;
  std::uint16_t length;  ///< It counts the value without its padding.
};
static_assert(hasWireSize<XTLVHeader>(4));

struct wl_nan_cfg_ctrl2 {
  std::uint32_t flags1;
  std::uint32_t flags2;
};
static_assert(hasWireSize<wl_nan_cfg_ctrl2>(8));

struct wl_nan_election_metric_config {
  std::uint8_t random_factor;
  std::uint8_t master_pref;
  std::uint8_t pad[2];
};
static_assert(hasWireSize<wl_nan_election_metric_config>(4));

struct wl_nan_awake_dws {
  std::uint8_t dw_interval_2g;
  std::uint8_t dw_interval_5g;
  std::uint8_t pad[2];
};
static_assert(hasWireSize<wl_nan_awake_dws>(4));

struct EventMask {
  std::uint8_t version = 1;
  std::uint8_t pad;
  std::uint16_t length = sizeof mask;
  std::array<std::uint8_t, 16> mask;  ///< Bit `n` lets the chip report event `n`.
};
static_assert(hasWireSize<EventMask>(20));

/// The head of a publish or a subscribe. Elements follow.
struct ServiceParameters {
  static constexpr std::uint32_t unsolicited = 0x1000, solicited = 0x2000, reportsReplies = 0x8000;  // For a publish.
  static constexpr std::uint32_t active = 0x1000;                                                    // For a subscribe.

  std::uint16_t length;  ///< It counts the rest of the record and the elements.
  std::uint8_t period;
  std::uint8_t pad1;
  NANServiceName::Hash serviceID;
  std::uint8_t instanceID;
  std::uint8_t pad2;
  std::uint32_t flags;
  std::int32_t reserved = -1;
};
static_assert(hasWireSize<ServiceParameters>(20));

/// The head of a follow-up. Elements follow.
struct wl_nan_sd_transmit {
  std::uint8_t local_service_id;
  std::uint8_t requestor_service_id;
  WiFiAddress destination_addr;
  std::uint16_t token;
  std::uint8_t priority;
  std::uint8_t flags;
  std::uint16_t opt_len;
};
static_assert(hasWireSize<wl_nan_sd_transmit>(14));

struct wl_nan_dp_qos {
  std::uint8_t tid;
  std::uint8_t pad;
  std::uint16_t pkt_size;
  std::uint16_t mean_rate;
  std::uint16_t svc_interval;
};

/// What a datapath asks of its NAN device link (NDL). The defaults ask for nothing.
struct wl_nan_ndl_qos {
  std::uint8_t min_slots;
  std::uint8_t pad;
  std::uint16_t max_latency = 0xFFFF;
};

/// The flags of a datapath's request and response.
namespace datapathFlags {
inline constexpr std::uint16_t hasServiceInfo = 0x0001, secured = 0x0008, continued = 0x0010;
}

/// The head of a datapath request. Elements follow.
struct wl_nan_dp_req {
  std::uint8_t type;
  std::uint8_t pub_id;
  std::uint16_t flags;
  WiFiAddress peer_mac;
  WiFiAddress mcast_mac;
  WiFiAddress ndi;
  wl_nan_dp_qos qos;
  wl_nan_ndl_qos ndl_qos;
};
static_assert(hasWireSize<wl_nan_dp_req>(34));

/// The head of a datapath response. Elements follow.
struct wl_nan_dp_resp {
  std::uint8_t type;
  std::uint8_t status;  ///< 0 rejects the request, and 1 goes on with it.
  std::uint8_t reason_code;
  std::uint8_t ndp_id;
  wl_nan_dp_qos qos;
  WiFiAddress mac_addr;
  WiFiAddress ndi;
  std::uint16_t flags;
  wl_nan_ndl_qos ndl_qos;
};
static_assert(hasWireSize<wl_nan_dp_resp>(30));

struct wl_nan_dp_conf {
  std::uint8_t lndp_id;
  std::uint8_t status;  ///< 0 rejects the response, and 1 goes on with it.
  std::uint8_t pad[2];
};
static_assert(hasWireSize<wl_nan_dp_conf>(4));

struct wl_nan_dp_end {
  std::uint8_t lndp_id;
  std::uint8_t status;
  WiFiAddress mac_addr;
};
static_assert(hasWireSize<wl_nan_dp_end>(8));

/// The head of an out-of-band action frame. The frame follows.
struct OutOfBandFrame {
  static constexpr std::uint64_t slotsOn2_4GHz = 0x0000'00FF'0000'00FF, slotsOn5GHz = 0x0000'FF00'0000'FF00;
  static constexpr std::uint64_t allSlots = ~std::uint64_t{0};

  std::uint64_t slots;  ///< The frame may be sent in any of these.
  WiFiAddress source;
  WiFiAddress destination;
  WiFiAddress bssid;
  std::uint8_t isProtected;
  std::uint8_t isOn5GHz;
  std::uint16_t timeout = 3000;
  std::uint8_t reserved[8];
  std::uint16_t frameLength;
};
static_assert(hasWireSize<OutOfBandFrame>(40));

/// The head of an availability map. One `AvailabilityEntry` follows for each band or channel of each entry.
struct AvailabilityMap {
  static constexpr std::uint16_t potentialChanged = 0x0008, committedChanged = 0x0009, empty = 0x2000;

  std::uint16_t length;  ///< It counts the whole map.
  std::uint16_t flags;
  std::uint8_t mapID;
  std::uint8_t reserved[9];
  std::uint8_t entryCount;  ///< It counts the entries of the attribute, not the records that they become.
  std::uint8_t pad;
};
static_assert(hasWireSize<AvailabilityMap>(16));

/// One band or channel of an availability map. The time bitmap follows.
struct AvailabilityEntry {
  static constexpr std::uint16_t committed = 0x0001, potential = 0x0002;
  static constexpr std::uint16_t ofBand = 0x0100, ofChannel = 0x0200, ofChannelWithAuxiliary = 0x0400;

  std::uint16_t length;       ///< It is one less than the record with its time bitmap, and 0 without a time bitmap.
  std::uint16_t startOffset;  ///< Its unit is 16 time units.
  std::array<std::uint8_t, 4> bandOrChannel;
  std::uint8_t reserved[6];
  std::uint8_t period;
  std::uint8_t bitmapLength;
  std::uint16_t flags;
  std::uint8_t pad[2];
};
static_assert(hasWireSize<AvailabilityEntry>(20));

/// The slots of one availability map in which discovery beacons are sent. The time bitmap follows.
struct DiscoveryBeaconSlots {
  std::uint8_t mapID;
  std::uint8_t bitmapLength;
  std::uint8_t pad[2];
};
static_assert(hasWireSize<DiscoveryBeaconSlots>(4));

}  // namespace peerlink::vendor
