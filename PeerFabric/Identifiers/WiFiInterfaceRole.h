#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// What one of the radio's network interfaces is for.
enum class WiFiInterfaceRole : std::uint8_t { infrastructure, fennel, nanManagement, nanData, lowLatency };

inline constexpr Case<WiFiInterfaceRole> wiFiInterfaceRoleCases[] = {
    {WiFiInterfaceRole::infrastructure, "Infrastructure"},
    {WiFiInterfaceRole::fennel, "Fennel"},
    {WiFiInterfaceRole::nanManagement, "NAN"},
    {WiFiInterfaceRole::nanData, "NAN Data"},
    {WiFiInterfaceRole::lowLatency, "Low Latency"},
};
constexpr auto& cases(WiFiInterfaceRole) { return wiFiInterfaceRoleCases; }

enum class WiFiInterfaceLinkState : std::uint8_t { linkDown, linkUp };

inline constexpr Case<WiFiInterfaceLinkState> wiFiInterfaceLinkStateCases[] = {
    {WiFiInterfaceLinkState::linkDown, "Link Down"},
    {WiFiInterfaceLinkState::linkUp, "Link Up"},
};
constexpr auto& cases(WiFiInterfaceLinkState) { return wiFiInterfaceLinkStateCases; }

}  // namespace peerlink
