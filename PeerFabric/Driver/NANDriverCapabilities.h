#pragma once

#include "PeerFabric/NAN/NANCipherSuite.h"
#include "PeerFabric/NANAttribute/DeviceCapability.h"

namespace peerlink {

/// What the radio can do on the NAN link, and how much of it at once.
struct NANDriverCapabilities {
  NANBitmap::Band supportedBands;
  std::vector<NANCipherSuite> supportedCipherSuites;
  BitSet<NANAttribute::DeviceCapability::OperationMode> mode;
  NANAttribute::DeviceCapability::AnntenaCount numberOfAntennas;
  TimeInterval maximumChannelSwitchTime;
  std::size_t maximumPublisherCount = 0;
  std::size_t maximumSubscriberCount = 0;
  std::size_t maximumPeerEntries = 0;
  std::size_t maximumDatapathSessionCount = 0;
  std::size_t maximumAvailabilityMaps = 0;
  std::size_t maximumInterfacesSupported = 0;
  bool unicastInsecureDatapathRestoreSupported = false;

  bool operator==(const NANDriverCapabilities&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANDriverCapabilities, (),
                      (supportedBands, supportedCipherSuites, mode, numberOfAntennas, maximumChannelSwitchTime,
                       maximumPublisherCount, maximumSubscriberCount, maximumPeerEntries, maximumDatapathSessionCount,
                       maximumAvailabilityMaps, maximumInterfacesSupported, unicastInsecureDatapathRestoreSupported))

}  // namespace peerlink
