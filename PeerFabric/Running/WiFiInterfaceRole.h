/*
 * Gives the radio's interface roles and link states as scoped enums and pairs each role with a
 * display text. `cases` picks the table by its argument's type alone, so the value passed does not
 * matter.
 */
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

BOOST_DEFINE_ENUM_CLASS(WiFiInterfaceLinkState, linkDown, linkUp)

}  // namespace peerlink
