#pragma once

#include <cstdarg>
#include <optional>
#include <string>
#include <string_view>

namespace wlanctl {

/// Formats like `vsprintf`, with "%@" for the description of a `MorvaneValueRef`. Returns none for an unknown
/// conversion, which includes "%n".
std::optional<std::string> formattedText(std::string_view format, va_list arguments);

}  // namespace wlanctl
