#pragma once

#include "PeerFabric/Driver/DriverEvent.h"
#include "platform/drvbus/DriverRecords.h"

namespace peerlink {

/// How the payload of one event code is read. `read` throws `WiFiError` for a payload that does not fit, and gives none
/// for a report that is of no interest.
struct EventReader {
  platform::drvbus::Event code;
  std::optional<DriverEvent> (*read)(ByteView payload);
};

std::span<const EventReader> nanEventReaders();
std::span<const EventReader> fennelEventReaders();
std::span<const EventReader> infrastructureEventReaders();

/// The reader of an event whose payload is exactly the record that `convert` takes.
template <auto convert>
std::optional<DriverEvent> fixedRecord(ByteView payload) {
  return [payload]<class Result, class Record>(Result (*)(const Record&)) {
    if (payload.size() != sizeof(Record)) throwLengthOutOfBounds();
    return convert(load<Record>(payload));
  }(convert);
}

/// The reader of an event that has no data. Its payload is ignored.
template <auto event>
std::optional<DriverEvent> always(ByteView) {
  return event;
}

}  // namespace peerlink
