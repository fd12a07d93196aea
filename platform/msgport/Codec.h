#pragma once

#include <stdexcept>
#include <tuple>

#include <boost/mp11/algorithm.hpp>

#include "platform/base/Bytes.h"
#include "platform/base/Record.h"
#include "platform/crypto/SecretBytes.h"
#include "platform/value/Value.h"

/// The form in which values cross a connection. Each starts with a byte that tells its kind, so that a value of
/// another type is refused and not misread. An enumeration is its integer, which need not have a name; a record is
/// its described members in order.
namespace platform::msgport {

/// The peer sent what cannot be read.
struct Malformed : std::runtime_error {
  using runtime_error::runtime_error;
};

enum class Kind : std::uint8_t {
  boolean,
  unsigned8,
  unsigned16,
  unsigned32,
  unsigned64,
  signed8,
  signed16,
  signed32,
  signed64,
  float64,
  text,      ///< A length and UTF-8.
  bytes,     ///< A length and the bytes.
  list,      ///< A count and the elements.
  optional,  ///< A count, 0 or 1, and the value.
  choice,    ///< The index of a variant and its payload.
  object,    ///< A length and the archive of a `Value`.
};

template <class T>
consteval Kind kindOfNumber() {
  if (std::is_same_v<T, double>) return Kind::float64;
  const auto narrowest = std::is_signed_v<T> ? Kind::signed8 : Kind::unsigned8;
  return static_cast<Kind>(static_cast<int>(narrowest) + std::countr_zero(sizeof(T)));
}

template <class T>
concept WireNumber = Integer<T> || std::same_as<T, double>;
template <class T>
concept TupleLike = isInstanceOf<T, std::tuple> || isInstanceOf<T, std::pair>;

/// Writes values into a buffer that is wiped when it is released, because a message may hold keys.
class Encoder {
 public:
  void write(std::same_as<bool> auto value) { counted(Kind::boolean, value ? 1 : 0); }
  void write(const std::string& text) { sized(Kind::text, asBytes(text)); }
  void write(const ByteString& bytes) { sized(Kind::bytes, bytes); }
  void write(const crypto::SecretBytes& secret) { sized(Kind::bytes, secret.bytes()); }
  void write(const Value& value);
  void write(const Dictionary& dictionary) { write(Value{dictionary}); }
  void write(std::monostate) {}

  template <std::size_t count>
  void write(const std::array<std::uint8_t, count>& bytes) {
    sized(Kind::bytes, bytes);
  }
  template <WireNumber T>
  void write(T number) {
    bytes_.append(bytesOf(kindOfNumber<T>()));
    bytes_.append(bytesOf(number));
  }
  template <class E>
    requires std::is_enum_v<E>
  void write(E value) {
    write(static_cast<std::underlying_type_t<E>>(value));
  }
  template <class T>
  void write(const std::vector<T>& list) {
    counted(Kind::list, list.size());
    for (const auto& element : list) write(element);
  }
  template <class T>
  void write(const std::optional<T>& value) {
    counted(Kind::optional, value ? 1 : 0);
    if (value) write(*value);
  }
  template <class... T>
  void write(const std::variant<T...>& choice) {
    counted(Kind::choice, choice.index());
    std::visit([&](const auto& payload) { this->write(payload); }, choice);
  }
  void write(const TupleLike auto& values) {
    std::apply([&](const auto&... value) { (write(value), ...); }, values);
  }
  void write(const Record auto& record) {
    forEachMember(record, [&](const char*, const auto& member) { this->write(member); });
  }

  ByteView bytes() const { return bytes_.bytes(); }

 private:
  void counted(Kind kind, std::size_t count);
  void sized(Kind kind, ByteView bytes);

  crypto::SecretBytes bytes_;
};

/// Reads values, and throws `Malformed` if it cannot. A count or a length allocates nothing before its bytes are found.
class Decoder {
 public:
  explicit Decoder(ByteView bytes) : rest_{bytes} {}

  template <class T>
  T read() {
    T value{};
    into(value);
    return value;
  }

  /// Reads a value after which the message must end.
  template <class T>
  T readLast() {
    auto value = read<T>();
    expectEnd();
    return value;
  }

  void expectEnd() const;
  ByteView rest() const { return rest_; }

 private:
  void into(bool& value) { value = counted(Kind::boolean, 1) == 1; }
  void into(std::string& text);
  void into(ByteString& bytes) { bytes = copyOf(sized(Kind::bytes)); }
  void into(crypto::SecretBytes& secret) { secret = crypto::SecretBytes{sized(Kind::bytes)}; }
  void into(Value& value);
  void into(Dictionary& dictionary);
  void into(std::monostate&) {}

  template <std::size_t count>
  void into(std::array<std::uint8_t, count>& bytes) {
    const auto found = sized(Kind::bytes);
    if (found.size() != count) throw Malformed{"bytes of a fixed size have another"};
    copyPrefix(bytes, found);
  }
  template <WireNumber T>
  void into(T& number) {
    expect(kindOfNumber<T>());
    copyPrefix(mutableBytesOf(number), take(sizeof number));
  }
  template <class E>
    requires std::is_enum_v<E>
  void into(E& value) {
    value = static_cast<E>(read<std::underlying_type_t<E>>());
  }
  template <class T>
  void into(std::vector<T>& list) {
    // A record can contain itself only through a list, so limiting the depth of lists protects the stack.
    if (++listDepth_ > Value::deepestNesting) throw Malformed{"lists are nested too deeply"};
    for (auto left = counted(Kind::list, rest_.size()); left > 0; --left) list.push_back(read<T>());
    --listDepth_;
  }
  template <class T>
  void into(std::optional<T>& value) {
    value = counted(Kind::optional, 1) == 1 ? std::optional<T>{read<T>()} : std::nullopt;
  }
  template <class... T>
  void into(std::variant<T...>& choice) {
    boost::mp11::mp_with_index<sizeof...(T)>(counted(Kind::choice, sizeof...(T) - 1),
                                             [&](auto index) { this->into(choice.template emplace<index>()); });
  }
  void into(TupleLike auto& values) {
    std::apply([&](auto&... value) { (into(value), ...); }, values);
  }
  void into(Record auto& record) {
    forEachMember(record, [&]<class T>(const char*, T& member) { member = read<T>(); });
  }

  ByteView take(std::size_t count);
  void expect(Kind kind);
  std::size_t counted(Kind kind, std::size_t largest);
  ByteView sized(Kind kind) { return take(counted(kind, rest_.size())); }

  ByteView rest_;
  std::size_t listDepth_ = 0;
};

/// Returns a plain copy, which is not wiped. Use an `Encoder` for values that may hold keys.
template <class T>
ByteString encode(const T& value) {
  Encoder encoder;
  encoder.write(value);
  return copyOf(encoder.bytes());
}

template <class T>
T decode(ByteView bytes) {
  return Decoder{bytes}.readLast<T>();
}

}  // namespace platform::msgport
