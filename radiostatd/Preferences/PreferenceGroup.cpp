/*
 * Ties user-defaults keys to numeric settings. A key that is added gets a default, a store
 * function and an observer; a value that is taken or observed passes through storeNumber to that
 * function, and didChange_ follows.
 */
#include "radiostatd/Preferences/PreferenceGroup.h"

#include "platform/settings/UserDefaults.h"

namespace radiostatd {
namespace {

void storeNumber(std::string_view key, const Value& value, const auto& store) {
  const auto* flag = value.get<bool>();
  const auto bits = flag ? std::optional<std::uint64_t>{*flag} : value.number<std::uint64_t>();
  if (bits) logger.log("{} Preference is {}", key, store(*bits));
}

}  // namespace

PreferenceGroup::PreferenceGroup(SerialQueue queue, std::function<void()> didChange)
    : queue_{std::move(queue)}, didChange_{std::move(didChange)} {}

void PreferenceGroup::take(const Dictionary& values) const {
  for (const auto& [key, store] : stores_) storeNumber(key, values[key], store);
  // Called once for the whole dictionary, after the last store.
  didChange_();
}

void PreferenceGroup::add(std::string_view key, Value defaultValue, Store store) {
  defaults_.set(key, defaultValue);
  // The map and the observer hold a view of the key, so its text must outlive the group.
  stores_.emplace(key, store);
  auto& userDefaults = standardUserDefaults();
  userDefaults.registerDefaults({{key, defaultValue}});
  observations_.push_back(userDefaults.observe(std::string{key}, queue_, [this, key, store](const Value& value) {
    storeNumber(key, value, store);
    didChange_();
  }));
}

}  // namespace radiostatd
