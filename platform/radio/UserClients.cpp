/*
 * Lets clients of an interface send requests to the chip and receive its events. openUserClient
 * makes either a RequestClient, which passes request blocks to the chip and gets events through a
 * shared ring, or a RingClient, which gets them in slots that it has lent. Either puts its road
 * into the interface's list for its lifetime, and Chip::post delivers through it. Client calls
 * enter through Attachment::locked, and deliver runs with the chip's lock held, so the roads have
 * no lock of their own.
 */
#include "platform/radio/UserClients.h"

#include <deque>

#include "platform/radio/Log.h"

namespace platform::radio {

using namespace drvbus;

namespace {

/// Says once for each stretch that a client does not keep up with its events.
class Overflow {
 public:
  /// Gives `isFull`.
  bool note(bool isFull, std::string_view interfaceName) {
    // Logs only on the change to full; one event that fits arms it again.
    if (isFull && !wasFull_) logger.logError("Dropping events of {}: its client does not read them", interfaceName);
    return wasFull_ = isFull;
  }

 private:
  bool wasFull_ = false;
};

/// Writes events into the ring that the radio library drains.
class EventPipe final : public EventRoad {
 public:
  void deliver(std::string_view interfaceName, Event code, ByteView payload) override {
    if (!ring) return;
    constexpr auto step = RingEntryHeader::alignment;
    RingEntryHeader header{.state = RingEntryHeader::written,
                           .sequenceNumber = ++sequenceNumber_,
                           .payloadLength = static_cast<std::uint16_t>(payload.size()),
                           .paddingLength = static_cast<std::uint16_t>(-payload.size() % step),
                           .code = static_cast<std::uint32_t>(code)};
    setFixedFieldText(header.interfaceName, interfaceName);

    std::size_t offset = ring->writeOffset;
    const auto untilEnd = ring->size - offset;
    // A header is not split across the end of the ring. If too little is left there, that rest is
    // padded and the header starts at 0; the payload may wrap.
    const auto gap = untilEnd < sizeof header ? untilEnd : 0;
    // One step stays free, since equal offsets mean an empty ring. With size 64, step 4, read
    // offset 8 and write offset 40, this gives (8 + 24 - 4) % 64 = 28 of the 32 free bytes.
    const auto room = (ring->readOffset + untilEnd - step) % ring->size;
    if (overflow_.note(gap + sizeof header + payload.size() + header.paddingLength > room, interfaceName)) return;

    for (std::size_t filled = 0; filled < gap; filled += step) offset = put(offset, bytesOf(RingEntryHeader::padding));
    offset = put(put(offset, bytesOf(header)), payload);
    // Moves once, after the last byte is in place, so that it does not cover half an entry.
    ring->writeOffset = (offset + header.paddingLength) % ring->size;
    if (wake) wake({});
  }

  std::shared_ptr<EventRing> ring;  ///< Null while the pipe is stopped.
  NotificationPort::Sender wake;

 private:
  // In a ring of 64, 10 bytes put at 60 go 4 to the end and 6 to the start, and the result is 6.
  std::size_t put(std::size_t offset, ByteView bytes) const {
    const auto beforeEnd = copyPrefix(ring->bytes().subspan(offset), bytes);
    copyPrefix(ring->bytes(), bytes.subspan(beforeEnd));
    return (offset + bytes.size()) % ring->size;
  }

  std::uint16_t sequenceNumber_ = 0;
  Overflow overflow_;
};

/// Writes events into the slots of its client, and keeps some more while all slots are taken.
class DeviceRing final : public EventRoad {
 public:
  std::int32_t start(const DeviceRingSlots& slots, NotificationPort::Sender completion) {
    // A ring can be started only once, as completion_ stays set until the client is gone.
    if (slots.first == nullptr || slots.count == 0 || completion_) return kernel::badArgument;
    slots_ = {slots.first, slots.count * deviceRingSlotSize};
    isTaken_.assign(slots.count, false);
    completion_ = std::move(completion);
    return 0;
  }

  std::int32_t release(std::uint32_t slot) {
    if (slot >= isTaken_.size() || !isTaken_[slot]) return kernel::badArgument;
    isTaken_[slot] = false;
    // One slot was freed, so one call is enough to keep the rule that events wait only while no
    // slot is free.
    fillSlot();
    return 0;
  }

  void deliver(std::string_view interfaceName, Event code, ByteView payload) override {
    constexpr std::size_t mostWaiting = 4096;
    if (!completion_ || overflow_.note(waiting_.size() >= mostWaiting, interfaceName)) return;
    // Goes through the queue even if a slot is free, which keeps the events in order.
    waiting_.emplace_back(code, copyOf(payload));
    fillSlot();
  }

 private:
  void fillSlot() {
    const std::size_t slot = std::find(isTaken_.begin(), isTaken_.end(), false) - isTaken_.begin();
    if (waiting_.empty() || slot == isTaken_.size()) return;
    const auto& [code, payload] = waiting_.front();
    isTaken_[slot] = true;
    copyPrefix(slots_.subspan(slot * deviceRingSlotSize, deviceRingSlotSize), payload);
    // Tells the client the slot number, which it hands back to release. The front is popped last,
    // as `code` and `payload` refer into it.
    completion_({static_cast<std::uint64_t>(code), payload.size(), slot});
    waiting_.pop_front();
  }

  MutableBytes slots_;
  std::vector<bool> isTaken_;
  NotificationPort::Sender completion_;
  std::deque<std::pair<Event, ByteString>> waiting_;
  Overflow overflow_;
};

/// A user client whose road gets the events of its interface for as long as it is open.
template <class Road>
class Client : public UserClient {
 public:
  /// Under the chip's lock.
  Client(Attachment attachment, ChipInterface& interface) : attachment_{std::move(attachment)} {
    interface.roads.push_back(&road_);
  }

  ~Client() override {
    attachment_.locked([&](Chip&, ChipInterface& interface) {
      // The interface holds a bare pointer to road_, which must be gone before road_ is destroyed.
      // The lock keeps this from happening in the middle of a post.
      std::erase(interface.roads, &road_);
      return 0;
    });
  }

 protected:
  const Attachment attachment_;
  Road road_;
};

template <class Block>
std::int32_t performBlock(Chip& chip, Role role, ByteView block, MutableBytes output, std::size_t& outputSize) {
  if (block.size() != sizeof(Block)) return kernel::badArgument;
  const auto command = *loadPrefix<std::uint32_t>(block);
  const auto length = *loadPrefix<std::uint32_t>(block.subspan(offsetof(Block, length)));
  const auto record = *loadPrefix<RequestRecord>(block.subspan(offsetof(Block, request)));
  if ((command != getCommand && command != setCommand) || length > sizeof(Block::data)) return kernel::badArgument;

  const auto direction = command == getCommand ? Direction::get : Direction::set;
  // A get with no input and room for just one value asks for the value itself; the request then
  // gets no output space, and its answer is taken from call.value.
  const bool wantsValue = direction == Direction::get && length == 0 && output.size() == sizeof record.value;
  Call call{role,
            Request{record.type},
            direction,
            record.value,
            block.subspan(offsetof(Block, data), length),
            wantsValue ? MutableBytes{} : output};
  const auto status = chip.perform(call);
  outputSize = wantsValue && status == 0 ? copyPrefix(output, bytesOf(call.value)) : call.outputSize;
  return status;
}

class RequestClient final : public Client<EventPipe> {
 public:
  using Client::Client;

  CallResult call(std::uint32_t selector, ByteView input, MutableBytes output) override {
    CallResult result;
    const auto answer = [&](bool flag) {
      result.outputSize = copyPrefix(output, bytesOf(flag));
      return result.outputSize > 0 ? kernel::success : kernel::badArgument;
    };
    result.status = attachment_.locked([&](Chip& chip, ChipInterface& interface) -> std::int32_t {
      switch (selector) {
        case selectors::request:
          return performBlock<RequestBlock>(chip, interface.role, input, output, result.outputSize);
        case selectors::largeRequest:
          return performBlock<LargeRequestBlock>(chip, interface.role, input, output, result.outputSize);
        case selectors::prefersUserClient:
          return answer(chip.configuration.prefersUserClient);
        case selectors::offersEventPipe:
          return answer(chip.configuration.offersEventPipe);
        case selectors::startEventPipe:
          if (!chip.configuration.offersEventPipe) return kernel::unsupported;
          // Starting again replaces the ring; a client that mapped the old one must map again.
          road_.ring = std::make_shared<EventRing>(chip.configuration.eventRingSize);
          return 0;
        case selectors::stopEventPipe:
          // Resets the ring, the wake-up, the sequence number and the overflow state. road_ keeps
          // its address, so the pointer in the interface's list still holds.
          road_ = {};
          return 0;
        default:
          return kernel::unsupported;
      }
    });
    return result;
  }

  std::int32_t callAsync(std::uint32_t selector, ByteView, NotificationPort::Sender completion) override {
    if (selector != selectors::registerEventPipe) return kernel::unsupported;
    return attachment_.locked([&](Chip&, ChipInterface&) {
      if (!road_.ring) return kernel::notOpen;
      road_.wake = std::move(completion);
      // Events written before now woke nobody, so the client is woken at once if the ring holds
      // some.
      if (road_.ring->readOffset != road_.ring->writeOffset) road_.wake({});
      return kernel::success;
    });
  }

  std::shared_ptr<EventRing> mapEventRing() override {
    std::shared_ptr<EventRing> ring;
    attachment_.locked([&](Chip&, ChipInterface&) {
      ring = road_.ring;
      return 0;
    });
    return ring;
  }
};

class RingClient final : public Client<DeviceRing> {
 public:
  using Client::Client;

  CallResult call(std::uint32_t, ByteView, MutableBytes) override { return {kernel::unsupported}; }
  std::shared_ptr<EventRing> mapEventRing() override { return nullptr; }

  std::int32_t callAsync(std::uint32_t selector, ByteView input, NotificationPort::Sender completion) override {
    return attachment_.locked([&](Chip&, ChipInterface&) -> std::int32_t {
      if (selector == ringSelectors::registerSlots) {
        const auto slots = loadPrefix<DeviceRingSlots>(input);
        return slots ? road_.start(*slots, std::move(completion)) : kernel::badArgument;
      }
      if (selector != ringSelectors::releaseSlot) return kernel::unsupported;
      const auto slot = loadPrefix<std::uint32_t>(input);
      return slot ? road_.release(*slot) : kernel::badArgument;
    });
  }
};

}  // namespace

std::int32_t openUserClient(const Attachment& attachment, ConnectionType type, Connection& connection) {
  std::unique_ptr<UserClient> client;
  // The client is made under the lock because its constructor changes the interface's list of
  // roads. A ring must match the role of its interface; a mismatch leaves `client` null.
  const auto status = attachment.locked([&](Chip& chip, ChipInterface& interface) {
    if (!chip.configuration.opensUserClients) return kernel::unsupported;
    if (type == ConnectionType::requests) {
      client = std::make_unique<RequestClient>(attachment, interface);
    } else if ((type == ConnectionType::nanRing && interface.role == Role::nan) ||
               (type == ConnectionType::fennelRing && interface.role == Role::fennel)) {
      client = std::make_unique<RingClient>(attachment, interface);
    }
    return client ? kernel::success : kernel::badArgument;
  });
  // Not under the lock, which closing the connection that was there takes.
  if (status == 0) connection = Connection{std::move(client)};
  return status;
}

}  // namespace platform::radio
