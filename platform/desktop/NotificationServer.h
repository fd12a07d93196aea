#pragma once

#include <cstdint>
#include <functional>
#include <variant>

#include "platform/desktop/Notification.h"
#include "platform/queue/SerialQueue.h"

namespace platform {

/// One notification center's connection to the program that draws the desktop's banners. That program numbers the
/// banners itself and cannot list them. All handlers run later on the center's queue, and none after destruction.
class NotificationServer {
 public:
  using Number = std::uint32_t;
  /// Gets the number of the new banner, or the reason why there is none.
  using Shown = UniqueFunction<void(std::variant<Number, std::string>)>;

  /// The handlers may be told of other programs' banners too.
  struct Handlers {
    std::function<void(Number, const std::string& action)> actionInvoked;
    std::function<void(Number, bool byUser)> closed;
  };

  virtual ~NotificationServer() = default;

  /// Returns a connection to the host's org.freedesktop.Notifications, on the session bus.
  static std::unique_ptr<NotificationServer> onSessionBus(SerialQueue queue, Handlers handlers);

  virtual void show(const Notification& notification, Shown shown) = 0;
  virtual void close(Number number) = 0;
  /// Names the present run of the server, whose numbers mean nothing to the next.
  virtual std::string serverName() const = 0;
  /// Closes a banner of a program that has ended.
  virtual void closeLeftover(const std::string& serverName, Number number) = 0;
  /// Waits up to a second for the answers that are owed, and calls their handlers meanwhile.
  virtual void finish() = 0;
};

}  // namespace platform
