#pragma once

#include "radiostatd/Driver/RSMorvane80211.h"

namespace radiostatd {

/// What the populator asks of the infrastructure interface's driver, apart from the samples. Every call may block.
class StatisticsDriver {
 public:
  /// These two give none while there is no infrastructure interface.
  virtual std::optional<std::string> interfaceName() = 0;
  virtual std::optional<std::uint32_t> phyMode() = 0;
  /// The registry's number for the service that has the statistics channels; 0 when there is none.
  virtual std::uint32_t statisticsService() = 0;
  /// None when the query fails.
  virtual std::optional<Array> queryLegend(const LegendQuery& query) = 0;

 protected:
  ~StatisticsDriver() = default;
};

}  // namespace radiostatd
