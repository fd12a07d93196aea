/*
 * Keeps the notifications of one bundle, with at most one for each identifier and a limit on their
 * number. An entry is pending until the server answers with a number; from then on that number
 * leads from a user's answer back to the entry, which is withdrawn before the handler hears of it.
 * The numbers are also written to a file, from which the next center of the same bundle takes down
 * what a killed program has left. The public class forwards to a shared state, which the server's
 * callbacks hold only weakly.
 */
#include "platform/desktop/NotificationCenter.h"

#include <algorithm>
#include <map>

#include "platform/desktop/NotificationServer.h"
#include "platform/desktop/SimulatedDesktop.h"
#include "platform/log/LogHandle.h"
#include "platform/queue/Process.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"
#include "platform/system/Users.h"

namespace platform {
namespace {

constexpr LogHandle notificationLogger{"morvanesys.platform", "notifications"};

}  // namespace

class NotificationCenter::State : public std::enable_shared_from_this<State> {
 public:
  State(SerialQueue queue, ResponseHandler handler) : queue_{std::move(queue)}, handler_{std::move(handler)} {}

  // Separate from the constructor because weak_from_this() yields nothing until a shared pointer
  // owns the object.
  void connect(std::string bundleIdentifier) {
    recordPath_ = userRuntimeDirectory(currentUserID()) / "banners" / (bundleIdentifier + ".json");
    NotificationServer::Handlers handlers{.actionInvoked = weakly(weak_from_this(), &State::actionInvoked),
                                          .closed = weakly(weak_from_this(), &State::closed)};
    if (World::current().isSimulated()) {
      server_ =
          SimulatedDesktop::of(Machine::current()).connect(std::move(bundleIdentifier), queue_, std::move(handlers));
    } else {
      server_ = NotificationServer::onSessionBus(queue_, std::move(handlers));
    }
    // Must come before the first notification is shown, since recording that one overwrites the
    // predecessor's list.
    closeLeftovers();
  }

  void add(Notification notification, Completion completion) {
    if (isInvalidated_) return;
    // Replaces an earlier notification of the same identifier, and frees its place before the
    // limit is checked.
    remove(notification.identifier);
    const auto serial = ++lastSerial_;
    auto whenShown =
        weakly(weak_from_this(), [serial, completion = std::move(completion)](State& self, Outcome outcome) {
          self.shown(serial, outcome, completion);
        });
    if (entries_.size() >= capacity) {
      // Sent through the queue like an answer from the server. No entry has this serial number, so
      // shown() merely passes the error to the completion.
      return queue_.async([whenShown = std::move(whenShown)]() mutable { whenShown("Too many notifications are up"); });
    }
    // Stored before the server is asked, so that the answer finds its entry.
    entries_[serial] = {notification};
    server_->show(notification, std::move(whenShown));
  }

  void remove(const std::string& identifier) {
    if (const auto entry = find(identifier); entry != entries_.end()) withdraw(entry);
  }

  void removeAll() {
    while (!entries_.empty()) withdraw(entries_.begin());
  }

  bool contains(const std::string& identifier) const { return find(identifier) != entries_.end(); }
  bool isEmpty() const { return entries_.empty(); }

  void invalidate() {
    // Set first, so that completions still under way stay silent and nothing new is added. The
    // banners are closed before the server is told to finish.
    isInvalidated_ = true;
    removeAll();
    server_->finish();
  }

 private:
  using Number = NotificationServer::Number;
  using Outcome = std::variant<Number, std::string>;

  struct Entry {
    Notification notification;
    std::optional<Number> number;  ///< It is none while the notification is pending.
  };
  /// An identifier may be removed and added again while the server's answer is under way, so the key is a serial
  /// number.
  using Entries = std::map<std::uint64_t, Entry>;

  Entries::const_iterator find(const std::string& identifier) const {
    return std::ranges::find(entries_, identifier,
                             [](const auto& entry) { return entry.second.notification.identifier; });
  }

  Entries::const_iterator find(Number number) const {
    // An empty optional equals no number, so pending entries are passed over.
    return std::ranges::find_if(entries_, [&](const auto& entry) { return entry.second.number == number; });
  }

  Notification withdraw(Entries::const_iterator position) {
    // The entry leaves the map before the server is called, so a further answer for it finds
    // nothing and the record written below omits it. A pending entry has no number to close yet;
    // shown() does that when the number arrives.
    auto entry = std::move(entries_.extract(position).mapped());
    if (entry.number) {
      server_->close(*entry.number);
      recordBanners();
    }
    return entry.notification;
  }

  void closeLeftovers() {
    // Without a readable record the list is empty and nothing is closed.
    const auto record = readConfigurationFile(recordPath_).value_or(Dictionary{});
    const auto server = record["Server"].as<std::string>().value_or("");
    for (const auto& banner : record["Banners"].as<Array>().value_or(Array{})) {
      if (const auto number = banner.number<Number>()) server_->closeLeftover(server, *number);
    }
  }

  /// Nobody else remembers the banners if this program is killed.
  void recordBanners() const {
    Array banners;
    for (const auto& [_, entry] : entries_) {
      if (entry.number) banners.emplace_back(*entry.number);
    }
    try {
      writeConfigurationFile(recordPath_, {{"Server", server_->serverName()}, {"Banners", std::move(banners)}});
    } catch (const FileError& error) {
      // A failed write costs only the cleanup after a kill, so the notifications go on.
      notificationLogger.logError("Cannot record which notifications are up: {}", error.what());
    }
  }

  void shown(std::uint64_t serial, const Outcome& outcome, const Completion& completion) {
    // If "offer" is added as serial 1 and replaced as serial 2 while pending, the answer for 1
    // finds no entry and its banner is closed, while the answer for 2 fills in the number.
    const auto entry = entries_.find(serial);
    const auto* error = std::get_if<std::string>(&outcome);
    if (entry == entries_.end()) {
      if (!error) server_->close(std::get<Number>(outcome));  // The notification was removed while it was pending.
    } else if (error) {
      // The entry is still without a number, so this only removes it. The log then keeps the text
      // that nobody could see.
      const auto notification = withdraw(entry);
      notificationLogger.log("No desktop shows this notification: {}: {}", notification.title, notification.body);
    } else {
      entry->second.number = std::get<Number>(outcome);
      recordBanners();
    }
    if (completion && !isInvalidated_) completion(error ? std::optional{*error} : std::nullopt);
  }

  /// After an action some servers leave the banner up, and others report a dismissal as well. The first answer counts.
  void actionInvoked(Number number, const std::string& action) {
    const auto entry = find(number);
    // The entry is withdrawn before the handler runs, so the handler may add the same identifier
    // again. Withdrawing also closes a banner that the server has left up.
    if (entry != entries_.end()) handler_(withdraw(entry), action);
  }

  void closed(Number number, bool byUser) {
    const auto entry = find(number);
    if (entry == entries_.end()) return;
    const auto notification = withdraw(entry);
    // Any other end, such as the loss of the server, removes the entry without telling the
    // handler.
    if (byUser) handler_(notification, std::nullopt);
  }

  const SerialQueue queue_;
  const ResponseHandler handler_;
  std::unique_ptr<NotificationServer> server_;
  Path recordPath_;
  Entries entries_;
  std::uint64_t lastSerial_ = 0;
  bool isInvalidated_ = false;
};

NotificationCenter::NotificationCenter(std::string bundleIdentifier, SerialQueue queue, ResponseHandler handler)
    : state_{std::make_shared<State>(std::move(queue), std::move(handler))} {
  state_->connect(std::move(bundleIdentifier));
}

void NotificationCenter::add(Notification notification, Completion completion) {
  state_->add(std::move(notification), std::move(completion));
}
void NotificationCenter::remove(const std::string& identifier) { state_->remove(identifier); }
void NotificationCenter::removeAll() { state_->removeAll(); }
bool NotificationCenter::contains(const std::string& identifier) const { return state_->contains(identifier); }
bool NotificationCenter::isEmpty() const { return state_->isEmpty(); }
// Destroying the center without this call leaves its banners up until a center of the same bundle
// is made.
void NotificationCenter::invalidate() { state_->invalidate(); }

}  // namespace platform
