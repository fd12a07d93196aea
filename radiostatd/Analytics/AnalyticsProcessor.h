#pragma once

#include "platform/queue/Time.h"
#include "platform/value/Value.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// Stores analytics by network and summarises them. This system has none; a port may attach its own.
class AnalyticsProcessor {
 public:
  virtual ~AnalyticsProcessor() = default;

  virtual void ageOutAnalytics(TimeInterval olderThan) = 0;
  virtual void processRSMessageMetric(std::string_view name, const Value& data) = 0;
  virtual void processDatapathMetricStream(ByteView metricData, std::optional<Date> date) = 0;
  virtual void performPruneBasedOnStoreSizeAndSave() = 0;
  virtual Value summarizeAnalyticsForNetwork(std::string_view network, std::uint64_t maxAgeInDays) = 0;

  std::uint64_t testDateDiffDays = 0;
  std::uint64_t deploymentMetricDiffDays = 0;
  std::uint64_t numRoamSamples = 0;
};

}  // namespace radiostatd
