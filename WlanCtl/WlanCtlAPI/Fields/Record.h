#pragma once

#include <concepts>

#include "platform/base/Bytes.h"

namespace wlanctl {

/// Reads a record of the driver, or an element from the air, by offset. It never leaves its bytes: what is not there
/// reads as zero or as empty, so ask `holds` where that is a fault.
class RecordReader {
 public:
  RecordReader(platform::ByteView bytes) : bytes_{bytes} {}
  RecordReader(platform::MutableBytes bytes) : bytes_{bytes} {}
  RecordReader(const platform::ByteString& bytes) : bytes_{bytes} {}

  std::size_t size() const { return bytes_.size(); }
  bool holds(std::size_t offset, std::size_t length) const { return offset <= size() && length <= size() - offset; }

  /// Cut to what is there.
  platform::ByteView bytes(std::size_t offset = 0, std::size_t length = std::dynamic_extent) const {
    offset = std::min(offset, size());
    return bytes_.subspan(offset, std::min(length, size() - offset));
  }

  /// Little-endian.
  template <platform::PlainData T>
  T at(std::size_t offset) const {
    return platform::loadPrefix<T>(bytes(offset)).value_or(T{});
  }

  template <std::integral T>
  T bigEndianAt(std::size_t offset) const {
    auto value = at<T>(offset);
    std::ranges::reverse(platform::mutableBytesOf(value));
    return value;
  }

  /// Up to the first zero, and at most `longest` bytes.
  std::string_view text(std::size_t offset, std::size_t longest) const {
    const auto field = platform::asText(bytes(offset, longest));
    return field.substr(0, field.find('\0'));
  }

  /// The entries of a list. The `count` that the record claims is cut to the list's `room` and to the bytes there are.
  std::vector<RecordReader> entries(std::size_t offset, std::size_t entrySize, std::size_t count,
                                    std::size_t room) const {
    std::vector<RecordReader> entries;
    for (; entries.size() < std::min(count, room) && holds(offset, entrySize); offset += entrySize) {
      entries.emplace_back(bytes(offset, entrySize));
    }
    return entries;
  }

 private:
  platform::ByteView bytes_;
};

/// Fills a record by offset. Offsets come from the library's own tables, and callers check lengths from outside first,
/// so a write past the end is a fault of the library: it throws `std::out_of_range`.
class RecordWriter {
 public:
  RecordWriter(platform::MutableBytes bytes) : bytes_{bytes} {}
  RecordWriter(platform::ByteString& bytes) : bytes_{bytes} {}

  platform::MutableBytes bytes(std::size_t offset, std::size_t length) const;
  void putBytes(std::size_t offset, platform::ByteView from) const {
    platform::copyPrefix(bytes(offset, from.size()), from);
  }

  /// Little-endian. Name the type, since it gives the width: `put<std::uint16_t>(4, count)`.
  template <platform::PlainData T>
  void put(std::size_t offset, const std::type_identity_t<T>& value) const {
    putBytes(offset, platform::bytesOf(value));
  }

  template <std::integral T>
  void putBigEndian(std::size_t offset, std::type_identity_t<T> value) const {
    std::ranges::reverse(platform::mutableBytesOf(value));
    put<T>(offset, value);
  }

 private:
  platform::MutableBytes bytes_;
};

/// What a record holds before its fields are set.
enum class Fill {
  zeroed,
  versioned,  ///< Zeroed, but for version 1 in the first word.
  marked,     ///< 0xAA throughout, which shows what the driver left untouched.
};

platform::ByteString makeRecord(std::size_t length, Fill fill);

}  // namespace wlanctl
