#pragma once

#include <string>
#include <string_view>

namespace platform {

/// Makes a stranger's text safe to show on one line. U+FFFD takes the place of bad UTF-8, of non-characters, and of
/// the characters that steer a terminal, break a line or change the direction of writing. It also replaces what nobody
/// can see, unless that may build an emoji or shape a letter, so that an impostor's name looks like no other.
std::string displayable(std::string_view text);

}  // namespace platform
