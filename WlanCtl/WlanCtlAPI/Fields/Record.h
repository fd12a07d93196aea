#pragma once

#include "platform/base/Bytes.h"

namespace wlanctl {

/// Reads a driver record or a received element by offset. It never reads out of bounds: missing bytes read as zero or
/// as empty, so check `holds` where missing bytes are an error.
class RecordReader {
 public:
  RecordReader(platform::ByteView bytes) : bytes_{bytes} {}
  RecordReader(platform::MutableBytes bytes) : bytes_{bytes} {}
  RecordReader(const platform::ByteString& bytes) : bytes_{bytes} {}

  std::size_t size() const { return bytes_.size(); }
  bool holds(std::size_t offset, std::size_t length) const { return offset <= size() && length <= size() - offset; }

  /// The range is truncated to the bytes present.
  platform::ByteView bytes(std::size_t offset = 0, std::size_t length = std::dynamic_extent) const {
    offset = std::min(offset, size());
    return bytes_.subspan(offset, std::min(length, size() - offset));
  }

  /// Reads a little-endian value.
  template <platform::PlainData T>
  T at(std::size_t offset) const {
    return platform::loadPrefix<T>(bytes(offset)).value_or(T{});
  }

  /// Reads up to the first zero, and at most `longest` bytes.
  std::string_view text(std::size_t offset, std::size_t longest) const {
    const auto field = platform::asText(bytes(offset, longest));
    return field.substr(0, field.find('\0'));
  }

  /// Gives the entries of a list. The `count` that the record claims is limited to the list's `capacity` and to
  /// the bytes present.
  std::vector<RecordReader> entries(std::size_t offset, std::size_t entrySize, std::size_t count,
                                    std::size_t capacity) const {
    std::vector<RecordReader> entries;
    for (; entries.size() < std::min(count, capacity) && holds(offset, entrySize); offset += entrySize) {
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

  /// Writes a little-endian value. The type must be named, because it gives the width: `put<std::uint16_t>(4, count)`.
  template <platform::PlainData T>
  void put(std::size_t offset, const std::type_identity_t<T>& value) const {
    putBytes(offset, platform::bytesOf(value));
  }

 private:
  platform::MutableBytes bytes_;
};

/// What a record holds before its fields are set.
enum class Fill {
  zeroed,
  versioned,  ///< The record is zero except for version 1 in its first word.
  marked,     ///< Every byte is 0xAA, which shows what the driver left untouched.
};

platform::ByteString makeRecord(std::size_t length, Fill fill);

}  // namespace wlanctl
