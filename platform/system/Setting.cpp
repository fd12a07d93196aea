/*
 * Reads JSON settings so that each value carries its file and its key path, from which `reject`
 * builds every complaint. A file is parsed into a `Setting` for the whole object, and `operator[]`
 * and `elements` derive further ones with longer paths. The typed readers go through `payload`,
 * which separates an absent value from one of the wrong type. The free functions below log the
 * error instead of throwing it.
 */
#include "platform/system/Setting.h"

#include "platform/log/LogHandle.h"
#include "platform/system/Directories.h"
#include "platform/value/JSON.h"

namespace platform {

Setting::Setting(Path file, Value value, std::string key)
    : file_{std::move(file)}, value_(std::move(value)), key_{std::move(key)} {}

Setting Setting::fromFile(const Path& path) {
  try {
    const auto text = Files::current().read(path);
    return text ? fromText(path, asText(*text)) : Setting{path, Dictionary{}};
  } catch (const FileError& error) {
    // Callers then have a single type of error to catch, for a file that cannot be read as for one
    // with a mistake.
    throw SettingError{error.what()};
  }
}

Setting Setting::fromTrustedFile(const Path& path) {
  auto file = fromFile(path);
  // A missing file fails `isTrustedFile` too, but it reads as an empty object, which has nothing
  // to grant. It passes without the check.
  if (file.value() != Dictionary{} && !isTrustedFile(path)) {
    throw SettingError{path.string() + ": another user can write it"};
  }
  return file;
}

Setting Setting::fromText(const Path& path, std::string_view text) {
  std::string error;
  auto value = parseJSON(text, &error);
  if (!value) throw SettingError{fmt::format("{}: {}", path.string(), error)};
  Setting file{path, *std::move(value)};
  // `object()` throws for a list or a number by itself. This line catches a file that holds just
  // null, which counts as absent.
  if (!file.object()) file.reject("an object");
  return file;
}

template <class T>
const T* Setting::payload(std::string_view expected) const {
  // Returns null only for an absent value, so callers need no check of their own for a wrong type.
  if (isPresent() && value_.get<T>() == nullptr) reject(expected);
  return value_.get<T>();
}

Setting Setting::member(std::string_view key, Value value) const {
  // "Password" below "Networks[0]" becomes "Networks[0].Password". At the top, where the path is
  // empty, the dot is left out.
  return {file_, std::move(value), fmt::format("{}{}{}", key_, key_.empty() ? "" : ".", key)};
}

Setting Setting::operator[](std::string_view key) const {
  const auto* members = payload<Dictionary>("an object");
  return member(key, members != nullptr ? (*members)[key] : Value{});
}

std::vector<Setting> Setting::elements() const {
  std::vector<Setting> elements;
  if (const auto* list = payload<Array>("a list")) {
    // The size before the insertion is the index of the new element: the first one becomes
    // "Networks[0]".
    for (const auto& value : *list) elements.emplace_back(file_, value, fmt::format("{}[{}]", key_, elements.size()));
  }
  return elements;
}

void Setting::allowOnly(std::initializer_list<std::string_view> keys) const {
  for (const auto& [key, value] : object().value_or(Dictionary{})) {
    if (std::ranges::count(keys, key.description()) == 0) {
      // The complaint goes through the unknown member, so that it names that key and not the
      // object around it.
      member(key.description(), value).reject(fmt::format("one of the keys {}", fmt::join(keys, ", ")));
    }
  }
}

const Setting& Setting::required() const {
  if (!isPresent()) reject("a value");
  return *this;
}

std::optional<bool> Setting::boolean() const {
  return payload<bool>("true or false") != nullptr ? value_.as<bool>() : std::nullopt;
}

std::optional<std::string> Setting::text() const {
  return payload<std::string>("a text") != nullptr ? value_.as<std::string>() : std::nullopt;
}

std::optional<Dictionary> Setting::object() const {
  return payload<Dictionary>("an object") != nullptr ? value_.as<Dictionary>() : std::nullopt;
}

void Setting::reject(std::string_view expected) const {
  // The message leaves out the value, which may be a password.
  throw SettingError{fmt::format("{}: {}{}expected {}", file_.string(), key_, key_.empty() ? "" : ": ", expected)};
}

void logIgnored(const SettingError& error) {
  LogHandle{"morvanesys.platform", "configuration"}.logError("Ignoring {}", error.what());
}

std::optional<Dictionary> readConfigurationFile(const Path& path) {
  try {
    return Setting::fromFile(path).object();
  } catch (const SettingError& error) {
    logIgnored(error);
    return std::nullopt;
  }
}

void writeConfigurationFile(const Path& path, const Dictionary& content) {
  Files::current().replace(path, asBytes(jsonText(content, JSONStyle::indented) + '\n'));
}

}  // namespace platform
