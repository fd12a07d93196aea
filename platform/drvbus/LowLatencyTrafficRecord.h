#pragma once

#include <cstddef>
#include <cstdint>

/// The traffic statistics of a low-latency session. The driver reports them in the same form for NAN and Fennel.
namespace platform::drvbus {

struct histogramBin_s {
  double binStart;
  double binEnd;
  double value;

  bool operator==(const histogramBin_s&) const = default;
};

struct morvane80211_fennel_low_latency_traffic_counts {
  std::uint64_t txSuccessCount;
  std::uint64_t txExpiredCount;
  std::uint64_t txNoBuffCount;
  std::uint64_t txNoACKCount;
  std::uint64_t txFailCount;
  std::uint64_t txNoResourcesCount;
  std::uint64_t txIOErrorCount;
  std::uint64_t txMBFreeCount;
  std::uint64_t txChipModeErrorCount;
  std::uint64_t txNoRemotePeerCount;
  std::uint64_t txInternalErrorCount;
  std::uint64_t txDroppedCount;
  std::uint64_t txFirmwareFreePacketCount;
  std::uint64_t txMaxRetriesCount;
  std::uint64_t txForceLifetimeExpiredCount;
  std::uint64_t txErrorCount;
  std::uint64_t txOn5GCount;
  std::uint64_t txOn2GCount;
  std::uint64_t txOverRideOn5GCount;
  std::uint64_t txNACount;
  std::uint64_t rxPktCount;
  std::uint64_t rxOn5GCount;
  std::uint64_t rxOn2GCount;
  std::uint64_t txRequeueCount;
  std::uint64_t txRequeueFailCount;
  std::uint64_t txSwitchNAVCount;
  std::uint64_t txSwitchHOFCount;

  bool operator==(const morvane80211_fennel_low_latency_traffic_counts&) const = default;
};
static_assert(sizeof(morvane80211_fennel_low_latency_traffic_counts) == 216);

/// A full record has the bounds of each bin, a reduced one only its value.
template <class Bin>
struct LowLatencyHistograms {
  Bin txTotalDelay[10];
  Bin txCompletionDelay[10];
  Bin txIPCDelay[10];
  Bin txFWDelay[10];
  Bin txHWDelay[10];
  Bin txDataRate[10];
  Bin txRetries[6];
  Bin txPacketBurstSize[9];
  Bin txPacketBurstInterval[9];
  Bin txPacketExpiry[4];
  Bin txConsecutiveErrors[5];
  Bin txCCA[10];
  Bin requeueCount[3];
  Bin rxTotalDelay[10];
  Bin rxIPCDelay[10];
  Bin rxFWDelay[10];
  Bin rxDataRate[10];
  Bin rxRSSI[4];

  bool operator==(const LowLatencyHistograms&) const = default;
};
using morvane80211_fennel_low_latency_traffic_histograms = LowLatencyHistograms<histogramBin_s>;
using morvane80211_fennel_low_latency_traffic_histograms_reduced = LowLatencyHistograms<double>;

template <class Bin>
struct LowLatencyTraffic {
  morvane80211_fennel_low_latency_traffic_counts counts;
  LowLatencyHistograms<Bin> histograms;

  bool operator==(const LowLatencyTraffic&) const = default;
};
using morvane80211_fennel_low_latency_traffic = LowLatencyTraffic<histogramBin_s>;
using morvane80211_fennel_low_latency_traffic_reduced = LowLatencyTraffic<double>;
static_assert(sizeof(morvane80211_fennel_low_latency_traffic) == 3816);
static_assert(sizeof(morvane80211_fennel_low_latency_traffic_reduced) == 1416);

}  // namespace platform::drvbus
