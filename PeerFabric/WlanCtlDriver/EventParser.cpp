#include "PeerFabric/WlanCtlDriver/EventParser.h"

#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/WlanCtlDriver/EventReaders.h"

namespace peerlink {
namespace {

using platform::drvbus::Event;

const EventReader* readerOf(Event code) {
  for (const auto readers : {nanEventReaders(), fennelEventReaders(), infrastructureEventReaders()}) {
    const auto found = std::ranges::find(readers, code, &EventReader::code);
    if (found != readers.end()) return &*found;
  }
  return nullptr;
}

std::string loggableText(Event code, ByteView payload) {
  const bool holdsKey = code == Event::authentication;
  return holdsKey ? fmt::format("{} bytes", payload.size()) : hexString(payload);
}

}  // namespace

std::vector<DriverEvent> parseEvent(std::int32_t code, ByteView payload) {
  std::vector<DriverEvent> events;
  const auto* reader = readerOf(Event{code});
  if (reader == nullptr) return events;
  try {
    if (auto event = reader->read(payload)) events.push_back(std::move(*event));
  } catch (const WiFiError&) {
    driverLogger.logError("Failed to parse event[{}]: {}", code,
                          Deferred{[&] { return loggableText(Event{code}, payload); }});
  }
  return events;
}

}  // namespace peerlink
