#pragma once

#include <functional>
#include <memory>

#include "platform/drvbus/Layouts.h"
#include "platform/queue/SerialQueue.h"

namespace platform::drvbus {

struct CallResult {
  std::int32_t status = 0;  ///< 0, one of `errors` or one of `kernel`.
  std::size_t outputSize = 0;
};

/// Delivers the completions of asynchronous calls to a handler on a queue. Once the port is destroyed no further call
/// of the handler begins, but one that is under way may finish.
class NotificationPort {
 public:
  using Handler = std::function<void(std::span<const std::uint64_t> arguments)>;
  /// The driver's end. It only posts, so it may be called with a lock held.
  using Sender = std::function<void(std::vector<std::uint64_t> arguments)>;

  NotificationPort(SerialQueue queue, Handler handler);
  NotificationPort(NotificationPort&&) = default;
  NotificationPort& operator=(NotificationPort&&) = default;

  Sender sender() const;

 private:
  SerialQueue queue_;
  std::shared_ptr<const Handler> handler_;
};

/// The driver's end of one connection, called a user client. Any thread may call it, and it never calls its client
/// back. A request blocks until the radio has answered. A kind of client overrides what it supports.
class UserClient {
 public:
  virtual ~UserClient() = default;
  virtual CallResult call(std::uint32_t selector, ByteView input, MutableBytes output);
  virtual std::int32_t callAsync(std::uint32_t selector, ByteView input, NotificationPort::Sender completion);
  virtual std::shared_ptr<EventRing> mapEventRing() { return nullptr; }
};

/// An open user client. Several threads may call it at once. Destroying or replacing it closes it, after which the
/// driver touches none of the client's memory. Calls give `kernel::noDevice` once the service has terminated, and
/// `kernel::notOpen` on an empty connection.
class Connection {
 public:
  Connection() = default;
  explicit Connection(std::unique_ptr<UserClient> client) : client_{std::move(client)} {}

  explicit operator bool() const { return client_ != nullptr; }

  CallResult call(std::uint32_t selector, ByteView input = {}, MutableBytes output = {}) const;
  std::int32_t callAsync(std::uint32_t selector, ByteView input, const NotificationPort& port) const;
  /// Returns null unless the event pipe has been started.
  std::shared_ptr<EventRing> mapEventRing() const;

 private:
  std::unique_ptr<UserClient> client_;
};

}  // namespace platform::drvbus
