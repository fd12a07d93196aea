#pragma once

#include <string>
#include <string_view>

namespace wavepanes {

/// Returns the English text of a key, such as "kWiFiLocNoInternetTitle", with the arguments in its gaps. All that a
/// user reads comes from this one table. A key that the table lacks gives an empty text, never the key; `tools/lint`
/// finds such keys in the sources.
std::string localized(std::string_view key, std::string_view first = {}, std::string_view second = {});

}  // namespace wavepanes
