#pragma once

#include "platform/value/Value.h"

namespace platform {

enum class JSONStyle { compact, indented };

/// Data, dates and UUIDs become `{"$data": "0A1B"}`, `{"$date": "2001-01-01T00:00:00Z"}` and `{"$uuid": "..."}`, and
/// are read back. The rest of what JSON lacks is lost: integer keys become texts, an error an object of its fields, a
/// number that is not finite null, and bytes that are not UTF-8 become U+FFFD.
std::string jsonText(const Value& value, JSONStyle style = JSONStyle::compact);

/// Integers become `int64`, or `uint64` beyond that, and comments are skipped. Returns none for a text that is not JSON
/// or is nested too deeply; `error` then receives what is wrong and in which line.
std::optional<Value> parseJSON(std::string_view text, std::string* error = nullptr);

}  // namespace platform
