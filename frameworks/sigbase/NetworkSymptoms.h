#pragma once

#include <functional>

#include "platform/value/Value.h"

/// Stands in for the network symptoms service, which scores the current network from 0 (useless) to 100 (flawless).
/// The scores follow from the condition of the network that the radio has joined.
namespace sigbase::symptoms {

// The information of an event has these two entries.
inline constexpr auto netScore = "net-score";
inline constexpr auto telemInfo = "TELEM-info";
// The dictionary under `telemInfo` has these three.
inline constexpr auto dnsTotal = "dns-total";        ///< The number of DNS servers.
inline constexpr auto dnsImpacted = "dns-impacted";  ///< The number of those that do not answer.
inline constexpr auto dataStallsScore = "data-stalls-score";

/// The status is 0, or `errors::notConnected` without a network. There is information only with status 0.
using Reply = std::function<void(std::int32_t status, std::optional<platform::Dictionary> eventInfo)>;

/// Fetches the event with the scores (event type 1). It returns at once and calls `reply` on a queue of its own.
void fetchScores(Reply reply);

}  // namespace sigbase::symptoms
