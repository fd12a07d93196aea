#pragma once

#include <any>
#include <map>
#include <typeindex>

#include "platform/msgport/Protocol.h"
#include "platform/text/Unicode.h"

namespace platform {

/// Turns the input of a fuzz target into values of the types that msgport carries. Such values pass the codec, which
/// has a fuzz target of its own, and so every input reaches a service. Beyond its end the input counts as zeros.
///
///     Arbitrary input{{data, size}};
///     input.suggest<std::string>({"chat"});
///     while (!input.atEnd()) input.call<Calculator>(*connection);
class Arbitrary {
 public:
  explicit Arbitrary(ByteView input) : rest_{input} {}

  bool atEnd() const { return rest_.empty(); }
  /// Returns a number below `count`, which is at most 256.
  std::size_t choose(std::size_t count) { return raw<std::uint8_t>() % count; }

  /// Names the values that a service knows and a fuzzer would not guess. Three of four values of that type are then
  /// taken from them.
  template <class T>
  void suggest(std::vector<T> values) {
    suggestions_[typeid(T)] = std::move(values);
  }

  template <class T>
  T make() {
    const auto* suggested = std::any_cast<std::vector<T>>(&suggestions_[typeid(T)]);
    if (suggested != nullptr && !suggested->empty() && choose(4) < 3) return (*suggested)[choose(suggested->size())];
    T value{};
    fill(value);
    return value;
  }

  /// Makes one call of the protocol, whose answer nobody awaits.
  template <msgport::Protocol P>
  void call(auto& connection) {
    using Methods = msgport::detail::MethodsOf<P>;
    constexpr auto count = boost::mp11::mp_size<Methods>::value;
    boost::mp11::mp_with_index<count>(choose(count), [&](auto index) {
      this->call<boost::mp11::mp_at<Methods, decltype(index)>::pointer>(connection);
    });
  }
  template <auto method>
  void call(auto& connection) {
    typename msgport::detail::SignatureOf<method>::Arguments arguments;
    fill(arguments);
    std::apply([&](auto&... argument) { connection.template call<method>(std::move(argument)...); }, arguments);
  }

 private:
  /// Most numbers and lengths take one byte. From this value up, that byte announces a wider one.
  static constexpr std::uint8_t firstEscape = 0xF0;
  static constexpr std::size_t longestUsualBytes = 40, longestList = 3;

  ByteView take(std::size_t count) {
    count = std::min(count, rest_.size());
    return std::exchange(rest_, rest_.subspan(count)).first(count);
  }
  template <class T>
  T raw() {
    T value{};
    copyPrefix(mutableBytesOf(value), take(sizeof value));
    return value;
  }

  void fill(bool& value) { value = choose(2) == 1; }
  void fill(std::string& text) { text = repairedUTF8(asText(make<ByteString>())); }
  void fill(crypto::SecretBytes& secret) { secret = crypto::SecretBytes{ByteView{make<ByteString>()}}; }
  void fill(std::monostate&) {}
  void fill(ByteString& bytes) {
    const auto length = raw<std::uint8_t>();
    bytes = copyOf(take(length % (longestUsualBytes + 1)));
    if (length >= firstEscape) bytes.resize(raw<std::uint16_t>(), 'a');
  }
  template <std::size_t count>
  void fill(std::array<std::uint8_t, count>& bytes) {
    copyPrefix(bytes, take(count));
  }
  template <msgport::WireNumber T>
  void fill(T& number) {
    const auto first = raw<std::uint8_t>();
    number = first < firstEscape ? static_cast<T>(first) : raw<T>();
  }
  /// An enumeration mostly has one to five bits, as its named cases do.
  template <class E>
    requires std::is_enum_v<E>
  void fill(E& value) {
    const auto first = raw<std::uint8_t>();
    value = first < firstEscape ? static_cast<E>(first % (2 << choose(5))) : raw<E>();
  }
  template <class T>
  void fill(std::vector<T>& list) {
    list.clear();
    for (auto left = choose(longestList + 1); left > 0; --left) list.push_back(make<T>());
  }
  template <class T>
  void fill(std::optional<T>& value) {
    value = make<bool>() ? std::optional<T>{make<T>()} : std::nullopt;
  }
  template <class... T>
  void fill(std::variant<T...>& choice) {
    boost::mp11::mp_with_index<sizeof...(T)>(choose(sizeof...(T)),
                                             [&](auto index) { this->fill(choice.template emplace<index>()); });
  }
  void fill(msgport::TupleLike auto& values) {
    std::apply([&](auto&... value) { (this->assign(value), ...); }, values);
  }
  void fill(Record auto& record) {
    forEachMember(record, [&](const char*, auto& member) { this->assign(member); });
  }

  template <class T>
  void assign(T& value) {
    if constexpr (!isInstanceOf<T, msgport::Reply>) value = make<T>();
  }

  ByteView rest_;
  std::map<std::type_index, std::any> suggestions_;
};

}  // namespace platform
