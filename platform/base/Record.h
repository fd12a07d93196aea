#pragma once

#include <array>
#include <optional>
#include <variant>
#include <vector>

#include <boost/describe/bases.hpp>
#include <boost/describe/class.hpp>
#include <boost/describe/members.hpp>
#include <boost/mp11/list.hpp>
#include <boost/pfr/tuple_size.hpp>

namespace platform {

/// A plain struct whose members BOOST_DESCRIBE_STRUCT lists. Text form, codecs and `boost::hash` all walk that list.
template <class T>
concept Record = boost::describe::has_describe_members<T>::value;

namespace detail {
template <class T, class Visit, template <class...> class List, class... Member>
constexpr void visitMembers([[maybe_unused]] T& record, [[maybe_unused]] Visit& visit, List<Member...>) {
  (visit(Member::name, record.*Member::pointer), ...);
}

/// Members cannot be counted in a class that has bases or constructors, so such a record passes.
template <class T>
constexpr bool describesAllMembers() {
  using namespace boost::describe;
  if constexpr (std::is_aggregate_v<T> && boost::mp11::mp_empty<describe_bases<T, mod_any_access>>::value) {
    return boost::mp11::mp_size<describe_members<T, mod_any_access>>::value == boost::pfr::tuple_size_v<T>;
  } else {
    return true;
  }
}
}  // namespace detail

/// Calls `visit(name, member)` for each member in order, those of described bases first.
template <class T, class Visit>
constexpr void forEachMember(T& record, Visit visit) {
  using namespace boost::describe;
  static_assert(detail::describesAllMembers<std::remove_const_t<T>>(),
                "BOOST_DESCRIBE_STRUCT leaves out a member, which would not be sent, shown or compared");
  using Members = describe_members<std::remove_const_t<T>, mod_public | mod_inherited>;
  detail::visitMembers(record, visit, Members{});
}

template <class T, template <class...> class Template>
inline constexpr bool isInstanceOf = false;
template <template <class...> class Template, class... Argument>
inline constexpr bool isInstanceOf<Template<Argument...>, Template> = true;

template <class T>
inline constexpr bool isArray = false;
template <class T, std::size_t count>
inline constexpr bool isArray<std::array<T, count>> = true;

/// Combines several lambdas into one visitor of a variant.
template <class... Function>
struct Overloaded : Function... {
  using Function::operator()...;
};
template <class... Function>
Overloaded(Function...) -> Overloaded<Function...>;

}  // namespace platform
