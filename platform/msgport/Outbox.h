#pragma once

#include <deque>
#include <mutex>

#include "platform/crypto/SecretBytes.h"
#include "platform/msgport/Frame.h"
#include "platform/msgport/Transport.h"
#include "platform/queue/Process.h"

namespace platform::msgport {

/// The sending half of a connection. It writes at once where it can and keeps what a slow peer has no room for, so that
/// no sender ever waits.
class Outbox : public std::enable_shared_from_this<Outbox> {
 public:
  Outbox(std::shared_ptr<Stream> stream, SerialQueue queue) : queue_{std::move(queue)}, stream_{std::move(stream)} {}

  /// Any thread may call this. The charge is released once all of the bytes have left the backlog.
  void send(ByteView bytes, std::shared_ptr<void> charge);
  std::size_t backlogSize();

  // Call these on the queue.
  /// Releases the stream once the backlog is sent, or after 5 s at the latest.
  void close();
  /// Releases the stream at once.
  void abandon();

 private:
  void watchForRoom();
  void writeBacklog();

  const SerialQueue queue_;
  const Process& process_ = Process::current();
  Watch room_;

  std::mutex mutex_;
  std::shared_ptr<Stream> stream_;
  crypto::SecretBytes backlog_;
  std::uint64_t queuedCount_ = 0;  // It counts all bytes that have ever been in the backlog.
  std::deque<std::pair<std::uint64_t, std::shared_ptr<void>>> charges_;  // Each stays until so many bytes have left it.
  bool isClosed_ = false;
};

}  // namespace platform::msgport
