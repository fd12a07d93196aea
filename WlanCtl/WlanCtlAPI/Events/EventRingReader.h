#pragma once

#include <functional>

#include "WlanCtl/WlanCtlAPI/Delivery/EventMessage.h"

namespace wlanctl {

/// Takes the entries out of the ring that it shares with the driver. It trusts nothing in there, and an entry is
/// consumed only after it has been handled. It belongs to the queue on which the driver's wake-ups arrive.
class EventRingReader {
 public:
  /// Gives false to leave the entries that follow where they are.
  using Handler = std::function<bool(const EventMessage&)>;

  explicit EventRingReader(std::shared_ptr<drvbus::EventRing> ring) : ring_{std::move(ring)} {}

  /// Reads up to the write offset, or up to what makes no sense. That may be an entry that the driver is still at, so
  /// it gets one more wake-up; then all that is waiting is given up, lest no event ever arrive again.
  void drain(const Handler& handler);

 private:
  enum class Step { next, stop, stalled };

  Step readEntry(std::uint32_t offset, std::size_t waiting, const Handler& handler);
  void copyPayload(std::uint32_t offset, MutableBytes payload) const;
  Step consumeEntry(std::uint32_t offset, const drvbus::RingEntryHeader& header);
  void advance(std::uint32_t from, std::uint32_t to);
  void stall(std::uint32_t offset, std::uint32_t writeOffset);

  const std::shared_ptr<drvbus::EventRing> ring_;
  std::optional<std::uint32_t> stalledAt_;
};

}  // namespace wlanctl
