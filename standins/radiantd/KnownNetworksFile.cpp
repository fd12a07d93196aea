#include "standins/radiantd/KnownNetworksFile.h"

#include "platform/system/Directories.h"
#include "platform/system/Setting.h"
#include "platform/value/JSON.h"

namespace standins::radiantd {
namespace {

Path knownNetworksPath() { return stateDirectory() / "radiantd.known-networks.json"; }

template <class T>
Value storedForm(const T& item) {
  if constexpr (Record<T>) {
    Dictionary members;
    forEachMember(item, [&](const char* name, const auto& member) { members.set(name, storedForm(member)); });
    return members;
  } else if constexpr (std::same_as<T, SSID>) {
    const auto text = stringFromData(item);
    return text ? Value{*text} : Value{item};
  } else if constexpr (isInstanceOf<T, std::vector>) {
    Array elements;
    for (const auto& element : item) elements.push_back(storedForm(element));
    return elements;
  } else if constexpr (isInstanceOf<T, std::optional>) {
    return item ? storedForm(*item) : Value{};
  } else if constexpr (std::is_enum_v<T>) {
    return rawValue(item);
  } else {
    return item;
  }
}

template <class T>
void restore(T& item, const Setting& stored) {
  if (!stored.isPresent()) return;
  if constexpr (Record<T>) {
    // The default of a profile would make a network open whose security is missing.
    if constexpr (std::same_as<T, RdNetworkProfile>) item.security = Security::unknown;
    forEachMember(item, [&](const char* name, auto& member) { restore(member, stored[name]); });
  } else if constexpr (std::same_as<T, SSID>) {
    const auto* bytes = stored.value().get<SSID>();
    item = bytes != nullptr ? *bytes : copyOf(asBytes(*stored.text()));
  } else if constexpr (isInstanceOf<T, std::vector>) {
    for (const auto& element : stored.elements()) restore(item.emplace_back(), element);
  } else if constexpr (isInstanceOf<T, std::optional>) {
    restore(item.emplace(), stored);
  } else if constexpr (std::is_enum_v<T>) {
    item = T{*stored.integer<std::underlying_type_t<T>>()};
  } else if constexpr (std::same_as<T, double>) {
    if (!stored.value().isNumber()) stored.reject("a number");
    item = *stored.value().number<double>();
  } else if constexpr (std::same_as<T, bool>) {
    item = *stored.boolean();
  } else if constexpr (std::integral<T>) {
    item = *stored.integer<T>();
  } else {
    item = *stored.text();
  }
}

}  // namespace

KnownNetworksFile KnownNetworksFile::read() {
  const auto bytes = Files::current().read(knownNetworksPath());
  try {
    KnownNetworksFile file;
    if (bytes) restore(file, Setting::fromText(knownNetworksPath(), asText(*bytes)));
    return file;
  } catch (const SettingError& error) {
    logger.logError("The known networks cannot be read and are set aside: {}", error.what());
    Files::current().rename(knownNetworksPath(), knownNetworksPath() += ".damaged");
    return {};
  }
}

std::int32_t KnownNetworksFile::write() const {
  const auto text = jsonText(storedForm(*this), JSONStyle::indented) + '\n';
  try {
    Files::current().replace(knownNetworksPath(), asBytes(text), Files::privateFile);
    return 0;
  } catch (const FileError& error) {
    return error.number;
  }
}

}  // namespace standins::radiantd
