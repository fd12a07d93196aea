#pragma once

#include "frameworks/hopkit/WiFiAwareDataSessionStatisticsReport.h"

namespace peerlink::WiFiAwareDataSessionStatistics {

/// Turns the running totals of `report` into their change since `earlier`. A total that has fallen, as after a reset
/// of the driver, gives 0; so does one that is missing.
void subtract(hopkit::WiFiAwareDataSessionStatisticsReport& report,
              const hopkit::WiFiAwareDataSessionStatisticsReport& earlier);

}  // namespace peerlink::WiFiAwareDataSessionStatistics
