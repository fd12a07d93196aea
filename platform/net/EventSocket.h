#pragma once

#include "platform/net/Stack.h"
#include "platform/queue/SerialQueue.h"

namespace platform::net {

/// Receives the 802.11 kernel events of all interfaces from its construction on. Each message is a
/// `drvbus::KernelEventHeader` and the payload. Events that find the socket full are dropped and counted.
class EventSocket {
 public:
  /// The owner of this kind of socket fetches messages with `read`.
  EventSocket();
  /// Hands each message to `handler` on `queue`. Once the socket is destroyed no further call begins, and one that is
  /// under way may finish.
  EventSocket(SerialQueue queue, std::function<void(ByteView message)> handler);

  EventSocket(EventSocket&&) = default;
  EventSocket& operator=(EventSocket&&) = default;

  /// Waits for the next message, and returns none if the deadline comes first.
  std::optional<ByteString> read(TimePoint deadline);

 private:
  struct Buffer;

  void listen(Stack::EventReceiver receiver);

  std::shared_ptr<Buffer> buffer_;
  std::shared_ptr<const std::function<void(ByteView)>> handler_;
  std::shared_ptr<const Stack::EventReceiver> receiver_;
};

}  // namespace platform::net
