#pragma once

#include <cstddef>
#include <cstdint>

namespace wlanctl {

/// The attributes of a Wi-Fi Direct (P2P) element. Their numbers are little-endian, except in the fields borrowed from
/// WPS: config methods, device types and names.
enum class P2PAttribute : std::uint8_t {
  status,
  minorReason,
  capability,
  deviceID,
  groupOwnerIntent,
  configurationTimeout,
  listenChannel,  ///< This holds only the operating class and channel, without a country.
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

/// The entries of the Morvane peer-to-peer vendor element.
enum class MakerSubtype : std::uint8_t {
  capabilities,
  serviceDiscovery,
  bluetoothCapabilities,
  deviceAddress,
  noticeOfAbsence,
};

/// In a notice of absence this bit shares a byte with the client traffic window (CTWindow).
inline constexpr std::uint8_t powerSaveBit = 0x80;
inline constexpr std::size_t serviceDiscoveryBlockSize = 32;

}  // namespace wlanctl
