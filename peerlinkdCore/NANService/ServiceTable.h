#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <memory>
#include <variant>
#include <vector>

namespace peerlink {

class MsgportSession;

/// The client of a new service: a process, whose session the service takes over, or a delegate inside the daemon. A
/// delegate is held weakly and called synchronously, for the first time before the service is handed back.
template <class Delegate>
using ClientReference = std::variant<std::shared_ptr<MsgportSession>, std::shared_ptr<Delegate>>;

/// The engine's running instances of one kind, each with the client sessions whose exported object it is. Calling an
/// instance may end it or others, so the table hands out only owning pointers and copies.
template <class Key, class Instance>
class ServiceTable {
 public:
  using Sessions = std::vector<std::shared_ptr<MsgportSession>>;

  /// The key must be free.
  void insert(const Key& key, std::shared_ptr<Instance> service, Sessions sessions) {
    entries_.emplace(key, ServiceSession{std::move(service), std::move(sessions)});
  }

  /// Adds the sessions of a further client to an entry that exists.
  void attach(const Key& key, const Sessions& further) {
    auto& sessions = entries_.at(key).sessions;
    sessions.insert(sessions.end(), further.begin(), further.end());
  }

  /// Erases the entry only if it holds this very object: another instance may have the key by now.
  bool erase(const Key& key, const auto& service) {
    const auto found = entries_.find(key);
    if (found == entries_.end() || found->second.service.get() != &service) return false;
    const auto entry = entries_.extract(found);
    for (const auto& session : entry.mapped().sessions) session->clearExportedObject();
    return true;
  }

  void clear() {
    while (!entries_.empty()) erase(entries_.begin()->first, *entries_.begin()->second.service);
  }

  std::shared_ptr<Instance> find(const Key& key) const {
    const auto found = entries_.find(key);
    return found == entries_.end() ? nullptr : found->second.service;
  }

  std::vector<std::shared_ptr<Instance>> snapshot() const {
    std::vector<std::shared_ptr<Instance>> services;
    services.reserve(entries_.size());
    for (const auto& [key, entry] : entries_) services.push_back(entry.service);
    return services;
  }

  /// `holds` must not change the table.
  std::size_t count(auto holds) const {
    return std::ranges::count_if(entries_,
                                 [&](const auto& entry) { return std::invoke(holds, *entry.second.service); });
  }

  /// Counts the instances that clients of the user have asked for.
  std::size_t countOfUser(std::uint32_t userID) const {
    return count([=](const Instance& each) { return each.configuration().userID == userID; });
  }

  std::size_t size() const { return entries_.size(); }

 private:
  struct ServiceSession {
    std::shared_ptr<Instance> service;
    Sessions sessions;  ///< A client inside the daemon has no session.
  };

  std::map<Key, ServiceSession> entries_;
};

}  // namespace peerlink
