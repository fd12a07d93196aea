/*
 * Serves the user clients of one radio interface: their requests go out through the `RadioPort`,
 * and its events come back to every open client. A `RequestClient` queues events in a shared byte
 * ring, a `RingClient` in fixed slots that its caller supplies. `mutex_` guards the client list,
 * the settings, the removal flag and the event state of each client, and it is released before a
 * request is sent. Clients own the `UserClients` object, which lists them by plain pointer, so
 * each one must leave the list in its destructor.
 */
#include "platform/radioport/UserClients.h"

#include <deque>

#include "platform/drvbus/EventQueueLimit.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/log/DropCounter.h"
#include "platform/radioport/RadioPort.h"

namespace platform::radioport {
namespace {

using drvbus::CallResult, drvbus::DeviceRingSlots, drvbus::deviceRingSlotSize, drvbus::Event, drvbus::EventRing,
    drvbus::NotificationPort, drvbus::RingEntryHeader;
namespace selectors = drvbus::selectors;

/// Writes events into the ring that the radio library drains.
class EventPipe {
 public:
  /// Returns false if the event had to be dropped.
  bool deliver(std::string_view interfaceName, Event code, ByteView payload) {
    // An event for a stopped pipe is not wanted, so it does not count as dropped.
    if (!ring) return true;
    constexpr auto step = RingEntryHeader::alignment;
    // The sequence number advances even if the event is dropped below, which leaves a gap that a
    // reader can notice. The padding rounds the payload up to the alignment: with a step of 4, 13
    // bytes would get 3 more.
    RingEntryHeader header{.state = RingEntryHeader::written,
                           .sequenceNumber = ++sequenceNumber_,
                           .payloadLength = static_cast<std::uint16_t>(payload.size()),
                           .paddingLength = static_cast<std::uint16_t>(-payload.size() % step),
                           .code = static_cast<std::uint32_t>(code)};
    setFixedFieldText(header.interfaceName, interfaceName);

    std::size_t offset = ring->writeOffset;
    const auto untilEnd = ring->size - offset;
    // A header is never split across the end of the ring. If it does not fit there, the rest is
    // filled with padding and the entry begins at offset 0; a payload may still wrap.
    const auto gap = untilEnd < sizeof header ? untilEnd : 0;
    // Adding the size first keeps the unsigned difference from going below zero: with size 1024,
    // read offset 1000 and write offset 24, 48 bytes are in use.
    const auto used = (offset + ring->size - ring->readOffset) % ring->size;
    const auto needed = gap + sizeof header + payload.size() + header.paddingLength;
    // A ring is never filled completely, because it would then look empty.
    if (used + needed > drvbus::eventQueueLimit(code, ring->size - step)) return false;

    for (std::size_t filled = 0; filled < gap; filled += step) offset = put(offset, bytesOf(RingEntryHeader::padding));
    offset = put(put(offset, bytesOf(header)), payload);
    // The offset moves last, so that a reader who goes by it finds only complete entries.
    ring->writeOffset = (offset + header.paddingLength) % ring->size;
    if (wake) wake({});
    return true;
  }

  std::shared_ptr<EventRing> ring;  ///< It is null while the pipe is stopped.
  NotificationPort::Sender wake;

 private:
  // Writes at `offset`, wraps at the end and returns the offset behind the bytes. In a ring of
  // 1024, 40 bytes at 1000 put 24 at the end and 16 at the start, and 16 is returned. The caller
  // must have checked the space.
  std::size_t put(std::size_t offset, ByteView bytes) const {
    const auto beforeEnd = copyPrefix(ring->bytes().subspan(offset), bytes);
    copyPrefix(ring->bytes(), bytes.subspan(beforeEnd));
    return (offset + bytes.size()) % ring->size;
  }

  std::uint16_t sequenceNumber_ = 0;
};

/// Writes events into the slots of its client, and keeps some more while all slots are taken.
class DeviceRing {
 public:
  std::int32_t start(const DeviceRingSlots& slots, NotificationPort::Sender completion) {
    // Slots can be registered only once per client; a second attempt fails and leaves the first
    // registration as it was.
    if (slots.first == nullptr || slots.count == 0 || completion_) return kernel::badArgument;
    slots_ = {slots.first, slots.count * deviceRingSlotSize};
    isTaken_.assign(slots.count, false);
    completion_ = std::move(completion);
    return 0;
  }

  // Only a slot that is taken can be released, so a repeated release fails instead of freeing a
  // slot twice. The freed slot goes at once to the oldest waiting event.
  std::int32_t release(std::uint32_t slot) {
    if (slot >= isTaken_.size() || !isTaken_[slot]) return kernel::badArgument;
    isTaken_[slot] = false;
    fillSlot();
    return 0;
  }

  /// Returns false if the event had to be dropped.
  bool deliver(Event code, ByteView payload) {
    constexpr std::size_t mostWaiting = 4096;
    if (!completion_) return true;
    // The limit concerns only waiting events. It depends on the event's code, so one code may be
    // refused while another still fits.
    if (waiting_.size() >= drvbus::eventQueueLimit(code, mostWaiting)) return false;
    waiting_.emplace_back(code, copyOf(payload));
    fillSlot();
    return true;
  }

 private:
  // Moves at most one event into the first free slot. That is enough, because each call follows
  // one new event or one freed slot, so events wait only while all slots are taken.
  void fillSlot() {
    const std::size_t slot = std::find(isTaken_.begin(), isTaken_.end(), false) - isTaken_.begin();
    if (waiting_.empty() || slot == isTaken_.size()) return;
    const auto& [code, payload] = waiting_.front();
    isTaken_[slot] = true;
    copyPrefix(slots_.subspan(slot * deviceRingSlotSize, deviceRingSlotSize), payload);
    completion_({static_cast<std::uint64_t>(code), payload.size(), slot});
    // The event is removed last, because `code` and `payload` refer into the queue's front
    // element.
    waiting_.pop_front();
  }

  MutableBytes slots_;
  std::vector<bool> isTaken_;
  NotificationPort::Sender completion_;
  std::deque<std::pair<Event, ByteString>> waiting_;
};

template <class Block>
CallResult performBlock(RadioPort& port, Role role, std::uint32_t userClient, ByteView block, MutableBytes output) {
  // The exact size makes the loads below succeed, so their results are dereferenced without a
  // test.
  if (block.size() != sizeof(Block)) return {kernel::badArgument};
  const auto command = *loadPrefix<std::uint32_t>(block);
  const auto length = *loadPrefix<std::uint32_t>(block.subspan(offsetof(Block, length)));
  const auto record = *loadPrefix<drvbus::RequestRecord>(block.subspan(offsetof(Block, request)));
  const bool isGet = command == drvbus::getCommand;
  // The length comes from the caller and must be checked before it cuts the data out of the block.
  if ((!isGet && command != drvbus::setCommand) || length > sizeof(Block::data)) return {kernel::badArgument};

  // A get without input whose output has exactly the size of the value receives the value itself.
  // The port then gets an empty output, and the value is copied only on success.
  const bool wantsValue = isGet && length == 0 && output.size() == sizeof record.value;
  const auto [status, value, outputSize] =
      port.request(role, drvbus::Request{record.type}, isGet ? Direction::get : Direction::set, record.value,
                   block.subspan(offsetof(Block, data), length), wantsValue ? MutableBytes{} : output, userClient);
  return {status, wantsValue && status == 0 ? copyPrefix(output, bytesOf(value)) : outputSize};
}

}  // namespace

// `work` must not call anything that takes `mutex_` again, because the mutex is not recursive.
template <class F>
std::int32_t UserClients::locked(F work) {
  const std::lock_guard lock{mutex_};
  if (isRemoved_) return kernel::noDevice;
  return work();
}

/// A user client gets the events of its interface from its construction, for which the lock is held, until `close`.
class UserClients::Client : public drvbus::UserClient {
 public:
  // Numbers start at 1, since `RadioPort::request` uses 0 when no user client is named. The lock
  // must last until the derived class is complete, or `deliver` could reach a pure virtual method.
  explicit Client(UserClients& owner)
      : drops{"events of " + std::string{interfaceName(owner.role_)}},
        owner_{owner.shared_from_this()},
        number_{++owner.lastClientNumber_} {
    owner.clients_.push_back(this);
  }

  /// Returns false if the event had to be dropped.
  virtual bool deliver(Event code, ByteView payload) = 0;

  DropCounter drops;

 protected:
  /// A derived class calls this first in its destructor, so that no event reaches what is half destroyed.
  void close() {
    const std::lock_guard lock{owner_->mutex_};
    std::erase(owner_->clients_, this);
  }

  const std::shared_ptr<UserClients> owner_;
  const std::uint32_t number_;
};

class UserClients::RequestClient final : public Client {
 public:
  using Client::Client;
  ~RequestClient() override { close(); }

  bool deliver(Event code, ByteView payload) override {
    return pipe_.deliver(interfaceName(owner_->role_), code, payload);
  }

  CallResult call(std::uint32_t selector, ByteView input, MutableBytes output) override {
    // Requests leave before the lock is taken below, because their events arrive through
    // `UserClients::deliver`, which needs it, before the answer does.
    if (selector == selectors::request) return request<drvbus::RequestBlock>(input, output);
    if (selector == selectors::largeRequest) return request<drvbus::LargeRequestBlock>(input, output);

    CallResult result;
    // An output without room for the flag is a bad argument.
    const auto answer = [&](bool flag) {
      result.outputSize = copyPrefix(output, bytesOf(flag));
      return result.outputSize > 0 ? kernel::success : kernel::badArgument;
    };
    result.status = owner_->locked([&]() -> std::int32_t {
      const auto& settings = owner_->settings_;
      switch (selector) {
        case selectors::prefersUserClient:
          return answer(settings.prefersUserClient);
        case selectors::offersEventPipe:
          return answer(settings.offersEventPipe);
        case selectors::startEventPipe:
          if (!settings.offersEventPipe || settings.eventRingSize == 0) return kernel::unsupported;
          // Starting again replaces the ring but keeps the registered `wake`; stopping clears both
          // and restarts the sequence numbers.
          pipe_.ring = std::make_shared<EventRing>(settings.eventRingSize);
          return 0;
        case selectors::stopEventPipe:
          pipe_ = {};
          return 0;
        default:
          return kernel::unsupported;
      }
    });
    return result;
  }

  std::int32_t callAsync(std::uint32_t selector, ByteView, NotificationPort::Sender completion) override {
    if (selector != selectors::registerEventPipe) return kernel::unsupported;
    return owner_->locked([&] {
      if (!pipe_.ring) return kernel::notOpen;
      pipe_.wake = std::move(completion);
      // Events may have been written between the start of the pipe and this registration. Without
      // this wake they would lie unnoticed until the next event.
      if (pipe_.ring->readOffset != pipe_.ring->writeOffset) pipe_.wake({});
      return kernel::success;
    });
  }

  std::shared_ptr<EventRing> mapEventRing() override {
    const std::lock_guard lock{owner_->mutex_};
    return owner_->isRemoved_ ? nullptr : pipe_.ring;
  }

 private:
  template <class Block>
  CallResult request(ByteView block, MutableBytes output) const {
    const auto port = owner_->port_.lock();
    // The lock is held only to test for removal and is free again before the request blocks.
    if (!port || owner_->locked([] { return 0; }) != 0) return {kernel::noDevice};
    return performBlock<Block>(*port, owner_->role_, number_, block, output);
  }

  EventPipe pipe_;
};

class UserClients::RingClient final : public Client {
 public:
  using Client::Client;
  ~RingClient() override { close(); }

  bool deliver(Event code, ByteView payload) override { return ring_.deliver(code, payload); }

  std::int32_t callAsync(std::uint32_t selector, ByteView input, NotificationPort::Sender completion) override {
    return owner_->locked([&]() -> std::int32_t {
      if (selector == drvbus::ringSelectors::registerSlots) {
        const auto slots = loadPrefix<DeviceRingSlots>(input);
        // Input too short for the record yields none and is refused.
        return slots ? ring_.start(*slots, std::move(completion)) : kernel::badArgument;
      }
      if (selector != drvbus::ringSelectors::releaseSlot) return kernel::unsupported;
      const auto slot = loadPrefix<std::uint32_t>(input);
      return slot ? ring_.release(*slot) : kernel::badArgument;
    });
  }

 private:
  DeviceRing ring_;
};

std::int32_t UserClients::open(drvbus::ConnectionType type, drvbus::Connection& connection) {
  using enum drvbus::ConnectionType;
  // The client is built inside `locked`, because its constructor changes the list and the number,
  // but it is handed over outside.
  std::unique_ptr<drvbus::UserClient> client;
  const auto status = locked([&] {
    if (!settings_.opensUserClients) return kernel::unsupported;
    if (type == requests) {
      client = std::make_unique<RequestClient>(*this);
    } else if ((type == nanRing && role_ == Role::nan) || (type == fennelRing && role_ == Role::fennel)) {
      client = std::make_unique<RingClient>(*this);
    }
    return client ? kernel::success : kernel::badArgument;
  });
  // The assignment closes the connection that was there, which takes the lock.
  if (status == 0) connection = drvbus::Connection{std::move(client)};
  return status;
}

void UserClients::deliver(Event code, ByteView payload) {
  const std::lock_guard lock{mutex_};
  for (auto* client : clients_) {
    // A client that is full loses the event alone; the others still get it.
    if (!client->deliver(code, payload)) client->drops.countDrop();
  }
}

void UserClients::setSettings(const UserClientSettings& settings) {
  const std::lock_guard lock{mutex_};
  // New settings apply to later calls; a ring that already exists keeps its size.
  settings_ = settings;
}

void UserClients::interfaceRemoved() {
  const std::lock_guard lock{mutex_};
  // Clients stay in the list until they are destroyed, since only `close` takes them out.
  isRemoved_ = true;
}

}  // namespace platform::radioport
