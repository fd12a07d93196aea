#pragma once

#include "WlanCtl/WlanCtlAPI/Fields/Record.h"
#include "WlanCtl/WlanCtlAPI/Fields/Texts.h"
#include "platform/value/Value.h"

/// Field tables say where the entries of a dictionary lie in a little-endian record. One table serves both ways.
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

/// How one value lies in a record. Build it from the constants and functions in `fields`.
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
    dictionary,
    slot,
  };

  Form form{};
  std::uint32_t size = 0;         ///< In the record; of one entry if this is a list.
  std::uint8_t numberSize = 0;    ///< Of the signed number that an integer becomes.
  std::uint64_t mask = 0;         ///< The bits of those bytes that an integer or Boolean takes; 0 when it takes all.
  const Field* fields = nullptr;  ///< Of a dictionary or slot, with offsets from its start.
  std::size_t fieldCount = 0;
  std::uint32_t room = 0;  ///< Entries of a list; 0 when this is a single value.
  std::uint32_t countOffset = 0;
  std::uint8_t countSize = 0;  ///< 0 when there is no count: then all of the room is used.

  /// An array of this kind.
  constexpr Kind times(std::uint32_t entries) const {
    auto list = *this;
    list.room = entries;
    return list;
  }

  /// An array of as many as there are bytes for. Only for reading.
  constexpr Kind toTheEnd() const { return times(UINT32_MAX); }

  /// The number of entries of a list, or of bytes of `data` or `ssid`, stands at `offset` of the same record.
  constexpr Kind countedAt(std::uint32_t offset, std::uint8_t width = 4) const {
    auto counted = *this;
    counted.countOffset = offset;
    counted.countSize = width;
    return counted;
  }

  constexpr std::size_t extent() const { return std::size_t{size} * std::max(room, 1U); }
};

struct Field {
  std::uint32_t offset;
  Kind kind;
  const char* key;
  unsigned flags = 0;
};

using Fields = std::span<const Field>;

namespace fields {

enum Flag : unsigned {
  keepExisting = 1 << 0,     ///< Reading: an entry that the dictionary has already stays.
  unlessZero = 1 << 1,       ///< Reading: no entry when the field is all zero, false or of count 0.
  mayBeAbsent = 1 << 2,      ///< Writing: without the key the field stays as it is.
  lenient = 1 << 3,          ///< Writing: a value or list entry that does not fit its kind is passed over.
  numberAsBoolean = 1 << 4,  ///< Writing: a number may stand for a Boolean.
  unlessOverlong = 1 << 5,   ///< Reading: no entry when the count of bytes exceeds their room.
};

/// Numbers in dictionaries are signed and of the field's width, so channel 149 in one byte reads as -107.
inline constexpr Kind i8{Kind::Form::integer, 1, 1};
inline constexpr Kind i16{Kind::Form::integer, 2, 2};
inline constexpr Kind i32{Kind::Form::integer, 4, 4};
inline constexpr Kind i64{Kind::Form::integer, 8, 8};
inline constexpr Kind f64{Kind::Form::real, 8};

/// As WPS has them.
inline constexpr Kind bigEndian16{Kind::Form::bigEndianInteger, 2, 2};

/// Fields that become a wider number.
inline constexpr Kind i8As32{Kind::Form::integer, 1, 4};
inline constexpr Kind i16As32{Kind::Form::integer, 2, 4};
inline constexpr Kind u8As32{Kind::Form::unsignedInteger, 1, 4};
inline constexpr Kind u16As32{Kind::Form::unsignedInteger, 2, 4};

/// True when not zero; written as 1 or 0.
inline constexpr Kind boolean{Kind::Form::boolean, 1};
inline constexpr Kind boolean32{Kind::Form::boolean, 4};

/// `count` bits from bit `first` of the bytes at the field's offset, as a number of the width of `number`.
constexpr Kind bits(std::uint32_t first, std::uint32_t count, const Kind& number = i32) {
  const auto mask = ((std::uint64_t{1} << count) - 1) << first;
  return {Kind::Form::unsignedInteger, (first + count + 7) / 8, number.numberSize, mask};
}
/// One bit as a Boolean.
constexpr Kind bit(std::uint32_t number) {
  return {Kind::Form::boolean, number / 8 + 1, 0, std::uint64_t{1} << number};
}

/// Six bytes in the record, `macText` in the dictionary.
inline constexpr Kind mac{Kind::Form::mac, sizeof(MACAddress)};
/// Exactly `size` bytes, or at most that many when counted.
constexpr Kind data(std::uint32_t size) { return {Kind::Form::data, size}; }
/// UTF-8 and a closing zero within `size` bytes. Other bytes give no value.
constexpr Kind text(std::uint32_t size) { return {Kind::Form::text, size}; }
/// `ssidText` in the dictionary. It needs a count.
inline constexpr Kind ssid{Kind::Form::ssid, longestSSID};

/// A dictionary of its own, made of the `size` bytes at the field's offset.
constexpr Kind nested(std::uint32_t size, Fields table) {
  return {.form = Kind::Form::dictionary, .size = size, .fields = table.data(), .fieldCount = table.size()};
}

/// A list entry of `size` bytes that holds one value with a count of its own. The key of `content` is not used.
constexpr Kind slot(std::uint32_t size, const Field& content) {
  return {.form = Kind::Form::slot, .size = size, .fields = &content, .fieldCount = 1};
}

/// The driver's channel entry. Its first word, the version, is left alone.
inline constexpr Field channelFields[] = {{4, i32, "CHANNEL"}, {8, i32, "CHANNEL_FLAGS"}};
inline constexpr Kind channelEntry = nested(12, channelFields);

}  // namespace fields

/// Null when the record ends before the value does. Counts are cut to the room and to the bytes there are.
Value readValue(RecordReader record, std::size_t offset, const Kind& kind);
/// Fields that give no value are left out.
void readFields(RecordReader record, Fields table, Dictionary& into);
Dictionary readFields(RecordReader record, Fields table);

/// False for a value of another kind, a number too wide, or more than there is room for; the record is then of no use.
[[nodiscard]] bool writeValue(RecordWriter record, std::size_t offset, const Kind& kind, const Value& value,
                              unsigned flags = 0);
/// False also for a missing key.
[[nodiscard]] bool writeFields(RecordWriter record, Fields table, const Dictionary& from);

/// The low bits of a whole number that fits `size` bytes either signed or unsigned: one byte takes -128 to 255.
std::optional<std::uint64_t> fieldBits(const Value& value, std::size_t size);

template <platform::Integer T>
std::optional<T> fieldNumber(const Value& value) {
  const auto bits = fieldBits(value, sizeof(T));
  return bits ? std::optional{static_cast<T>(*bits)} : std::nullopt;
}

/// For a `static_assert` beside a table: every field and count lies within `length` bytes.
constexpr bool fitsRecord(Fields table, std::size_t length) {
  return std::ranges::all_of(table, [&](const Field& field) {
    const auto& kind = field.kind;
    return field.offset + kind.extent() <= length && kind.countOffset + kind.countSize <= length &&
           fitsRecord({kind.fields, kind.fieldCount}, kind.size);
  });
}

}  // namespace wlanctl
