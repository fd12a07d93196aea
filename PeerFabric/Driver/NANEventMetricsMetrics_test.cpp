#include "PeerFabric/Driver/NANEventMetricsMetrics.h"

#include <gtest/gtest.h>

#include "testing/Hex.h"

namespace peerlink {
namespace {

using platform::Dictionary;
using Sharing = NANInternetSharingStatistics;

/// A report in which every counter and every word of a histogram holds its own offset.
NANEventMetricsMetrics metricsOfSampleReport() {
  auto bytes =
      "01000000 02 00 01 ee  03000000 04000000  05 06 07 ee  08000000 09000000 0a000000"
      "0b 02ab00000001 ee  d8ffffff c4ffffff 95000000 eeeeeeee"_hex;
  while (bytes.size() < 272) append(bytes, platform::bytesOf(std::uint64_t{bytes.size()}));
  while (bytes.size() < 3872) append(bytes, platform::bytesOf(static_cast<double>(bytes.size())));
  return NANEventMetricsMetrics::fromDriverReport(
      load<platform::drvbus::morvane80211_nan_low_latency_peer_statistics>(bytes));
}

void expectEntries(const Dictionary& payload, const Dictionary& expected) {
  for (const auto& [key, value] : expected) {
    EXPECT_EQ(payload[key], value) << key.description();
    EXPECT_EQ(payload[key].kind(), value.kind()) << key.description();
  }
}

TEST(NANEventMetricsMetrics, FlattensTheDriversReport) {
  const auto payload = metricsOfSampleReport().dictionary();
  EXPECT_EQ(payload.size(), 169U);
  const Dictionary expected{
      {"NAN_HPP_VERSION", 1U},
      {"NAN_HPP_IS_LOW_LATENCY_ON", true},
      {"NAN_HPP_IS_SDB", false},
      {"NAN_HPP_VIDCAST_ENABLED", true},
      {"NAN_HPP_HP2P_CAPS", 3U},
      {"NAN_HPP_HP2P_CONTROL", 4U},
      {"NAN_HPP_NUM_OF_PREF_CHANNEL_2_4_G", std::uint8_t{5}},
      {"NAN_HPP_NUM_OF_PREF_CHANNEL_5_G", std::uint8_t{6}},
      {"NAN_HPP_NUM_OF_DFS_CHANNELS", std::uint8_t{7}},
      {"NAN_HPP_SINGLE_BAND_PEERS", std::uint8_t{0}},
      {"NAN_HPP_SELF_CHANNEL", 8U},
      {"NAN_HPP_NUM_OF_CSA_RECEIVED", 9U},
      {"NAN_HPP_NUM_OF_QUIET_IE_RECEIVED", 10U},
      {"NAN_HPP_PEER_INDEX", std::uint8_t{11}},
      {"NAN_HPP_PEER_MAC_ADDRESS", "02:ab:00:00:00:01"},
      {"NAN_HPP_PEER_RSSI_2_4_G", -40},
      {"NAN_HPP_PEER_RSSI_5_G", -60},
      {"NAN_HPP_PEER_INFRA_CHANNEL", 149U},
      {"NAN_HPP_TX_SUCCESS_COUNT_KEY", std::uint64_t{56}},
      {"NAN_HPP_TX_OVERRIDE_ON_5G_KEY", std::uint64_t{200}},
      {"NAN_HPP_TX_TOTAL_PACKET_COUNT_KEY", std::uint64_t{216}},
      {"NAN_HPP_TX_SWITCH_HOF_COUNT_KEY", std::uint64_t{264}},
      {"NAN_HPP_TX_TOTAL_DELAY_HIST_KEY0", 272.0 + 16},
      {"NAN_HPP_TX_RETRIES_HIST_KEY5", 1712.0 + 5 * 24 + 16},
      {"NAN_HPP_TX_CCA_HIST_KEY9", 2504.0 + 9 * 24 + 16},
      {"NAN_HPP_RX_HW_DELAY_HIST_KEY0", 3536.0 + 16},
      {"NAN_HPP_RX_DATA_RATE_HIST_KEY3", 3776.0 + 3 * 24 + 16},
      {"NAN_IR_STATUS", std::int64_t{0}},
  };
  expectEntries(payload, expected);
}

TEST(NANEventMetricsMetrics, AddsInternetSharingWithNumberedRequesters) {
  using enum InternetSharingPolicyChannelState;
  auto metrics = metricsOfSampleReport();
  metrics.internetSharingStatistics = Sharing{
      .status = Sharing::Status::success,
      .provider = {Sharing::Provider::SharingMode::dhcpServer, true},
      .requesters = {{{1, {}}, {2500ms, dfsChannel}}, {{2, {}}, {TimeInterval::never(), on2_4GHz}}},
  };
  const Dictionary expected{
      {"NAN_IR_STATUS", std::int64_t{1}},
      {"NAN_IR_PROVIDER_ETHERNET", true},
      {"NAN_IR_PROVIDER_MODE", std::uint8_t{2}},
      {"NAN_IR_REQUESTERS_COUNT", std::int64_t{2}},
      {"NAN_IR_REQUESTER_POLICY1", std::uint8_t{4}},
      {"NAN_IR_REQUESTER_DHCP1", std::int64_t{2}},
      {"NAN_IR_REQUESTER_POLICY2", std::uint8_t{1}},
      {"NAN_IR_REQUESTER_DHCP2", std::numeric_limits<std::int64_t>::max()},
  };
  expectEntries(metrics.dictionary(), expected);

  metrics.internetSharingStatistics->status = Sharing::Status::failed;
  EXPECT_EQ(metrics.dictionary()["NAN_IR_STATUS"], 0);
}

}  // namespace
}  // namespace peerlink
