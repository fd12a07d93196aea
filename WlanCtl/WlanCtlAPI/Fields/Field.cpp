#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

#include <utility>

#include "platform/text/Unicode.h"

namespace wlanctl {
namespace {

using platform::ByteString, platform::ByteView, platform::MutableBytes;
using Form = Kind::Form;

std::uint64_t loadBits(ByteView bytes) {
  std::uint64_t bits = 0;
  platform::copyPrefix(platform::mutableBytesOf(bits), bytes);
  return bits;
}

void storeBits(MutableBytes bytes, std::uint64_t bits) { platform::copyPrefix(bytes, platform::bytesOf(bits)); }

std::uint64_t loadMasked(ByteView bytes, std::uint64_t mask) {
  return mask != 0 ? (loadBits(bytes) & mask) >> std::countr_zero(mask) : loadBits(bytes);
}

/// Returns false if the value does not fit the mask.
bool storeMasked(MutableBytes bytes, std::uint64_t mask, std::uint64_t bits) {
  if (mask != 0) {
    if (bits > mask >> std::countr_zero(mask)) return false;
    bits = (loadBits(bytes) & ~mask) | bits << std::countr_zero(mask);
  }
  storeBits(bytes, bits);
  return true;
}

std::uint64_t loadSignExtended(ByteView bytes) {
  const auto sign = std::uint64_t{1} << (bytes.size() * 8 - 1);
  return (loadBits(bytes) ^ sign) - sign;
}

Value signedNumber(std::uint64_t bits, std::size_t size) {
  switch (size) {
    case 1:
      return static_cast<std::int8_t>(bits);
    case 2:
      return static_cast<std::int16_t>(bits);
    case 4:
      return static_cast<std::int32_t>(bits);
    default:
      return static_cast<std::int64_t>(bits);
  }
}

/// Counts the entries in use for a list, and the bytes in use for any other kind.
std::size_t usedCount(RecordReader record, const Kind& kind) {
  const std::uint64_t capacity = kind.capacity != 0 ? kind.capacity : kind.size;
  return kind.countSize != 0 ? std::min(capacity, loadBits(record.bytes(kind.countOffset, kind.countSize))) : capacity;
}

bool isZero(RecordReader record, const Field& field) {
  const auto& kind = field.kind;
  if (kind.countSize != 0) return usedCount(record, kind) == 0;
  if (kind.mask != 0) return loadMasked(record.bytes(field.offset, kind.size), kind.mask) == 0;
  return std::ranges::all_of(record.bytes(field.offset, kind.extent()), [](auto byte) { return byte == 0; });
}

bool isOverlong(RecordReader record, const Kind& kind) {
  const std::size_t closingZero = kind.form == Form::text ? 1 : 0;
  return kind.capacity == 0 && loadBits(record.bytes(kind.countOffset, kind.countSize)) + closingZero > kind.size;
}

/// Returns null if the field's flags leave it out.
Value readField(RecordReader record, const Field& field) {
  const bool skipsZero = (field.flags & fields::unlessZero) != 0;
  if (skipsZero && isZero(record, field)) return {};
  if ((field.flags & fields::unlessOverlong) != 0 && isOverlong(record, field.kind)) return {};
  auto value = readValue(record, field.offset, field.kind);
  return skipsZero && field.kind.form == Form::slot && value == Value{Array{}} ? Value{} : std::move(value);
}

Value readText(RecordReader field, const Kind& kind) {
  const auto text = field.text(0, kind.size - 1);
  return platform::isValidUTF8(text) ? Value{text} : Value{};
}

Array readBitNumbers(ByteView bitmap, std::int32_t bitCount) {
  Array numbers;
  for (std::int32_t number = 0; number < bitCount; ++number) {
    if (platform::isBitSetInBytes(bitmap, number)) numbers.emplace_back(number);
  }
  return numbers;
}

Value readOne(ByteView bytes, const Kind& kind) {
  switch (kind.form) {
    case Form::integer:
      return signedNumber(loadSignExtended(bytes), kind.numberSize);
    case Form::unsignedInteger:
      return signedNumber(loadMasked(bytes, kind.mask), kind.numberSize);
    case Form::bigEndianInteger:
      return signedNumber(loadBits(ByteString{bytes.rbegin(), bytes.rend()}), kind.numberSize);
    case Form::real:
      return std::bit_cast<double>(loadBits(bytes));
    case Form::boolean:
      return loadMasked(bytes, kind.mask) != 0;
    case Form::mac:
      return macText(bytes);
    case Form::data:
      return bytes;
    case Form::text:
      return readText(bytes, kind);
    case Form::ssid:
      return ssidText(bytes);
    case Form::bitNumbers:
      return readBitNumbers(bytes, kind.bitCount);
    case Form::dictionary:
      return readFields(bytes, {kind.fields, kind.fieldCount});
    case Form::slot:
      return readField(bytes, *kind.fields);
  }
  return {};
}

/// Gives the bits to store for a number or Boolean.
std::optional<std::uint64_t> bitsOf(const Value& value, const Kind& kind, unsigned flags) {
  const auto real = value.number<double>();
  if (kind.form == Form::real) return real ? std::optional{std::bit_cast<std::uint64_t>(*real)} : std::nullopt;
  if (kind.form != Form::boolean) return fieldBits(value, kind.size);
  if (real && (flags & fields::numberAsBoolean) != 0) return *real != 0;
  return value.as<bool>();
}

/// Gives the bytes of data or a text, if the field takes that many. They may be a key, so they are not copied.
std::optional<ByteView> bytesOf(const Value& value, const Kind& kind) {
  if (kind.form == Form::data) {
    const auto* data = value.get<ByteString>();
    const bool mayBeShorter = kind.countSize != 0 && kind.capacity == 0;
    if (data == nullptr || data->size() > kind.size || (data->size() < kind.size && !mayBeShorter)) return std::nullopt;
    return *data;
  }
  const auto* text = value.get<std::string>();
  const std::size_t closingZero = kind.form == Form::text ? 1 : 0;
  if (text == nullptr || text->size() + closingZero > kind.size) return std::nullopt;
  return platform::asBytes(*text);
}

bool writeBitNumbers(MutableBytes bitmap, std::size_t bitCount, const Value& value) {
  const auto* numbers = value.get<Array>();
  if (numbers == nullptr || numbers->size() > bitCount) return false;
  std::ranges::fill(bitmap, 0);
  for (const auto& entry : *numbers) {
    const auto number = fieldNumber<std::uint32_t>(entry);
    if (!number || *number >= bitCount) return false;
    platform::setBitInBytes(bitmap, *number);
  }
  return true;
}

/// Returns the number of bytes used, or none if the value does not fit.
std::optional<std::size_t> writeOne(MutableBytes bytes, const Kind& kind, const Value& value, unsigned flags) {
  switch (kind.form) {
    case Form::integer:
    case Form::unsignedInteger:
    case Form::bigEndianInteger:
    case Form::real:
    case Form::boolean: {
      const auto bits = bitsOf(value, kind, flags);
      if (!bits || !storeMasked(bytes, kind.mask, *bits)) return std::nullopt;
      if (kind.form == Form::bigEndianInteger) std::ranges::reverse(bytes);
      return bytes.size();
    }
    case Form::mac: {
      const auto* text = value.get<std::string>();
      const auto address = text != nullptr ? parseMAC(*text) : std::nullopt;
      if (!address) return std::nullopt;
      return platform::copyPrefix(bytes, *address);
    }
    case Form::data:
    case Form::text:
    case Form::ssid: {
      const auto content = bytesOf(value, kind);
      if (!content) return std::nullopt;
      std::ranges::fill(bytes, 0);
      return platform::copyPrefix(bytes, *content);
    }
    case Form::bitNumbers:
      if (!writeBitNumbers(bytes, kind.bitCount, value)) break;
      return bytes.size();
    case Form::dictionary: {
      const auto* dictionary = value.get<Dictionary>();
      if (dictionary == nullptr || !writeFields(bytes, {kind.fields, kind.fieldCount}, *dictionary)) break;
      return bytes.size();
    }
    case Form::slot:
      if (writeValue(bytes, kind.fields->offset, kind.fields->kind, value)) return bytes.size();
  }
  return std::nullopt;
}

/// Returns the number of entries, or none if the value does not fit.
std::optional<std::size_t> writeList(RecordWriter list, const Kind& kind, const Value& value, unsigned flags) {
  const auto* entries = value.get<Array>();
  if (entries == nullptr || entries->size() > kind.capacity) return std::nullopt;
  for (std::size_t index = 0; index < entries->size(); ++index) {
    const auto written = writeOne(list.bytes(index * kind.size, kind.size), kind, (*entries)[index], flags);
    if (!written && (flags & fields::lenient) == 0) return std::nullopt;
  }
  return entries->size();
}

}  // namespace

Value readValue(RecordReader record, std::size_t offset, const Kind& kind) {
  const auto count = usedCount(record, kind);
  if (kind.capacity == 0) {
    if (kind.countSize == 0 && !record.holds(offset, kind.size)) return {};
    return readOne(record.bytes(offset, count), kind);
  }
  Array list;
  for (const auto entry : record.entries(offset, kind.size, count, kind.capacity)) {
    if (auto value = readOne(entry.bytes(), kind); !value.isNull()) list.push_back(std::move(value));
  }
  return list;
}

void readFields(RecordReader record, Fields table, Dictionary& into) {
  for (const auto& field : table) {
    if ((field.flags & fields::keepExisting) != 0 && into.contains(field.key)) continue;
    if (auto value = readField(record, field); !value.isNull()) into.set(field.key, std::move(value));
  }
}

Dictionary readFields(RecordReader record, Fields table) {
  Dictionary dictionary;
  readFields(record, table, dictionary);
  return dictionary;
}

bool writeValue(RecordWriter record, std::size_t offset, const Kind& kind, const Value& value, unsigned flags) {
  const auto bytes = record.bytes(offset, kind.extent());
  const auto count = kind.capacity != 0 ? writeList(bytes, kind, value, flags) : writeOne(bytes, kind, value, flags);
  if (!count) return kind.capacity == 0 && (flags & fields::lenient) != 0;
  storeBits(record.bytes(kind.countOffset, kind.countSize), *count);
  return true;
}

bool writeFields(RecordWriter record, Fields table, const Dictionary& from) {
  return std::ranges::all_of(table, [&](const Field& field) {
    const auto* value = from.find(field.key);
    if (value == nullptr) return (field.flags & fields::mayBeAbsent) != 0;
    return writeValue(record, field.offset, field.kind, *value, field.flags);
  });
}

std::optional<std::uint64_t> fieldBits(const Value& value, std::size_t size) {
  const auto highest = ~std::uint64_t{0} >> (64 - size * 8);
  const auto lowest = -static_cast<std::int64_t>(highest / 2) - 1;
  const auto bits = value.number<std::uint64_t>();
  if (!bits) return std::nullopt;
  // Values compare numerically, so a fraction or a truncated number equals neither the signed nor the unsigned reading.
  const auto asSigned = static_cast<std::int64_t>(*bits);
  const bool fits =
      (value == Value{*bits} && *bits <= highest) || (value == Value{asSigned} && asSigned < 0 && asSigned >= lowest);
  return fits ? std::optional{*bits & highest} : std::nullopt;
}

}  // namespace wlanctl
