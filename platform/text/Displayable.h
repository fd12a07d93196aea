#pragma once

#include <string>
#include <string_view>

namespace platform {

/// Makes a stranger's text safe to show on one line. U+FFFD takes the place of bad UTF-8, of non-characters, and of
/// the characters that steer a terminal, break a line or change the direction of writing. It also replaces what nobody
/// can see, so that no two names look alike, but not where that builds an emoji or shapes the letters beside it.
std::string displayable(std::string_view text);

}  // namespace platform
