#pragma once

#include <functional>

#include "WlanCtl/WlanCtlAPI/Delivery/EventMessage.h"

namespace wlanctl {

/// Reads events from the ring that the library shares with the driver. It trusts nothing in the ring, and consumes an
/// entry only after it has been handled. The reader belongs to the queue on which the driver's wake-ups arrive.
class EventRingReader {
 public:
  /// The handler returns false to leave the following entries in the ring.
  using Handler = std::function<bool(const EventMessage&)>;

  /// One drain reads at most this many entries, so that a flood of events leaves the queue time for its other work.
  static constexpr int entriesPerDrain = 32;

  explicit EventRingReader(std::shared_ptr<drvbus::EventRing> ring) : ring_{std::move(ring)} {}

  /// Reads up to the write offset, and returns true if it stopped at `entriesPerDrain` and must be called again. It
  /// also stops at an implausible entry, which the driver may still be writing. If that entry is no better at the next
  /// call, all waiting entries are discarded, because otherwise no event would ever arrive again.
  bool drain(const Handler& handler);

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
