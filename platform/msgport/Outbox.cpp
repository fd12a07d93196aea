#include "platform/msgport/Outbox.h"

#include <system_error>

#include "platform/queue/Timer.h"

namespace platform::msgport {

bool Outbox::send(ByteView bytes, Task taken) {
  std::unique_lock lock{mutex_};
  if (isClosed_ || process_.hasEnded()) return true;
  isOverrun_ = isOverrun_ || backlog_.size() + bytes.size() > limit_;
  if (isOverrun_) return false;
  if (backlog_.empty()) {
    bytes = bytes.subspan(stream_->write(bytes));
    if (!bytes.empty()) queue_.async(weakly(weak_from_this(), &Outbox::watchForRoom));
  }
  backlog_.append(bytes);
  queuedCount_ += bytes.size();
  if (!taken) return true;
  if (!backlog_.empty()) {
    awaitingRoom_.emplace_back(queuedCount_, std::move(taken));
    return true;
  }
  lock.unlock();
  taken();
  return true;
}

std::size_t Outbox::backlogSize() {
  const std::lock_guard lock{mutex_};
  return backlog_.size();
}

void Outbox::close() {
  std::unique_lock lock{mutex_};
  isClosed_ = true;
  const bool hasLastWords = !backlog_.empty() && !isOverrun_ && !process_.hasEnded();
  lock.unlock();
  if (!hasLastWords) return abandon();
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
  while (!awaitingRoom_.empty() && awaitingRoom_.front().first <= queuedCount_ - backlog_.size()) {
    queue_.async(std::move(awaitingRoom_.front().second));
    awaitingRoom_.pop_front();
  }
  if (!backlog_.empty()) return;
  backlog_ = {};
  room_.reset();
  if (isClosed_) stream_.reset();
}

void Outbox::abandon() {
  const std::lock_guard lock{mutex_};
  room_.reset();
  stream_.reset();
  backlog_ = {};
}

}  // namespace platform::msgport
