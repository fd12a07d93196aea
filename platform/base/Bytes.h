#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace platform {

static_assert(std::endian::native == std::endian::little, "records and integers are copied as they lie in memory");

using ByteString = std::vector<std::uint8_t>;
using ByteView = std::span<const std::uint8_t>;
using MutableBytes = std::span<std::uint8_t>;

/// A value that is nothing but its bytes: an integer, an address, a record of the driver.
template <class T>
concept PlainData = std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>;

inline ByteString copyOf(ByteView bytes) { return {bytes.begin(), bytes.end()}; }
inline void append(ByteString& to, ByteView bytes) { to.insert(to.end(), bytes.begin(), bytes.end()); }

inline ByteView asBytes(std::string_view text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}
inline std::string_view asText(ByteView bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

/// Returns the memory of a value, padding included.
template <PlainData T>
ByteView bytesOf(const T& value) {
  return {reinterpret_cast<const std::uint8_t*>(&value), sizeof value};
}
template <PlainData T>
MutableBytes mutableBytesOf(T& value) {
  return {reinterpret_cast<std::uint8_t*>(&value), sizeof value};
}

/// Returns a record whose every byte is zero, padding included.
template <PlainData T>
T zeroed() {
  T value;
  std::memset(static_cast<void*>(&value), 0, sizeof value);
  return value;
}

/// Returns the value at the front of `bytes`, or none if there are too few bytes.
template <PlainData T>
std::optional<T> loadPrefix(ByteView bytes) {
  if (bytes.size() < sizeof(T)) return std::nullopt;
  T value;
  std::memcpy(static_cast<void*>(&value), bytes.data(), sizeof value);
  return value;
}

/// Copies as many bytes as fit and returns their number.
inline std::size_t copyPrefix(MutableBytes to, ByteView from) {
  const auto count = std::min(to.size(), from.size());
  std::copy_n(from.begin(), count, to.begin());
  return count;
}

/// Bit `n` of a bitmap is bit `n % 8` of byte `n / 8`.
inline bool isBitSetInBytes(ByteView bytes, std::size_t n) { return (bytes[n / 8] >> n % 8 & 1) != 0; }
inline void setBitInBytes(MutableBytes bytes, std::size_t n) { bytes[n / 8] |= 1U << n % 8; }

std::string hexString(ByteView bytes);       ///< "0A1BFF"
std::string colonHexString(ByteView bytes);  ///< "0A:1B:FF"

/// Returns the text in a character field of a record, or none if it is empty. The last byte of the field counts as the
/// terminating zero, whatever it holds.
std::optional<std::string> fixedFieldText(std::span<const char> field);

/// Stores as much of `text` as fits before a terminating zero, and returns the number of bytes stored.
std::size_t setFixedFieldText(std::span<char> field, std::string_view text);

}  // namespace platform
