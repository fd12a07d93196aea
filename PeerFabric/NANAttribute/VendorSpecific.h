#pragma once

#include "PeerFabric/Bytes/BitSet.h"
#include "PeerFabric/Bytes/OUI.h"
#include "PeerFabric/NANAttribute/AttributeType.h"

namespace peerlink::NANAttribute {

/// Data of any vendor but our own.
struct VendorSpecific {
  static constexpr auto attributeType = AttributeType::vendorSpecific;

  OUI oui;
  ByteString data;

  bool operator==(const VendorSpecific&) const = default;
};
BOOST_DESCRIBE_STRUCT(VendorSpecific, (), (oui, data))

/// What our own devices announce about themselves under `OUI::deviceVendor`. No decision depends on it.
struct CustomDeviceInformation {
  static constexpr auto attributeType = AttributeType::vendorSpecific;

  struct Version {
    std::uint8_t rawValue{};

    static const Version version1_0;

    std::uint8_t major() const { return bits<2, 6>(rawValue); }
    std::uint8_t minor() const { return bits<0, 2>(rawValue); }

    std::string description() const { return fmt::format("Version[{}.{}]", major(), minor()); }
    auto operator<=>(const Version&) const = default;
  };

  /// The operating system of a phone, a desktop, a television, a watch.
  enum class PlatformType : std::uint8_t { handware = 1, deskware = 2, loungeware = 3, wristware = 4 };
  BOOST_DESCRIBE_NESTED_ENUM(PlatformType, handware, deskware, loungeware, wristware)

  enum class Flags : std::uint32_t {};  ///< The daemon tests none of these bits, so none has a name.

  Version version;
  PlatformType platformType = PlatformType::deskware;
  BitSet<Flags> flags;

  bool operator==(const CustomDeviceInformation&) const = default;
};
BOOST_DESCRIBE_STRUCT(CustomDeviceInformation::Version, (), (rawValue))
BOOST_DESCRIBE_STRUCT(CustomDeviceInformation, (), (version, platformType, flags))

inline constexpr CustomDeviceInformation::Version CustomDeviceInformation::Version::version1_0{4};

}  // namespace peerlink::NANAttribute
