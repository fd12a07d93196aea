/*
 * Gives the traffic state of a data session fixed numbers and a table from which its text is
 * looked up.
 */
#pragma once

#include <cstdint>

#include "platform/base/Enumeration.h"

namespace hopkit {

/// Whether a client has traffic on its data session.
enum class WiFiAwareDataSessionLinkStatus : std::int64_t {
  idle = 0,
  active = 1,
};

inline constexpr platform::Case<WiFiAwareDataSessionLinkStatus> wiFiAwareDataSessionLinkStatusCases[] = {
    {WiFiAwareDataSessionLinkStatus::idle, "idle"},
    {WiFiAwareDataSessionLinkStatus::active, "active"},
};
// Argument-dependent lookup finds this through the enum's namespace; the argument only picks the
// overload.
constexpr auto& cases(WiFiAwareDataSessionLinkStatus) { return wiFiAwareDataSessionLinkStatusCases; }

constexpr std::string_view description(WiFiAwareDataSessionLinkStatus status) {
  // A number that the table lacks, such as 2, gives "unknown".
  return platform::caseText(status, "unknown");
}

}  // namespace hopkit
