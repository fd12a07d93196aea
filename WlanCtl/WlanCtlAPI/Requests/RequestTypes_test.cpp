/*
 * Guards the numbers that identify requests. Two lists name them: the enumeration that the library
 * sends with, and the constants that clients in C pass in. A raw call copies the client's number
 * unchanged into the record for the driver, so a constant that drifted apart could reach the
 * driver as a different request without any error from the compiler. The test pairs both names by
 * hand and compares the numbers.
 */
#include <gtest/gtest.h>

#include "WlanCtl/Morvane80211RequestTypes.h"
#include "WlanCtl/WlanCtlAPI/Base.h"

namespace wlanctl {
namespace {

// Clients in C have a list of their own, since they cannot include the driver's.
TEST(RequestTypes, ClientsAndDriverAgreeOnTheirNumbers) {
  // Each pair is one request under both names, the library's first. Nothing derives this table
  // from the lists: a request that is added to both needs a row here, or its numbers go unchecked.
  // The names need not match word for word, as accessPointElements and AP_IE_LIST show; only the
  // numbers are compared.
  const std::pair<Request, std::int32_t> inBothLists[] = {
      {Request::cardSpecific, MORVANE80211_IOC_CARD_SPECIFIC},
      {Request::ssid, MORVANE80211_IOC_SSID},
      {Request::channel, MORVANE80211_IOC_CHANNEL},
      {Request::rate, MORVANE80211_IOC_RATE},
      {Request::bssid, MORVANE80211_IOC_BSSID},
      {Request::cardCapabilities, MORVANE80211_IOC_CARD_CAPABILITIES},
      {Request::state, MORVANE80211_IOC_STATE},
      {Request::phyMode, MORVANE80211_IOC_PHY_MODE},
      {Request::rssi, MORVANE80211_IOC_RSSI},
      {Request::noise, MORVANE80211_IOC_NOISE},
      {Request::power, MORVANE80211_IOC_POWER},
      {Request::accessPointElements, MORVANE80211_IOC_AP_IE_LIST},
      {Request::currentNetwork, MORVANE80211_IOC_CURRENT_NETWORK},
      {Request::associateResult, MORVANE80211_IOC_ASSOCIATE_RESULT},
      {Request::disassociate, MORVANE80211_IOC_DISASSOCIATE},
      {Request::supportedChannels, MORVANE80211_IOC_SUPPORTED_CHANNELS},
      {Request::rateSet, MORVANE80211_IOC_RATE_SET},
      {Request::driverVersion, MORVANE80211_IOC_DRIVER_VERSION},
      {Request::hardwareVersion, MORVANE80211_IOC_HARDWARE_VERSION},
      {Request::countryCode, MORVANE80211_IOC_COUNTRY_CODE},
      {Request::mcs, MORVANE80211_IOC_MCS},
      {Request::mcsIndexSet, MORVANE80211_IOC_MCS_INDEX_SET},
      {Request::virtualInterfaceCreate, MORVANE80211_IOC_VIRTUAL_IF_CREATE},
      {Request::virtualInterfaceDelete, MORVANE80211_IOC_VIRTUAL_IF_DELETE},
      {Request::reassociate, MORVANE80211_IOC_REASSOCIATE},
      {Request::fennelSyncEnabled, MORVANE80211_IOC_FENNEL_SYNC_ENABLED},
      {Request::fennelPeerServiceRequest, MORVANE80211_IOC_FENNEL_PEER_SERVICE_REQUEST},
      {Request::fennelStrategy, MORVANE80211_IOC_FENNEL_STRATEGY},
      {Request::fennelPeerTrafficRegistration, MORVANE80211_IOC_FENNEL_PEER_TRAFFIC_REGISTRATION},
      {Request::fennelPeerDatabase, MORVANE80211_IOC_FENNEL_PEER_DATABASE},
      {Request::channelsInfo, MORVANE80211_IOC_CHANNELS_INFO},
      {Request::fennelOperatingMode, MORVANE80211_IOC_FENNEL_OPER_MODE},
      {Request::fennelStatistics, MORVANE80211_IOC_FENNEL_STATISTICS},
      {Request::chipReset, MORVANE80211_IOC_RESET_CHIP},
      {Request::rangingEnable, MORVANE80211_IOC_RANGING_ENABLE},
      {Request::hardwareSupportedChannels, MORVANE80211_IOC_HW_SUPPORTED_CHANNELS},
      {Request::trapMiniDump, MORVANE80211_IOC_TRAP_RUINLOG_MINI_DUMP},
      {Request::fennelLowLatencyStatistics, MORVANE80211_IOC_FENNEL_LOW_LATENCY_STATISTICS},
      {Request::linkQualityDump, MORVANE80211_IOC_LQM_METRICS_RUINLOG_DATA},
      {Request::linkQualitySummary, MORVANE80211_IOC_LQM_SUMMARY},
      {Request::linkQualityRingBuffer, MORVANE80211_IOC_LQM_RING_BUFFER_DATA},
      {Request::reassociateWithLogs, MORVANE80211_IOC_REASSOCIATE_WITH_LOGSNARE},
      {Request::legendQuery, MORVANE80211_CTP_LEGEND},
  };
  for (const auto& [request, type] : inBothLists) {
    // An expectation instead of an assertion, so that one run reports each pair that differs. The
    // message looks up a name for the client's number, because the failed comparison alone would
    // show two bare integers.
    EXPECT_EQ(rawValue(request), type) << convertMorvane80211IOCTLToString(type);
  }
}

}  // namespace
}  // namespace wlanctl
