#pragma once

#include <functional>

#include "platform/settings/SettingsStore.h"

namespace platform {

/// The settings of one program: what is stored in the file <domain>.json of the state directory, over the defaults
/// that the program registers. Changes by other processes, or by hand, arrive by themselves. Any thread may call.
class UserDefaults {
 public:
  using Observer = std::function<void(const Value&)>;
  using Observation = std::shared_ptr<void>;

  explicit UserDefaults(std::string domain);

  /// Adds values that count where nothing is stored. They are never written.
  void registerDefaults(const Dictionary& defaults);

  /// The stored value, else the registered one, else null.
  Value get(std::string_view key) const;
  /// The same if it is a `T`. A value of another type counts as absent, and is logged once until it changes.
  template <class T>
  std::optional<T> get(std::string_view key) const {
    const auto value = get(key);
    if (!value.isNull() && value.get<T>() == nullptr) logWrongType(key, value);
    return value.as<T>();
  }
  /// Writes the file at once; a null value removes the key. Returns false if the file could not be written. The value
  /// then counts in this program all the same, and is written with the next one.
  bool set(std::string_view key, Value value);

  /// Calls `observer` with the value of `key` before it returns, and then on `queue` after each change, until the
  /// observation is released on `queue`.
  [[nodiscard]] Observation observe(std::string key, const SerialQueue& queue, Observer observer);

 private:
  struct Watcher;
  struct State;

  void logWrongType(std::string_view key, const Value& value) const;

  const std::shared_ptr<State> state_;
  const Files::Token fileWatch_;
};

}  // namespace platform
