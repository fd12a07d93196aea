#pragma once

#include "platform/drvbus/InterfaceRecords.h"

namespace platform::drvbus {

struct morvane80211_join_substate_info {
  /// Says which of the pairs of status and reason are filled in.
  enum Flag : std::uint32_t { hasAuth = 0x1, hasAssoc = 0x2, hasSetSsid = 0x4, hasSupplEv = 0x8 };

  ether_addr bssid;
  std::uint16_t pad;
  std::uint32_t flags;
  std::int32_t authStatus;
  std::int32_t authReason;
  std::int32_t assocStatus;
  std::int32_t assocReason;
  std::int32_t setSsidStatus;
  std::int32_t setSsidReason;
  std::int32_t supplEvStatus;
  std::int32_t supplEvReason;
};
static_assert(sizeof(morvane80211_join_substate_info) == 44);

struct morvane80211_join_status {
  ether_addr joinAddr;
  std::uint16_t pad;
  std::uint32_t retVal;
  std::uint32_t ieeeStatus;
  std::array<morvane80211_join_substate_info, 3> subStateInfo;
  std::uint32_t extRetVal;
};
static_assert(sizeof(morvane80211_join_status) == 152);

struct morvane80211_assoc_ready {
  std::uint16_t status;
  std::uint16_t isIPv6;
  std::array<std::uint8_t, 4> addressv4;
  std::array<std::uint8_t, 16> addressv6;
};
static_assert(sizeof(morvane80211_assoc_ready) == 24);

struct morvane80211_message_auth {
  static constexpr bool isSecret = true;

  std::int32_t status;
  std::int32_t reason;
  ether_addr peer_mac;
  std::uint16_t pad;
  std::uint32_t pmkLen;
  std::array<std::uint8_t, 64> pmk;
  std::uint32_t pmkidLen;
  std::array<std::uint8_t, 16> pmkid;
};
static_assert(sizeof(morvane80211_message_auth) == 104);

struct morvane80211_message_assoc {
  std::int32_t status;
  std::int32_t reason;
};
static_assert(sizeof(morvane80211_message_assoc) == 8);

struct morvane80211_nan_infra_scan_start_event_data {
  std::uint8_t num_of_24G_channels;
  std::uint8_t num_of_5G_channels;
  std::array<std::uint8_t, 400> channel_list;  ///< The 2.4 GHz channels come first, then those of 5 GHz.
};
static_assert(sizeof(morvane80211_nan_infra_scan_start_event_data) == 402);

struct morvane80211_nan_infra_scan_complete_event_data {
  std::uint8_t status;
};
static_assert(sizeof(morvane80211_nan_infra_scan_complete_event_data) == 1);

struct morvane80211_nan_infra_assoc_start_event_data {
  morvane80211_channel channel;
};
static_assert(sizeof(morvane80211_nan_infra_assoc_start_event_data) == 12);

struct morvane80211_hostap_state {
  std::uint32_t version;
  std::uint32_t enabled;
  std::uint16_t channel;
  std::uint16_t pad;
};
static_assert(sizeof(morvane80211_hostap_state) == 12);

}  // namespace platform::drvbus
