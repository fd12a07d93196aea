/*
 * Turns the readiness of a descriptor into handler calls on a serial queue. The constructor arms a
 * one-shot wait in the context of the queue's lane, and each firing arms the next one once the
 * handler has returned. Pending waits hold the watch only weakly, so releasing the source ends the
 * cycle.
 */
#include "platform/queue/DescriptorSource.h"

#include <fcntl.h>

#include <system_error>

#include <boost/asio/posix/stream_descriptor.hpp>

#include "platform/queue/HostLane.h"

namespace platform {

struct DescriptorSource::Watch : std::enable_shared_from_this<Watch> {
  using Descriptor = boost::asio::posix::stream_descriptor;

  Watch(int watched, Direction direction, const SerialQueue& queue, Task handler)
      : queue{queue},
        handler{std::move(handler)},
        awaited{direction == Direction::read ? Descriptor::wait_read : Descriptor::wait_write},
        descriptor{*HostLane::contextOf(queue)} {
    const int duplicate = fcntl(watched, F_DUPFD_CLOEXEC, 0);
    if (duplicate < 0) throw std::system_error{errno, std::generic_category()};
    descriptor.assign(duplicate);
  }

  /// The duplicate is taken out of the poll set before it is closed. Otherwise it would stay there for as long as the
  /// original is open.
  ~Watch() { ::close(descriptor.release()); }

  void wait() {
    descriptor.async_wait(awaited, [weak = weak_from_this()](boost::system::error_code) {
      auto self = weak.lock();
      if (!self) return;
      // The moved-out pointer keeps the watch alive until `fire` returns, even if the handler
      // releases the source, and lets it go while the queue is still current.
      HostLane::perform(SerialQueue{self->queue}, [&] { std::exchange(self, nullptr)->fire(); });
    });
  }

  void fire() {
    handler();
    wait();
  }

  const SerialQueue queue;
  const Task handler;
  const Descriptor::wait_type awaited;
  Descriptor descriptor;
};

DescriptorSource::DescriptorSource(int descriptor, Direction direction, const SerialQueue& queue, Task handler)
    : watch_{std::make_shared<Watch>(descriptor, direction, queue, std::move(handler))} {
  watch_->wait();
}

}  // namespace platform
