/*
 * Queues kernel events between the network stack, which delivers them to a registered receiver,
 * and a reader. The reader is either a caller blocked in `read` or a handler on a serial queue.
 * Both kinds of socket share `Buffer`, whose mutex guards the messages. The receiver holds the
 * buffer itself, so a late event still finds it.
 */
#include "platform/net/EventSocket.h"

#include <deque>

#include "platform/drvbus/EventQueueLimit.h"
#include "platform/drvbus/Layouts.h"
#include "platform/log/DropCounter.h"
#include "platform/queue/Condition.h"

namespace platform::net {

struct EventSocket::Buffer {
  static constexpr std::size_t capacity = 1024;

  bool add(const ByteString& message) {
    // The message must hold at least a whole header.
    const auto code = static_cast<drvbus::Event>(loadPrefix<drvbus::KernelEventHeader>(message)->code);
    const std::lock_guard lock{mutex};
    if (messages.size() >= drvbus::eventQueueLimit(code, capacity)) {
      drops.countDrop();
      return false;
    }
    messages.push_back(message);
    changed.notifyAll();
    return true;
  }

  std::optional<ByteString> take(TimePoint deadline) {
    std::unique_lock lock{mutex};
    // The condition is checked under the lock, so a message added just before the wait is not
    // missed.
    if (!changed.waitUntil(lock, deadline, [&] { return !messages.empty(); })) return std::nullopt;
    auto message = std::move(messages.front());
    messages.pop_front();
    return message;
  }

  std::mutex mutex;
  Condition changed;
  std::deque<ByteString> messages;
  DropCounter drops{"events of an event socket"};
};

EventSocket::EventSocket() : buffer_{std::make_shared<Buffer>()} {
  listen([buffer = buffer_](const ByteString& message) { buffer->add(message); });
}

EventSocket::EventSocket(SerialQueue queue, std::function<void(ByteView)> handler)
    : buffer_{std::make_shared<Buffer>()},
      handler_{std::make_shared<const std::function<void(ByteView)>>(std::move(handler))} {
  listen([buffer = buffer_, queue = std::move(queue), weak = std::weak_ptr{handler_}](const ByteString& message) {
    // Only a stored message schedules a task, so there is one `take` for each message, and a
    // dropped one costs the queue nothing.
    if (!buffer->add(message)) return;
    queue.async(weakly(weak, [buffer](const auto& handle) {
      // The deadline has long passed, so this never blocks the queue.
      if (const auto next = buffer->take(TimePoint{})) handle(*next);
    }));
  });
}

void EventSocket::listen(Stack::EventReceiver receiver) {
  receiver_ = std::make_shared<const Stack::EventReceiver>(std::move(receiver));
  auto& stack = Stack::current();
  const std::lock_guard lock{stack.mutex_};
  stack.eventReceivers_.push_back(receiver_);
}

std::optional<ByteString> EventSocket::read(TimePoint deadline) { return buffer_->take(deadline); }

}  // namespace platform::net
