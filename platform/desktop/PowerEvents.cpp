/*
 * Merges sleep announcements and the state of the screen into one set of capability bits. The
 * constructor only queues the start; after that, changes arrive on the queue, update a flag and
 * then reach the handlers. The flags are atomic because other threads may ask for the capabilities
 * meanwhile.
 */
#include "platform/desktop/PowerEvents.h"

#include <atomic>

#include "platform/desktop/SimulatedDesktop.h"
#include "platform/log/LogHandle.h"
#include "platform/queue/Process.h"
#include "platform/system/Screen.h"

namespace platform {
namespace {

constexpr LogHandle powerLogger{"morvanesys.platform", "power"};

}  // namespace

class PowerEvents::State : public std::enable_shared_from_this<State> {
 public:
  State(SerialQueue queue, Handlers handlers) : queue_{std::move(queue)}, handlers_{std::move(handlers)} {}

  void start() {
    const SleepHandler handler = weakly(weak_from_this(), &State::sleepChanged);
    sleepSource_ = World::current().isSimulated()
                       ? SimulatedDesktop::of(Machine::current()).observeSleep(queue_, handler)
                       : observeLogind(queue_, handler);
    try {
      screenWatch_ = watchScreen(queue_, weakly(weak_from_this(), &State::readScreen));
    } catch (const FileError& error) {
      powerLogger.logError("Cannot watch the screen: {}", error.what());
    }
    // The screen may have changed between construction and the start of the watch. If it has not,
    // this call reports nothing.
    readScreen();
  }

  // Awake, the bits are 0x1F with the screen lit and 0x19 with it dark. Asleep, they are 0.
  PowerCapabilities capabilities() const {
    using enum PowerCapabilities::Bit;
    if (isSleeping_) return {};
    return {cpu | network | disk | (isBlanked_ ? 0 : graphics | audio)};
  }

 private:
  void sleepChanged(bool isSleeping, Token token) {
    isSleeping_ = isSleeping;
    // Without a handler the token is dropped here, so it does not hold up the sleep.
    announce(std::move(token));
  }

  void readScreen() {
    const bool isBlanked = isScreenBlanked();
    if (isBlanked_.exchange(isBlanked) == isBlanked) return;
    if (const auto& handler = isBlanked ? handlers_.displayWillSleep : handlers_.displayDidWake) handler();
    // During sleep the bits stay 0 whatever the screen does, and the announcement on waking
    // includes the screen's new state.
    if (!isSleeping_) announce(nullptr);
  }

  void announce(Token token) const {
    if (handlers_.capabilitiesChanged) handlers_.capabilitiesChanged(capabilities(), std::move(token));
  }

  const SerialQueue queue_;
  const Handlers handlers_;
  std::atomic<bool> isSleeping_ = false;
  std::atomic<bool> isBlanked_ = isScreenBlanked();
  std::shared_ptr<void> sleepSource_;
  Files::Token screenWatch_;
};

PowerEvents::PowerEvents(SerialQueue queue, Handlers handlers)
    : state_{std::make_shared<State>(queue, std::move(handlers))} {
  queue.async(weakly(std::weak_ptr{state_}, &State::start));
}

PowerCapabilities PowerEvents::capabilities() const { return state_->capabilities(); }

}  // namespace platform
