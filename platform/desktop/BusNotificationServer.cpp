/*
 * Puts banners on the desktop through the notification service of the session bus and takes them
 * down again. Showing one takes two calls: the reply to the first tells how the body must be
 * written and which server will get the banner, and the reply to the second brings the banner's
 * number. That number is kept along with the server's unique name, since it means nothing to
 * another server, and signals from the service count only if they come from that name. When the
 * server or the bus goes away, name and numbers are dropped together and the banners are reported
 * as closed.
 */
#include <algorithm>
#include <set>

#include "platform/desktop/Bus.h"
#include "platform/desktop/NotificationServer.h"
#include "platform/text/Displayable.h"

namespace platform {
namespace {

constexpr char notificationService[] = "org.freedesktop.Notifications";
constexpr char applicationName[] = "Wi-Fi";
constexpr std::uint32_t replacesNothing = 0;
// In a Notify call a timeout of 0 means no expiry, whereas -1 would leave the time to the server.
constexpr std::int32_t neverExpires = 0;
constexpr std::uint32_t dismissedByUser = 2;  ///< A reason of the signal NotificationClosed.

Bus::Object notificationsOf(std::string service) {
  return {std::move(service), "/org/freedesktop/Notifications", notificationService};
}

// In the second rule arg0 restricts NameOwnerChanged to the notification service. Without it a
// signal would arrive for every name that comes or goes on the bus.
std::vector<std::string> notificationMatchRules() {
  const std::string service{notificationService};
  return {"type='signal',sender='" + service + "',interface='" + service + "'",
          "type='signal',sender='org.freedesktop.DBus',member='NameOwnerChanged',arg0='" + service + "'"};
}

/// Translates the system's names of icons into the standard names of desktop icon themes.
const char* themeIcon(std::string_view icon) { return icon == "Alert" ? "dialog-warning" : "network-wireless"; }

// Goes over the input once, so the ampersand of a replacement is not escaped again: "R&D" becomes
// "R&amp;D" and stays so.
std::string withMarkupEscaped(std::string_view text) {
  std::string result;
  for (const char character : text) {
    result += character == '&'   ? "&amp;"
              : character == '<' ? "&lt;"
              : character == '>' ? "&gt;"
                                 : std::string{character};
  }
  return result;
}

class BusNotificationServer final : public NotificationServer {
 public:
  BusNotificationServer(SerialQueue queue, Handlers handlers)
      : handlers_{std::move(handlers)},
        bus_{std::make_shared<Bus>(
            Bus::Kind::session, std::move(queue),
            Bus::Subscription{.matchRules = notificationMatchRules(),
                              .signal = [this](const BusMessage& signal) { handleSignal(signal); },
                              .connectionLost = [this] { loseBanners(); }})} {}

  /// The capabilities are asked for each time, because another server may have taken over.
  void show(const Notification& notification, Shown shown) override {
    bus_->call(notificationsOf(notificationService), "GetCapabilities", {},
               [this, notification, shown = std::move(shown)](const Bus::Answer& answer) mutable {
                 if (const auto* error = std::get_if<std::string>(&answer)) return shown(*error);
                 notify(std::get<BusMessage>(answer), notification, std::move(shown));
               });
  }

  void close(Number number) override {
    // A number that is no longer up erases nothing, so no call is sent for a banner that the
    // server has already closed.
    if (banners_.erase(number) != 0) closeLeftover(serverName_, number);
  }

  std::string serverName() const override { return serverName_; }

  // Addresses the unique name it is given and not the service's common name. A server that has
  // taken over since then gives out numbers of its own, and would otherwise close an unrelated
  // banner.
  void closeLeftover(const std::string& serverName, Number number) override {
    bus_->call(notificationsOf(serverName), "CloseNotification", [&](BusMessage& call) { call.append("u", number); });
  }

  void finish() override { bus_->finish(1s); }

 private:
  void notify(const BusMessage& capabilities, const Notification& notification, Shown shown) {
    // Escaping depends on the server: one that reads markup would take a "<" for a tag, and one
    // that does not would show the escapes literally.
    const bool readsMarkup = std::ranges::count(capabilities.readTexts(), "body-markup") != 0;
    const auto body = readsMarkup ? withMarkupEscaped(displayable(notification.body)) : displayable(notification.body);
    std::vector<std::string> actions;
    // Notify wants a flat list in which identifiers and labels alternate, such as "join", "Join".
    for (const auto& action : notification.actions) actions.insert(actions.end(), {action.identifier, action.label});

    // Captures locals by reference, so it has to run before notify() returns.
    const auto arguments = [&](BusMessage& message) {
      message.append("susss", applicationName, replacesNothing, themeIcon(notification.icon),
                     displayable(notification.title).c_str(), body.c_str());
      message.appendTexts(actions);
      // The 1 counts the entries of the dictionary. Its one entry is the key "category" with a
      // variant of type "s" that holds "network"; the final "i" is the timeout.
      message.append("a{sv}i", 1, "category", "s", "network", neverExpires);
    };
    // Goes to the very server that reported its capabilities. If that one has gone, the call fails
    // instead of handing another server a body that was written for different capabilities.
    bus_->call(notificationsOf(capabilities.sender()), "Notify", arguments,
               [this, shown = std::move(shown)](const Bus::Answer& answer) {
                 const auto* reply = std::get_if<BusMessage>(&answer);
                 if (!reply) return shown(std::get<std::string>(answer));
                 Number number = 0;
                 if (!reply->read("u", number)) return shown("The notification server's reply has no number");
                 // A new sender means that the former server's banners are gone. This has to come
                 // before the next two lines, because loseBanners() clears the name and would
                 // report the new number as closed too.
                 if (reply->sender() != serverName_) loseBanners();
                 serverName_ = reply->sender();
                 banners_.insert(number);
                 shown(number);
               });
  }

  void handleSignal(const BusMessage& signal) {
    // A server that dies says nothing about its banners.
    if (signal.sender() == Bus::ownName && signal.isSignal(Bus::ownName, "NameOwnerChanged")) {
      const char *name = nullptr, *formerOwner = nullptr;
      // Reads the first two of the signal's three texts, the name and its former owner. A change
      // between other owners leaves our banners alone.
      if (signal.read("ss", name, formerOwner) && formerOwner == serverName_) loseBanners();
      return;
    }
    // Match rules do not apply to a signal that is sent straight to us, so any program could forge an answer.
    if (signal.sender() != serverName_) return;

    Number number = 0;
    if (const char* action = nullptr;
        signal.isSignal(notificationService, "ActionInvoked") && signal.read("us", number, action)) {
      // The number stays in the set, so the close() that the notification center makes in response
      // still reaches the server.
      handlers_.actionInvoked(number, action);
    } else if (std::uint32_t reason = 0;
               signal.isSignal(notificationService, "NotificationClosed") && signal.read("uu", number, reason)) {
      // Erased before the handler runs: the notification center responds with close() for the same
      // number, which then finds nothing and sends no needless call.
      banners_.erase(number);
      handlers_.closed(number, reason == dismissedByUser);
    }
  }

  void loseBanners() {
    serverName_.clear();
    // The set is emptied before the first handler runs, because handlers call close(), which
    // erases from banners_ and would disturb a loop over it.
    for (const auto number : std::exchange(banners_, {})) handlers_.closed(number, false);
  }

  const Handlers handlers_;
  const std::shared_ptr<Bus> bus_;
  std::string serverName_;  ///< The unique name of the server that has our banners.
  std::set<Number> banners_;
};

}  // namespace

std::unique_ptr<NotificationServer> NotificationServer::onSessionBus(SerialQueue queue, Handlers handlers) {
  return std::make_unique<BusNotificationServer>(std::move(queue), std::move(handlers));
}

}  // namespace platform
