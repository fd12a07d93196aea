#include <cmath>

#include <gtest/gtest.h>

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"
#include "testing/Hex.h"
#include "testing/LibraryHandle.h"
#include "testing/MonitoredLibrary.h"
#include "testing/RecordBytes.h"

namespace wlanctl {
namespace {

using platform::Array, platform::borrowedRef, platform::Dictionary, platform::recordBytes, platform::Value;
using Delivered = MonitoredLibrary::Delivered;

class Ranging : public testing::Test, protected MonitoredLibrary {
 protected:
  Ranging() : MonitoredLibrary{83} {}

  std::int32_t range(Value peers, double timeout = 1) {
    return Morvane80211RangeAsync(handle, borrowedRef(peers), timeout);
  }
  /// The radio takes the sets of `type`, and notes their value field.
  void intercept(Request type) {
    radio.script(type, standins::radio::Direction::set, [this](auto& call) {
      sentValue = call.value;
      return 0;
    });
  }
  std::optional<Delivered> done(std::uint8_t peerCount, std::uint8_t status) {
    return decodeWhilePending(recordBytes(12, {{4, {peerCount}}, {8, {status}}}));
  }
  std::optional<Delivered> decodeWhilePending(ByteView payload) {
    handle->binding()->pending->ranging.putBack({});
    return decode(payload);
  }

  std::int32_t sentValue = -1;
};

TEST_F(Ranging, WritesEachKindOfPeer) {
  const Dictionary settings{
      {"STATION_MAC", "2:0:0:0:0:1"},  {"RANGING_TOKEN_ID", "abcdefg"}, {"RANGING_PMK", ByteString(70, 0xEE)},
      {"RANGING_NUM_MEASUREMENTS", 3}, {"RANGING_CORE_MASK", 4},        {"RANGING_MODE", 5},
      {"RANGING_PEER_FLAGS", 0x8006},  {"RANGING_TIMEOUT", 7},          {"RANGING_INTERVAL", 8},
      {"RANGING_EGRESS", 9},           {"RANGING_INGRESS", 10},         {"RANGING_RETURN_PARTIAL", true},
  };
  const Dictionary leftOut{{"STATION_MAC", "no address"}, {"RANGING_PMK", "ff"_hex}};
  ASSERT_EQ(range(Array{settings, Value{}, leftOut, "2:0:0:0:0:2", 17, "020000000003ff"_hex, "none either"}), 0);
  EXPECT_EQ(radio.requests().back().data,
            recordBytes(1800, {{0, "01000000 04000000"_hex},
                               {8 + 20, "616263646566 020000000001 00000000 0680"_hex},
                               {8 + 40, ByteString(64, 0xEE)},
                               {8 + 104, "4000 03"_hex},
                               {8 + 120, "0400 0000 05 000000 07000000 0800 0a00 0900"_hex},
                               {8 + 440, {1}},
                               {456 + 26, "020000000002"_hex},
                               {1352 + 26, "020000000003"_hex}}));

  for (const Value& peers : Array{Array{}, Array(5, "2:0:0:0:0:1"), Array{Dictionary{{"RANGING_MODE", 256}}},
                                  Array{Dictionary{{"RANGING_PMK", "a text"}}}, 1}) {
    EXPECT_EQ(range(peers), kM11ParamErr);
  }
}

TEST_F(Ranging, TheValueFieldTellsTimeoutStopOrSwitch) {
  intercept(Request::ranging);
  for (const auto& [timeout, seconds] : {std::pair{0.4, 5}, {12.9, 12}, {-3, 5}, {NAN, 5}, {1e30, INT32_MAX}}) {
    EXPECT_EQ(range(Array{"2:0:0:0:0:1"}, timeout), 0);
    EXPECT_EQ(sentValue, seconds);
  }
  EXPECT_EQ(Morvane80211RangingStopAsync(handle, nullptr), 0);
  EXPECT_EQ(sentValue, 0);

  intercept(Request::rangingEnable);
  Value peers = Array{"2:0:0:0:0:1"};
  EXPECT_EQ(Morvane80211Set(handle, MORVANE80211_IOC_RANGING_ENABLE, 7, borrowedRef(peers), 8), 0);
  EXPECT_EQ(sentValue, 7);
  EXPECT_EQ(radio.requests().back().data, recordBytes(1800, {{0, "01000000 01"_hex}, {34, "020000000001"_hex}}));
  EXPECT_EQ(Morvane80211Set(handle, MORVANE80211_IOC_RANGING_ENABLE, 0, nullptr, 0), 0);
}

TEST_F(Ranging, MeasuresAnAccessPointUnlessStopped) {
  radio.configure([](auto& configuration) { configuration.networks = {{.bssid{2, 0, 0, 0, 0, 1}, .distance = 2.5}}; });
  ASSERT_EQ(range(Array{"2:0:0:0:0:1"}), 0);
  const auto [status, peers] = next().value();
  EXPECT_EQ(status, 0);
  EXPECT_EQ(peers.as<Array>().value().at(0)["RANGING_DISTANCE"], Value{2.5});
  EXPECT_FALSE(handle->binding()->pending->ranging.take());

  ASSERT_EQ(range(Array{"2:0:0:0:0:1", "2:0:0:0:0:9"}), 0);
  EXPECT_EQ(next().value().status, -3933);

  ASSERT_EQ(range(Array{"2:0:0:0:0:1"}), 0);
  EXPECT_EQ(range(Array{"2:0:0:0:0:1"}), errors::busy);
  EXPECT_EQ(Morvane80211RangingStopAsync(handle, nullptr), 0);
  EXPECT_EQ(next(), (Delivered{kM11TimeoutErr, Array{}}));

  ASSERT_EQ(range(Array{"2:0:0:0:0:1"}), 0);
  EXPECT_EQ(Morvane80211RangingStopAsync(LibraryHandle{"en0"}, nullptr), 0);
  radio.injectEvent(standins::radio::Role::infrastructure, drvbus::Event::rangingDone,
                    "01000000 01000000 00000000"_hex);
  EXPECT_EQ(next().value().status, 0) << "another handle's run goes on";
  delayEvents(200ms);
  radio.injectEvent(standins::radio::Role::infrastructure, drvbus::Event::rangingDone,
                    "01000000 02000000 00000000"_hex);
  ASSERT_EQ(range(Array{"2:0:0:0:0:1"}), 0);
  EXPECT_EQ(next().value().status, 0) << "another handle's run was aborted before";
  ASSERT_EQ(range(Array{"2:0:0:0:0:1"}), 0);
  radio.unplug();
  EXPECT_EQ(next(), (Delivered{kM11TimeoutErr, Array{}}));
}

TEST_F(Ranging, ReadsAPartialResult) {
  const auto measurement = "01020304 39 32 d8ff 0500 0600 07000000 08000000 0900 0a00 0b000000 9500 0000"_hex;
  answer(242, {{4, "01000000"_hex},
               {8 + 20, "000000000007 020000000001"_hex},
               {8 + 40, measurement},
               {8 + 72, "0000000001000000 0c000000"_hex},
               {8 + 424, "5000 0000 00401c45 0d00 01 01"_hex}});
  const Dictionary expectedMeasurement{
      {"RANGING_BER", 1},
      {"RANGING_PEER_BER", 2},
      {"RANGING_CORE_ID", 3},
      {"RANGING_PEER_CORE_ID", 4},
      {"RANGING_PEAK_RATIO", 0.57F},
      {"RANGING_PEER_PEAK_RATIO", 0.5F},
      {"RANGING_RSSI", -40},
      {"RANGING_SNR", 5},
      {"RANGING_PEER_SNR", 6},
      {"RANGING_PHY_ERROR", 7},
      {"RANGING_PEER_PHY_ERROR", 8},
      {"RANGING_RTT_FLAGS", 9},
      {"RANGING_RTT_STATUS", 10},
      {"RANGING_RTT", 11},
      {"RANGING_CHANNEL", 149},
      {"RANGING_RESULT_TIMESTAMP", std::int64_t{1} << 32},
      {"RANGING_GROUPDELAY_VARIANCE", 12},
  };
  const Dictionary peer{
      {"RANGING_TOKEN_ID", "000000000007"_hex},
      {"STATION_MAC", "2:0:0:0:0:1"},
      {"RANGING_FLAGS", 0x50},
      {"RANGING_INITIATOR", true},
      {"RANGING_STATUS", 4},
      {"RANGING_DISTANCE", 2.5F},
      {"RANGING_SD", 13},
      {"RANGING_VALID_COUNT", 1},
      {"RANGING_RESULTS", Array{expectedMeasurement}},
  };
  EXPECT_EQ(done(6, 4), (Delivered{0, Array{peer}}));
  EXPECT_EQ(platform::copyOf(ByteView{radio.requests().back().data}.first(9)), "01000000 04000000 aa"_hex);
}

TEST_F(Ranging, CutsCountsAndReportsFailures) {
  answer(242, {{4, "ffffffff"_hex}});
  const auto peers = done(1, 0).value().object.as<Array>().value();
  ASSERT_EQ(peers.size(), 4);
  EXPECT_EQ(peers[3]["RANGING_RESULTS"].as<Array>().value().size(), 8);

  answer(242, {{4, "00000000"_hex}});
  for (const auto& [driverStatus, status] :
       {std::pair{0, -3906}, {1, -3906}, {2, -3905}, {3, -3925}, {5, -3932}, {6, -3902}}) {
    EXPECT_EQ(done(1, driverStatus), (Delivered{status, Array{}}));
  }
  EXPECT_EQ(done(0, 0), (Delivered{kM11ParamErr, Array{}}));
  EXPECT_EQ(decodeWhilePending(ByteString(11, 1)), (Delivered{kM11ParamErr, Array{}}));
  radio.refuse({.number = Request::ranging});
  EXPECT_EQ(done(1, 0), (Delivered{kM11UnknownErr, Array{}}));
}

TEST_F(Ranging, CopiesCapabilitiesAndPreferredChannels) {
  MorvaneValueRef result = nullptr;
  answer(266, {{4, "03000000 09000000 01000000 95000000 10000000"_hex}});
  ASSERT_EQ(Morvane80211CopyRangingCapabilities(handle, &result), 0);
  const Dictionary channel{{"RANGING_CHANNEL", 149}, {"RANGING_CHANNEL_FLAGS", 16}};
  EXPECT_EQ(platform::adoptRef(result),
            (Dictionary{{"RANGING_FEATURES", 3}, {"RANGING_SUPP_CHANNELS", Array{channel}}}));

  answer(244, {{4, "9500 2c00 0600"_hex}});
  ASSERT_EQ(Morvane80211CopyFennelPreferredChannels(handle, &result), 0);
  EXPECT_EQ(platform::adoptRef(result), (Dictionary{{"FENNEL_INFO_PREFERRED_CHANNEL", 149},
                                                    {"FENNEL_INFO_PEER_MASTER_CHANNEL", 44},
                                                    {"FENNEL_INFO_EXT", "0600"_hex}}));

  radio.refuse({.status = errors::invalidArgument});
  EXPECT_EQ(Morvane80211CopyRangingCapabilities(handle, &result), errors::invalidArgument);
  EXPECT_EQ(result, nullptr);
}

TEST(RangingPhyErrors, AreSpelledOutWithinTheBuffer) {
  const std::tuple<std::uint32_t, std::size_t, std::string> cases[] = {
      {0, 64, "no error"},      {0x8101, 64, "(correlation/lo,group_delay,timing)"},
      {0x1000, 64, "(0x1000)"}, {0x30020, 64, "(snr,0x30000)"},
      {0x8101, 5, "(cor"},      {0x8101, 1, ""},
  };
  for (const auto& [bits, size, text] : cases) {
    std::vector<char> buffer(size, 'x');
    EXPECT_EQ(Morvane80211GetRangingPhyErrorString(bits, buffer.data(), size), 0);
    EXPECT_EQ(buffer.data(), text);
  }
  EXPECT_EQ(Morvane80211GetRangingPhyErrorString(1, nullptr, 8), kM11ParamErr);
}

TEST(Sensing, FetchesItsDataOrTellsWhyNot) {
  MonitoredLibrary library{193};
  library.answer(410, {{4, "020000000001"_hex},
                       {56, "07000000 09000000 d8ffffff"_hex},
                       {80, "01000000 02000000 03000000"_hex},
                       {4176, {9}}});
  const auto [status, result] = library.decode("00000000"_hex).value();
  EXPECT_EQ(status, 0);
  EXPECT_EQ(result["SENSING_RESULTS_DATA_INFO_TA"], Value{"2:0:0:0:0:1"});
  EXPECT_EQ(result["SENSING_RESULTS_DATA_INFO_AGC_GAIN"], Value{7});
  EXPECT_EQ(result["SENSING_RESULTS_DATA_INFO_NUM_RSSI"], Value{4});
  EXPECT_EQ(result["SENSING_RESULTS_DATA_INFO_RSSI"], (Array{-40, 0, 0, 0}));
  EXPECT_EQ(result["SENSING_RESULTS_DATA_BUFFER"], (Array{1, 2}));
  EXPECT_EQ(result["SENSING_RESULTS_DATA_BUFFER_LEN"], Value{9});
  EXPECT_NEAR(result["SENSING_RESULTS_DATA_TIMESTAMP"].as<double>().value(), platform::referenceTime(), 1);

  library.radio.refuse({.status = errors::busy});
  for (const auto& [payload, failure] : {std::pair<ByteString, std::int32_t>{"07000000"_hex, 7},
                                         {"00"_hex, kM11ParamErr},
                                         {"00000000"_hex, errors::busy}}) {
    library.handle->sensingActive = true;
    EXPECT_EQ(library.decode(payload), Delivered{failure});
    EXPECT_FALSE(library.handle->sensingActive);
  }
}

}  // namespace
}  // namespace wlanctl
