#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "platform/desktop/Notification.h"
#include "platform/queue/SerialQueue.h"

namespace platform {

/// Shows the notifications of one bundle (a named source of notifications) on the user's desktop. A notification is
/// *pending* until the desktop's server has taken it, and then *delivered* until it is answered, removed or closed in
/// any other way. It never expires. Where there is no server, its text goes to the log and adding it fails.
///
/// Use and destroy the center on its queue, on which its handlers run too; none is called from within a method, and
/// none may destroy the center.
class NotificationCenter {
 public:
  /// Gets the identifier of the chosen action, or none if the user dismissed the banner. A server may also name an
  /// action that the banner did not offer. A notification is answered at most once, and has left the center by then.
  using ResponseHandler = std::function<void(const Notification&, const std::optional<std::string>& action)>;
  /// Gets none if the server has taken the notification, and otherwise the reason why it has not.
  using Completion = UniqueFunction<void(const std::optional<std::string>& error)>;

  static constexpr std::size_t capacity = 32;  ///< Adding fails while the center holds so many.

  /// Takes down the banners that the bundle's last program of this user has left, whose buttons would do nothing.
  NotificationCenter(std::string bundleIdentifier, SerialQueue queue, ResponseHandler handler);
  NotificationCenter(NotificationCenter&&) = default;
  NotificationCenter& operator=(NotificationCenter&&) = default;

  /// Replaces the notification with the same identifier, if there is one.
  void add(Notification notification, Completion completion = {});
  void remove(const std::string& identifier);
  void removeAll();

  /// Both count pending and delivered notifications.
  bool contains(const std::string& identifier) const;
  bool isEmpty() const;

  /// Removes all notifications, whose banners would outlive the program, and waits up to a second for the server to
  /// hear of it. No handler is called afterwards, and adding does nothing.
  void invalidate();

 private:
  class State;
  std::shared_ptr<State> state_;
};

}  // namespace platform
