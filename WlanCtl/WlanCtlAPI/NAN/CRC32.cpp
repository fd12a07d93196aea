/*
 * Computes a reflected CRC-32 bit by bit, inverting neither the start nor the result, so one
 * call's result can start the next.
 */
#include <span>

#include "WlanCtl/Morvane80211Set.h"

extern "C" uint32_t nan_crc32(uint32_t start, const uint8_t* bytes, size_t length) {
  constexpr uint32_t reflectedPolynomial = 0xEDB88320;
  auto remainder = start;
  for (const auto byte : std::span{bytes, length}) {
    remainder ^= byte;
    for (int bit = 0; bit < 8; ++bit) remainder = (remainder >> 1) ^ ((remainder & 1) != 0 ? reflectedPolynomial : 0);
  }
  return remainder;
}
