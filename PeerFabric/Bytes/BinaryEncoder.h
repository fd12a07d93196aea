#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// Builds what `BinaryDecoder` reads. A described record is written member by member, an absent optional as nothing;
/// any other type has `void write(BinaryEncoder&) const`.
class BinaryEncoder {
 public:
  template <class... T>
  void write(const T&... values) {
    (writeOne(values), ...);
  }

  template <std::unsigned_integral T>
  void writeBigEndian(T value) {
    const auto bytes = platform::bytesOf(value);
    bytes_.insert(bytes_.end(), bytes.rbegin(), bytes.rend());
  }

  ByteString take() { return std::move(bytes_); }

 private:
  template <class T>
  void writeOne(const T& value) {
    if constexpr (requires { value.write(*this); }) {
      value.write(*this);
    } else if constexpr (std::integral<T> || std::is_enum_v<T>) {
      append(bytes_, platform::bytesOf(value));
    } else if constexpr (std::is_convertible_v<const T&, ByteView>) {
      append(bytes_, value);
    } else if constexpr (platform::Sequence<T>) {
      for (const auto& element : value) writeOne(element);
    } else if constexpr (platform::isInstanceOf<T, std::optional>) {
      if (value) writeOne(*value);
    } else {
      static_assert(platform::Record<T>, "describe the record or give it a writer");
      platform::forEachMember(value, [&](const char*, const auto& member) { writeOne(member); });
    }
  }

  ByteString bytes_;
};

/// The bytes of `values`, one after the other.
template <class... T>
ByteString encode(const T&... values) {
  BinaryEncoder out;
  out.write(values...);
  return out.take();
}

}  // namespace peerlink
