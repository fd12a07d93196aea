#pragma once

#include <array>
#include <cstdint>
#include <string>

namespace platform {

/// The short text form of an IPv6 address (RFC 5952), such as "fe80::1".
std::string ipv6AddressText(const std::array<std::uint8_t, 16>& address);

}  // namespace platform
