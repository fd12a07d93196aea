#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>

namespace peerlink {

/// `value` rounded up to a multiple of `alignment`, a power of two.
constexpr std::size_t alignedUp(std::size_t value, std::size_t alignment) {
  return (value + alignment - 1) & ~(alignment - 1);
}

namespace detail {
template <unsigned offset, unsigned count, class Word>
constexpr std::uint64_t fieldMask() {
  static_assert(count > 0 && offset + count <= 8 * sizeof(Word), "the field does not fit the word");
  return ~std::uint64_t{0} >> (64 - count);
}
}  // namespace detail

/// The field of `count` bits that starts at bit `offset`, the least significant being bit 0.
template <unsigned offset, unsigned count, std::unsigned_integral Word>
constexpr Word bits(Word word) {
  return static_cast<Word>(word >> offset & detail::fieldMask<offset, count, Word>());
}

/// A word in which that field holds the low bits of `value` (a number, a flag or a case) and all other bits are zero.
template <unsigned offset, unsigned count, std::unsigned_integral Word, class Value>
constexpr Word setBits(Value value) {
  return static_cast<Word>((static_cast<std::uint64_t>(value) & detail::fieldMask<offset, count, Word>()) << offset);
}

}  // namespace peerlink
