#pragma once

#include "PeerFabric/Errors/WiFiError.h"

namespace peerlink {

/// Copies a value from the front of `bytes`, without converting its byte order.
template <platform::PlainData T>
T load(ByteView bytes) {
  if (bytes.size() < sizeof(T)) throwLengthOutOfBounds();
  T value;
  std::memcpy(static_cast<void*>(&value), bytes.data(), sizeof value);
  return value;
}

/// Gives the case that has this code, and throws `incorrectType` when there is none.
template <platform::Enumeration E>
E knownCase(std::integral auto raw) {
  const auto value = fromRaw<E>(raw);
  if (!value) throwIncorrectType();
  return *value;
}

/// The one cursor through which frames, events and stored records are read. It borrows its input, and so do the views
/// that it gives. A read that runs out of bytes throws `lengthOutOfBounds` and leaves the cursor where it was; what
/// earlier reads of the same record took stays taken.
///
/// A described record whose members stand on the wire in order needs no reader. Any other type has
/// `static T read(BinaryDecoder&)`, which builds its result with braces, since only they keep the order of the reads.
class BinaryDecoder {
 public:
  /// Whether the values of length-prefixed records are padded to four bytes, as in the chip vendor's events.
  enum class TLVDecodingStrategy { packed, fourByteAligned };

  explicit BinaryDecoder(ByteView bytes, TLVDecodingStrategy strategy = TLVDecodingStrategy::packed)
      : left_{bytes}, strategy_{strategy} {}

  bool atEnd() const { return left_.empty(); }
  std::size_t remaining() const { return left_.size(); }
  TLVDecodingStrategy tlvDecodingStrategy() const { return strategy_; }

  ByteView peekData(std::size_t count) const {
    if (count > left_.size()) throwLengthOutOfBounds();
    return left_.first(count);
  }

  ByteView readData(std::size_t count) {
    const auto bytes = peekData(count);
    left_ = left_.subspan(count);
    return bytes;
  }

  /// Reads all remaining bytes, which may be none.
  ByteView readRest() { return readData(remaining()); }
  /// Reads all remaining bytes, and throws when there are none.
  ByteView readRemainingData() { return readData(std::max<std::size_t>(remaining(), 1)); }

  std::uint8_t u8() { return read<std::uint8_t>(); }
  std::uint16_t u16() { return read<std::uint16_t>(); }
  std::uint32_t u32() { return read<std::uint32_t>(); }
  std::uint64_t u64() { return read<std::uint64_t>(); }

  template <std::unsigned_integral T>
  T readBigEndian() {
    T value = 0;
    for (const auto byte : readData(sizeof(T))) value = static_cast<T>(value << 8 | byte);
    return value;
  }

  /// Integers are little-endian. A `ByteString` or another list runs to the end. An optional member of a record is
  /// left absent: optional parts follow control bits, which takes a reader.
  template <class T>
  T read() {
    if constexpr (requires { T::read(*this); }) {
      return T{T::read(*this)};
    } else if constexpr (std::same_as<T, bool>) {
      return u8() != 0;
    } else if constexpr (std::integral<T>) {
      return load<T>(readData(sizeof(T)));
    } else if constexpr (std::is_enum_v<T>) {
      return knownCase<T>(read<std::underlying_type_t<T>>());
    } else if constexpr (std::same_as<T, ByteString>) {
      return copyOf(readRest());
    } else if constexpr (platform::isInstanceOf<T, std::vector>) {
      return readList<typename T::value_type>();
    } else if constexpr (platform::isInstanceOf<T, std::optional>) {
      return std::nullopt;
    } else if constexpr (platform::isArray<T>) {
      T array{};
      readInto(array);
      return array;
    } else {
      return readMembers<T>();
    }
  }

  /// Reads a record member by member. A record's own reader may start with this and then fill in the optional members.
  template <class T>
  T readMembers() {
    static_assert(platform::Record<T>, "describe the record or give it a reader");
    T record{};
    platform::forEachMember(record, [&](const char*, auto& member) { this->readInto(member); });
    return record;
  }

  template <class T>
  std::optional<T> readIf(bool isPresent) {
    return isPresent ? std::optional<T>{read<T>()} : std::nullopt;
  }

  /// Reads exactly `count` elements. The count may come from a peer, so no memory is reserved for it in advance.
  template <class T>
  std::vector<T> readCounted(std::size_t count) {
    std::vector<T> list;
    while (list.size() < count) list.push_back(readElement<T>());
    return list;
  }

  /// Reads elements up to the end. One bad element fails the whole list.
  template <class T>
  std::vector<T> readList() {
    std::vector<T> list;
    while (!atEnd()) list.push_back(readElement<T>());
    return list;
  }

  /// Reads elements up to the end and skips those of an unknown kind. For that, the element's reader must consume the
  /// whole element before it throws `incorrectType`.
  template <class T>
  std::vector<T> readKnown() {
    std::vector<T> list;
    while (!atEnd()) {
      const auto before = remaining();
      try {
        list.push_back(readElement<T>());
      } catch (const WiFiError& error) {
        if (!error.is(ParsingError::incorrectType)) throw;
        if (remaining() == before) throwLengthOutOfBounds();
      }
    }
    return list;
  }

 private:
  /// Refuses an element that consumes no bytes, which would make a list endless.
  template <class T>
  T readElement() {
    const auto before = remaining();
    T element = read<T>();
    if (remaining() == before) throwLengthOutOfBounds();
    return element;
  }

  template <class T>
  void readInto(T& value) {
    value = read<T>();
  }

  /// Reads an array in place, because one that is returned by value is copied several times.
  template <class Element, std::size_t count>
  void readInto(std::array<Element, count>& array) {
    if constexpr (std::integral<Element> && !std::same_as<Element, bool>) {
      std::memcpy(array.data(), readData(sizeof array).data(), sizeof array);
    } else {
      for (auto& element : array) readInto(element);
    }
  }

  ByteView left_;
  TLVDecodingStrategy strategy_;
};

/// Reads one value from the front of `bytes` and ignores what follows it.
template <class T>
T decodeValue(ByteView bytes) {
  return BinaryDecoder{bytes}.read<T>();
}

}  // namespace peerlink
