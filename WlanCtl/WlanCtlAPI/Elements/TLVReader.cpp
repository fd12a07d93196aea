/*
 * Reads and writes lists of type-length-value items in the header layout that a TLVFormat gives.
 * Reading builds up in steps: nextType needs only a header, peek also needs the whole value, and
 * next is a peek that advances. A failed read therefore leaves the position alone. Writing uses
 * the same shifts as reading, so both agree on byte order.
 */
#include "WlanCtl/WlanCtlAPI/Elements/TLVReader.h"

namespace wlanctl {
namespace {

/// Gives the shift, in bits, of the byte at `index` within a header field.
std::size_t shiftOf(std::size_t index, std::size_t size, std::endian order) {
  return 8 * (order == std::endian::little ? index : size - 1 - index);
}

}  // namespace

std::uint32_t TLVReader::headerField(std::size_t offset, std::size_t size) const {
  std::uint32_t number = 0;
  // A size of 0 gives 0, which serves formats without a type or version.
  for (std::size_t i = 0; i < size; ++i) number |= std::uint32_t{rest_[offset + i]} << shiftOf(i, size, format_.order);
  return number;
}

std::optional<std::uint32_t> TLVReader::nextType() const {
  // leastLeft_ is never below the header size, so header reads stay in bounds and the subtraction
  // in peek can't wrap.
  if (rest_.size() < leastLeft_) return std::nullopt;
  return headerField(0, format_.typeSize);
}

std::optional<TLV> TLVReader::peek() const {
  const auto type = nextType();
  if (!type) return std::nullopt;
  const auto version = static_cast<std::uint8_t>(headerField(format_.typeSize, format_.versionSize));
  const auto length = headerField(format_.typeSize + format_.versionSize, format_.lengthSize);
  if (length > rest_.size() - format_.headerSize()) return std::nullopt;
  return TLV{*type, version, rest_.subspan(format_.headerSize(), length), rest_.first(format_.headerSize() + length)};
}

std::optional<TLV> TLVReader::next() {
  const auto item = peek();
  if (item) rest_ = rest_.subspan(item->whole.size());
  return item;
}

bool appendTLV(platform::ByteString& out, TLVFormat format, std::uint32_t type, platform::ByteView value,
               std::uint8_t version) {
  // Runs before the first write. With a one-byte length, 255 >> 8 is 0 and fits, while 256 >> 8 is
  // 1 and is refused.
  if (value.size() >> 8 * format.lengthSize != 0) return false;
  const auto appendField = [&](std::size_t number, std::size_t size) {
    for (std::size_t i = 0; i < size; ++i) out.push_back(number >> shiftOf(i, size, format.order));
  };
  appendField(type, format.typeSize);
  appendField(version, format.versionSize);
  appendField(value.size(), format.lengthSize);
  platform::append(out, value);
  return true;
}

}  // namespace wlanctl
