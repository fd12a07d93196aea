#include "PeerFabric/NANAvailability/DeprecatedNANAvailability.h"

namespace peerlink {
namespace {

ByteString readAvailabilityMap(BinaryDecoder& in, NANIntervalDuration duration) {
  return copyOf(in.readData(alignedUp(intervalsPer512TU(duration), 8) / 8));
}

}  // namespace

DeprecatedNANAvailability DeprecatedNANAvailability::read(BinaryDecoder& in) {
  const auto control = in.u8();
  const auto duration = NANIntervalDuration(bits<4, 2>(control));
  return {NANMapID{control}, duration, bits<6, 1>(control) != 0, readAvailabilityMap(in, duration)};
}

DeprecatedNANAvailabilityEntry DeprecatedNANAvailabilityEntry::read(BinaryDecoder& in) {
  const auto duration = in.read<NANIntervalDuration>();
  return {duration, in.u8(), in.u8(), readAvailabilityMap(in, duration)};
}

}  // namespace peerlink
