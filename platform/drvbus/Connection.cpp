/*
 * Passes calls to a driver client, and brings their asynchronous completions onto a port's queue.
 * Without a client, calls fail with notOpen and there is no event ring. The port owns its handler
 * and senders hold it weakly, so completions that arrive after the port is gone do nothing.
 */
#include "platform/drvbus/Connection.h"

#include <atomic>

#include "platform/errors/ErrorNumber.h"

namespace platform::drvbus {

NotificationPort::NotificationPort(SerialQueue queue, Handler handler)
    : queue_{std::move(queue)}, handler_{std::make_shared<const Handler>(std::move(handler))} {}

NotificationPort::Sender NotificationPort::sender() const {
  // Each sender has its own flag. Three empty completions before the queue gets to run cause one
  // call of the handler, while those with arguments are each delivered.
  const auto isWakeUpPending = std::make_shared<std::atomic<bool>>(false);
  return [queue = queue_, weak = std::weak_ptr{handler_}, isWakeUpPending](std::vector<std::uint64_t> arguments) {
    // A completion without arguments is only a wake-up. Wake-ups merge, so that a flood of events cannot fill the
    // queue.
    if (arguments.empty() && isWakeUpPending->exchange(true)) return;
    queue.async([weak, isWakeUpPending, arguments = std::move(arguments)] {
      // The flag is cleared before the handler runs. An event that comes during the handler then
      // queues another wake-up instead of being lost.
      if (arguments.empty()) *isWakeUpPending = false;
      if (const auto handler = weak.lock()) (*handler)(arguments);
    });
  };
}

CallResult UserClient::call(std::uint32_t, ByteView, MutableBytes) { return {kernel::unsupported}; }
std::int32_t UserClient::callAsync(std::uint32_t, ByteView, NotificationPort::Sender) { return kernel::unsupported; }

CallResult Connection::call(std::uint32_t selector, ByteView input, MutableBytes output) const {
  return client_ ? client_->call(selector, input, output) : CallResult{kernel::notOpen};
}

std::int32_t Connection::callAsync(std::uint32_t selector, ByteView input, const NotificationPort& port) const {
  return client_ ? client_->callAsync(selector, input, port.sender()) : kernel::notOpen;
}

std::shared_ptr<EventRing> Connection::mapEventRing() const { return client_ ? client_->mapEventRing() : nullptr; }

}  // namespace platform::drvbus
