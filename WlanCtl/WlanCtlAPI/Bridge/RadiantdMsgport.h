#pragma once

#include "platform/msgport/Reply.h"
#include "platform/value/Value.h"

namespace wlanctl {

inline constexpr std::string_view radiantdServiceName = "morvanesys.radiantd";

/// The command service of the system radio daemon, which takes a dictionary and answers with one. The commands are a
/// matter between that daemon and the library's clients. Our stand-in knows none, and answers each with an error.
struct RadiantdMsgport {
  static constexpr std::string_view protocolName = "RadiantdMsgport";
  virtual ~RadiantdMsgport() = default;

  virtual void command(platform::Dictionary message, platform::msgport::Reply<platform::Dictionary> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(RadiantdMsgport, (), (command))

}  // namespace wlanctl
