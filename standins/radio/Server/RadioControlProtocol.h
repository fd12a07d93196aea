#pragma once

#include <string>
#include <vector>

#include "platform/base/Record.h"
#include "platform/msgport/Reply.h"

namespace standins::radio {

/// Only root and the radio's own user are admitted to this service.
inline constexpr std::string_view radioControlServiceName = "morvanesys.radio.control";

struct CommandResult {
  bool succeeded = false;
  std::string text;  ///< Whole lines for the user: the output, or why the command failed.
};
BOOST_DESCRIBE_STRUCT(CommandResult, (), (succeeded, text))

/// Changes the surroundings of a running radio. The commands are the rows of the table in Commands.cpp.
struct RadioControlProtocol {
  static constexpr std::string_view protocolName = "RadioControl";

  virtual ~RadioControlProtocol() = default;
  virtual void perform(const std::vector<std::string>& words, platform::msgport::Reply<CommandResult> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(RadioControlProtocol, (), (perform))

}  // namespace standins::radio
