#pragma once

#include <memory>
#include <mutex>

#include "platform/value/Value.h"

namespace peerlink {

using PreferencesName = std::string_view;

/// Stores the values of preferences. A storage does not check types: each `Preference` checks what it reads.
class PreferencesStorage {
 public:
  virtual ~PreferencesStorage() = default;

  /// Null when there is none.
  virtual platform::Value value(PreferencesName name) = 0;
  virtual void setValue(PreferencesName name, const platform::Value& value) = 0;
  virtual void removeValue(PreferencesName name) = 0;
};

class InMemoryPreferenceStorage final : public PreferencesStorage {
 public:
  explicit InMemoryPreferenceStorage(platform::Dictionary storage = {}) : storage_{std::move(storage)} {}

  platform::Value value(PreferencesName name) override { return storage_[name]; }
  void setValue(PreferencesName name, const platform::Value& value) override { storage_.set(name, value); }
  void removeValue(PreferencesName name) override { storage_.remove(name); }

 private:
  platform::Dictionary storage_;
};

/// Reads each key once from the underlying storage and caches the answer, even "none". The cache is never cleared, so a
/// later change by another process takes effect at the daemon's next start.
class CachedPreferenceStorage final : public PreferencesStorage {
 public:
  explicit CachedPreferenceStorage(std::shared_ptr<PreferencesStorage> underlying)
      : underlyingStorage_{std::move(underlying)} {}

  platform::Value value(PreferencesName name) override;
  void setValue(PreferencesName name, const platform::Value& value) override;
  void removeValue(PreferencesName name) override;

 private:
  platform::Dictionary cache_;
  const std::shared_ptr<PreferencesStorage> underlyingStorage_;
};

/// Lets the three main queues share the underlying storage.
class LockedPreferencesStorage final : public PreferencesStorage {
 public:
  explicit LockedPreferencesStorage(std::shared_ptr<PreferencesStorage> underlying)
      : underlyingStorage_{std::move(underlying)} {}

  platform::Value value(PreferencesName name) override;
  void setValue(PreferencesName name, const platform::Value& value) override;
  void removeValue(PreferencesName name) override;

 private:
  std::mutex mutex_;
  const std::shared_ptr<PreferencesStorage> underlyingStorage_;
};

}  // namespace peerlink
