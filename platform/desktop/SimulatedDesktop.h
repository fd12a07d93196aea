#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>

#include "platform/desktop/Notification.h"
#include "platform/desktop/NotificationServer.h"
#include "platform/desktop/SleepHandler.h"

namespace platform {

class Machine;

/// The desktop of a simulated machine, on which a test plays the user. `setScreenBlanked` switches its display.
///
///     auto& desktop = SimulatedDesktop::of(machine);
///     simulation.runUntil([&] { return !desktop.banners().empty(); });
///     desktop.answer(desktop.banners().front(), "join");
class SimulatedDesktop {
 public:
  struct Banner : Notification {
    std::uint32_t number = 0;
    std::uint32_t userID = 0;  ///< The user who sees it.
    std::string bundleIdentifier;
  };

  static SimulatedDesktop& of(Machine& machine);

  /// Returns the banners that are up, the oldest first. As on a real desktop, they outlive a program that is killed.
  std::vector<Banner> banners() const;
  /// Presses a button, and leaves it to the program to take the banner down. Returns false if there is no such button.
  bool answer(const Banner& banner, const std::string& actionIdentifier);
  void dismiss(const Banner& banner);
  /// All banners vanish without an answer, as they do when the notification server dies.
  void loseBanners();

  /// Announces sleep. Processes and time go on.
  void sleep();
  /// Tells whether sleep was announced and every program has acknowledged it.
  bool isAsleep() const;
  void wake();

  /// Who is at the machine, as `platform::activeUser` tells.
  std::optional<std::uint32_t> activeUser;

  /// The commands of the applications that were started. They must still be listed in applications.json.
  std::vector<std::vector<std::string>> launched;

  /// These are the back ends of `NotificationCenter` and `PowerEvents`.
  std::unique_ptr<NotificationServer> connect(std::string bundleIdentifier, SerialQueue queue,
                                              NotificationServer::Handlers handlers);
  std::shared_ptr<void> observeSleep(SerialQueue queue, SleepHandler handler);

 private:
  class Client;
  struct Poster;
  struct SleepObserver;
  struct PostedBanner {
    Banner banner;
    std::weak_ptr<Poster> poster;
  };

  void close(std::uint32_t number, bool byUser);
  void announceSleep(bool isSleeping, const std::shared_ptr<void>& delay);

  std::map<std::uint32_t, PostedBanner> shown_;
  std::uint32_t lastNumber_ = 0;
  std::vector<std::weak_ptr<SleepObserver>> sleepObservers_;
  std::optional<std::weak_ptr<void>> sleepDelay_;  ///< It is none while the machine is awake.
};

}  // namespace platform
