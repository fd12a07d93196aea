#pragma once

#include <cstddef>
#include <cstdint>

namespace wlanctl {

/// Numbers inside these are little-endian, but for what they borrow from WPS: config methods, device types and names.
enum class P2PAttribute : std::uint8_t {
  status,
  minorReason,
  capability,
  deviceID,
  groupOwnerIntent,
  configurationTimeout,
  listenChannel,  ///< Here operating class and channel alone, without a country.
  groupBSSID,
  extendedListenTiming,
  intendedInterfaceAddress,
  manageability,
  channelList,
  noticeOfAbsence,
  deviceInfo,
  groupInfo,
  groupID,
  interface,
  operatingChannel,
  invitationFlags,
};

/// The entries of the maker's own peer-to-peer element.
enum class MakerSubtype : std::uint8_t {
  capabilities,
  serviceDiscovery,
  bluetoothCapabilities,
  deviceAddress,
  noticeOfAbsence,
};

/// Shares a byte with the CTWindow in a notice of absence.
inline constexpr std::uint8_t powerSaveBit = 0x80;
inline constexpr std::size_t serviceDiscoveryBlockSize = 32;

}  // namespace wlanctl
