#pragma once

#include "WlanCtl/WlanCtlAPI/Delivery/Event.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "platform/drvbus/Layouts.h"

namespace wlanctl {

/// What becomes of the events of one code. `dispatch` delivers the event or drops it.
struct Decoder {
  drvbus::Event code;
  void (*dispatch)(const Event&);
  // An event whose payload is not within these is dropped without a word.
  std::size_t shortest = 0;
  std::size_t longest = drvbus::largestEventPayload;
};

/// The decoder of a record of exactly `length` bytes, of which `table` tells all.
template <std::size_t length, const auto& table>
constexpr Decoder tableDecoder(drvbus::Event code) {
  static_assert(fitsRecord(table, length));
  return {code, [](const Event& event) { event.deliver(0, readFields(event.payload, table)); }, length, length};
}

/// Authentication, association, roaming and the quality of the link.
std::span<const Decoder> connectionDecoders();
/// What the driver has found amiss, on the link or among peers.
std::span<const Decoder> diagnosticDecoders();

/// Hands `event` to the decoder of its code, which delivers it or drops it; without one, the payload is delivered.
void decodeAndDeliver(const Event& event);

}  // namespace wlanctl
