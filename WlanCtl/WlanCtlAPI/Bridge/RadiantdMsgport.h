#pragma once

#include "platform/msgport/Reply.h"
#include "platform/value/Value.h"

namespace wlanctl {

inline constexpr std::string_view radiantdServiceName = "morvanesys.radiantd";

/// The system radio daemon, which is not part of this project. It takes a dictionary and answers with one.
struct RadiantdMsgport {
  static constexpr std::string_view protocolName = "RadiantdMsgport";
  virtual ~RadiantdMsgport() = default;

  virtual void command(platform::Dictionary message, platform::msgport::Reply<platform::Dictionary> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(RadiantdMsgport, (), (command))

}  // namespace wlanctl
