#include "testing/TypedSetTest.h"

namespace wlanctl {
namespace {

using platform::borrowedRef;
using standins::radio::Direction;

constexpr std::int32_t enable = 268, companion = 293, publish = 300, subscribe = 303, followUp = 307, discovered = 308,
                       received = 309, ranging = 312, datapath = 315, peerInfo = 327, datapathInfo = 329;

class NANRequests : public TypedSetTest {
 protected:
  /// The radio expects `question`, and answers it with `record`.
  Value get(std::int32_t type, Value value, const ByteString& question, const ByteString& record) {
    radio.script(Request{type}, Direction::get, [=](auto& call) {
      EXPECT_EQ(platform::copyOf(call.input), question);
      return call.answer(record);
    });
    EXPECT_EQ(Morvane80211Get(handle, type, 0, borrowedRef(value), 8), 0);
    return value;
  }

  const ByteString address = "020304050607"_hex;
  const ByteString hashOfABC = "ba7816bf8f01"_hex;
};

TEST_F(NANRequests, PublishAndSubscribeReadBackAsTheyWereSet) {
  const Dictionary service{{"SERVICE_HASH", address},
                           {"SERVICE_NAME", std::string(255, 'n')},
                           {"MATCHING_FILTER_TX", Array{"aa"_hex, ByteString(32, 1)}},
                           {"MATCHING_FILTER_RX", Array{"bb"_hex}},
                           {"SERVICE_SPECIFIC_INFO", ByteString(2048, 2)},
                           {"MATCHING_FILTER_FLAG", 1},
                           {"AWAKE_DW_INTERVAL", 4},
                           {"DISCOVERY_RANGE", 5},
                           {"TTL", 7},
                           {"FLAGS", 9}};
  auto head = recordBytes(3402, {{0, address},
                                 {6, ByteString(255, 'n')},
                                 {262, "ff00 aa"_hex},
                                 {296, "0100"_hex},
                                 {298, ByteString(32, 1)},
                                 {330, "20"_hex},
                                 {808, "bb"_hex},
                                 {840, "01"_hex},
                                 {1352, ByteString(2048, 2)},
                                 {3400, "0008"_hex}});

  const auto publication = with(service, {{"PUBLISH_TYPE", 2},
                                          {"SOLICITED_TX_TYPE", 3},
                                          {"PUBLISH_ID", 17},
                                          {"ANNOUNCEMENT_PERIOD", 6},
                                          {"EVENT_CONDITION_FLAGS", 8},
                                          {"CONTROL", 10},
                                          {"INGRESS_RANGE_LIMIT", 11},
                                          {"EGRESS_RANGE_LIMIT", 12},
                                          {"NDP_SERVICE_SPECIFIC_INFO", "cc"_hex}});
  const Dictionary onlySet{{"CIPHER_SUITE_ID", 1},
                           {"PMK", ByteString(32, 3)},
                           {"QOS_LOW_LATENCY", 1},
                           {"QOS_TYPE", 5},
                           {"SERVICE_UPDATE_INDICATOR", 6},
                           {"INTERFACE_IDENTIFIER", "id"},
                           {"RESPONDER_DATA_ADDRESS", address}};
  const auto publishRecord = recordBytes(
      5576, {{0, head},
             {3402, "02 01 01 02 03 11 04 000000 05000000 06000000 07000000 08000000 09000000 0a00 0b00 0c00 01"_hex},
             {3439, ByteString(32, 3)},
             {3484, "01000000 05000000 06 6964"_hex},
             {3502, "cc"_hex},
             {5550, "0100"_hex},
             {5552, address}});
  expectAccepted({{publish, with(publication, onlySet), publishRecord}});
  EXPECT_EQ(get(publish, Dictionary{{"PUBLISH_ID", 17}}, recordBytes(5576, {{3407, "11"_hex}}), publishRecord),
            publication);

  const auto subscription = with(service, {{"MAC_ADDR_FILTER_LIST", Array{address}},
                                           {"SUBSCRIBE_TYPE", 2},
                                           {"SUBSCRIBE_ID", 17},
                                           {"BLOOM_INDEX", 3},
                                           {"BLOOM_FILTER", "f00f"_hex},
                                           {"QUERY_PERIOD", 6}});
  const auto subscribeRecord = recordBytes(3604, {{0, head},
                                                  {3402, address},
                                                  {3498, "01 02 01 01 02 11 04 000000 02000000 03 f00f"_hex},
                                                  {3580, "05000000 06000000 07000000 09"_hex}});
  expectAccepted({{subscribe, with(subscription, {{"SERIVCE_NAME", service["SERVICE_NAME"]}}), subscribeRecord}});
  EXPECT_EQ(get(subscribe, Dictionary{{"SUBSCRIBE_ID", 17}}, recordBytes(3604, {{3503, "11"_hex}}), subscribeRecord),
            subscription);
}

TEST_F(NANRequests, ServiceNeedsANameOrAnIdentifierAndFieldsThatFit) {
  const Dictionary named{{"SERVICE_NAME", "abc"}, {"PUBLISH_ID", 1}};
  const auto record = recordBytes(5576, {{0, hashOfABC}, {6, textBytes("abc")}, {262, "03"_hex}, {3407, "01"_hex}});
  expectAccepted({
      {publish, named, record},
      {publish, with(named, {{"SERVICE_HASH", "01"_hex}, {"SERVICE_SPECIFIC_INFO", ByteString{}}}), record},
  });
  ASSERT_EQ(set(publish, with(named, {{"SERVICE_NAME", "ABC"}})), 0);
  EXPECT_FALSE(std::ranges::equal(ByteView{sent[0].record}.first(6), hashOfABC));

  expectRefused({
      {publish, with(named, {{"SERVICE_NAME", {}}})},
      {publish, with(named, {{"SERVICE_NAME", std::string(256, 'n')}})},
      {publish, with(named, {{"PUBLISH_ID", {}}})},
      {publish, with(named, {{"MATCHING_FILTER_TX", Array(17, "01"_hex)}})},
      {publish, with(named, {{"MATCHING_FILTER_TX", Array{ByteString(33)}}})},
      {publish, with(named, {{"SERVICE_SPECIFIC_INFO", ByteString(2049)}})},
      {publish, with(named, {{"CIPHER_SUITE_ID", 1}})},
      {publish, with(named, {{"PMK", ByteString(32, 1)}})},
      {subscribe, with(named, {{"SUBSCRIBE_ID", 1}})},
  });
}

TEST_F(NANRequests, BuildsTheSmallerRecords) {
  const Dictionary path{{"DATAPATH_ID", 3}, {"INITIATOR_DATA_ADDRESS", address}, {"STATUS", 2}, {"LINK_STATUS", 1}};
  expectAccepted({
      {followUp,
       Dictionary{{"LOCAL_SERVICE_ID", 1},
                  {"REQUESTOR_INSTANCE_ID", 200},
                  {"PEER_ADDRESS", address},
                  {"SERVICE_SPECIFIC_INFO", "aa"_hex}},
       recordBytes(2060, {{0, "01 c8 0000 020304050607 aa"_hex}, {2058, "01"_hex}})},
      {313, Dictionary{{"AUTO_RESPONSE", true}}, "01"_hex},
      {313, Dictionary{}, "00"_hex},
      {314, -2, "fe000000"_hex},
      {datapath,
       Dictionary{{"PUBLISH_ID", 9},
                  {"LOCAL_DATA_ADDRESS", address},
                  {"PUBLISHER_ADDRESS", hashOfABC},
                  {"CIPHER_SUITE_ID", 2},
                  {"PMK", ByteString(32, 3)},
                  {"QOS_TYPE", 5}},
       recordBytes(2152, {{2, "09"_hex},
                          {11, address},
                          {17, hashOfABC},
                          {2074, "02"_hex},
                          {2075, ByteString(32, 3)},
                          {2124, "05"_hex}})},
      {318, path, "03000000 02000000 020304050607 000000000000"_hex},
      {385, path, "03 020304050607 00 01000000"_hex},
  });
}

TEST_F(NANRequests, StoresWhatTheDriverWroteIntoTheRecordOnlyAfterASuccess) {
  radio.configure([](auto& configuration) { configuration.prefersUserClient = false; });
  ASSERT_EQ(Morvane80211BindToInterface(handle, "en0"), 0);
  Value request = Dictionary{
      {"PEER_ADDR", address}, {"PUBLISHER_ID", 1}, {"INDICATION", 2}, {"RESOLUTION_MM", 3}, {"INTERVAL_TU", 4}};
  EXPECT_EQ(Morvane80211Set(handle, ranging, 0, borrowedRef(request), 8), errors::operationNotSupported);
  EXPECT_TRUE(request["RANGE_ID"].isNull());

  radio.script(Request{ranging}, Direction::set, [](auto& call) {
    EXPECT_EQ(platform::copyOf(call.input),
              "020304050607 0100 02000000 03000000 00000000 00000000 04000000 00000000"_hex);
    return call.answer(recordBytes(32, {{28, "2a"_hex}}));
  });
  EXPECT_EQ(Morvane80211Set(handle, ranging, 0, borrowedRef(request), 8), 0);
  EXPECT_EQ(request["RANGE_ID"], 42);
}

TEST_F(NANRequests, DrivesTheRadio) {
  radio.restoreInterface(standins::radio::Role::nan);
  const LibraryHandle nan{"nan0"};
  std::uint8_t on = 1;
  std::int32_t state = -1;
  EXPECT_EQ(Morvane80211Set(nan, enable, 0, &on, 1), 0);
  EXPECT_EQ(Morvane80211Get(nan, enable, 0, &state, 4), 0);
  EXPECT_EQ(state, 1);
  EXPECT_EQ(Morvane80211Get(handle, enable, 0, &state, 4), errors::operationNotSupported);
  EXPECT_EQ(state, 0);

  Value request = Dictionary{{"SERVICE_NAME", "abc"}, {"PUBLISH_ID", 1}, {"COMPANION_INTERFACE_OPCODE", 1}};
  EXPECT_EQ(Morvane80211Set(nan, publish, 0, borrowedRef(request), 8), 0);
  EXPECT_EQ(Morvane80211Set(nan, companion, 0, borrowedRef(request), 8), 0);
  EXPECT_EQ(request["COMPANION_INTERFACE_NAME"], "lowlat1");
}

TEST_F(NANRequests, AnswersAreAddedToTheQuestion) {
  const Dictionary service{{"LOCAL_SUBSCRIBE_ID", 1}, {"PEER_PUBLISH_ID", 2}, {"PEER_NAN_ADDRESS", address}};
  const auto question = recordBytes(2070, {{0, "0102 020304050607"_hex}});
  EXPECT_EQ(get(discovered, service, question, recordBytes(2070, {{16, "0500"_hex}})), service);
  EXPECT_EQ(get(discovered, service, question,
                recordBytes(2070, {{8, "00010000 00000002 0500 0600 aa"_hex}, {2068, "01"_hex}})),
            with(service, {{"FSD_WITH_GAS", true},
                           {"RANGING_REQUIRED", true},
                           {"INGRESS_RANGE_LIMIT", 5},
                           {"EGRESS_RANGE_LIMIT", 6},
                           {"SERVICE_SPECIFIC_INFO", "aa"_hex}}));

  const Dictionary token{{"TOKEN", 7}, {"LOCAL_SERVICE_ID", 1}};
  EXPECT_EQ(get(received, token, recordBytes(2064, {{0, "07000000 01"_hex}}),
                recordBytes(2064, {{5, "09 020304050607 bb"_hex}, {2060, "01"_hex}})),
            with(token, {{"PEER_SERVICE_ID", 9}, {"PEER_ADDRESS", address}, {"SERVICE_SPECIFIC_INFO", "bb"_hex}}));

  const Dictionary peer{{"PEER_INFO_MAC_ADDRESS", address}};
  EXPECT_EQ(get(peerInfo, peer, recordBytes(11'280, {{11'273, address}}), recordBytes(11'280, {{88, "95"_hex}})),
            with(peer, {{"PEER_INFO_INFRA_CHANNE", 149}}));

  Value incomplete = Dictionary{{"ID", 1}};
  EXPECT_EQ(Morvane80211Get(handle, datapathInfo, 0, borrowedRef(incomplete), 8), kM11ParamErr);
}

TEST_F(NANRequests, LeavesOutWhatTheDriverClaimsBeyondItsRoom) {
  const auto answer = get(subscribe, Dictionary{{"SUBSCRIBE_ID", 0}}, ByteString(3604),
                          recordBytes(3604, {{6, ByteString(256, 'n')},
                                             {262, "0001"_hex},
                                             {296, "2100 aa"_hex},
                                             {330, "01"_hex},
                                             {3400, "0108"_hex},
                                             {3498, "ff ff 02"_hex},
                                             {3508, "41"_hex}}));
  EXPECT_EQ(answer["MATCHING_FILTER_TX"], Array{"aa"_hex});
  EXPECT_EQ(answer["MAC_ADDR_FILTER_LIST"], Array(16, ByteString(6)));
  for (const auto* key : {"SERVICE_NAME", "MATCHING_FILTER_RX", "SERVICE_SPECIFIC_INFO", "BLOOM_FILTER"}) {
    EXPECT_TRUE(answer[key].isNull()) << key;
  }
}

TEST(NANChecksum, ContinuesWithoutComplements) {
  const auto digits = platform::asBytes("123456789");
  EXPECT_EQ(~nan_crc32(nan_crc32(0xFFFFFFFF, digits.data(), 4), digits.data() + 4, 5), 0xCBF43926);
  EXPECT_EQ(nan_crc32(7, nullptr, 0), 7U);
}

}  // namespace
}  // namespace wlanctl
