/*
 * Defines why a Wi-Fi Aware activity ended, as fixed signed numbers, and pairs each reason with a
 * readable text.
 */
#pragma once

#include <cstdint>

#include "platform/base/Enumeration.h"

namespace hopkit {

/// Why a publish, a subscribe or a datapath ended.
enum class WiFiAwareTerminationReason : std::int64_t {
  timedOut = 1,
  userRequested = 2,
  chipFailure = 3,
  internetSharingFailure = 4,
  daemonTerminated = -1,
};

// A new enumerator needs a row here as well, since nothing derives the texts from the enum.
inline constexpr platform::Case<WiFiAwareTerminationReason> wiFiAwareTerminationReasonCases[] = {
    {WiFiAwareTerminationReason::timedOut, "Timed Out"},
    {WiFiAwareTerminationReason::userRequested, "User Requested"},
    {WiFiAwareTerminationReason::chipFailure, "Chip Failure"},
    {WiFiAwareTerminationReason::internetSharingFailure, "Internet Sharing Failure"},
    {WiFiAwareTerminationReason::daemonTerminated, "Daemon Terminated"},
};
// The argument's value is ignored; its type alone selects this table.
constexpr auto& cases(WiFiAwareTerminationReason) { return wiFiAwareTerminationReasonCases; }

}  // namespace hopkit
