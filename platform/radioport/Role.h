#pragma once

#include <cstdint>
#include <string_view>

namespace platform::radioport {

/// What an interface of the radio is for. The radio has at most one interface of each role.
enum class Role : std::uint8_t {
  infrastructure,   ///< The station, which joins access points.
  fennel,           ///< Discovery and data of the Fennel link.
  nan,              ///< The NAN management interface (NMI).
  nanData,          ///< The NAN data interface (NDI).
  fennelCompanion,  ///< Low-latency traffic beside Fennel. A companion shares the address of its parent.
  nanCompanion,     ///< Low-latency traffic beside NAN.
};

constexpr bool isKnownRole(Role role) { return role <= Role::nanCompanion; }

/// radiostatd finds the statistics of the station by a name that begins with "en".
constexpr std::string_view interfaceName(Role role) {
  constexpr std::string_view names[] = {"en0", "fennel0", "nan0", "nandata0", "lowlat0", "lowlat1"};
  return names[static_cast<std::size_t>(role)];
}

/// All processes of a machine must agree on an interface's index, so it follows from the role. It lies far above the
/// indices that a network stack hands out by itself.
constexpr std::uint16_t interfaceIndex(Role role) {
  constexpr std::uint16_t firstIndex = 30'000;
  return firstIndex + static_cast<std::uint16_t>(role);
}

}  // namespace platform::radioport
