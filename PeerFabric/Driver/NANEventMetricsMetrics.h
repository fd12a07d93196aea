#pragma once

#include "PeerFabric/NANService/NANInternetSharingStatistics.h"
#include "platform/drvbus/NANStatisticsRecord.h"
#include "platform/value/Value.h"

namespace peerlink {

/// The statistics of the link with one low-latency peer, which the driver reports and analytics receive. The NAN
/// interface adds `singleBandPeers` and `internetSharingStatistics`.
struct NANEventMetricsMetrics {
  std::uint32_t version = 0;
  bool isLowLatencyOn = false;
  bool isSDB = false;
  bool vidcastEnabled = false;
  std::uint32_t hp2pCaps = 0;
  std::uint32_t hp2pCtrl = 0;
  std::uint8_t numOfPrefChan24G = 0;
  std::uint8_t numOfPrefChan5G = 0;
  std::uint8_t numOfDFSChan = 0;
  std::uint8_t singleBandPeers = 0;
  std::uint32_t selfInfraChanNum = 0;
  std::uint32_t numOfCSA = 0;
  std::uint32_t numOfQuietIE = 0;
  std::uint8_t peerIndex = 0;
  WiFiAddress peerAddress{};
  std::int32_t peerRssi24G = 0;
  std::int32_t peerRssi5G = 0;
  std::uint32_t infraChanNum = 0;
  platform::drvbus::morvane80211_fennel_low_latency_traffic_counts counts{};
  std::map<std::string_view, std::vector<double>> histograms{};  ///< The values of the bins, by payload key.
  std::optional<NANInternetSharingStatistics> internetSharingStatistics{};

  static NANEventMetricsMetrics fromDriverReport(
      const platform::drvbus::morvane80211_nan_low_latency_peer_statistics& report);

  /// The payload of the analytics event. Its readers rely on the width and sign of each number.
  platform::Dictionary dictionary() const;

  bool operator==(const NANEventMetricsMetrics&) const = default;
};

}  // namespace peerlink
