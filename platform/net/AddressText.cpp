/*
 * Converts IP addresses between text and numbers or bytes, and leaves the syntax to the C library.
 */
#include "platform/net/AddressText.h"

#include <arpa/inet.h>

namespace platform {

std::string ipv6AddressText(const std::array<std::uint8_t, 16>& address) {
  char text[INET6_ADDRSTRLEN]{};
  inet_ntop(AF_INET6, address.data(), text, sizeof text);
  return text;
}

std::optional<std::uint32_t> parseIPv4Address(const std::string& text) {
  in_addr address{};
  if (inet_aton(text.c_str(), &address) == 0) return std::nullopt;
  return ntohl(address.s_addr);
}

std::optional<std::array<std::uint8_t, 16>> parseIPv6Address(const std::string& text) {
  std::array<std::uint8_t, 16> address{};
  if (inet_pton(AF_INET6, text.c_str(), address.data()) != 1) return std::nullopt;
  return address;
}

}  // namespace platform
