#pragma once

#include <string>
#include <string_view>

namespace wavepanes {

/// Returns the English text of a key, such as "kWiFiLocNoInternetTitle", with `argument` in its one gap. All that a
/// user reads comes from this one table. A key that the table lacks gives an empty text, never the key.
std::string localized(std::string_view key, std::string_view argument = {});

}  // namespace wavepanes
