#pragma once

#include <array>

#include "PeerFabric/Base.h"
#include "platform/base/VendorIdentifiers.h"

namespace peerlink {

/// The organisationally unique identifier (OUI) of a vendor-specific element, attribute or frame, in transmission
/// order.
struct OUI {
  std::array<std::uint8_t, 3> data{};

  static const OUI wifiAlliance;
  static const OUI deviceVendor;

  bool operator==(const OUI&) const = default;
  std::string description() const { return *this == wifiAlliance ? "WiFiAlliance" : hexString(data); }
};
BOOST_DESCRIBE_STRUCT(OUI, (), (data))

inline constexpr OUI OUI::wifiAlliance{platform::wifiAllianceOUI};
inline constexpr OUI OUI::deviceVendor{platform::deviceVendorOUI};

}  // namespace peerlink
