#pragma once

#include "PeerFabric/Running/LogCategory.h"
#include "PeerFabric/Running/WiFiInterfaceRole.h"

namespace peerlink {

/// A role as the device's log entries spell it.
constexpr std::string_view deviceRoleText(WiFiInterfaceRole role) {
  return role == WiFiInterfaceRole::fennel ? "FENNEL" : caseText(role);
}

}  // namespace peerlink
