#pragma once

#include <tuple>

#include <boost/mp11/algorithm.hpp>

#include "platform/msgport/Codec.h"
#include "platform/msgport/Reply.h"

namespace platform::msgport {

/// The calls that an object takes over a connection: an abstract class with a name, whose methods are described.
/// They return nothing; one that has a result takes a `Reply` last. Both sides work from this one declaration.
///
///     struct Calculator {
///       static constexpr std::string_view protocolName = "Calculator";
///       virtual ~Calculator() = default;
///       virtual void add(int left, int right, Reply<int> reply) = 0;
///     };
///     BOOST_DESCRIBE_STRUCT(Calculator, (), (add))
template <class P>
concept Protocol = std::convertible_to<decltype(P::protocolName), std::string_view>;

namespace detail {

template <Protocol P>
using MethodsOf = boost::describe::describe_members<P, boost::describe::mod_public | boost::describe::mod_function>;

/// Pointers to virtual functions cannot be compared while compiling, but types made of them can.
template <auto method>
struct MethodTag {};

template <class Pointer>
struct Signature;

template <class P, class... Parameter>
struct Signature<void (P::*)(Parameter...)> {
  using Owner = P;
  /// The parameters as the caller holds them, the reply included.
  using Arguments = std::tuple<std::remove_cvref_t<Parameter>...>;
  static constexpr bool hasReply = (isInstanceOf<Parameter, Reply> || ...);
  /// The parameters that travel.
  using Values = boost::mp11::mp_take_c<Arguments, sizeof...(Parameter) - (hasReply ? 1 : 0)>;
};

template <auto method>
using SignatureOf = Signature<std::remove_const_t<decltype(method)>>;

template <auto method>
using ResultOf = boost::mp11::mp_front<boost::mp11::mp_back<typename SignatureOf<method>::Arguments>>;

template <auto method>
consteval std::string_view nameOf() {
  constexpr auto name = [] {
    std::string_view found;
    boost::mp11::mp_for_each<MethodsOf<typename SignatureOf<method>::Owner>>([&](auto known) {
      if (std::is_same_v<MethodTag<decltype(known)::pointer>, MethodTag<method>>) found = known.name;
    });
    return found;
  }();
  static_assert(!name.empty(), "BOOST_DESCRIBE_STRUCT of the protocol does not list this method");
  return name;
}

}  // namespace detail

/// An object, kept alive, together with the protocol under which a connection offers it to its peer.
class ExportedObject {
 public:
  ExportedObject() = default;  ///< An empty object takes no calls.

  template <Protocol P>
  static ExportedObject as(std::shared_ptr<std::type_identity_t<P>> object) {
    ExportedObject exported;
    exported.protocolName_ = P::protocolName;
    exported.object_ = std::move(object);
    exported.dispatch_ = &dispatch<P>;
    return exported;
  }

  std::string_view protocolName() const { return protocolName_; }
  explicit operator bool() const { return object_ != nullptr; }

  /// Decodes the arguments and calls the method, which takes `reply` over for its encoded result. Throws `Malformed`.
  void call(std::string_view method, Decoder& arguments, Reply<Encoder>& reply) const {
    dispatch_(object_.get(), method, arguments, reply);
  }

 private:
  template <Protocol P>
  static void dispatch(void* object, std::string_view method, Decoder& arguments, Reply<Encoder>& reply) {
    bool isKnown = false;
    boost::mp11::mp_for_each<detail::MethodsOf<P>>([&](auto known) {
      if (method != known.name) return;
      isKnown = true;
      invoke<decltype(known)::pointer>(*static_cast<P*>(object), arguments, reply);
    });
    if (!isKnown) throw Malformed{std::string{P::protocolName} + " has no such call"};
  }

  template <auto method, class P>
  static void invoke(P& object, Decoder& arguments, Reply<Encoder>& reply) {
    auto values = arguments.readLast<typename detail::SignatureOf<method>::Values>();
    std::apply(
        [&](auto&... value) {
          if constexpr (detail::SignatureOf<method>::hasReply) {
            (object.*method)(std::move(value)..., encoding<detail::ResultOf<method>>(std::move(reply)));
          } else {
            (object.*method)(std::move(value)...);
          }
        },
        values);
  }

  template <class Result>
  static Reply<Result> encoding(Reply<Encoder> reply) {
    return [reply = std::move(reply)](Answer<Result> answer) mutable {
      const auto* result = std::get_if<Result>(&answer);
      if (result == nullptr) return;
      Encoder encoded;
      encoded.write(*result);
      reply(std::move(encoded));
    };
  }

  std::string_view protocolName_;
  std::shared_ptr<void> object_;
  void (*dispatch_)(void*, std::string_view, Decoder&, Reply<Encoder>&) = nullptr;
};

}  // namespace platform::msgport
