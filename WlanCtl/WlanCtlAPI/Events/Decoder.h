#pragma once

#include "WlanCtl/WlanCtlAPI/Delivery/Event.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

namespace wlanctl {

/// Says how the events of one code are decoded. An event of the wrong length is dropped.
struct Decoder {
  drvbus::Event code;
  void (*dispatch)(const Event&) = nullptr;  ///< Delivers the event or drops it. Without it, `record` is delivered.
  RecordLayout record{};                     ///< The payload must have its length, if that is not 0.
  std::size_t shortest = 0;
  const char* subject = nullptr;  ///< A wrong length is logged in a line that begins with this text, if there is one.
};

/// These decode the events of authentication, association, roaming and link quality.
std::span<const Decoder> connectionDecoders();
/// These decode the driver's reports of problems on the link or among peers.
std::span<const Decoder> diagnosticDecoders();

/// Hands `event` to the decoder of its code, which delivers it or drops it; without one, the payload is delivered.
void decodeAndDeliver(const Event& event);

}  // namespace wlanctl
