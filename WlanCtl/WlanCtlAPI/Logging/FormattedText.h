#pragma once

#include <cstdarg>
#include <optional>
#include <string>
#include <string_view>

namespace wlanctl {

/// As `vsprintf`, with "%@" for the description of a `MorvaneValueRef`. None for a conversion that it does not know,
/// of which "%n" is one.
std::optional<std::string> formattedText(std::string_view format, va_list arguments);

}  // namespace wlanctl
