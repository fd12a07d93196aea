#pragma once

#include <mutex>

#include "platform/crypto/SecretBytes.h"
#include "platform/msgport/Transport.h"
#include "platform/queue/Process.h"

namespace platform::msgport {

/// The sending half of a connection. It writes at once where it can and keeps what a slow peer has no room for, up
/// to a limit, so that no sender ever waits.
class Outbox : public std::enable_shared_from_this<Outbox> {
 public:
  static constexpr std::size_t largestBacklog = 4 << 20, largestBacklogOfClient = 32 << 20;
  static constexpr TimeInterval longestFarewell = 5s;

  /// `drained` runs on the queue each time that a peer has taken its whole backlog.
  Outbox(std::shared_ptr<Stream> stream, SerialQueue queue, Task drained)
      : queue_{std::move(queue)}, drained_{std::move(drained)}, stream_{std::move(stream)} {}

  /// A client may make many calls at once, which costs only its own memory. Call this before anything is sent.
  void serveClient() { limit_ = largestBacklogOfClient; }

  /// Any thread may call this. It returns false once the backlog has overflowed, and from then on.
  [[nodiscard]] bool send(ByteView bytes);
  std::size_t backlogSize();

  /// Releases the stream once the backlog is sent, or after `longestFarewell` at the latest. Call it on the queue.
  void close();

 private:
  void watchForRoom();
  void writeBacklog();
  void abandon();

  const SerialQueue queue_;
  const Task drained_;
  const Process& process_ = Process::current();
  std::size_t limit_ = largestBacklog;
  Watch room_;

  std::mutex mutex_;
  std::shared_ptr<Stream> stream_;
  crypto::SecretBytes backlog_;
  bool isOverrun_ = false;
  bool isClosed_ = false;
};

}  // namespace platform::msgport
