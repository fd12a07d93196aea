#pragma once

#include <cstddef>

#include "platform/drvbus/DriverCodes.h"

namespace platform::drvbus {

/// Returns how far an event may fill a queue of the given capacity. Every queue between the chip and a program asks
/// this, so that a neighbour's flood cannot crowd out the events on which the program's state depends.
///
/// Frames that their senders repeat give way first, and then those that the radio has acknowledged. Neighbours can also
/// cause many of the other events, such as the end of a datapath, so the last part of a queue is kept for the notices
/// of a chip reset: a daemon that misses one of those never restores its services.
constexpr std::size_t eventQueueLimit(Event code, std::size_t capacity) {
  switch (code) {
    case Event::actionFrame:
    case Event::fennelActionFrame:
    case Event::nanBeacon:
    case Event::nanDiscoveryResult:
    case Event::nanPublishReplied:
      return capacity / 2;
    case Event::nanFollowUpReceived:
    case Event::nanOutOfBandActionFrameReceived:
      return capacity - capacity / 4;
    case Event::resetInterface:
      return capacity;
    default:
      return capacity - capacity / 16;
  }
}

}  // namespace platform::drvbus
