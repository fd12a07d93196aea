#pragma once

#include <concepts>
#include <iosfwd>
#include <map>
#include <utility>
#include <variant>

#include "platform/base/Bytes.h"
#include "platform/value/ErrorObject.h"
#include "platform/value/UUID.h"

namespace platform {

class Value;
using Array = std::vector<Value>;

template <class T>
concept Integer = std::integral<T> && !std::same_as<T, bool>;
template <class T>
concept Number = Integer<T> || std::floating_point<T>;

struct Date {
  double referenceTime = 0;  ///< Seconds since 2001-01-01 UTC.

  /// Parses the format of `description()`.
  static std::optional<Date> parse(std::string_view text);
  std::string description() const;  ///< "2001-01-01T00:00:00Z", in whole seconds and within the years 1 to 9999.

  auto operator<=>(const Date&) const = default;
};

/// Maps texts or integers to values. Iteration is in the order of the keys, integers first, and an entry stays at its
/// address until it is removed.
class Dictionary {
 public:
  class Key {
   public:
    Key(const char* text) : key_{std::string{text}} {}
    Key(std::string_view text) : key_{std::string{text}} {}
    Key(std::string text) : key_{std::move(text)} {}
    Key(Integer auto integer) : key_{static_cast<std::int64_t>(integer)} {}

    const std::string* text() const { return std::get_if<std::string>(&key_); }
    const std::int64_t* integer() const { return std::get_if<std::int64_t>(&key_); }
    Value value() const;
    std::string description() const { return text() ? *text() : std::to_string(*integer()); }

    auto operator<=>(const Key&) const = default;

   private:
    std::variant<std::int64_t, std::string> key_;
  };

  using Entries = std::map<Key, Value>;

  Dictionary() = default;
  Dictionary(std::initializer_list<std::pair<const Key, Value>> entries);

  /// Returns null for an absent key, so that look-ups chain: `reply["CHANNEL"]["FLAGS"].number<std::uint32_t>()`.
  const Value& operator[](const Key& key) const;
  const Value* find(const Key& key) const;
  Value* find(const Key& key);
  bool contains(const Key& key) const { return find(key) != nullptr; }

  /// Replaces an existing entry.
  void set(Key key, Value value);
  /// Keeps an existing entry, and returns false if there is one.
  bool add(Key key, Value value);
  bool remove(const Key& key);
  void clear();

  std::size_t size() const { return entries_.size(); }
  bool empty() const { return entries_.empty(); }
  Entries::const_iterator begin() const { return entries_.begin(); }
  Entries::const_iterator end() const { return entries_.end(); }

  std::string description() const;
  bool operator==(const Dictionary& other) const;

 private:
  Entries entries_;
};

/// A dynamically typed value, as used between programs and in dictionaries, preferences and analytics events. A number
/// keeps the width and sign of the type that it was made from, and a Boolean is not a number. Copies are deep.
///
///     Dictionary network{{"SSID", ssidBytes}, {"RSSI", std::int16_t{-40}}, {"RATES", Array{6, 12, 24}}};
class Value {
 public:
  /// The numbers are those of the archive and of the C interface.
  enum class Kind : std::uint8_t {
    null,
    boolean,
    int8,
    int16,
    int32,
    int64,
    uint8,
    uint16,
    uint32,
    uint64,
    float32,
    float64,
    text,
    data,
    date,
    uuid,
    array,
    dictionary,
    error,
  };

  /// The alternatives are in the order of `Kind`. A text may hold any bytes, including zero.
  using Payload = std::variant<std::monostate, bool, std::int8_t, std::int16_t, std::int32_t, std::int64_t,
                               std::uint8_t, std::uint16_t, std::uint32_t, std::uint64_t, float, double, std::string,
                               ByteString, Date, UUID, Array, Dictionary, ErrorObject>;

  /// The deepest nesting of containers that is accepted when a value is read from bytes or text.
  static constexpr std::size_t deepestNesting = 64;

  Value() = default;
  Value(std::same_as<bool> auto boolean) : payload_{boolean} {}
  Value(Number auto number) : payload_{number} {}
  Value(const char* text) : payload_{std::string{text}} {}
  Value(std::string_view text) : payload_{std::string{text}} {}
  Value(std::string text) : payload_{std::move(text)} {}
  Value(ByteView data) : payload_{copyOf(data)} {}
  Value(ByteString data) : payload_{std::move(data)} {}
  template <std::size_t count>
  Value(const std::array<std::uint8_t, count>& data) : payload_{copyOf(data)} {}
  Value(Date date) : payload_{date} {}
  Value(UUID uuid) : payload_{uuid} {}
  Value(Array array) : payload_{std::move(array)} {}
  Value(Dictionary dictionary) : payload_{std::move(dictionary)} {}
  Value(ErrorObject error) : payload_{std::move(error)} {}

  Value(const Value&) = default;
  Value(Value&&) = default;
  /// The parameter is a copy, because the source may lie inside this value: `value = value["child"]`.
  Value& operator=(Value other) noexcept {
    payload_ = std::move(other.payload_);
    return *this;
  }

  Kind kind() const { return static_cast<Kind>(payload_.index()); }
  bool isNull() const { return kind() == Kind::null; }
  bool isInteger() const { return kind() >= Kind::int8 && kind() <= Kind::uint64; }
  bool isNumber() const { return kind() >= Kind::int8 && kind() <= Kind::float64; }
  const Payload& payload() const { return payload_; }

  /// Returns the payload if it is exactly a `T`: `get<std::string>()`, `get<ByteString>()`, `get<Dictionary>()`.
  template <class T>
  const T* get() const {
    return std::get_if<T>(&payload_);
  }
  template <class T>
  T* get() {
    return std::get_if<T>(&payload_);
  }

  /// Returns a copy of the payload if it is exactly a `T`: `as<bool>().value_or(false)`.
  template <class T>
  std::optional<T> as() const {
    const auto* payload = get<T>();
    return payload ? std::optional<T>{*payload} : std::nullopt;
  }

  /// Returns an integer of any width if a `T` can hold its value.
  template <Integer T>
  std::optional<T> integer() const {
    return std::visit(
        []<class Held>(const Held& held) -> std::optional<T> {
          if constexpr (Integer<Held>) {
            if (std::in_range<T>(held)) return static_cast<T>(held);
          }
          return std::nullopt;
        },
        payload_);
  }

  /// Converts any number to a `T`: an integer loses its high bits, and a fraction is dropped. Returns none for other
  /// kinds, and for a floating-point number outside the range of 64-bit integers.
  template <Number T>
  std::optional<T> number() const {
    if constexpr (Integer<T>) {
      const auto bits = integerBits();
      return bits ? std::optional{static_cast<T>(*bits)} : std::nullopt;
    } else {
      const auto exact = exactNumber();
      return exact ? std::optional{static_cast<T>(*exact)} : std::nullopt;
    }
  }

  /// Returns the entry of a dictionary, or null if there is none or this value is not a dictionary.
  const Value& operator[](const Dictionary::Key& key) const;

  /// Returns one line for the log: `{RATES = [6, 12], SSID = <6869>, NAME = "hi"}`. A text by itself has no quotes.
  std::string description() const;

  /// Numbers are equal when their values are, whatever their widths.
  bool operator==(const Value& other) const;
  friend void PrintTo(const Value& value, std::ostream* out);

 private:
  std::optional<std::uint64_t> integerBits() const;
  std::optional<long double> exactNumber() const;

  Payload payload_;
};

/// Returns the entries of an array. Any other value has none.
inline std::span<const Value> entriesOf(const Value& array) {
  const auto* entries = array.get<Array>();
  return entries != nullptr ? std::span{*entries} : std::span<const Value>{};
}

/// Returns a null value that is never destroyed, because other threads may still read it while the program exits.
const Value& nullValue();

}  // namespace platform
