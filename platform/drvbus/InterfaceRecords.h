#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "platform/base/MACAddress.h"
#include "platform/drvbus/Layouts.h"

namespace platform::drvbus {

using ether_addr = MACAddress;  ///< The driver's records use this name.

struct morvane80211_channel {
  std::uint32_t version;
  std::uint32_t channel;
  std::uint32_t flags;
};
static_assert(sizeof(morvane80211_channel) == 12);

/// The answer to `Request::channel`.
struct morvane80211_channel_data {
  std::uint32_t version;
  morvane80211_channel channel;
};
static_assert(sizeof(morvane80211_channel_data) == 16);

/// The answer to `Request::power`: one state for each of the chip's radios, 0 when it is off.
struct morvane80211_power_data {
  std::uint32_t version;
  std::uint32_t num_radios;
  std::array<std::uint32_t, 4> power_state;
};
static_assert(sizeof(morvane80211_power_data) == 24);

struct morvane80211_virt_if_create_data {
  enum class Role : std::uint32_t { fennel = 6, nanManagement = 9, nanData = 10 };

  std::uint32_t version;
  ether_addr mac;
  std::uint16_t pad;
  Role role;
  char name[interfaceNameSize];
};
static_assert(sizeof(morvane80211_virt_if_create_data) == 32);

struct morvane80211_virt_if_delete_data {
  std::uint32_t version;
  char name[interfaceNameSize];
};
static_assert(sizeof(morvane80211_virt_if_delete_data) == 20);

/// Creates the low-latency interface, whose name the driver writes back, or deletes the one that is named.
struct morvane80211_companion_Netlane_if_create {
  enum class Code : std::uint32_t { remove = 0, create = 1 };

  std::uint32_t version;
  Code code;
  char if_name[interfaceNameSize];
};
static_assert(sizeof(morvane80211_companion_Netlane_if_create) == 24);

/// The record of a set. A get returns only the three bytes of `cc`.
struct morvane80211_country_code_data {
  std::uint32_t version;
  std::array<std::uint8_t, 3> cc;
  std::uint8_t pad;
};
static_assert(sizeof(morvane80211_country_code_data) == 8);

/// Each array holds one property of all channels, and a channel has the same index in all arrays.
struct morvane80211_channels_info {
  template <class T>
  using Column = std::array<T, 400>;

  std::uint32_t version;
  std::uint32_t flags;
  char countryCode[3];
  std::uint8_t pad1;
  std::uint16_t numChanSpecs;
  Column<std::uint16_t> chanSpec;
  Column<std::uint8_t> chanNum;
  Column<std::uint8_t> indoorRestricted;
  Column<std::uint8_t> radarDFS;
  Column<std::uint8_t> passive;
  Column<std::uint8_t> support40MHz;
  Column<std::uint8_t> support80MHz;
  std::uint16_t pad2;
  Column<std::uint32_t> perChanInfo;
  Column<std::uint32_t> chanBitmap;
  Column<std::uint8_t> support160MHz;
  Column<std::uint8_t> is6G;
  Column<std::uint8_t> isVLPAllowed;
  Column<std::uint8_t> isP2PVLPAllowed;
  Column<std::uint8_t> isLPIAllowed;
  Column<std::int8_t> maxVLPTxPower20MHz;
  Column<std::int8_t> maxVLPTxPower160MHz;
  Column<std::int8_t> maxLPITxPower20MHz;
  Column<std::int8_t> maxLPITxPower160MHz;
};
static_assert(sizeof(morvane80211_channels_info) == 10016);
static_assert(offsetof(morvane80211_channels_info, chanNum) == 814);
static_assert(offsetof(morvane80211_channels_info, chanBitmap) == 4816);
static_assert(offsetof(morvane80211_channels_info, is6G) == 6816);

/// A command to the driver's debug console. The record is too large for a thread's stack.
struct morvane80211_debug_info {
  std::array<std::uint8_t, 10> reserved1;
  char command[128];
  std::array<std::uint8_t, 1326> reserved2;
  std::uint64_t flags;
  std::array<std::uint8_t, 243'720> reserved3;
};
static_assert(sizeof(morvane80211_debug_info) == 245'192);
static_assert(offsetof(morvane80211_debug_info, command) == 10);
static_assert(offsetof(morvane80211_debug_info, flags) == 1464);

struct morvane80211_userspace_p2p_options_t {
  std::uint32_t version;
  std::uint32_t pad;
  std::uint64_t flags;
};
static_assert(sizeof(morvane80211_userspace_p2p_options_t) == 16);

/// The payload of `Event::resetInterface`, which the driver sends on each interface when a reset begins and when it is
/// complete. The daemon then gives it NAN's settings, services and secured datapaths again, and nothing else. A driver
/// that has also forgotten what Fennel holds removes the interface and brings it back. The negative states come from
/// the daemon's device layer, not the driver.
struct morvane80211_chip_reset {
  enum class State : std::int32_t { inProgress = 0, complete = 1, interfaceRemoved = -1, interfaceRecreated = -2 };

  State state;
};
static_assert(sizeof(morvane80211_chip_reset) == 4);

}  // namespace platform::drvbus
