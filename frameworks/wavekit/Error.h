#pragma once

#include <string_view>

#include "platform/base/UniqueFunction.h"
#include "platform/value/ErrorObject.h"

namespace wavekit {

/// The end of a request: an error, or none for success.
using Outcome = std::optional<platform::ErrorObject>;
/// Gets the outcome of a request, exactly once.
using Completion = platform::UniqueFunction<void(Outcome)>;

inline constexpr std::string_view posixErrorDomain = "POSIX";            ///< A number of `platform::errors`.
inline constexpr std::string_view statusErrorDomain = "PlatformStatus";  ///< Of the credential store, or a right.
inline constexpr std::string_view radioErrorDomain = "Morvane80211APIErrorDomain";  ///< A status of the radio library.
inline constexpr std::string_view RdErrorDomain = "RdErrorDomain";  ///< The status of a join with system credentials.

// Each error is described by an English text for its code.
platform::ErrorObject posixError(std::int32_t number);
platform::ErrorObject statusError(std::int32_t status);
platform::ErrorObject radioError(std::int32_t status);
platform::ErrorObject systemCredentialError(std::int32_t status);

/// Tells whether a join may have failed because its password was wrong or missing.
bool mayBeWrongPassword(const platform::ErrorObject& error);

}  // namespace wavekit
