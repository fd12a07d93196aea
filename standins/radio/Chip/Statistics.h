#pragma once

#include "platform/drvbus/LowLatencyTrafficRecord.h"
#include "standins/radio/Chip/Link.h"

// Packets pass beside the chip, so its statistics count only the frames of its links, all as sent on 5 GHz.
namespace standins::radio {

inline drvbus::morvane80211_fennel_low_latency_traffic_counts countsOf(const Traffic& traffic) {
  return {.txSuccessCount = traffic.sentFrames,
          .txNoACKCount = traffic.failedFrames,
          .txErrorCount = traffic.failedFrames,
          .txOn5GCount = traffic.sentFrames,
          .rxPktCount = traffic.receivedFrames,
          .rxOn5GCount = traffic.receivedFrames,
          .txRequeueCount = traffic.retries};
}

/// All received frames fall into the bin of the latest one.
inline std::array<drvbus::histogramBin_s, 4> rssiHistogramOf(const Traffic& traffic) {
  std::array<drvbus::histogramBin_s, 4> bins{{{-128, -80}, {-80, -65}, {-65, -50}, {-50, 128}}};
  const auto bin = std::ranges::find_if(bins, [&](const auto& one) { return traffic.lastRSSI < one.binEnd; });
  bin->value = static_cast<double>(traffic.receivedFrames);
  return bins;
}

inline drvbus::morvane80211_fennel_low_latency_traffic lowLatencyTrafficOf(const Traffic& traffic) {
  drvbus::morvane80211_fennel_low_latency_traffic record{countsOf(traffic)};
  std::ranges::copy(rssiHistogramOf(traffic), record.histograms.rxRSSI);
  return record;
}

}  // namespace standins::radio
