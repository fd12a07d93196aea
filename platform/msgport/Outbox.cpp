/*
 * Keeps bytes in order between senders on any thread and a stream that may be full. While there is
 * a backlog, new bytes go behind it, and a watch on the queue writes it out as room appears. The
 * mutex guards the stream, the backlog and the charges, whereas `room_` is touched only on the
 * queue.
 */
#include "platform/msgport/Outbox.h"

#include <system_error>

#include "platform/queue/Timer.h"

namespace platform::msgport {

void Outbox::send(ByteView bytes, std::shared_ptr<void> charge) {
  const std::lock_guard lock{mutex_};
  if (isClosed_ || process_.hasEnded()) return;
  if (backlog_.empty()) {
    bytes = bytes.subspan(stream_->write(bytes));
    if (bytes.empty()) return;
    queue_.async(weakly(weak_from_this(), &Outbox::watchForRoom));
  }
  backlog_.append(bytes);
  queuedCount_ += bytes.size();
  // The mark is the count at which these bytes have left. After 100 and then 50 bytes, the marks
  // are 100 and 150; with 30 still waiting, 120 have left, so the first charge goes.
  charges_.emplace_back(queuedCount_, std::move(charge));
}

std::size_t Outbox::backlogSize() {
  const std::lock_guard lock{mutex_};
  return backlog_.size();
}

void Outbox::close() {
  std::unique_lock lock{mutex_};
  isClosed_ = true;
  const bool hasLastWords = !backlog_.empty() && !process_.hasEnded();
  lock.unlock();
  if (!hasLastWords) return abandon();
  constexpr TimeInterval longestFarewell = 5s;
  // The timer owns the outbox, so the last bytes can still go out if nobody else keeps it.
  Timer::scheduleOneShot(longestFarewell, queue_, [self = shared_from_this()] { self->abandon(); });
}

void Outbox::watchForRoom() {
  const std::lock_guard lock{mutex_};
  if (!stream_) return;
  try {
    room_ = stream_->watch(Stream::Direction::write, queue_, weakly(weak_from_this(), &Outbox::writeBacklog));
  } catch (const std::system_error&) {
    constexpr TimeInterval untilDescriptorsAreFree = 1s;
    Timer::scheduleOneShot(untilDescriptorsAreFree, queue_, weakly(weak_from_this(), &Outbox::watchForRoom));
  }
}

void Outbox::writeBacklog() {
  const std::lock_guard lock{mutex_};
  backlog_.removePrefix(stream_->write(backlog_.bytes()));
  while (!charges_.empty() && charges_.front().first <= queuedCount_ - backlog_.size()) charges_.pop_front();
  if (!backlog_.empty()) return;
  backlog_ = {};
  room_.reset();
  if (isClosed_) stream_.reset();
}

void Outbox::abandon() {
  const std::lock_guard lock{mutex_};
  isClosed_ = true;
  room_.reset();
  stream_.reset();
  backlog_ = {};
  charges_.clear();
}

}  // namespace platform::msgport
