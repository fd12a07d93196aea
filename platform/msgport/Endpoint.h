#pragma once

#include <string_view>

#include "platform/base/Record.h"
#include "platform/system/Users.h"

namespace platform::msgport {

/// The address of a listener. `Endpoint{"morvanesys.peerlinkd"}` is a named service; the endpoint of an anonymous
/// listener is known only to those who are sent it.
struct Endpoint {
  std::string name;
  /// The user that an anonymous listener runs as. Anybody may take its name once it is gone, so a client checks this.
  std::optional<std::uint32_t> anonymousOwner;
  /// The user whose own service this is. Each user has a separate set of such names, and the host lets only that user
  /// and root reach their sockets.
  std::optional<std::uint32_t> serviceOwner;

  /// Names a service of the user that this process runs as.
  static Endpoint ofThisUser(std::string_view name) {
    return {.name = std::string{name}, .serviceOwner = currentUserID()};
  }

  /// Returns the user that the listener must run as, if the endpoint names one.
  std::optional<std::uint32_t> owner() const { return anonymousOwner ? anonymousOwner : serviceOwner; }

  bool operator==(const Endpoint&) const = default;
};
BOOST_DESCRIBE_STRUCT(Endpoint, (), (name, anonymousOwner, serviceOwner))

}  // namespace platform::msgport
