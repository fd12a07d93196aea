/*
 * Parses the text from left to right and removes each part as it is read, so anything left after
 * the sixth byte makes the address invalid.
 */
#include "platform/base/MACAddress.h"

#include <charconv>

namespace platform {

std::optional<MACAddress> parseMAC(std::string_view text) {
  MACAddress address{};
  for (auto& byte : address) {
    if (&byte != address.data()) {
      if (!text.starts_with(':')) return std::nullopt;
      text.remove_prefix(1);
    }
    const auto digits = text.substr(0, 2);
    // For an unsigned type from_chars accepts no minus sign, and it fails on empty text. Two
    // hexadecimal digits cannot overflow a byte.
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), byte, 16);
    if (error != std::errc{}) return std::nullopt;
    text.remove_prefix(static_cast<std::size_t>(end - digits.data()));
  }
  return text.empty() ? std::optional{address} : std::nullopt;
}

}  // namespace platform
