#include "WlanCtl/WlanCtlAPI/Events/EventRingReader.h"

#include "platform/queue/Simulation.h"

/// The input is a kernel event message, and also the two offsets of a ring followed by its bytes.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace wlanctl;
  static const platform::Simulation quiet;
  const ByteView input{data, size};
  const auto touch = [](const EventMessage& message) {
    return platform::hexString(message.payload) != message.interfaceName;
  };
  if (const auto message = EventMessage::fromKernelEvent(input)) touch(*message);

  const auto offsets = platform::loadPrefix<std::array<std::uint16_t, 2>>(input);
  if (!offsets) return 0;
  const auto ring = std::make_shared<drvbus::EventRing>(size - sizeof *offsets);
  platform::copyPrefix(ring->bytes(), input.subspan(sizeof *offsets));
  ring->readOffset = offsets->front();
  ring->writeOffset = offsets->back();
  EventRingReader reader{ring};
  reader.drain(touch);
  reader.drain(touch);
  return 0;
}
