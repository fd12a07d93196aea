#include "WlanCtl/WlanCtlAPI/Fields/Record.h"

#include <stdexcept>

namespace wlanctl {

platform::MutableBytes RecordWriter::bytes(std::size_t offset, std::size_t length) const {
  if (!RecordReader{bytes_}.holds(offset, length)) throw std::out_of_range{"field outside its record"};
  return bytes_.subspan(offset, length);
}

platform::ByteString makeRecord(std::size_t length, Fill fill) {
  constexpr std::uint8_t mark = 0xAA;
  platform::ByteString record(length, fill == Fill::marked ? mark : 0);
  if (fill == Fill::versioned) RecordWriter{record}.put<std::uint32_t>(0, 1);
  return record;
}

}  // namespace wlanctl
