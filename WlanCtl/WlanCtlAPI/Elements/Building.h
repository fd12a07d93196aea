#pragma once

#include <stdexcept>

#include "WlanCtl/WlanCtlAPI/Elements/ElementKind.h"

/// Builds elements and frames as expressions that read in the order of the bytes:
///
///     item(tlv::anqpElements, id, joined(oui, subtype, littleEndian(counter), payload))
///
/// What cannot be built throws `std::invalid_argument`, which the exported call turns into its way of failing.
namespace wlanctl {

inline void demand(bool condition) {
  if (!condition) throw std::invalid_argument{"cannot be built"};
}

template <class T>
const T& demanded(const T* argument) {
  demand(argument != nullptr);
  return *argument;
}

/// Views a C caller's array, whose pointer may be null if it is empty.
template <class T>
std::span<const T> demanded(const T* first, std::size_t count) {
  demand(first != nullptr || count == 0);
  return {first, count};
}

template <std::unsigned_integral T>
auto littleEndian(T number) {
  return std::bit_cast<std::array<std::uint8_t, sizeof number>>(number);
}

inline std::array<std::uint8_t, 2> bigEndian(std::uint16_t number) {
  return {static_cast<std::uint8_t>(number >> 8), static_cast<std::uint8_t>(number)};
}

/// Concatenates parts that are single bytes or byte ranges. A wider number does not compile until it is given a byte
/// order.
template <class... Part>
platform::ByteString joined(const Part&... parts) {
  platform::ByteString bytes;
  const auto add = [&]<class T>(const T& part) {
    if constexpr (std::convertible_to<const T&, platform::ByteView>) {
      platform::append(bytes, part);
    } else {
      bytes.push_back(std::bit_cast<std::uint8_t>(part));
    }
  };
  (add(parts), ...);
  return bytes;
}

/// Throws if the size of `value` does not fit the length field.
inline platform::ByteString item(TLVFormat format, std::uint32_t type, platform::ByteView value,
                                 std::uint8_t version = 0) {
  platform::ByteString bytes;
  demand(appendTLV(bytes, format, type, value, version));
  return bytes;
}

template <class... Part>
platform::ByteString element(const ElementKind& kind, const Part&... content) {
  return item(tlv::elements, kind.id, joined(kind.prefix(), content...));
}

/// Splits `bytes` into pieces. All but the last have the size `longest`.
inline std::vector<platform::ByteView> piecesOf(platform::ByteView bytes, std::size_t longest) {
  std::vector<platform::ByteView> pieces;
  for (; !bytes.empty(); bytes = bytes.subspan(pieces.back().size())) {
    pieces.push_back(bytes.first(std::min(longest, bytes.size())));
  }
  return pieces;
}

}  // namespace wlanctl
