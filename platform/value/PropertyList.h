#pragma once

#include "platform/value/Value.h"

namespace platform {

/// Returns an XML property list, or none if `value` holds what the format cannot: null, a UUID, an error, an integer
/// key, or a text that is not UTF-8 or has control characters other than tab and line ends.
std::optional<std::string> propertyListText(const Value& value);

/// Integers become `int64`, or `uint64` beyond that. A document type is skipped, never loaded, and defines no
/// entities. When it gives none, `error` receives what is wrong and where.
std::optional<Value> parsePropertyList(std::string_view text, std::string* error = nullptr);

}  // namespace platform
