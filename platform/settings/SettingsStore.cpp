/*
 * Keeps a view of one JSON file in memory and moves it from and to the disk on request.
 * `synchronize` replaces the view, `get`, `set` and `remove` touch nothing else, and `commit`
 * writes it back whole. The mutex orders the threads of one session, while the token from `lock`
 * keeps sessions apart. `commit` does not take that lock itself, so the caller must hold it from
 * `synchronize` to `commit`.
 */
#include "platform/settings/SettingsStore.h"

#include "platform/log/LogHandle.h"
#include "platform/notices/Notices.h"
#include "platform/system/Setting.h"

namespace platform {
namespace {

constexpr LogHandle logger{"morvanesys.platform", "settings"};

}  // namespace

SettingsStore::SettingsStore(std::string identifier, const Path& directory)
    : identifier_{std::move(identifier)}, path_{directory / (identifier_ + ".json")} {
  synchronize();
}

Files::Token SettingsStore::lock() const {
  try {
    // The name holds only the identifier, so stores of the same identifier in different
    // directories share one lock.
    return Files::current().lock(lockDirectory() / "settings" / (identifier_ + ".lock"));
  } catch (const FileError& error) {
    logger.logError("Failed to lock {}", error.what());
    return nullptr;
  }
}

bool SettingsStore::synchronize() {
  const std::lock_guard guard{mutex_};
  const auto stored = readConfigurationFile(path_);
  view_ = stored.value_or(Dictionary{});
  // Remembered for `commit`. A missing file counts as read, which lets the first commit create it.
  wasReadable_ = stored.has_value();
  return wasReadable_;
}

Value SettingsStore::get(std::string_view key) const {
  const std::lock_guard guard{mutex_};
  return view_[key];
}

void SettingsStore::set(std::string_view key, Value value) {
  const std::lock_guard guard{mutex_};
  view_.set(key, std::move(value));
}

void SettingsStore::remove(std::string_view key) {
  const std::lock_guard guard{mutex_};
  view_.remove(key);
}

bool SettingsStore::commit() {
  const std::lock_guard guard{mutex_};
  // The view is empty after a failed read, so writing it would wipe out a file that may only have
  // a typing error. A later `synchronize` that succeeds lifts the refusal.
  if (!wasReadable_) {
    logger.logError("Not replacing {}, which could not be read", path_.string());
    return false;
  }
  try {
    writeConfigurationFile(path_, view_);
    return true;
  } catch (const FileError& error) {
    logger.logError("Failed to write {}", error.what());
    return false;
  }
}

bool SettingsStore::apply() const { return postNotice(appliedNotice()) == NoticeStatus::success; }

Files::Token SettingsStore::observeChanges(const SerialQueue& queue, Task handler) const {
  try {
    return Files::current().watch(path_, queue, std::move(handler));
  } catch (const FileError& error) {
    logger.log("Changes will go unnoticed in {}", error.what());
    return nullptr;
  }
}

}  // namespace platform
