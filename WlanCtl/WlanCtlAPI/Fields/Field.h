#pragma once

#include <stdexcept>

#include "WlanCtl/WlanCtlAPI/Fields/Record.h"
#include "WlanCtl/WlanCtlAPI/Fields/Texts.h"
#include "platform/value/Value.h"

/// Field tables say where the entries of a dictionary lie in a little-endian record. One table serves for reading and
/// writing. Rows give literal offsets only if the record has no struct; otherwise see Member.h.
///
///     using namespace fields;
///     constexpr Field scanFields[] = {
///         {4, i32, "SCAN_TYPE"},
///         {8, mac, "BSSID", mayBeAbsent | unlessZero},
///         {20, data(32).countedAt(16), "SSID"},
///         {72, channelEntry.times(400).countedAt(68), "SCAN_CHANNELS", unlessZero},
///     };
namespace wlanctl {

using platform::Array, platform::Dictionary, platform::Value;

struct Field;

/// Says how one value is laid out in a record. Build it from the constants and functions in `fields`.
struct Kind {
  enum class Form : std::uint8_t {
    integer,
    unsignedInteger,
    bigEndianInteger,
    real,
    boolean,
    mac,
    data,
    text,
    ssid,
    bitNumbers,
    dictionary,
    slot,
  };

  Form form{};
  std::uint32_t size = 0;         ///< The value's size in the record. For a list it is the size of one entry.
  std::uint8_t numberSize = 0;    ///< The size of the signed number that an integer becomes.
  std::uint64_t mask = 0;         ///< The bits that an integer or Boolean occupies; 0 for all of them.
  const Field* fields = nullptr;  ///< The rows of a dictionary or slot, with offsets from its start.
  std::size_t fieldCount = 0;
  std::uint32_t capacity = 0;  ///< The capacity of a list; 0 for a single value.
  std::uint32_t countOffset = 0;
  std::uint8_t countSize = 0;  ///< The count's width; 0 if there is no count and the whole capacity is used.
  std::uint8_t bitCount = 0;   ///< The number of bits that `bitNumbers` takes.

  /// Makes a list of `entries` values of this kind.
  constexpr Kind times(std::uint32_t entries) const {
    auto list = *this;
    list.capacity = entries;
    return list;
  }

  /// Makes a list that runs to the end of the record. It can only be read.
  constexpr Kind toTheEnd() const { return times(UINT32_MAX); }

  /// Says that the number of list entries, or of bytes of `data` or `ssid`, is stored at `offset` of the same record.
  constexpr Kind countedAt(std::uint32_t offset, std::uint8_t width = 4) const {
    auto counted = *this;
    counted.countOffset = offset;
    counted.countSize = width;
    return counted;
  }

  constexpr std::size_t extent() const { return std::size_t{size} * std::max(capacity, 1U); }
};

using Fields = std::span<const Field>;

/// The place and kind of one member of a struct, as `MEMBER` of Member.h finds them.
struct Member {
  std::uint32_t offset;
  Kind kind;

  /// Reads the member's bytes as another kind. A kind that is larger than the member does not compile.
  consteval Member as(const Kind& other) const {
    if (other.extent() > kind.extent()) throw std::logic_error{"the kind is larger than its member"};
    return {offset, other};
  }

  /// Gives the keys of the member, which is a struct or an array of structs.
  template <std::size_t count>
  consteval Member holding(const Field (&table)[count]) const {
    auto withKeys = *this;
    withKeys.kind.fields = table;
    withKeys.kind.fieldCount = count;
    return withKeys;
  }

  /// Takes the number of entries or bytes in use from another member of the same record.
  consteval Member countedBy(const Member& count) const {
    return {offset, kind.countedAt(count.offset, static_cast<std::uint8_t>(count.kind.size))};
  }
};

/// One row of a field table: a value of the record, and its key in the dictionary.
struct Field {
  constexpr Field(std::uint32_t offset, const Kind& kind, const char* key, unsigned flags = 0)
      : offset{offset}, kind{kind}, key{key}, flags{flags} {}
  constexpr Field(const Member& member, const char* key, unsigned flags = 0)
      : Field{member.offset, member.kind, key, flags} {}

  std::uint32_t offset;
  Kind kind;
  const char* key;
  unsigned flags;
};

/// A field with this key holds the caller's whole number or array, and not an entry of a dictionary.
inline constexpr const char* wholeValue = "";

namespace fields {

enum Flag : unsigned {
  keepExisting = 1 << 0,     ///< Reading keeps an entry that the dictionary already has.
  unlessZero = 1 << 1,       ///< Reading skips a field that is all zero, false or of count 0.
  mayBeAbsent = 1 << 2,      ///< Writing leaves the field as it is if the key is missing.
  lenient = 1 << 3,          ///< Writing skips a value or list entry that does not fit its kind.
  numberAsBoolean = 1 << 4,  ///< Writing accepts a number for a Boolean.
  unlessOverlong = 1 << 5,   ///< Reading skips a field whose byte count exceeds its capacity.
};

/// Numbers in dictionaries are signed and of the field's width, so channel 149 in one byte reads as -107.
inline constexpr Kind i8{Kind::Form::integer, 1, 1};
inline constexpr Kind i16{Kind::Form::integer, 2, 2};
inline constexpr Kind i32{Kind::Form::integer, 4, 4};
inline constexpr Kind i64{Kind::Form::integer, 8, 8};
inline constexpr Kind f64{Kind::Form::real, 8};

/// WPS attributes hold their numbers in this form.
inline constexpr Kind bigEndian16{Kind::Form::bigEndianInteger, 2, 2};

/// These fields are widened to 32 bits in the dictionary.
inline constexpr Kind i8As32{Kind::Form::integer, 1, 4};
inline constexpr Kind u8As32{Kind::Form::unsignedInteger, 1, 4};
inline constexpr Kind u16As32{Kind::Form::unsignedInteger, 2, 4};

/// A Boolean reads as true when it is not zero, and is written as 1 or 0.
inline constexpr Kind boolean{Kind::Form::boolean, 1};
inline constexpr Kind boolean32{Kind::Form::boolean, 4};

/// Takes `count` bits, starting at bit `first` of the bytes at the field's offset, as a number as wide as `number`.
constexpr Kind bits(std::uint32_t first, std::uint32_t count, const Kind& number = i32) {
  const auto mask = ((std::uint64_t{1} << count) - 1) << first;
  return {Kind::Form::unsignedInteger, (first + count + 7) / 8, number.numberSize, mask};
}
/// Takes one bit as a Boolean.
constexpr Kind bit(std::uint32_t number) {
  return {Kind::Form::boolean, number / 8 + 1, 0, std::uint64_t{1} << number};
}

/// A MAC address is six bytes in the record and a `macText` in the dictionary.
inline constexpr Kind mac{Kind::Form::mac, sizeof(MACAddress)};
/// Data has exactly `size` bytes, or at most that many if it is counted.
constexpr Kind data(std::uint32_t size) { return {Kind::Form::data, size}; }
/// A text is UTF-8 with a terminating zero within `size` bytes. Invalid UTF-8 gives no value.
constexpr Kind text(std::uint32_t size) { return {Kind::Form::text, size}; }
/// An SSID is an `ssidText` in the dictionary. This kind needs a count.
inline constexpr Kind ssid{Kind::Form::ssid, longestSSID};

/// A bitmap of `count` bits is an array with the numbers of those that are set. A longer array is refused.
constexpr Kind bitNumbers(std::uint8_t count) {
  return {.form = Kind::Form::bitNumbers, .size = (count + 7U) / 8, .bitCount = count};
}

/// Makes a nested dictionary of the `size` bytes at the field's offset.
constexpr Kind nested(std::uint32_t size, Fields table) {
  return {.form = Kind::Form::dictionary, .size = size, .fields = table.data(), .fieldCount = table.size()};
}

/// A slot is a list entry of `size` bytes that holds one value with its own count. The key of `content` is not used.
constexpr Kind slot(std::uint32_t size, const Field& content) {
  return {.form = Kind::Form::slot, .size = size, .fields = &content, .fieldCount = 1};
}

}  // namespace fields

/// Returns null if the record ends before the value does. Counts are limited to the capacity and to the bytes present.
Value readValue(RecordReader record, std::size_t offset, const Kind& kind);
/// Fields that give no value are left out.
void readFields(RecordReader record, Fields table, Dictionary& into);
Dictionary readFields(RecordReader record, Fields table);

/// Returns false for a value of another kind, a number that is too wide, or more than fits. The record must then be
/// discarded.
[[nodiscard]] bool writeValue(RecordWriter record, std::size_t offset, const Kind& kind, const Value& value,
                              unsigned flags = 0);
/// Returns false in the same cases, and for a missing key.
[[nodiscard]] bool writeFields(RecordWriter record, Fields table, const Dictionary& from);

/// Gives the low bits of an integer that fits `size` bytes either signed or unsigned: one byte takes -128 to 255.
std::optional<std::uint64_t> fieldBits(const Value& value, std::size_t size);

template <platform::Integer T>
std::optional<T> fieldNumber(const Value& value) {
  const auto bits = fieldBits(value, sizeof(T));
  return bits ? std::optional{static_cast<T>(*bits)} : std::nullopt;
}

/// Tells whether every field and count lies within `length` bytes.
constexpr bool fitsRecord(Fields table, std::size_t length) {
  return std::ranges::all_of(table, [&](const Field& field) {
    const auto& kind = field.kind;
    return field.offset + kind.extent() <= length && kind.countOffset + kind.countSize <= length &&
           fitsRecord({kind.fields, kind.fieldCount}, kind.size);
  });
}

/// The length of a driver record, and the fields that a dictionary has of it. A field beyond the end does not compile.
struct RecordLayout {
  consteval RecordLayout(std::uint32_t length = 0, Fields fields = {}) : length{length}, fields{fields} {
    if (!fitsRecord(fields, length)) throw std::logic_error{"a field is outside its record"};
  }

  std::uint32_t length;
  Fields fields;
};

}  // namespace wlanctl
