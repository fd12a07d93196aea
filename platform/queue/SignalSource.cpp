/*
 * Carries a signal to a handler on a queue by one of two paths. In a simulated world, the
 * constructor registers its catcher under the signal in the current process, where `send` looks it
 * up; on a real host, a Boost.Asio signal set waits for the signal instead. Both paths end in
 * `deliver` and hold the catcher weakly, so they do not prolong the life of a source.
 */
#include "platform/queue/SignalSource.h"

#include <boost/asio/signal_set.hpp>

#include "platform/queue/HostLane.h"
#include "platform/queue/Process.h"

namespace platform {

static_assert(static_cast<int>(Signal::interrupt) == SIGINT && static_cast<int>(Signal::terminate) == SIGTERM &&
              static_cast<int>(Signal::user1) == SIGUSR1);

struct SignalSource::Catcher : std::enable_shared_from_this<Catcher> {
  Catcher(const SerialQueue& queue, Task handler) : queue{queue}, handler{std::move(handler)} {}

  void deliver() {
    queue.async(weakly(weak_from_this(), [](Catcher& self) { self.handler(); }));
  }

  void waitOnHost() {
    hostSignals->async_wait(weakly(weak_from_this(), [](Catcher& self, boost::system::error_code, int) {
      self.deliver();
      // A wait completes only once, so each signal must start the next one.
      self.waitOnHost();
    }));
  }

  const SerialQueue queue;
  const Task handler;
  std::optional<boost::asio::signal_set> hostSignals;
};

/// The signal catchers of one simulated process.
struct SignalSource::Catchers : std::map<Signal, std::weak_ptr<Catcher>> {};

SignalSource::SignalSource(Signal signal, const SerialQueue& queue, Task handler)
    : catcher_{std::make_shared<Catcher>(queue, std::move(handler))} {
  if (World::current().isSimulated()) {
    Process::current().the<Catchers>()[signal] = catcher_;
  } else {
    catcher_->hostSignals.emplace(*HostLane::contextOf(queue), static_cast<int>(signal));
    struct sigaction hangUp{};
    // With no new action given, this only reads how SIGHUP is handled. It must precede `add`,
    // which installs a handler of its own.
    sigaction(SIGHUP, nullptr, &hangUp);
    if (signal == Signal::terminate && hangUp.sa_handler != SIG_IGN) catcher_->hostSignals->add(SIGHUP);
    catcher_->waitOnHost();
  }
}

void SignalSource::send(Signal signal, Process& process) {
  // `[]` makes an empty entry for an unregistered signal, which locks to null just as an expired
  // one does.
  if (const auto catcher = process.the<Catchers>()[signal].lock()) {
    catcher->deliver();
  } else {
    // Follows the shell's convention: `terminate` gives 128 + 15 = 143.
    process.kill(128 + static_cast<int>(signal));
  }
}

}  // namespace platform
