#pragma once

#include <mutex>

#include "platform/system/Directories.h"
#include "platform/value/Value.h"

namespace platform {

/// A session with one store of settings, the file <identifier>.json, which people may edit too. The session works on
/// its own view of the file, and changes that it does not commit are lost. Any thread may call, and failures are
/// logged. To change a store without losing the changes of others:
///
///     const auto lock = store.lock();
///     store.synchronize();
///     store.set("nan", false);
///     store.commit() && store.apply();
class SettingsStore {
 public:
  /// A sandboxed program cannot write the configuration directory: what it keeps itself goes to `stateDirectory()`.
  explicit SettingsStore(std::string identifier, const Path& directory = configurationDirectory());

  /// Waits until no other session holds the store's lock. Returns null if this process may not take the lock.
  [[nodiscard]] Files::Token lock() const;
  /// Drops the view and reads the file again. When that fails the view is empty.
  bool synchronize();

  /// Returns null for an absent key. Values come back from the file with the kinds that `jsonText` keeps.
  Value get(std::string_view key) const;
  void set(std::string_view key, Value value);
  void remove(std::string_view key);

  /// Writes the view. It refuses to replace a file that could not be read.
  bool commit();
  /// Posts `appliedNotice()`, for those who act on the settings.
  bool apply() const;
  std::string appliedNotice() const { return "morvanesys.settings.applied." + identifier_; }

  /// Calls `handler` after a commit of any session or an edit by hand, until the token is released on `queue`. Returns
  /// null if the file cannot be watched.
  [[nodiscard]] Files::Token observeChanges(const SerialQueue& queue, Task handler) const;

 private:
  const std::string identifier_;
  const Path path_;
  mutable std::mutex mutex_;
  Dictionary view_;
  bool wasReadable_ = false;
};

}  // namespace platform
