#pragma once

#include "platform/drvbus/FennelStatisticsRecords.h"
#include "platform/value/Value.h"

namespace peerlink::FennelStatistics {

/// The driver's report on a Vidcast session over the Fennel link. The daemon only passes it on to analytics.
struct VidcastStatistics {
  platform::drvbus::morvane80211_p2p_vidcast_statistics record{};

  platform::Dictionary analyticsPayload() const;

  static platform::Dictionary driverKeyedDictionary(
      const platform::drvbus::morvane80211_p2p_vidcast_combined_statistics& combined);

  /// The comparison ignores padding and the bounds of the histogram bins.
  bool operator==(const VidcastStatistics& other) const { return analyticsPayload() == other.analyticsPayload(); }
};

}  // namespace peerlink::FennelStatistics
