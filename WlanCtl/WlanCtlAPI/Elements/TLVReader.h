#pragma once

#include <iterator>

#include "platform/base/Bytes.h"

namespace wlanctl {

/// How the items of a list begin: type, version and length, in this order and of these sizes in bytes. The length
/// counts the value alone. Items without a type, as in a list of names, have a type size of 0.
struct TLVFormat {
  std::uint8_t typeSize = 0;
  std::uint8_t versionSize = 0;
  std::uint8_t lengthSize = 0;
  std::endian order = std::endian::little;

  constexpr std::size_t headerSize() const { return typeSize + versionSize + lengthSize; }
};

namespace tlv {
/// Also the attributes inside many vendor elements.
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

/// Walks a list and stops in front of the first item that is not all there. Whether that is an error is the caller's
/// to say:
///
///     TLVReader attributes{bytes, tlv::p2pAttributes};
///     for (const TLV& attribute : attributes) ...
///     if (!attributes.isAtEnd()) return kM11FormatErr;
class TLVReader {
 public:
  /// No item is read from fewer than `leastLeft` bytes, though its header may be shorter.
  TLVReader(platform::ByteView bytes, TLVFormat format, std::size_t leastLeft = 0)
      : rest_{bytes}, format_{format}, leastLeft_{std::max(leastLeft, format.headerSize())} {}

  std::optional<TLV> peek() const;
  std::optional<TLV> next();
  /// The type in the next header, whether or not its value is all there.
  std::optional<std::uint32_t> nextType() const;

  platform::ByteView rest() const { return rest_; }
  bool isAtEnd() const { return rest_.empty(); }
  /// The next header claims more bytes than there are. A few bytes too short for a header are no overrun.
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

/// False, with nothing appended, when the length field cannot tell the size of `value`.
[[nodiscard]] bool appendTLV(platform::ByteString& out, TLVFormat format, std::uint32_t type, platform::ByteView value,
                             std::uint8_t version = 0);

}  // namespace wlanctl
