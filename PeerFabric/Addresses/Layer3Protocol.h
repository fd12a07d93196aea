#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// The transport protocol of a DNS-SD service type.
enum class Layer3Protocol { tcp, udp };

inline constexpr Case<Layer3Protocol> layer3ProtocolCases[] = {{Layer3Protocol::tcp, "TCP"},
                                                               {Layer3Protocol::udp, "UDP"}};
constexpr auto& cases(Layer3Protocol) { return layer3ProtocolCases; }

/// The protocol that is assumed when a client gives an unknown number.
inline constexpr auto defaultLayer3Protocol = Layer3Protocol::udp;

/// The protocol's label in DNS names, without the leading underscore.
constexpr std::string_view rawText(Layer3Protocol protocol) { return protocol == Layer3Protocol::tcp ? "tcp" : "udp"; }

/// Accepts "tcp", "udp", "_tcp" and "_udp", in lower case only.
constexpr std::optional<Layer3Protocol> parseLayer3Protocol(std::string_view text) {
  if (text.starts_with('_')) text.remove_prefix(1);
  for (const auto& known : layer3ProtocolCases) {
    if (rawText(known.value) == text) return known.value;
  }
  return std::nullopt;
}

}  // namespace peerlink
