#pragma once

#include <iterator>

#include "platform/base/Bytes.h"

namespace wlanctl {

/// Describes the header of a type-length-value (TLV) item: type, version and length, in this order and with these sizes
/// in bytes. The length counts only the value. Items without a type, as in a list of names, have a type size of 0.
struct TLVFormat {
  std::uint8_t typeSize = 0;
  std::uint8_t versionSize = 0;
  std::uint8_t lengthSize = 0;
  std::endian order = std::endian::little;

  constexpr std::size_t headerSize() const { return typeSize + versionSize + lengthSize; }
};

namespace tlv {
/// Information elements have this format, and so do the attributes inside many vendor elements.
inline constexpr TLVFormat elements{.typeSize = 1, .lengthSize = 1};
inline constexpr TLVFormat makerSubelements{.typeSize = 1, .versionSize = 1, .lengthSize = 1};
inline constexpr TLVFormat p2pAttributes{.typeSize = 1, .lengthSize = 2};
inline constexpr TLVFormat wpsAttributes{.typeSize = 2, .lengthSize = 2, .order = std::endian::big};
inline constexpr TLVFormat anqpElements{.typeSize = 2, .lengthSize = 2};
inline constexpr TLVFormat shortItems{.lengthSize = 1};
inline constexpr TLVFormat longItems{.lengthSize = 2};
}  // namespace tlv

/// One item of a list. It points into the list's bytes.
struct TLV {
  std::uint32_t type = 0;
  std::uint8_t version = 0;
  platform::ByteView value;
  platform::ByteView whole;  ///< Header and value.
};

/// Walks a list and stops before the first incomplete item. The caller decides whether that is an error:
///
///     TLVReader attributes{bytes, tlv::p2pAttributes};
///     for (const TLV& attribute : attributes) ...
///     if (!attributes.isAtEnd()) return kM11FormatErr;
class TLVReader {
 public:
  /// The walk ends once fewer than `leastLeft` bytes remain, even if a header would fit in them.
  TLVReader(platform::ByteView bytes, TLVFormat format, std::size_t leastLeft = 0)
      : rest_{bytes}, format_{format}, leastLeft_{std::max(leastLeft, format.headerSize())} {}

  std::optional<TLV> peek() const;
  std::optional<TLV> next();
  /// Gives the type in the next header, even if its value is incomplete.
  std::optional<std::uint32_t> nextType() const;

  platform::ByteView rest() const { return rest_; }
  bool isAtEnd() const { return rest_.empty(); }
  /// Tells whether the next header claims more bytes than remain. Trailing bytes too few for a header are not an
  /// overrun.
  bool hasOverrun() const { return nextType() && !peek(); }

  struct Iterator {
    TLVReader* reader;
    std::optional<TLV> item;

    const TLV& operator*() const { return *item; }
    void operator++() { item = reader->next(); }
    bool operator==(std::default_sentinel_t) const { return !item; }
  };
  Iterator begin() { return {this, next()}; }
  std::default_sentinel_t end() const { return {}; }

 private:
  std::uint32_t headerField(std::size_t offset, std::size_t size) const;

  platform::ByteView rest_;
  TLVFormat format_;
  std::size_t leastLeft_;
};

/// Returns false and appends nothing if the size of `value` does not fit the length field.
[[nodiscard]] bool appendTLV(platform::ByteString& out, TLVFormat format, std::uint32_t type, platform::ByteView value,
                             std::uint8_t version = 0);

}  // namespace wlanctl
