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

/// This type follows the OUI in a vendor-specific element of Hotspot 2.0.
inline constexpr std::uint8_t hotspotType = 0x11;

/// Both throw `std::invalid_argument` for more than an element holds.
ByteString queryListElement(std::span<const std::uint16_t> infoIDs);
ByteString hotspotQueryListElement(ByteView subtypes);

enum class Detail {
  /// The results of a query that the driver ran leave out IP address types, OpenRoaming policies and an empty list of
  /// cellular networks. Of Hotspot 2.0 they have only the operator's names.
  basic,
  full,
};

/// Sets the keys of each known, well-formed element. Returns false if the list itself is truncated; the elements before
/// that point have been read.
bool readElements(ByteView list, Detail detail, platform::Dictionary& into);

}  // namespace wlanctl::anqp
