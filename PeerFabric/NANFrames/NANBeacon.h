#pragma once

#include "PeerFabric/Channels/RSSI.h"
#include "PeerFabric/IEEE80211/IEEE80211FrameHeader.h"
#include "PeerFabric/NAN/NANTimeSynchronizationFunction.h"
#include "PeerFabric/NANAttribute/Attribute.h"

namespace peerlink {

/// The vendor-specific information element in which a beacon carries its NAN attributes.
struct NANInformationElement {
  NANAttribute::List attributes;

  /// Consumes exactly the element's length. Throws `incorrectType` for any other element.
  static NANInformationElement read(BinaryDecoder& in);
  bool operator==(const NANInformationElement&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANInformationElement, (), (attributes))

/// Another device's beacon, starting at its MAC header. The NAN element must come first; later elements are ignored.
struct NANBeacon {
  struct Header {
    std::uint64_t timestamp{};       ///< The sender's TSF, in microseconds.
    std::uint16_t beaconInterval{};  ///< Time units.
    std::uint16_t capabilities{};

    bool operator==(const Header&) const = default;
  };

  /// What the driver reports about the beacon's reception.
  struct Metadata {
    RSSI rssi;
    ChannelInformation channel;
    std::int64_t rate{};
    NANTimeSynchronizationFunction tsf;  ///< Our own TSF.

    bool operator==(const Metadata&) const = default;
  };

  IEEE80211FrameHeader frameHeader;
  Header beaconHeader;
  NANInformationElement informationElement;

  bool operator==(const NANBeacon&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANBeacon::Header, (), (timestamp, beaconInterval, capabilities))
BOOST_DESCRIBE_STRUCT(NANBeacon::Metadata, (), (rssi, channel, rate, tsf))
BOOST_DESCRIBE_STRUCT(NANBeacon, (), (frameHeader, beaconHeader, informationElement))

}  // namespace peerlink
