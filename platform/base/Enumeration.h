#pragma once

#include <array>
#include <optional>
#include <span>
#include <string_view>
#include <type_traits>
#include <utility>

#include <boost/describe/enum.hpp>
#include <boost/describe/enumerators.hpp>

namespace platform {

/// An enumeration lists its cases in one of two ways. If the text of each case is its name, use BOOST_DESCRIBE_ENUM.
/// Otherwise write a table, and a function `cases` beside the enumeration that returns it:
///
///     inline constexpr Case<Role> roleCases[] = {{Role::master, "Master"}, {Role::nonMaster, "Non-Master"}};
///     constexpr auto& cases(Role) { return roleCases; }
template <class E>
struct Case {
  E value;
  std::string_view text;
};

template <class E>
concept HasCaseTable = std::is_enum_v<E> && requires(E value) { cases(value); };

template <class E>
concept Enumeration = HasCaseTable<E> || boost::describe::has_describe_enumerators<E>::value;

namespace detail {
template <class E, template <class...> class List, class... Described>
constexpr auto tableOf(List<Described...>) {
  return std::array{Case<E>{Described::value, Described::name}...};
}
template <class E>
inline constexpr auto describedCases = tableOf<E>(boost::describe::describe_enumerators<E>{});
}  // namespace detail

template <Enumeration E>
constexpr std::span<const Case<E>> allCases() {
  if constexpr (HasCaseTable<E>) {
    return cases(E{});
  } else {
    return detail::describedCases<E>;
  }
}

template <class E>
  requires std::is_enum_v<E>
constexpr auto rawValue(E value) {
  return static_cast<std::underlying_type_t<E>>(value);
}

template <Enumeration E, std::integral Raw>
constexpr std::optional<E> fromRaw(Raw raw) {
  for (const auto& known : allCases<E>()) {
    if (std::cmp_equal(rawValue(known.value), raw)) return known.value;
  }
  return std::nullopt;
}

template <Enumeration E>
constexpr std::optional<E> fromText(std::string_view text) {
  for (const auto& known : allCases<E>()) {
    if (known.text == text) return known.value;
  }
  return std::nullopt;
}

template <Enumeration E>
constexpr std::string_view caseText(E value, std::string_view fallback = "Unknown") {
  for (const auto& known : allCases<E>()) {
    if (known.value == value) return known.text;
  }
  return fallback;
}

}  // namespace platform
