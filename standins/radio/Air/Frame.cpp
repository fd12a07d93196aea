#include "standins/radio/Air/Frame.h"

#include <boost/mp11/algorithm.hpp>

#include "standins/radio/Base/Writer.h"

// A datagram holds the members in their order. A 16-bit count precedes a list, and an 8-bit index an alternative.
namespace standins::radio {
namespace {

constexpr std::uint32_t magic = 0x3152'4941;  // "AIR1"
constexpr std::size_t longestList = 256;      // Lists of bytes may be longer.

template <class T>
void write(Writer& out, const T& value) {
  if constexpr (Record<T>) {
    forEachMember(value, [&](const char*, const auto& member) { write(out, member); });
  } else if constexpr (std::same_as<T, ByteString>) {
    out.u16(value.size()).bytes(value);
  } else if constexpr (isInstanceOf<T, std::vector>) {
    out.u16(value.size());
    for (const auto& element : value) write(out, element);
  } else if constexpr (isInstanceOf<T, std::variant>) {
    out.u8(value.index());
    std::visit([&](const auto& alternative) { write(out, alternative); }, value);
  } else {
    out.bytes(bytesOf(value));
  }
}

/// After its first failure, the reader returns only zeros.
class Reader {
 public:
  explicit Reader(ByteView bytes) : rest_{bytes} {}

  bool isComplete() const { return !hasFailed_ && rest_.empty(); }

  template <class T>
  T read() {
    T value{};
    if constexpr (Record<T>) {
      forEachMember(value, [&]<class Member>(const char*, Member& member) { member = read<Member>(); });
    } else if constexpr (std::same_as<T, bool>) {
      value = read<std::uint8_t>() != 0;
    } else if constexpr (std::same_as<T, ByteString>) {
      value = copyOf(take(read<std::uint16_t>()));
    } else if constexpr (isInstanceOf<T, std::vector>) {
      value.resize(below(longestList + 1, read<std::uint16_t>()));
      for (auto& element : value) element = read<typename T::value_type>();
    } else if constexpr (isInstanceOf<T, std::variant>) {
      boost::mp11::mp_with_index<std::variant_size_v<T>>(
          below(std::variant_size_v<T>, read<std::uint8_t>()),
          [&](auto index) { value = read<std::variant_alternative_t<index, T>>(); });
    } else {
      copyPrefix(mutableBytesOf(value), take(sizeof value));
    }
    return value;
  }

 private:
  std::size_t below(std::size_t limit, std::size_t number) {
    hasFailed_ |= number >= limit;
    return hasFailed_ ? 0 : number;
  }

  ByteView take(std::size_t count) {
    const auto taken = rest_.first(below(rest_.size() + 1, count));
    rest_ = rest_.subspan(taken.size());
    return taken;
  }

  ByteView rest_;
  bool hasFailed_ = false;
};

}  // namespace

ByteString Frame::datagram() const {
  Writer out;
  write(out.u32(magic), *this);
  return out.take();
}

std::optional<Frame> Frame::fromDatagram(ByteView datagram) {
  Reader in{datagram};
  if (in.read<std::uint32_t>() != magic) return std::nullopt;
  auto frame = in.read<Frame>();
  return in.isComplete() ? std::optional{std::move(frame)} : std::nullopt;
}

}  // namespace standins::radio
