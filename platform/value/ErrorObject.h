#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/base/Record.h"

namespace platform {

/// An error as it travels between programs. The code has its meaning within the domain; the texts are for people.
struct ErrorObject {
  std::string domain;
  std::int64_t code = 0;
  std::string description;
  std::optional<std::string> failureReason;
  std::optional<std::string> recoverySuggestion;

  bool operator==(const ErrorObject&) const = default;
};
BOOST_DESCRIBE_STRUCT(ErrorObject, (), (domain, code, description, failureReason, recoverySuggestion))

}  // namespace platform
