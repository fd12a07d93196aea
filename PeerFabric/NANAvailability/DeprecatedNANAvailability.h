#pragma once

#include "PeerFabric/NAN/NANIntervalDuration.h"
#include "PeerFabric/NANAvailability/NANMapID.h"

namespace peerlink {

/// Availability as the first release of NAN states it: one bit for each interval of the 512 time units from one
/// discovery window to the next. The daemon only reads it.
struct DeprecatedNANAvailability {
  NANMapID mapID;
  NANIntervalDuration intervalDuration{};
  bool repeats{};
  ByteString availabilityMap;

  static DeprecatedNANAvailability read(BinaryDecoder& in);
  bool operator==(const DeprecatedNANAvailability&) const = default;
};
BOOST_DESCRIBE_STRUCT(DeprecatedNANAvailability, (), (mapID, intervalDuration, repeats, availabilityMap))

/// Availability on one channel, in the format of the first NAN release.
struct DeprecatedNANAvailabilityEntry {
  NANIntervalDuration control{};
  std::uint8_t operatingClass{};
  std::uint8_t channelNumber{};
  ByteString availabilityMap;

  static DeprecatedNANAvailabilityEntry read(BinaryDecoder& in);
  bool operator==(const DeprecatedNANAvailabilityEntry&) const = default;
};
BOOST_DESCRIBE_STRUCT(DeprecatedNANAvailabilityEntry, (), (control, operatingClass, channelNumber, availabilityMap))

}  // namespace peerlink
