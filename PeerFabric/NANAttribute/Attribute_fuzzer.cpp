#include "PeerFabric/NANAttribute/Attribute.h"

#include "PeerFabric/NANAvailability/TimeBitmap.h"

namespace peerlink {
namespace {

/// Interprets a peer's availability as the scheduling code would.
void interpret(const NANAttribute::Availability& availability) {
  for (const auto& entry : availability.availabilityEntries) {
    using Channels = NANAvailabilityEntry::BandChannelEntries::Channels;
    if (const auto* channels = std::get_if<Channels>(&entry.bandChannelEntries.entries)) {
      for (const auto& channel : *channels) channel.channelInformation();
    }
    if (entry.timeBitmap) TimeBitmap::fromNANBitmap(*entry.timeBitmap);
  }
}

}  // namespace
}  // namespace peerlink

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace peerlink;
  try {
    BinaryDecoder in{{data, size}};
    const auto attributes = NANAttribute::readList(in);
    if (attributes != BinaryDecoder{{data, size}}.readKnown<NANAttribute::Attribute>()) fatal("the readers disagree");
    textOf(attributes);
    if (const auto* availability = NANAttribute::first<NANAttribute::Availability>(attributes))
      interpret(*availability);
  } catch (const WiFiError&) {
  }
  return 0;
}
