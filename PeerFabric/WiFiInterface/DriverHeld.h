#pragma once

#include <functional>
#include <map>

#include "PeerFabric/Errors/TransientError.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

/// What the driver has of something that it is to hold.
enum class HoldState {
  absent,  ///< The driver does not have it, or its interface was missing. `restore` puts this right.
  busy,    ///< The driver was too busy to take it, or to let go of what nobody wants any more, and will be asked again.
  held,    ///< The driver has it.
};

/// Decides what the driver is told to hold, such as DNS records or traffic registrations. The driver has one value for
/// each key. Several holders may want a key: the latest one's value counts, and the last one to leave takes it away. A
/// request that a busy driver refuses is repeated for as long as it is needed.
///
/// `take`, `want` and `release` throw the driver's first refusal, whether or not the request will be repeated. All
/// calls belong to one queue.
template <class Key, class Holder = std::monostate, std::equality_comparable Value = std::monostate>
class DriverHeld {
 public:
  /// Gives the driver a value, or withdraws it. Throws `WiFiError`.
  using Request = std::function<void(const Key& key, const Value& value, bool isWanted)>;
  /// Hears of the holder whose value the driver has refused for good at a time when no client waited for the answer. It
  /// may release any holder.
  using RefusalHandler = std::function<void(const Key& key, const Holder& holder, const WiFiError& error)>;

  DriverHeld(Request request, RefusalHandler refused) : request_{std::move(request)}, refused_{std::move(refused)} {}
  DriverHeld(const DriverHeld&) = delete;

  HoldState state(const Key& key) const {
    const auto found = entries_.find(key);
    return found != entries_.end() ? found->second.state : HoldState::absent;
  }

  /// Asks the driver in any case, because a client waits for its answer. After a refusal, all is as it was before. A
  /// busy driver may have taken the value all the same, and is told again a moment later what is wanted.
  void take(const Key& key, const Holder& holder = {}, const Value& value = {}) {
    try {
      request_(key, value, /*isWanted=*/true);
    } catch (const WiFiError& error) {
      if (isTransient(error)) {
        auto& entry = entries_[key];
        entry.value = value;
        enter(HoldState::busy, key, entry);
      }
      throw;
    }
    auto& entry = entries_[key];
    entry.put(holder, value);
    entry.value = value;
    enter(HoldState::held, key, entry);
  }

  /// Asks the driver only for what it does not have. The holder counts until its release, even if the driver refuses.
  void want(const Key& key, const Holder& holder = {}, const Value& value = {}) {
    auto& entry = entries_[key];
    entry.put(holder, value);
    settle(key, entry);
  }

  /// Unless another holder is left, `value` is withdrawn even from a driver that is not known to have it.
  void release(const Key& key, const Holder& holder = {}, const Value& value = {}) {
    auto& entry = entries_[key];
    entry.remove(holder);
    if (!entry.holders.empty()) return settleForNobody(key);
    entry.value = value;
    settle(key, entry);
  }

  /// Gives all that is wanted to a driver that has lost what it held, as when it makes its interface anew. What was
  /// given up meanwhile is withdrawn, because the new interface may have got that before this call.
  void restore() {
    std::vector<Key> absent;
    for (auto& [key, entry] : entries_) {
      if (!entry.holders.empty()) enter(HoldState::absent, key, entry);
      if (entry.state == HoldState::absent) absent.push_back(key);
    }
    for (const auto& key : absent) settleForNobody(key);
  }

 private:
  struct Entry {
    void remove(const Holder& holder) {
      std::erase_if(holders, [&](const auto& one) { return one.first == holder; });
    }
    void put(const Holder& holder, const Value& latest) {
      remove(holder);
      holders.emplace_back(holder, latest);
    }

    std::vector<std::pair<Holder, Value>> holders;  // The latest comes last.
    Value value{};                                  // It is what the driver has, or is to take or to let go of.
    HoldState state = HoldState::absent;
    P2PTimer repetition;
  };

  /// Gives the driver the latest holder's value if it does not have that, or withdraws what nobody wants any more.
  void settle(const Key& key, Entry& entry) {
    const bool isWanted = !entry.holders.empty(), wasAbsent = entry.state == HoldState::absent;
    if (isWanted) {
      const auto& latest = entry.holders.back().second;
      if (entry.state == HoldState::held && entry.value == latest) return;
      entry.value = latest;
    }
    enter(isWanted ? HoldState::held : HoldState::absent, key, entry);  // What the request sets off must find it so.
    try {
      request_(key, entry.value, isWanted);
    } catch (const WiFiError& error) {
      if (isTransient(error)) {
        enter(HoldState::busy, key, entry);
      } else if (isWanted || (isInterfaceMissing(error) && !wasAbsent)) {
        enter(HoldState::absent, key, entry);
      } else {
        entries_.erase(key);
      }
      throw;
    }
    if (!isWanted) entries_.erase(key);
  }

  /// Does the same when no client waits for the driver's answer.
  void settleForNobody(const Key& key) {
    const auto found = entries_.find(key);
    if (found == entries_.end()) return;  // The refusal of another key has released this one.
    const auto holders = found->second.holders;
    try {
      settle(key, found->second);
    } catch (const WiFiError& error) {
      interfaceLogger.logError("Failed to change what the driver holds for {}: {}", textOf(key), error);
      if (isTransient(error) || isInterfaceMissing(error)) return;
      if (!holders.empty()) refused_(key, holders.back().first, error);
    }
  }

  void enter(HoldState next, const Key& key, Entry& entry) {
    entry.state = next;
    entry.repetition = {};
    if (next == HoldState::busy)
      entry.repetition = {busyDriverRetryDelay, currentMainQueue(), [this, key] { settleForNobody(key); }};
  }

  const Request request_;
  const RefusalHandler refused_;
  std::map<Key, Entry> entries_;
};

}  // namespace peerlink
