#include "PeerFabric/NANAvailability/NANAvailabilityEntry.h"

namespace peerlink {
namespace {

using Entries = NANAvailabilityEntry::BandChannelEntries;
using EntriesType = Entries::Control::EntriesType;

constexpr std::size_t maximumNumberOfEntries = 15;

template <class Entry>
std::optional<Entries> makeEntries(EntriesType type, bool isNonContiguous, std::vector<Entry> list) {
  const auto control = Entries::Control::make(type, isNonContiguous, list.size());
  if (!control) return std::nullopt;
  return Entries{*control, std::move(list)};
}

bool hasValidType(NANAvailabilityEntry::Control control) {
  using enum NANAvailabilityEntry::ControlFlag;
  return control.intersects({committed, potential, conditional}) && !control.contains({committed, conditional});
}

}  // namespace

std::optional<Entries::Control> Entries::Control::make(EntriesType type, bool isNonContiguous,
                                                       std::size_t numberOfEntries) {
  if (numberOfEntries > maximumNumberOfEntries) return std::nullopt;
  Control control{BitSet{setBits<0, 1, Raw>(type)} | BitSet{setBits<4, 4, Raw>(numberOfEntries)}};
  control.set(nonContiguousBandwidth, isNonContiguous);
  return control;
}

std::optional<Entries> Entries::withBands(Bands bands) {
  return makeEntries(EntriesType::bands, false, std::move(bands));
}

std::optional<Entries> Entries::withChannels(Channels channels) {
  return makeEntries(EntriesType::channels, false, std::move(channels));
}

std::optional<Entries> Entries::withChannelsWithAuxillary(ChannelsWithAuxillary channels) {
  return makeEntries(EntriesType::channels, true, std::move(channels));
}

Entries Entries::read(BinaryDecoder& in) {
  const auto control = in.read<Control>();
  const auto count = control.numberOfEntries();
  if (control.entriesType() == EntriesType::bands) return {control, in.readCounted<NANBitmap::Band>(count)};
  if (!control.contains(Control::nonContiguousBandwidth)) return {control, in.readCounted<NANBitmap::Channel>(count)};
  return {control, in.readCounted<NANBitmap::ChannelWithAuxillary>(count)};
}

NANAvailabilityEntry NANAvailabilityEntry::read(BinaryDecoder& in) {
  BinaryDecoder body{in.readData(in.u16())};
  const auto control = body.read<Control>();
  if (!hasValidType(control)) throwIncorrectType();
  return {control, body.readIf<NANBitmap::Time>(control.contains(Control::timeBitmapPresent)),
          body.read<BandChannelEntries>()};
}

}  // namespace peerlink
