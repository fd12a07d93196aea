#pragma once

#include <initializer_list>
#include <stdexcept>

#include "platform/base/Bytes.h"

namespace platform {

struct BytesAt {
  std::size_t offset;
  ByteString bytes;
};

/// A record of the driver written by hand, without its struct: zeros but for the given parts.
///
///     recordBytes(12, {{0, "01"_hex}, {8, "ff ff"_hex}})
inline ByteString recordBytes(std::size_t size, std::initializer_list<BytesAt> parts = {}) {
  ByteString record(size);
  for (const auto& [offset, bytes] : parts) {
    if (offset + bytes.size() > size) throw std::out_of_range{"part outside the record"};
    copyPrefix(MutableBytes{record}.subspan(offset), bytes);
  }
  return record;
}

}  // namespace platform
