/*
 * Builds the address of one user's own service, leaving `anonymousOwner` unset so that `owner()`
 * yields that user.
 */
#include "platform/msgport/Endpoint.h"

#include "platform/system/Users.h"

namespace platform::msgport {

Endpoint Endpoint::ofThisUser(std::string_view name) { return ofUser(currentUserID(), name); }

Endpoint Endpoint::ofUser(std::uint32_t userID, std::string_view name) {
  return {.name = std::string{name}, .serviceOwner = userID};
}

}  // namespace platform::msgport
