#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "platform/value/Value.h"

/// The elements of the Access Network Query Protocol (IEEE 802.11u) and of Hotspot 2.0, which adds its own inside
/// vendor-specific ones.
namespace wlanctl::anqp {

enum InfoID : std::uint16_t {
  queryList = 256,
  capabilityList = 257,
  venueName = 258,
  networkAuthenticationType = 260,
  roamingConsortium = 261,
  ipAddressTypeAvailability = 262,
  naiRealm = 263,
  cellularNetwork = 264,
  domainName = 268,
  vendorSpecific = 0xDDDD,
};

/// Behind the OUI of a vendor-specific element of Hotspot 2.0.
inline constexpr std::uint8_t hotspotType = 0x11;

/// Both throw `std::invalid_argument` for more than an element holds.
ByteString queryListElement(std::span<const std::uint16_t> infoIDs);
ByteString hotspotQueryListElement(ByteView subtypes);

enum class Detail {
  /// For the results of a query that the driver ran: no IP address types, no OpenRoaming policies, no empty list of
  /// cellular networks, and of Hotspot 2.0 only the operator's names.
  basic,
  full,
};

/// Sets the keys of each element that it knows and that is sound inside. False when the list itself is cut; what came
/// before the cut has been read.
bool readElements(ByteView list, Detail detail, platform::Dictionary& into);

}  // namespace wlanctl::anqp
