#pragma once

#include "PeerFabric/Identifiers/WiFiInterfaceRole.h"
#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {

/// A role as the device's log entries spell it.
constexpr std::string_view deviceRoleText(WiFiInterfaceRole role) {
  return role == WiFiInterfaceRole::fennel ? "FENNEL" : caseText(role);
}

}  // namespace peerlink
