#pragma once

#include <limits>

#include "PeerFabric/Bytes/BinaryDecoder.h"
#include "PeerFabric/Bytes/BinaryEncoder.h"
#include "PeerFabric/Bytes/Bits.h"

namespace peerlink {

/// A length and that many bytes. `data` is borrowed from the input, so a caller that keeps it must copy it.
template <std::unsigned_integral Length>
struct LengthValue {
  ByteView data;

  /// Gives none for a value whose size reaches the largest `Length`, although `read` accepts one of exactly that size.
  static std::optional<LengthValue> make(ByteView value) {
    if (value.size() >= std::numeric_limits<Length>::max()) return std::nullopt;
    return LengthValue{value};
  }

  static LengthValue read(BinaryDecoder& in) {
    const std::size_t length = in.read<Length>();
    const bool isPadded = in.tlvDecodingStrategy() == BinaryDecoder::TLVDecodingStrategy::fourByteAligned;
    return {in.readData(isPadded ? alignedUp(length, 4) : length).first(length)};
  }

  void write(BinaryEncoder& out) const { out.write(static_cast<Length>(data.size()), data); }
};

/// A type, a length and that many bytes, which are borrowed. Since `make` gives an optional,
/// `out.write(Element::make(type, value))` leaves out a value that is too long.
template <std::unsigned_integral Type, std::unsigned_integral Length>
struct TypeLengthValue {
  Type type{};
  ByteView data;

  static std::optional<TypeLengthValue> make(Type type, ByteView value) {
    if (!LengthValue<Length>::make(value)) return std::nullopt;
    return TypeLengthValue{type, value};
  }

  static TypeLengthValue read(BinaryDecoder& in) { return {in.read<Type>(), LengthValue<Length>::read(in).data}; }

  void write(BinaryEncoder& out) const { out.write(type, LengthValue<Length>{data}); }
};

/// The type-length-value (TLV) framing of NAN attributes, Fennel attributes and the generic service protocol.
using AttributeTLV = TypeLengthValue<std::uint8_t, std::uint16_t>;

}  // namespace peerlink
