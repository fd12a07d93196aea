#include "platform/net/AddressText.h"

#include <arpa/inet.h>

namespace platform {

std::string ipv6AddressText(const std::array<std::uint8_t, 16>& address) {
  char text[INET6_ADDRSTRLEN]{};
  inet_ntop(AF_INET6, address.data(), text, sizeof text);
  return text;
}

}  // namespace platform
