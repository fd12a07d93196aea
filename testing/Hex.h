/*
 * Drops spaces and newlines from hand-written hex text, then turns each pair of digits into one
 * byte.
 */
#pragma once

#include <string>

#include "platform/base/Bytes.h"

/// Bytes written by hand: `"01 02 ff"_hex`. White space is ignored.
inline platform::ByteString operator""_hex(const char* text, std::size_t length) {
  std::string digits{text, length};
  std::erase_if(digits, [](char character) { return character == ' ' || character == '\n'; });
  platform::ByteString bytes;
  for (std::size_t at = 0; at < digits.size(); at += 2) {
    // With an odd number of digits, the last `at` throws std::out_of_range.
    bytes.push_back(static_cast<std::uint8_t>(std::stoul(std::string{digits.at(at), digits.at(at + 1)}, nullptr, 16)));
  }
  return bytes;
}
