#pragma once

#include <cstdint>

#include "platform/base/Enumeration.h"

namespace hopkit {

/// How the daemon answers a request. Numbers without a name may come from a newer daemon and read as "Unknown".
enum class PeerlinkError : std::int64_t {
  success = 0,
  invalidConnection = 1,
  invalidRequest = 2,
  invalidHandle = 3,
  noInstanceIDsAvailable = 4,
  insufficientResources = 5,
  invalidSecurityParameters = 6,
  unavailable = 7,
  internetSharingFailure = 8,
};

inline constexpr platform::Case<PeerlinkError> peerlinkErrorCases[] = {
    {PeerlinkError::success, "Success"},
    {PeerlinkError::invalidConnection, "Invalid Connection"},
    {PeerlinkError::invalidRequest, "Invalid Request"},
    {PeerlinkError::invalidHandle, "Invalid Handle"},
    {PeerlinkError::noInstanceIDsAvailable, "No Instance IDs Available"},
    {PeerlinkError::insufficientResources, "Insufficient Resources"},
    {PeerlinkError::invalidSecurityParameters, "Invalid Security Parameters"},
    {PeerlinkError::unavailable, "Unavailable"},
    {PeerlinkError::internetSharingFailure, "Internet Sharing Failure"},
};
constexpr auto& cases(PeerlinkError) { return peerlinkErrorCases; }

}  // namespace hopkit
