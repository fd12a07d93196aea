#pragma once

#include "platform/log/LogHandle.h"

namespace platform {
class Dictionary;
}

namespace radiostatd {

inline constexpr platform::LogHandle logger{"morvanesys.radiostat", "default", "radiostatd::"};
/// For entries that go out without the function.
inline constexpr platform::LogHandle plainLogger{"morvanesys.radiostat", "default"};

/// Writes one debug entry for each key, "<prefix> key = value", and indents those of nested dictionaries.
void logNestedDictionary(std::string_view prefix, const platform::Dictionary& dictionary, std::size_t indent = 0);

/// The last characters of a client's token. Whoever knows a whole token can act as that client, so the log never
/// shows one.
std::string trimTokenForLogging(std::string_view token);

}  // namespace radiostatd
