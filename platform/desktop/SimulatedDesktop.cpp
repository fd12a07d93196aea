/*
 * Keeps the banners and the sleep state of a simulated machine in memory. A client puts its
 * banners into the desktop's map, each with a weak link to the poster that the client owns. What
 * the user does travels back through that poster to the program's queue, and is dropped once the
 * client is gone. Sleep observers are held weakly in the same way, and a shared delay object shows
 * when they have all let go.
 */
#include "platform/desktop/SimulatedDesktop.h"

#include <algorithm>

#include "platform/queue/Process.h"
#include "platform/system/Users.h"

// Only one task of a simulation runs at a time, so nothing here is locked.

namespace platform {

/// The program that has put a banner up.
struct SimulatedDesktop::Poster : std::enable_shared_from_this<Poster> {
  Poster(SerialQueue queue, NotificationServer::Handlers handlers)
      : queue{std::move(queue)}, handlers{std::move(handlers)} {}

  void tell(UniqueFunction<void(Poster&)> event) { queue.async(weakly(weak_from_this(), std::move(event))); }

  const SerialQueue queue;
  const NotificationServer::Handlers handlers;
};

struct SimulatedDesktop::SleepObserver {
  SerialQueue queue;
  SleepHandler handler;
};

class SimulatedDesktop::Client final : public NotificationServer {
 public:
  Client(SimulatedDesktop& desktop, std::string bundleIdentifier, std::shared_ptr<Poster> poster)
      : desktop_{desktop}, bundleIdentifier_{std::move(bundleIdentifier)}, poster_{std::move(poster)} {}

  void show(const Notification& notification, Shown shown) override {
    if (Process::current().hasEnded()) return;
    // Numbers start at 1 and rise, so the map's order is also the order of age, on which banners()
    // relies.
    const auto number = ++desktop_.lastNumber_;
    desktop_.shown_[number] = {{notification, number, currentUserID(), bundleIdentifier_}, poster_};
    // The answer is owed rather than given at once, so that no handler runs within show(). Either
    // the queued task or finish() pays it, whichever comes first.
    owedAnswers_->push_back([number, shown = std::move(shown)] { shown(number); });
    poster_->queue.async(weakly(std::weak_ptr{owedAnswers_}, &Client::answer));
  }

  void close(Number number) override {
    if (!Process::current().hasEnded()) desktop_.close(number, false);
  }

  std::string serverName() const override { return "desktop"; }
  // The server name never changes here, so a number stays valid for the next program and the name
  // needs no check.
  void closeLeftover(const std::string& /*serverName*/, Number number) override { close(number); }

  void finish() override { answer(*owedAnswers_); }

 private:
  static void answer(std::vector<Task>& owedAnswers) {
    // The list is emptied before the calls, so each answer is given once and a handler may call
    // show() meanwhile. After two calls of show(), the first queued task gives both answers and
    // the second finds none.
    for (const auto& each : std::exchange(owedAnswers, {})) each();
  }

  SimulatedDesktop& desktop_;
  const std::string bundleIdentifier_;
  const std::shared_ptr<Poster> poster_;
  // The client is the lasting owner, so a task that is still queued when the client is destroyed
  // finds the list gone and calls nothing.
  const std::shared_ptr<std::vector<Task>> owedAnswers_ = std::make_shared<std::vector<Task>>();
};

SimulatedDesktop& SimulatedDesktop::of(Machine& machine) { return machine.the<SimulatedDesktop>(); }

std::vector<SimulatedDesktop::Banner> SimulatedDesktop::banners() const {
  std::vector<Banner> banners;
  for (const auto& [_, shown] : shown_) banners.push_back(shown.banner);
  return banners;
}

// The banner stays up until the program closes it. The result is true even if that program is
// gone, since the button was there to press.
bool SimulatedDesktop::answer(const Banner& banner, const std::string& actionIdentifier) {
  const auto shown = shown_.find(banner.number);
  if (shown == shown_.end()) return false;
  if (std::ranges::count(banner.actions, actionIdentifier, &Notification::Action::identifier) == 0) return false;
  if (const auto poster = shown->second.poster.lock()) {
    poster->tell([number = banner.number, actionIdentifier](Poster& self) {
      self.handlers.actionInvoked(number, actionIdentifier);
    });
  }
  return true;
}

void SimulatedDesktop::dismiss(const Banner& banner) { close(banner.number, true); }

void SimulatedDesktop::loseBanners() {
  while (!shown_.empty()) close(shown_.begin()->first, false);
}

void SimulatedDesktop::close(std::uint32_t number, bool byUser) {
  // A number that is no longer up yields an empty node, and nobody is told. Otherwise the program
  // that posted the banner hears of it, whoever closes it.
  const auto shown = shown_.extract(number);
  if (const auto poster = shown ? shown.mapped().poster.lock() : nullptr) {
    poster->tell([=](Poster& self) { self.handlers.closed(number, byUser); });
  }
}

void SimulatedDesktop::sleep() {
  const auto delay = std::make_shared<bool>();
  // Only a weak link is kept, so the delay expires when the last observer drops its copy. With no
  // observers, that is as soon as this method returns.
  sleepDelay_ = delay;
  announceSleep(true, delay);
}

bool SimulatedDesktop::isAsleep() const { return sleepDelay_ && sleepDelay_->expired(); }

void SimulatedDesktop::wake() {
  sleepDelay_.reset();
  announceSleep(false, nullptr);
}

void SimulatedDesktop::announceSleep(bool isSleeping, const std::shared_ptr<void>& delay) {
  for (const auto& weak : sleepObservers_) {
    if (const auto observer = weak.lock()) {
      // The init-capture drops the const of the parameter. A plain capture would keep it, and the
      // move below would then copy, leaving a second owner in the task.
      observer->queue.async(weakly(weak, [isSleeping, delay = delay](SleepObserver& self) mutable {
        self.handler(isSleeping, std::move(delay));
      }));
    }
  }
}

std::unique_ptr<NotificationServer> SimulatedDesktop::connect(std::string bundleIdentifier, SerialQueue queue,
                                                              NotificationServer::Handlers handlers) {
  return std::make_unique<Client>(*this, std::move(bundleIdentifier),
                                  std::make_shared<Poster>(std::move(queue), std::move(handlers)));
}

std::shared_ptr<void> SimulatedDesktop::observeSleep(SerialQueue queue, SleepHandler handler) {
  // Released observers are cleared out here, so the list does not grow with each new observation.
  std::erase_if(sleepObservers_, [](const auto& observer) { return observer.expired(); });
  auto observer = std::make_shared<SleepObserver>(std::move(queue), std::move(handler));
  sleepObservers_.push_back(observer);
  return observer;
}

}  // namespace platform
