#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

namespace platform {

/// The short text form of an IPv6 address (RFC 5952), such as "fe80::1".
std::string ipv6AddressText(const std::array<std::uint8_t, 16>& address);

/// Returns the address as a number, so that "10.0.0.1" is 0x0A000001.
std::optional<std::uint32_t> parseIPv4Address(const std::string& text);
std::optional<std::array<std::uint8_t, 16>> parseIPv6Address(const std::string& text);

}  // namespace platform
