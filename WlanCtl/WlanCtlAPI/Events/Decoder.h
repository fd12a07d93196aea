#pragma once

#include "WlanCtl/WlanCtlAPI/Delivery/Event.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "platform/drvbus/Layouts.h"

namespace wlanctl {

/// Says how the events of one code are decoded. `dispatch` delivers the event or drops it.
struct Decoder {
  drvbus::Event code;
  void (*dispatch)(const Event&);
  // An event whose payload length is outside these limits is dropped silently.
  std::size_t shortest = 0;
  std::size_t longest = drvbus::largestEventPayload;
};

/// Makes the decoder for a record of exactly `length` bytes that `table` describes completely.
template <std::size_t length, const auto& table>
constexpr Decoder tableDecoder(drvbus::Event code) {
  static_assert(fitsRecord(table, length));
  return {code, [](const Event& event) { event.deliver(0, readFields(event.payload, table)); }, length, length};
}

/// These decode the events of authentication, association, roaming and link quality.
std::span<const Decoder> connectionDecoders();
/// These decode the driver's reports of problems on the link or among peers.
std::span<const Decoder> diagnosticDecoders();

/// Hands `event` to the decoder of its code, which delivers it or drops it; without one, the payload is delivered.
void decodeAndDeliver(const Event& event);

}  // namespace wlanctl
