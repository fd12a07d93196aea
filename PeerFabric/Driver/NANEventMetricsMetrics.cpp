#include "PeerFabric/Driver/NANEventMetricsMetrics.h"

namespace peerlink {
namespace {

using platform::Dictionary;
using Counts = platform::drvbus::morvane80211_fennel_low_latency_traffic_counts;
using Histograms = platform::drvbus::morvane80211_fennel_low_latency_traffic_histograms;

// The last row of `counterKeys` and the last two of `histogramKeys` carry other values than their keys suggest. The
// keys stay, because the readers of the analytics event rely on them.
constexpr std::pair<std::string_view, std::uint64_t Counts::*> counterKeys[] = {
    {"NAN_HPP_TX_SUCCESS_COUNT_KEY", &Counts::txSuccessCount},
    {"NAN_HPP_TX_EXPIRED_COUNT_KEY", &Counts::txExpiredCount},
    {"NAN_HPP_TX_NO_BUFFER_COUNT_KEY", &Counts::txNoBuffCount},
    {"NAN_HPP_TX_NO_ACK_COUNT_KEY", &Counts::txNoACKCount},
    {"NAN_HPP_TX_FAIL_COUNT_KEY", &Counts::txFailCount},
    {"NAN_HPP_TX_NO_RESOURCES_KEY", &Counts::txNoResourcesCount},
    {"NAN_HPP_TX_IO_ERROR_COUNT_KEY", &Counts::txIOErrorCount},
    {"NAN_HPP_TX_MBUFF_NOT_FREE_COUNT_KEY", &Counts::txMBFreeCount},
    {"NAN_HPP_TX_CHIP_MODE_ERROR_KEY", &Counts::txChipModeErrorCount},
    {"NAN_HPP_TX_NO_REMOTE_PEER_COUNT_KEY", &Counts::txNoRemotePeerCount},
    {"NAN_HPP_TX_INTERNAL_ERROR_KEY", &Counts::txInternalErrorCount},
    {"NAN_HPP_TX_DROPPED_COUNT_KEY", &Counts::txDroppedCount},
    {"NAN_HPP_TX_FW_FREE_PACKET_COUNT_KEY", &Counts::txFirmwareFreePacketCount},
    {"NAN_HPP_TX_MAX_RETRIES_KEY", &Counts::txMaxRetriesCount},
    {"NAN_HPP_TX_FORCE_LIFETIME_EXPIRED_KEY", &Counts::txForceLifetimeExpiredCount},
    {"NAN_HPP_TX_ERROR_COUNT_KEY", &Counts::txErrorCount},
    {"NAN_HPP_TX_ON_5G_KEY", &Counts::txOn5GCount},
    {"NAN_HPP_TX_IN_2G_KEY", &Counts::txOn2GCount},
    {"NAN_HPP_TX_OVERRIDE_ON_5G_KEY", &Counts::txOverRideOn5GCount},
    {"NAN_HPP_TX_SWITCH_NAV_COUNT_KEY", &Counts::txSwitchNAVCount},
    {"NAN_HPP_TX_SWITCH_HOF_COUNT_KEY", &Counts::txSwitchHOFCount},
    {"NAN_HPP_TX_TOTAL_PACKET_COUNT_KEY", &Counts::rxPktCount},
};

template <auto histogram>
std::vector<double> valuesOf(const Histograms& histograms) {
  std::vector<double> values;
  for (const auto& bin : histograms.*histogram) values.push_back(bin.value);
  return values;
}

constexpr std::pair<std::string_view, std::vector<double> (*)(const Histograms&)> histogramKeys[] = {
    {"NAN_HPP_TX_TOTAL_DELAY_HIST_KEY", valuesOf<&Histograms::txTotalDelay>},
    {"NAN_HPP_TX_IPC_DELAY_HIST_KEY", valuesOf<&Histograms::txIPCDelay>},
    {"NAN_HPP_TX_FW_DELAY_HIST_KEY", valuesOf<&Histograms::txFWDelay>},
    {"NAN_HPP_TX_HW_DELAY_HIST_KEY", valuesOf<&Histograms::txHWDelay>},
    {"NAN_HPP_TX_DATA_RATE_HIST_KEY", valuesOf<&Histograms::txDataRate>},
    {"NAN_HPP_TX_CCA_HIST_KEY", valuesOf<&Histograms::txCCA>},
    {"NAN_HPP_TX_RETRIES_HIST_KEY", valuesOf<&Histograms::txRetries>},
    {"NAN_HPP_TX_PACKET_BURST_SIZE_HIST_KEY", valuesOf<&Histograms::txPacketBurstSize>},
    {"NAN_HPP_TX_PACKET_BURST_INTERVAL_HIST_KEY", valuesOf<&Histograms::txPacketBurstInterval>},
    {"NAN_HPP_RX_TOTAL_DELAY_HIST_KEY", valuesOf<&Histograms::rxTotalDelay>},
    {"NAN_HPP_RX_IPC_DELAY_HIST_KEY", valuesOf<&Histograms::rxIPCDelay>},
    {"NAN_HPP_RX_FW_DELAY_HIST_KEY", valuesOf<&Histograms::rxFWDelay>},
    {"NAN_HPP_RX_HW_DELAY_HIST_KEY", valuesOf<&Histograms::rxDataRate>},
    {"NAN_HPP_RX_DATA_RATE_HIST_KEY", valuesOf<&Histograms::rxRSSI>},
};

void addSharingEntries(Dictionary& payload, const NANInternetSharingStatistics& sharing) {
  payload.set("NAN_IR_PROVIDER_ETHERNET", sharing.provider.onEthernet);
  payload.set("NAN_IR_PROVIDER_MODE", rawValue(sharing.provider.sharingMode));
  payload.set("NAN_IR_REQUESTERS_COUNT", static_cast<std::int64_t>(sharing.requesters.size()));
  for (int number = 1; const auto& [datapath, requester] : sharing.requesters) {
    payload.set(fmt::format("NAN_IR_REQUESTER_POLICY{}", number), rawValue(requester.policy));
    payload.set(fmt::format("NAN_IR_REQUESTER_DHCP{}", number), requester.dhcpDelay.seconds());
    ++number;
  }
}

}  // namespace

NANEventMetricsMetrics NANEventMetricsMetrics::fromDriverReport(
    const platform::drvbus::morvane80211_nan_low_latency_peer_statistics& report) {
  const auto& peer = report.peerStats;
  NANEventMetricsMetrics metrics{
      .version = report.version,
      .isLowLatencyOn = report.isLowlatencyOn != 0,
      .isSDB = report.isSDB != 0,
      .vidcastEnabled = report.vidcastEnabled != 0,
      .hp2pCaps = report.hp2pCaps,
      .hp2pCtrl = report.hp2pCtrl,
      .numOfPrefChan24G = report.numOfPrefChan24G,
      .numOfPrefChan5G = report.numOfPrefChan5G,
      .numOfDFSChan = report.numOfDFSChan,
      .selfInfraChanNum = report.selfInfraChanNum,
      .numOfCSA = report.numOfCSA,
      .numOfQuietIE = report.numOfQuietIE,
      .peerIndex = peer.peerIndex,
      .peerAddress = load<WiFiAddress>(peer.peerAddr),
      .peerRssi24G = peer.peerRssi24G,
      .peerRssi5G = peer.peerRssi5G,
      .infraChanNum = peer.infraChanNum,
      .counts = peer.trafficStats.counts,
  };
  for (const auto& [key, values] : histogramKeys) metrics.histograms[key] = values(peer.trafficStats.histograms);
  return metrics;
}

Dictionary NANEventMetricsMetrics::dictionary() const {
  const auto& sharing = internetSharingStatistics;
  const bool isSharing = sharing && sharing->status == NANInternetSharingStatistics::Status::success;
  Dictionary payload{
      {"NAN_HPP_VERSION", version},
      {"NAN_HPP_IS_LOW_LATENCY_ON", isLowLatencyOn},
      {"NAN_HPP_IS_SDB", isSDB},
      {"NAN_HPP_VIDCAST_ENABLED", vidcastEnabled},
      {"NAN_HPP_HP2P_CAPS", hp2pCaps},
      {"NAN_HPP_HP2P_CONTROL", hp2pCtrl},
      {"NAN_HPP_NUM_OF_PREF_CHANNEL_2_4_G", numOfPrefChan24G},
      {"NAN_HPP_NUM_OF_PREF_CHANNEL_5_G", numOfPrefChan5G},
      {"NAN_HPP_PEER_INDEX", peerIndex},
      {"NAN_HPP_PEER_MAC_ADDRESS", peerAddress.description()},
      {"NAN_HPP_PEER_RSSI_2_4_G", peerRssi24G},
      {"NAN_HPP_PEER_RSSI_5_G", peerRssi5G},
      {"NAN_HPP_SELF_CHANNEL", selfInfraChanNum},
      {"NAN_HPP_NUM_OF_DFS_CHANNELS", numOfDFSChan},
      {"NAN_HPP_SINGLE_BAND_PEERS", singleBandPeers},
      {"NAN_HPP_NUM_OF_CSA_RECEIVED", numOfCSA},
      {"NAN_HPP_NUM_OF_QUIET_IE_RECEIVED", numOfQuietIE},
      {"NAN_HPP_PEER_INFRA_CHANNEL", infraChanNum},
      {"NAN_IR_STATUS", std::int64_t{isSharing ? 1 : 0}},
  };
  for (const auto& [key, counter] : counterKeys) payload.set(key, counts.*counter);
  for (const auto& [key, values] : histograms) {
    for (std::size_t bin = 0; bin < values.size(); ++bin) payload.set(fmt::format("{}{}", key, bin), values[bin]);
  }
  if (sharing) addSharingEntries(payload, *sharing);
  return payload;
}

}  // namespace peerlink
