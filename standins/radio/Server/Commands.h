#pragma once

#include <span>

#include "standins/radio/Server/RadioControlProtocol.h"

namespace standins::radio {

class VirtualRadio;

/// Performs one command line of radioctl. For words that are no command, it fails with the list of commands.
CommandResult performCommand(VirtualRadio& radio, std::span<const std::string> words);

}  // namespace standins::radio
