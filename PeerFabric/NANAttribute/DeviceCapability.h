#pragma once

#include "PeerFabric/Channels/Band.h"
#include "PeerFabric/NANAttribute/AttributeType.h"
#include "PeerFabric/NANAvailability/NANMapID.h"

namespace peerlink::NANAttribute {

/// What the sender's radio can do. The driver reports the local radio's mode and antennas with the same types.
struct DeviceCapability {
  static constexpr auto attributeType = AttributeType::deviceCapability;

  enum class OperationMode : std::uint8_t {
    vhtMode = 0x01,  ///< HT when clear.
    vht8080 = 0x02,
    vht160 = 0x04,
    pagingDeviceLinkSupported = 0x08,
  };

  enum class Capabilities : std::uint8_t {
    dfsMaster = 0x01,
    extendedKeyID = 0x02,
    simultaneousDatapathReception = 0x04,
    datapathExtensionSupported = 0x08,
  };

  struct AnntenaCount {
    std::uint8_t rawValue{};

    /// Each count is cut to four bits.
    static constexpr AnntenaCount of(unsigned transmit, unsigned receive) {
      return {static_cast<std::uint8_t>(setBits<0, 4, std::uint8_t>(transmit) | setBits<4, 4, std::uint8_t>(receive))};
    }

    bool operator==(const AnntenaCount&) const = default;
  };

  NANMapIDs mapID;
  std::uint16_t committedDiscoveryWindowInformation{};
  NANBitmap::Band supportedBands;
  BitSet<OperationMode> mode;
  AnntenaCount numberOfAntennas;
  std::uint16_t maximumChannelSwitchTime{};  ///< Microseconds.
  BitSet<Capabilities> capabilities;

  bool operator==(const DeviceCapability&) const = default;
};
BOOST_DESCRIBE_STRUCT(DeviceCapability::AnntenaCount, (), (rawValue))
BOOST_DESCRIBE_STRUCT(DeviceCapability, (),
                      (mapID, committedDiscoveryWindowInformation, supportedBands, mode, numberOfAntennas,
                       maximumChannelSwitchTime, capabilities))

/// 802.11 information elements, such as the HT and VHT capabilities, that hold for the sender's availability maps.
struct ElementContainer {
  static constexpr auto attributeType = AttributeType::elementContainer;

  NANMapIDs mapIDs;
  ByteString data;

  bool operator==(const ElementContainer&) const = default;
};
BOOST_DESCRIBE_STRUCT(ElementContainer, (), (mapIDs, data))

}  // namespace peerlink::NANAttribute
