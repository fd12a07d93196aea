/*
 * Lays a program's unsaved changes over its stored file, and that over the registered defaults,
 * and tells observers when the resulting value changes. Both `set` and the file watch read the
 * file again, lay the unsaved values over it and compare each watcher's value with the one last
 * reported. The shared state sits in one `State`, which the file watch holds weakly, so a late
 * call does nothing once it is gone. `set` takes the file lock before the mutex.
 */
#include "platform/settings/UserDefaults.h"

#include <map>

#include "platform/log/LogHandle.h"

namespace platform {
namespace {

constexpr LogHandle defaultsLogger{"morvanesys.platform", "defaults"};

}  // namespace

// The observation given to the caller is the only lasting owner, since `State` keeps weak
// pointers. `lastReported` changes only under the mutex of `State`.
struct UserDefaults::Watcher {
  const std::string key;
  const SerialQueue queue;
  const Observer observer;
  Value lastReported;
};

/// All members but the queue are guarded by the mutex.
struct UserDefaults::State {
  explicit State(std::string domain) : store{std::move(domain), stateDirectory()} {}

  void synchronize() {
    store.synchronize();
    // Reading the file dropped these changes from the view. A null must remove its key again,
    // because the file still holds the old value.
    for (const auto& [key, value] : unsaved) value.isNull() ? store.remove(key) : store.set(key, value);
  }

  Value effectiveValue(std::string_view key) const {
    auto stored = store.get(key);
    return stored.isNull() ? registered[key] : stored;
  }

  // The caller holds the mutex. Observers run later on their own queues, so they may call `get` or
  // `set` without a deadlock.
  void reportChanges() {
    std::erase_if(watchers, [](const auto& watcher) { return watcher.expired(); });
    for (const auto& weakWatcher : watchers) {
      const auto watcher = weakWatcher.lock();
      if (!watcher) continue;
      auto value = effectiveValue(watcher->key);
      // `std::exchange` stores the new value and returns the old one: going from 10 to 20 reports
      // 20, and another write of 20 reports nothing.
      if (std::exchange(watcher->lastReported, value) == value) continue;
      watcher->queue.async([weakWatcher, value = std::move(value)] {
        // The observation may have been released while this task waited in the queue.
        if (const auto alive = weakWatcher.lock()) alive->observer(value);
      });
    }
  }

  const SerialQueue queue{"morvanesys.platform.defaults"};
  std::mutex mutex;
  SettingsStore store;
  std::map<std::string, Value> unsaved;  ///< What the file could not take. A null value removes its key.
  Dictionary registered;
  Dictionary loggedAsWrong;
  std::vector<std::weak_ptr<Watcher>> watchers;
};

// `state_` is declared before `fileWatch_`, so it is ready when the watch starts and outlasts the
// watch's token on destruction.
UserDefaults::UserDefaults(std::string domain)
    : state_{std::make_shared<State>(std::move(domain))},
      fileWatch_{state_->store.observeChanges(state_->queue, [weakState = std::weak_ptr{state_}] {
        const auto state = weakState.lock();
        if (!state) return;
        const std::lock_guard guard{state->mutex};
        state->synchronize();
        state->reportChanges();
      })} {}

void UserDefaults::registerDefaults(const Dictionary& defaults) {
  const std::lock_guard guard{state_->mutex};
  for (const auto& [key, value] : defaults) state_->registered.set(key, value);
  state_->reportChanges();
}

Value UserDefaults::get(std::string_view key) const {
  const std::lock_guard guard{state_->mutex};
  return state_->effectiveValue(key);
}

void UserDefaults::logWrongType(std::string_view key, const Value& value) const {
  const std::lock_guard guard{state_->mutex};
  // Compares with the value last logged for this key: reading "yes" three times as a boolean logs
  // once, and a change to "no" logs again.
  if (state_->loggedAsWrong[key] == value) return;
  state_->loggedAsWrong.set(key, value);
  defaultsLogger.logError("Ignoring the user default {}, whose value has the wrong type", key);
}

bool UserDefaults::set(std::string_view key, Value value) {
  // Waiting here without the mutex lets other threads go on reading. If the lock cannot be taken,
  // the change proceeds without it.
  const auto fileLock = state_->store.lock();
  const std::lock_guard guard{state_->mutex};
  // Stored before the file is read again, so that `synchronize` lays it over the fresh view.
  // Values left from failed writes go into the same commit, and all of them stay here if it fails
  // too.
  state_->unsaved.insert_or_assign(std::string{key}, std::move(value));
  state_->synchronize();
  const bool isWritten = state_->store.commit();
  if (isWritten) state_->unsaved.clear();
  state_->reportChanges();
  return isWritten;
}

UserDefaults::Observation UserDefaults::observe(std::string key, const SerialQueue& queue, Observer observer) {
  const auto first = get(key);
  // Runs without the mutex, so the observer may use these defaults itself.
  observer(first);
  const auto watcher = std::make_shared<Watcher>(Watcher{std::move(key), queue, std::move(observer), first});
  const std::lock_guard guard{state_->mutex};
  state_->watchers.push_back(watcher);
  state_->reportChanges();  // The value may have changed during the first call.
  return watcher;
}

}  // namespace platform
