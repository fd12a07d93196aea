/*
 * Implements the caching and the locking storage, which both pass calls on to the storage below
 * them. The cache has no lock of its own, so it needs the locked storage above it when several
 * queues use it.
 */
#include "PeerFabric/Preferences/PreferencesStorage.h"

namespace peerlink {

using platform::Value;

Value CachedPreferenceStorage::value(PreferencesName name) {
  // Tests for the key, not for a null value, so an absent preference is also looked up just once.
  if (!cache_.contains(name)) cache_.set(name, underlyingStorage_->value(name));
  return cache_[name];
}

void CachedPreferenceStorage::setValue(PreferencesName name, const Value& value) {
  cache_.set(name, value);
  underlyingStorage_->setValue(name, value);
}

void CachedPreferenceStorage::removeValue(PreferencesName name) {
  // Stores null instead of dropping the entry, or the next read would ask the underlying storage
  // again.
  cache_.set(name, Value{});
  underlyingStorage_->removeValue(name);
}

Value LockedPreferencesStorage::value(PreferencesName name) {
  const std::lock_guard lock{mutex_};
  return underlyingStorage_->value(name);
}

void LockedPreferencesStorage::setValue(PreferencesName name, const Value& value) {
  const std::lock_guard lock{mutex_};
  underlyingStorage_->setValue(name, value);
}

void LockedPreferencesStorage::removeValue(PreferencesName name) {
  const std::lock_guard lock{mutex_};
  underlyingStorage_->removeValue(name);
}

}  // namespace peerlink
