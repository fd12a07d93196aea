#include <fcntl.h>
#include <pthread.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>

#include "platform/queue/HostLane.h"
#include "platform/queue/Process.h"

namespace platform {
namespace {

/// If the program was started with a standard stream closed, the next file or socket would get its number, and our
/// output with it. The null device takes its place, opened so that using it still fails.
void reserveStandardStreams() {
  for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) {
    if (fcntl(stream, F_GETFD) < 0) open("/dev/null", stream == STDIN_FILENO ? O_WRONLY : O_RDONLY);
  }
}

/// The world of real threads and clocks.
class Host final : public World {
 public:
  Host() { reserveStandardStreams(); }

  bool isSimulated() const override { return false; }

  TimePoint now() override { return TimePoint{} + std::chrono::steady_clock::now().time_since_epoch(); }
  std::chrono::system_clock::time_point wallClock() override { return std::chrono::system_clock::now(); }
  void fillRandom(MutableBytes bytes) override { arc4random_buf(bytes.data(), bytes.size()); }

  std::shared_ptr<Lane> makeLane(const std::string& label) override { return std::make_shared<HostLane>(label); }

  void close(std::span<const std::shared_ptr<Lane>> lanes) override {
    // A running task is not interrupted: a test kills a live process only when none of its tasks waits.
    for (const auto& lane : lanes) static_cast<HostLane&>(*lane).stop();
    for (const auto& lane : lanes) static_cast<HostLane&>(*lane).finish();
  }

  void wait(std::condition_variable& condition, std::unique_lock<std::mutex>& lock, TimePoint deadline) override {
    constexpr TimeInterval longest = 24h;  // The limit keeps a distant deadline from overflowing.
    condition.wait_for(lock, std::chrono::nanoseconds{std::min(deadline - now(), longest).nanoseconds()});
  }

  void notify(std::condition_variable& condition) override { condition.notify_all(); }

  /// `std::exit` would destroy statics under the threads that still work.
  void reap(Process& process) override {
    std::fflush(nullptr);
    const int status = *process.exitStatus();
    if (status != EXIT_SUCCESS || std::ferror(stdout) == 0) std::_Exit(status);
    std::fputs("The output could not be written.\n", stderr);
    std::_Exit(EXIT_FAILURE);
  }
};

}  // namespace

World& World::host() {
  static std::atomic<World*> host = [] {
    // A forked child needs another one, because a thread of its parent may have held a lock of this one's log.
    pthread_atfork(nullptr, nullptr, [] { host = new Host; });
    return new Host;
  }();
  return *host;
}

}  // namespace platform
