#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/base/Record.h"

namespace platform::msgport {

/// The address of a listener. `Endpoint{"morvanesys.peerlinkd"}` is a named service; the endpoint of an anonymous
/// listener is known only to those who are sent it.
struct Endpoint {
  std::string name;
  /// The user that an anonymous listener runs as. Anybody may take its name once it is gone, so a client checks this.
  std::optional<std::uint32_t> anonymousOwner;

  bool operator==(const Endpoint&) const = default;
};
BOOST_DESCRIBE_STRUCT(Endpoint, (), (name, anonymousOwner))

}  // namespace platform::msgport
