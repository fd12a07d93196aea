#include "platform/queue/HostLane.h"

#include <pthread.h>

#include <boost/asio/post.hpp>
#include <boost/asio/steady_timer.hpp>

#include "platform/base/Fatal.h"

namespace platform {
namespace {

class HostAlarm final : public Alarm {
 public:
  explicit HostAlarm(std::shared_ptr<HostLane::Context> context)
      : context_{std::move(context)}, timer_{std::make_unique<boost::asio::steady_timer>(*context_)} {}
  ~HostAlarm() override {
    if (context_->isInherited()) std::ignore = timer_.release();
  }

  void set(TimePoint deadline, Task task) override {
    if (context_->isClosed()) return;
    timer_->expires_at(
        std::chrono::steady_clock::time_point{std::chrono::nanoseconds{(deadline - TimePoint{}).nanoseconds()}});
    timer_->async_wait([task = std::move(task)](boost::system::error_code cancelled) {
      if (!cancelled) task();
    });
  }

 private:
  std::shared_ptr<HostLane::Context> context_;
  std::unique_ptr<boost::asio::steady_timer> timer_;
};

}  // namespace

HostLane::HostLane(const std::string& label) {
  // The first timer of a context opens descriptors. If there are none, the maker of a queue must learn of it: an
  // exception in one of its tasks would end the program.
  const boost::asio::steady_timer first{*context_};

  constexpr std::size_t longestThreadName = 15;
  auto name = label.substr(label.size() - std::min(label.size(), longestThreadName));
  thread_ = std::thread{[context = context_, name = std::move(name)] {
    pthread_setname_np(pthread_self(), name.c_str());
    const auto staysOpen = make_work_guard(*context);
    try {
      context->run();
    } catch (const Ended&) {  // The process is being killed, which closes this lane.
    }
  }};
}

HostLane::~HostLane() {
  // The thread cannot be joined here: the last handle may be released by a task of this very lane, or by a task that
  // this lane waits for.
  stop();
  if (thread_.joinable()) thread_.detach();
}

void HostLane::post(Task task) {
  if (!context_->isClosed()) boost::asio::post(*context_, std::move(task));
}

std::unique_ptr<Alarm> HostLane::alarm() { return std::make_unique<HostAlarm>(context_); }

void HostLane::stop() {
  if (context_->isClosed()) return;
  context_->isStopped = true;
  context_->stop();
}

void HostLane::finish() {
  thread_.join();
  context_->shutdown();
}

const std::shared_ptr<HostLane::Context>& HostLane::contextOf(const SerialQueue& queue) {
  const auto* lane = dynamic_cast<const HostLane*>(&queue.lane());
  if (lane == nullptr) fatal("the simulation has no descriptors to wait for");
  return lane->context_;
}

}  // namespace platform
