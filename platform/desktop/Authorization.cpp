#include "platform/desktop/Authorization.h"

#include "platform/system/Users.h"

namespace platform::authorization {

bool isAdministrator(std::uint32_t userID) {
  return userID == rootUserID || isMemberOfGroup(userID, administratorGroup);
}

std::int32_t authorize(const msgport::Peer& client) { return isAdministrator(client.userID) ? granted : denied; }

std::int32_t preauthorize() { return isAdministrator(currentUserID()) ? granted : denied; }

}  // namespace platform::authorization
