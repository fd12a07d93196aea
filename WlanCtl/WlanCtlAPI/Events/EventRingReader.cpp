/*
 * Takes events out of a ring whose offsets and bytes are shared with the driver and may change at
 * any moment. For each entry `drain` reads both offsets anew, `readEntry` checks and copies the
 * entry and calls the handler, and `consumeEntry` compares the header once more before `advance`
 * moves the read offset. An implausible entry ends the drain; if the next drain is stuck at the
 * same offset, `stall` drops what is waiting.
 */
#include "WlanCtl/WlanCtlAPI/Events/EventRingReader.h"

#include <array>

namespace wlanctl {
namespace {

using Header = drvbus::RingEntryHeader;

constexpr std::string_view function = "Morvane80211EventMonitoringHelper";

std::size_t entrySize(const Header& header) { return sizeof header + header.payloadLength + header.paddingLength; }

bool isPlausibleOffset(const drvbus::EventRing& ring, std::uint32_t offset) {
  if (offset >= ring.size) {
    logger.log("{}:Ring offset out of range: {} > {}", function, offset, ring.size);
    return false;
  }
  if (offset % Header::alignment != 0) {
    logger.log("{}:Read Ptr is not multiple of {} ({})", function, Header::alignment, offset);
    return false;
  }
  return true;
}

/// An entry that reaches beyond what the driver has written would send the reader round the ring for ever.
bool isPlausibleEntry(const drvbus::EventRing& ring, std::uint32_t offset, std::size_t waiting, const Header& header) {
  if (header.state != Header::written) {
    logger.log(
        "{}: Invalid Metadata state, dump METADATA: state {}, sequenceNumber {}, payload {}, padding {}, event_code "
        "{}/'{}', ifname {}, readOffset {:#x}, writeOffset {:#x}",
        function, header.state, header.sequenceNumber, header.payloadLength, header.paddingLength, header.code,
        convertMorvane80211EventToString(header.code), platform::fixedFieldText(header.interfaceName).value_or(""),
        offset, ring.writeOffset.load());
    return false;
  }
  if (entrySize(header) > waiting) {
    logger.log("{}: Unexpected log parameters ring size({}), logSize({}), waiting({})", function, ring.size,
               entrySize(header), waiting);
    return false;
  }
  return true;
}

}  // namespace

bool EventRingReader::drain(const Handler& handler) {
  for (int count = 0; count < entriesPerDrain; ++count) {
    const std::uint32_t offset = ring_->readOffset;
    const std::uint32_t writeOffset = ring_->writeOffset;
    if (offset == writeOffset) return false;
    // The offset is tested first because `readEntry` uses it as an index and the remainder needs a
    // size other than 0. With a ring of 8192, offset 8144 and write offset 56, 104 bytes are
    // waiting.
    const auto step = isPlausibleOffset(*ring_, offset)
                          ? readEntry(offset, (writeOffset + ring_->size - offset) % ring_->size, handler)
                          : Step::stalled;
    if (step == Step::stalled) stall(offset, writeOffset);
    if (step != Step::next) return false;
  }
  // Skipped padding and retries count too, so even an entry that keeps changing can't hold the
  // loop.
  return true;
}

EventRingReader::Step EventRingReader::readEntry(std::uint32_t offset, std::size_t waiting, const Handler& handler) {
  if (waiting < Header::alignment) return Step::stalled;
  const auto rest = ring_->bytes().subspan(offset);
  // A header is not split by the end of the ring: a rest too short for one is skipped like
  // padding, one alignment step at a time. Payloads may be split.
  const auto state = rest.size() < sizeof(Header) ? Header::padding : *platform::loadPrefix<std::uint32_t>(rest);
  if (state == Header::padding) {
    logger.log("{}: Skipping Padding Read offset is {}", function, offset);
    advance(offset, (offset + Header::alignment) % ring_->size);
    return Step::next;
  }

  const auto header = *platform::loadPrefix<Header>(rest);
  if (ring_->readOffset != offset || header.state != state) {
    logger.log("{}: Read pointer moved while copying metadata. Retrying.", function);
    return Step::next;
  }
  if (!isPlausibleEntry(*ring_, offset, waiting, header)) return Step::stalled;

  alignas(std::max_align_t) std::array<std::uint8_t, drvbus::largestEventPayload> buffer;
  // Longer payloads are cut, but `consumeEntry` goes by the full length: of 5000 bytes the handler
  // gets 4080, and the next entry is still found.
  const MutableBytes payload{buffer.data(), std::min<std::size_t>(header.payloadLength, buffer.size())};
  copyPayload(offset, payload);
  logger.logDebug("_writeEventBuffer: processing event {}/'{}'", header.code,
                  platform::Deferred{[&] { return convertMorvane80211EventToString(header.code); }});
  const bool goesOn = handler(EventMessage::make(header.code, header.interfaceName, payload));
  // The entry is consumed even if the handler returned false, which holds back only the entries
  // after it.
  const auto step = consumeEntry(offset, header);
  return goesOn ? step : Step::stop;
}

void EventRingReader::copyPayload(std::uint32_t offset, MutableBytes payload) const {
  // With 8 bytes left before the end of the ring, a payload of 21 is joined from these 8 and the
  // first 13.
  const auto beforeWrap = platform::copyPrefix(payload, ring_->bytes().subspan(offset + sizeof(Header)));
  platform::copyPrefix(payload.subspan(beforeWrap), ring_->bytes());
}

/// An entry that has changed since `header` was copied stays, and is delivered again.
EventRingReader::Step EventRingReader::consumeEntry(std::uint32_t offset, const Header& header) {
  if (const std::uint32_t moved = ring_->readOffset; moved != offset) {
    logger.log("{}:read pointer moved [{}->{}] unexpected while processing event", function, offset, moved);
    return Step::stop;
  }
  const auto again = *platform::loadPrefix<Header>(ring_->bytes().subspan(offset));
  if (again.state != header.state) {
    logger.log("{}:metadata state changed [{}->{}] while processing event, retrying", function, header.state,
               again.state);
    return Step::next;
  }
  // A change from 8 and 0 to 4 and 4 keeps the total, but the handler got a payload of the wrong
  // length, so this counts as well.
  if (again.payloadLength != header.payloadLength || again.paddingLength != header.paddingLength) {
    logger.log("{}:metadata payload/padding changed [{}/{}->{}/{}] while processing event, retrying", function,
               header.payloadLength, header.paddingLength, again.payloadLength, again.paddingLength);
    return Step::next;
  }
  const auto next = static_cast<std::uint32_t>((offset + entrySize(header)) % ring_->size);
  if (next % Header::alignment != 0) {
    logger.log(
        "{0}: Created a bad offset, don't save it, localReadOffset {1}, payload {2}, padding {3}, total length {4}, "
        "oldOffset {1}, newOffset {5}, ringSize {6:#x}",
        function, offset, header.payloadLength, header.paddingLength, entrySize(header), next, ring_->size);
    return Step::stalled;
  }
  advance(offset, next);
  return Step::next;
}

void EventRingReader::advance(std::uint32_t from, std::uint32_t to) {
  stalledAt_.reset();
  // The exchange succeeds only if the read offset is still `from`. A value stored by someone else
  // is kept, and the next round starts from there.
  if (auto found = from; !ring_->readOffset.compare_exchange_strong(found, to)) {
    logger.log("{}: Couldn't update read ptr, ringRead Offset {}, oldReadOffset {}, newOffset {}", function, found,
               from, to);
  }
}

void EventRingReader::stall(std::uint32_t offset, std::uint32_t writeOffset) {
  // The first stall at an offset is only remembered, and the second one skips to `writeOffset`.
  // Any `advance` in between clears the memory. Entries written after `writeOffset` was read are
  // kept.
  if (std::exchange(stalledAt_, offset) != offset) return;
  logger.logError("{}: Stuck at read offset {}, skipping to write offset {}", function, offset, writeOffset);
  advance(offset, writeOffset);
}

}  // namespace wlanctl
