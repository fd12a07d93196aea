#pragma once

#include "frameworks/hopkit/WiFiAwareDataSessionStatisticsReport.h"

namespace peerlink::WiFiAwareDataSessionStatistics {

/// Turns the running totals of `report` into their change since `earlier`. A total that is missing, or has fallen as it
/// does after a driver reset, gives 0.
void subtract(hopkit::WiFiAwareDataSessionStatisticsReport& report,
              const hopkit::WiFiAwareDataSessionStatisticsReport& earlier);

}  // namespace peerlink::WiFiAwareDataSessionStatistics
