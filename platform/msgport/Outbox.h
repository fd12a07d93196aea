#pragma once

#include <deque>
#include <mutex>

#include "platform/crypto/SecretBytes.h"
#include "platform/msgport/Frame.h"
#include "platform/msgport/Transport.h"
#include "platform/queue/Process.h"

namespace platform::msgport {

/// The sending half of a connection. It writes at once where it can and keeps what a slow peer has no room for, up
/// to a limit, so that no sender ever waits.
class Outbox : public std::enable_shared_from_this<Outbox> {
 public:
  /// A service may tell a client of several changes and answer it at once, with the largest of messages.
  static constexpr std::size_t largestBacklog = 4 * frame::largestSize;
  /// A client may make many calls at once, which costs only its own memory.
  static constexpr std::size_t largestBacklogOfClient = 32 << 20;
  static constexpr TimeInterval longestFarewell = 5s;

  Outbox(std::shared_ptr<Stream> stream, SerialQueue queue, std::size_t limit)
      : queue_{std::move(queue)}, limit_{limit}, stream_{std::move(stream)} {}

  /// Any thread may call this. It returns false once the backlog has overflowed, and from then on. `taken` runs on any
  /// thread once all of the bytes have left the backlog.
  [[nodiscard]] bool send(ByteView bytes, Task taken = {});
  std::size_t backlogSize();

  /// Releases the stream once the backlog is sent, or after `longestFarewell` at the latest. Call it on the queue.
  void close();

 private:
  void watchForRoom();
  void writeBacklog();
  void abandon();

  const SerialQueue queue_;
  const Process& process_ = Process::current();
  const std::size_t limit_;
  Watch room_;

  std::mutex mutex_;
  std::shared_ptr<Stream> stream_;
  crypto::SecretBytes backlog_;
  std::uint64_t queuedCount_ = 0;                            // It counts all bytes that have ever been in the backlog.
  std::deque<std::pair<std::uint64_t, Task>> awaitingRoom_;  // Each task waits until so many bytes have left it.
  bool isOverrun_ = false;
  bool isClosed_ = false;
};

}  // namespace platform::msgport
