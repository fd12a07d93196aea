#pragma once

#include <limits>

#include "platform/files/Files.h"
#include "platform/value/Value.h"

namespace platform {

/// A settings file cannot be used as it is. The message names the file, the line or key, and what was expected:
/// "/etc/morvanesys/radio.json: Networks[0].Password: expected a text". It never shows a value, which may be secret.
struct SettingError : std::runtime_error {
  using runtime_error::runtime_error;
};

/// A value of a JSON settings file that knows where it stands. Its readers return none for a key that is absent and
/// throw `SettingError` for a value of the wrong type, so that a mistake is never taken for a default.
///
///     for (const auto& network : Setting::fromFile(path)["Networks"].elements()) {
///       network.allowOnly({"SSID", "Password"});
///       add(*network["SSID"].required().text(), network["Password"].text().value_or(""));
///     }
class Setting {
 public:
  /// Returns the JSON object in a file, or an empty object if the file is missing.
  static Setting fromFile(const Path& path);
  /// This form is for a file that grants something. It also throws if the file fails `isTrustedFile`.
  static Setting fromTrustedFile(const Path& path);
  /// Parses `text`, which the caller has read from `path`.
  static Setting fromText(const Path& path, std::string_view text);

  Setting(Path file, Value value, std::string key = {});

  const Value& value() const { return value_; }
  bool isPresent() const { return !value_.isNull(); }

  /// Returns a member of an object. The members of an absent object are absent.
  Setting operator[](std::string_view key) const;
  /// Returns the elements of a list. An absent list has none.
  std::vector<Setting> elements() const;
  /// Throws if an object has any other key, which is usually a misspelt one.
  void allowOnly(std::initializer_list<std::string_view> keys) const;
  /// Throws if the setting is absent.
  const Setting& required() const;

  std::optional<bool> boolean() const;
  std::optional<std::string> text() const;
  std::optional<Dictionary> object() const;
  template <Integer T>
  std::optional<T> integer(T lowest = std::numeric_limits<T>::min(), T highest = std::numeric_limits<T>::max()) const {
    const auto number = value_.integer<T>();
    if (!isPresent() || (number && *number >= lowest && *number <= highest)) return number;
    reject("an integer from " + std::to_string(lowest) + " to " + std::to_string(highest));
  }

  /// Throws for a rule of the caller's own: `path.reject("an absolute path")`.
  [[noreturn]] void reject(std::string_view expected) const;

 private:
  template <class T>
  const T* payload(std::string_view expected) const;
  Setting member(std::string_view key, Value value) const;

  Path file_;
  Value value_;
  std::string key_;  ///< "Networks[0].Password"; it is empty for the whole file.
};

void logIgnored(const SettingError& error);

/// Returns what `read` takes from a trusted file, for a program that can do without the file. A mistake in the file is
/// logged, and the result is then empty.
template <class Read>
std::invoke_result_t<Read, Setting> readTrustedSettings(const Path& path, Read read) {
  try {
    return read(Setting::fromTrustedFile(path));
  } catch (const SettingError& error) {
    logIgnored(error);
    return {};
  }
}

/// Returns the JSON object in a file, or an empty one if the file is missing. If the file cannot be read or holds
/// anything else, this logs why and returns none.
std::optional<Dictionary> readConfigurationFile(const Path& path);

/// Replaces the file with indented JSON that all may read. Throws `FileError`.
void writeConfigurationFile(const Path& path, const Dictionary& content);

}  // namespace platform
