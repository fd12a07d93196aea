#pragma once

#include <utility>

#include "platform/base/Bytes.h"
#include "standins/radio/Base/Names.h"

namespace standins::radio {

/// Builds the bytes of a frame. Numbers are cut to their width and written little-endian. The radio shares no codec
/// with the daemon, so that a mistake in one cannot match itself in the other.
class Writer {
 public:
  Writer& u8(std::uint64_t value) { return bytes(bytesOf(value).first(1)); }
  Writer& u16(std::uint64_t value) { return bytes(bytesOf(value).first(2)); }
  Writer& u32(std::uint64_t value) { return bytes(bytesOf(value).first(4)); }
  Writer& u64(std::uint64_t value) { return bytes(bytesOf(value)); }
  Writer& bigEndian16(std::uint64_t value) { return u8(value >> 8).u8(value); }

  Writer& bytes(ByteView more) {
    append(bytes_, more);
    return *this;
  }

  /// Writes an attribute of NAN or Fennel: type, 16-bit length and body.
  Writer& attribute(std::uint8_t type, const Writer& body) { return u8(type).u16(body.size()).bytes(body.view()); }

  std::size_t size() const { return bytes_.size(); }
  ByteView view() const { return bytes_; }
  ByteString take() { return std::exchange(bytes_, {}); }

 private:
  ByteString bytes_;
};

}  // namespace standins::radio
