#include "PeerFabric/NANAttribute/UnalignedSchedule.h"

namespace peerlink::NANAttribute {
namespace {

using EntryType = UnalignedSchedule::UnalignedWindowControl::EntryType;

std::optional<UnalignedSchedule::Entry> readEntry(BinaryDecoder& in, EntryType type) {
  switch (type) {
    case EntryType::band:
      return in.read<NANBitmap::Band>();
    case EntryType::channel:
      return in.read<NANBitmap::Channel>();
    case EntryType::channelWithAuxillary:
      return in.read<NANBitmap::ChannelWithAuxillary>();
    case EntryType::reserved:
      break;
  }
  return std::nullopt;
}

}  // namespace

UnalignedSchedule UnalignedSchedule::read(BinaryDecoder& in) {
  auto body = in.readMembers<UnalignedSchedule>();
  body.unalignedWindowControl = in.readIf<UnalignedWindowControl>(!in.atEnd());
  if (body.unalignedWindowControl) body.entry = readEntry(in, body.unalignedWindowControl->entryType());
  return body;
}

}  // namespace peerlink::NANAttribute
