#pragma once

#include <cstdint>

#include "platform/base/Enumeration.h"

namespace hopkit {

/// Why the peer of a datapath wants this machine's internet.
enum class PeerlinkInternetSharingPolicy : std::int64_t { off = 0, for2_4GHz = 1, forDFS = 2, forMultiple5GHz = 3 };

inline constexpr platform::Case<PeerlinkInternetSharingPolicy> peerlinkInternetSharingPolicyCases[] = {
    {PeerlinkInternetSharingPolicy::off, "IR Policy Off"},
    {PeerlinkInternetSharingPolicy::for2_4GHz, "IR Policy For 2.4GHz"},
    {PeerlinkInternetSharingPolicy::forDFS, "IR Policy for DFS"},
    {PeerlinkInternetSharingPolicy::forMultiple5GHz, "IR Policy for Multiple 5GHz"},
};
constexpr auto& cases(PeerlinkInternetSharingPolicy) { return peerlinkInternetSharingPolicyCases; }

constexpr std::string_view description(PeerlinkInternetSharingPolicy policy) {
  return platform::caseText(policy, "Unknown IR Policy");
}

}  // namespace hopkit
