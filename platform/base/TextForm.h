#pragma once

#include <string>
#include <typeinfo>

#include <fmt/ranges.h>

#include "platform/base/Bytes.h"
#include "platform/base/Enumeration.h"
#include "platform/base/Record.h"

namespace platform {

/// A type that holds keys says `static constexpr bool isSecret = true`. It then has no text form: formatting it does
/// not compile, and the text of anything around it shows "<hidden>" in its place.
template <class T>
concept Secret = T::isSecret;

template <class T>
concept SelfDescribing = requires(const T& value) { value.description(); };

template <class T>
concept Sequence = isInstanceOf<T, std::vector> || isArray<T>;

/// The types that `fmt` formats through `textOf`.
template <class T>
concept HasTextForm = !Secret<T> && (SelfDescribing<T> || Enumeration<T> || Record<T> || Sequence<T> ||
                                     isInstanceOf<T, std::optional> || isInstanceOf<T, std::variant>);

/// Returns the name of a type without its namespaces and enclosing types.
std::string shortTypeName(const std::type_info& type);

/// Returns the text of any value: its own `description()`, the text of a case, "Type(label: value, ...)" for a record,
/// hexadecimal digits for bytes, "[a, b]" for other lists, "none" for an absent value, or the payload of a variant.
template <class T>
std::string textOf(const T& value) {
  if constexpr (Secret<T>) {
    return "<hidden>";
  } else if constexpr (SelfDescribing<T>) {
    return std::string{value.description()};
  } else if constexpr (Enumeration<T>) {
    return std::string{caseText(value)};
  } else if constexpr (std::is_enum_v<T>) {
    return fmt::to_string(rawValue(value));
  } else if constexpr (Record<T>) {
    std::vector<std::string> members;
    forEachMember(value,
                  [&](const char* name, const auto& member) { members.push_back(name + (": " + textOf(member))); });
    return fmt::format("{}({})", shortTypeName(typeid(T)), fmt::join(members, ", "));
  } else if constexpr (isInstanceOf<T, std::optional>) {
    return value ? textOf(*value) : "none";
  } else if constexpr (isInstanceOf<T, std::variant>) {
    return std::visit([](const auto& payload) { return textOf(payload); }, value);
  } else if constexpr (std::is_convertible_v<const T&, ByteView>) {
    return hexString(value);
  } else if constexpr (requires { value.first, value.second; }) {
    return textOf(value.first) + ": " + textOf(value.second);
  } else if constexpr (Sequence<T> || fmt::is_range<T, char>::value) {
    std::vector<std::string> elements;
    for (const auto& element : value) elements.push_back(textOf(element));
    return fmt::format("[{}]", fmt::join(elements, ", "));
  } else if constexpr (fmt::is_formattable<T>::value) {
    return fmt::to_string(value);
  } else {
    return shortTypeName(typeid(T));
  }
}

}  // namespace platform

/// Otherwise `fmt` would format lists in a form of its own, and also keys and their bytes.
template <class T>
  requires platform::HasTextForm<T> || platform::Secret<T> || std::is_convertible_v<const T&, platform::ByteView>
struct fmt::is_range<T, char> : std::false_type {};

template <platform::HasTextForm T>
struct fmt::formatter<T, char> : fmt::formatter<std::string_view> {
  auto format(const T& value, fmt::format_context& context) const {
    return fmt::formatter<std::string_view>::format(platform::textOf(value), context);
  }
};
