#pragma once

#include <atomic>
#include <functional>

#include "platform/queue/SerialQueue.h"
#include "platform/value/Value.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// Settings that follow keys of the daemon's user defaults. The group and its settings are members of one object, which
/// lives as long as the process.
class PreferenceGroup {
 public:
  /// Changes arrive on `queue`, where `didChange` is called after each.
  explicit PreferenceGroup(SerialQueue queue, std::function<void()> didChange = [] {});
  PreferenceGroup(const PreferenceGroup&) = delete;

  /// Sets each setting whose key holds a number or a Boolean in `values`.
  void take(const Dictionary& values) const;
  void takeDefaults() const { take(defaults_); }

 private:
  template <class T>
  friend class Preference;
  /// Stores a number, and gives the stored value as the log shows it.
  using Store = std::function<std::string(std::uint64_t bits)>;

  void add(std::string_view key, Value defaultValue, Store store);

  const SerialQueue queue_;
  const std::function<void()> didChange_;
  Dictionary defaults_;
  std::map<std::string_view, Store> stores_;
  std::vector<std::shared_ptr<void>> observations_;
};

/// One switch or number, which any thread may read. A stored value of another kind leaves it as it was.
template <class T>
class Preference {
 public:
  Preference(PreferenceGroup& group, std::string_view key, T defaultValue) : value_{defaultValue} {
    group.add(key, defaultValue, [this](std::uint64_t bits) -> std::string {
      const T value = value_ = static_cast<T>(bits);
      if constexpr (std::same_as<T, bool>) {
        return value ? "YES" : "NO";
      } else {
        return std::to_string(value);
      }
    });
  }

  T operator()() const { return value_; }

 private:
  std::atomic<T> value_;
};

}  // namespace radiostatd
