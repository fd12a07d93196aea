/*
 * Runs the library's scanning calls against a simulated radio and checks the request bytes, the
 * returned results and the delivered events. Radio::scan makes the blocking call. hear turns Heard
 * values into raw driver records, and scanRecords scripts the radio to hand them out; without a
 * script, the radio's own three networks answer. AsynchronousScan adds a listener, whose events
 * pile up until takeEvents lets simulated time run.
 */
#include <gmock/gmock.h>

#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"
#include "platform/files/Files.h"
#include "platform/queue/EdgeFaults.h"
#include "platform/queue/Timer.h"
#include "platform/system/Directories.h"
#include "testing/BoundLibrary.h"
#include "testing/ElementBytes.h"
#include "testing/LibraryHandle.h"

namespace wlanctl {
namespace {

using drvbus::Capability;
using platform::Array, platform::Dictionary, platform::Value, platform::bytesOf, platform::copyOf;
using standins::radio::Direction, standins::radio::Role;
using testing::ElementsAre, testing::IsEmpty;

constexpr std::int32_t on5GHz = 0x12, on6GHz = 0x2002;

ByteString bytes(std::string_view text) { return copyOf(platform::asBytes(text)); }
Value channel(int number, int flags) { return Dictionary{{"CHANNEL", number}, {"CHANNEL_FLAGS", flags}}; }

/// A result as the driver hands it over. Its BSSID is 2:0:0:0:0:`id`.
struct Heard {
  // Also serves as the channel number, which is how survivors can read the IDs back from the
  // CHANNEL key.
  std::uint8_t id;
  std::string ssid;
  std::int16_t rssi = -50;
  std::int32_t channelFlags = on5GHz;
  // 1 stands for an infrastructure network, 2 for an ad hoc one, 0 leaves the mode unknown, and
  // 0x10 is the privacy bit.
  std::uint16_t capabilities = 1;
  std::uint8_t flags = 0;
  ByteString elements{};

  ByteString record() const {
    // The record has a fixed size: the elements start at 140 and have room for 1024 bytes, which
    // makes 1164.
    ByteString record(1164);
    const auto put = [&](std::size_t offset, ByteView from) {
      platform::copyPrefix(std::span{record}.subspan(offset), from);
    };
    put(8, bytesOf(id));
    put(12, bytesOf(channelFlags));
    put(22, bytesOf(rssi));
    put(26, bytesOf(capabilities));
    put(28, ByteString{2, 0, 0, 0, 0, id});
    record[96] = ssid.size();
    put(97, bytes(ssid));
    record[136] = flags;
    put(138, bytesOf(static_cast<std::uint16_t>(elements.size())));
    put(140, elements);
    return record;
  }
};

/// The text under `key` in each result.
std::vector<std::string> each(const Value& results, const char* key = "SSID_STR") {
  std::vector<std::string> texts;
  const auto array = results.as<Array>().value();
  for (const auto& result : array) texts.push_back(result[key].description());
  return texts;
}

class Radio : public BoundLibrary {
 public:
  explicit Radio(std::vector<Capability> capabilities = {})
      : BoundLibrary{{.capabilities = std::move(capabilities),
                      .networks = {{"Home", {2, 0, 0, 0, 0, 1}, 6, "secret"},
                                   {"Cafe", {2, 0, 0, 0, 0, 2}, 44},
                                   {.ssid = "Attic", .bssid{2, 0, 0, 0, 0, 3}, .channel = 44, .isClosed = true}}}} {}

  // Replaces the whole file, so a flag from an earlier call is gone unless it is named again. A
  // call between two scans of the same radio takes effect in the second.
  static void enable(std::string_view flags) {
    platform::Files::current().replace(platform::configurationDirectory() / "system.json",
                                       bytes(fmt::format(R"({{"FeatureFlags": {{{}}}}})", flags)), 0644);
  }

  /// The results, or the status of a failure.
  Value scan(Dictionary parameters = {}) {
    Value held = std::move(parameters);
    // The result starts out as a non-null reference, so the check for null further down proves
    // that a failing scan clears it.
    MorvaneValueRef results = borrowedRef(held);
    const auto status = Morvane80211Scan(handle, &results, borrowedRef(held));
    if (status == 0) return platform::adoptRef(results);
    EXPECT_EQ(results, nullptr);
    return status;
  }

  Value scanRecords(std::vector<ByteString> records, Dictionary parameters = {}) {
    // The script keeps its own copy of the records and its position. inputOutput after the last
    // record is the end of the list, not a failure, so the scan still succeeds.
    radio.script(Request::scanResult, Direction::get, [records, next = 0U](auto& call) mutable -> std::int32_t {
      return next < records.size() ? call.answer(records[next++]) : errors::inputOutput;
    });
    return scan(std::move(parameters));
  }

  Value hear(const std::vector<Heard>& networks, Dictionary parameters = {}) {
    std::vector<ByteString> records;
    for (const auto& network : networks) records.push_back(network.record());
    return scanRecords(records, std::move(parameters));
  }

  /// The IDs of those that make it into the results.
  std::vector<int> survivors(const std::vector<Heard>& networks, Dictionary parameters = {}) {
    std::vector<int> ids;
    for (const auto& text : each(hear(networks, std::move(parameters)), "CHANNEL")) ids.push_back(std::stoi(text));
    return ids;
  }

  Value resultOf(const Heard& network) { return hear({network}).as<Array>().value().at(0); }

  /// The scan sends request `number` with these bytes in a record of otherwise zeros.
  void expectRequest(Dictionary parameters, int number, const std::vector<Patch>& patches) {
    radio.recordRequests();
    ASSERT_NE(scan(std::move(parameters)).get<Array>(), nullptr);
    ByteString expected(number == 10 ? 5456 : 5344);
    for (const auto& [offset, patch] : patches) platform::copyPrefix(std::span{expected}.subspan(offset), patch);
    const auto request = radio.requests().at(0);
    EXPECT_EQ(request.number, Request{number});
    ASSERT_EQ(request.data.size(), expected.size());
    // Compares the offset of the first differing byte with the size, so a failure names the place
    // of the difference.
    EXPECT_EQ(std::ranges::mismatch(request.data, expected).in2 - expected.begin(), std::ssize(expected));
  }
};

// What a scan without parameters sends, in little-endian numbers. The 3 at offset 4 is the default
// BSS type, and the ones at 52 and 56 are the default scan type and PHY mode.
const BoundLibrary::Patch anyBSS{0, "01000000 03000000"_hex}, activeScan{52, "01000000 01000000"_hex};

TEST(ScanRequest, FillsTheSingleRecord) {
  Radio radio{{Capability::band6GHz, Capability::ssidListInScanRecord}};
  radio.expectRequest({}, 10, {anyBSS, activeScan});
  // Offset 4 has the BSS type, 8 the BSSID, 16 the length of the SSID and 20 its bytes: é is c3a9
  // in UTF-8. From 52 on come scan type 2, PHY mode 16, the dwell time 110 (6e) and the rest time
  // 45 (2d). The channel count is at 68, and each channel takes twelve bytes; channel 6 was given
  // no flags and gets zeros. At 4872, the low bits of 0x0823 are the 3 of SCAN_FLAGS.
  radio.expectRequest(
      {{"SSID_STR", "é"},
       {"BSSID", "2:0:5e:a:45:e6"},
       {"SCAN_TYPE", 2},
       {"SCAN_BSS_TYPE", 2},
       {"SCAN_PHY_MODE", 16},
       {"SCAN_DWELL_TIME", 110},
       {"SCAN_REST_TIME", 45},
       {"SCAN_CHANNELS", Array{channel(36, on5GHz), Dictionary{{"CHANNEL", 6}}}},
       {"SCAN_FLAGS", 3},
       {"SCAN_LOW_PRIORITY", false},
       {"SCAN_LOW_LATENCY", 7},
       {"SCAN_INCL_ORIG_RNR", true}},
      10,
      {{0, "01000000 02000000 02005e0a45e6 0000 02000000 c3a9"_hex},
       {52, "02000000 10000000 6e00 0000 2d000000 02000000  01000000 24000000 12000000  01000000 06000000"_hex},
       {4872, "2308"_hex}});
  radio.expectRequest({{"SCAN_SHORT_SSID", 0x01020304}}, 10,
                      {anyBSS, activeScan, {16, "04"_hex}, {5448, "04030201"_hex}});
  // The number in front of the list is one more than the names asked for, 3 for two. An entry
  // takes 56 bytes: the first starts at 4888, the second at 4944.
  radio.expectRequest(
      {{"SCAN_SSID_LIST", Array{"a", "bc"}}}, 10,
      {anyBSS, activeScan, {4884, "03000000 01000000 01000000 61"_hex}, {4944, "01000000 02000000 6263"_hex}});
  EXPECT_EQ(radio.scan({{"SCAN_BSSID_LIST", Array{}}}), int{kM11ParamErr});
}

TEST(ScanRequest, ListsNeedTheMultipleRecordOnOlderRadios) {
  const Dictionary lists{
      {"SCAN_SSID_LIST", Array{"Attic"}}, {"SCAN_BSSID_LIST", Array{"2:0:0:0:0:3"}}, {"SCAN_IS_THROTTLED", true}};
  {
    Radio radio{{Capability::multipleSSIDScan}};
    // Here too, each count is one more than the names given. An SSID entry takes 40 bytes, and 12
    // + 10 * 40 = 412, where the BSSIDs begin; 416 + 16 * 6 = 512, where the scan type follows.
    // That is room for ten SSIDs and sixteen BSSIDs.
    radio.expectRequest(lists, 86,
                        {anyBSS,
                         {8, "02000000 01000000 05000000"_hex + bytes("Attic")},
                         {412, "02000000 020000000003"_hex},
                         {512, "01000000 01000000"_hex},
                         {5336, "80"_hex}});
    EXPECT_THAT(each(radio.scan(lists), "SCAN_DIRECTED"), ElementsAre("true"));
  }
  Radio radio;
  EXPECT_EQ(radio.scan(lists), int{kM11NotSupportedErr});
  EXPECT_THAT(each(radio.scan({{"SCAN_SSID_LIST", Array{"Cafe"}}, {"SCAN_TYPE", 3}})), ElementsAre("Cafe"));
}

TEST(ScanRequest, RefusesBadParametersBeforeSendingAnything) {
  Radio radio{{Capability::band6GHz, Capability::multipleSSIDScan}};
  // Several cases sit just past a limit. An SSID has at most 32 bytes. The lists have room for 10
  // and 16 entries, but the additional entry takes one place in each, so 10 and 16 names are too
  // many. 70000 does not fit in 16 bits. A BSSID excludes an SSID list, even an empty one.
  const Dictionary cases[] = {
      {{"SSID_STR", std::string(33, 'x')}},
      {{"BSSID", "2:0:0"}},
      {{"SSID_STR", "a"}, {"SCAN_SHORT_SSID", 1}},
      {{"BSSID", "2:0:0:0:0:1"}, {"SCAN_SSID_LIST", Array{}}},
      {{"SCAN_SSID_LIST", Array(10, "a")}},
      {{"SCAN_SSID_LIST", Array{1}}},
      {{"SCAN_BSSID_LIST", Array(16, "2:0:0:0:0:1")}},
      {{"SCAN_MERGE", "yes"}},
      {{"SCAN_DWELL_TIME", 70000}},
      {{"SCAN_CHANNELS", Array{6}}},
  };
  for (const auto& parameters : cases) EXPECT_EQ(radio.scan(parameters), int{kM11ParamErr}) << parameters.description();
  EXPECT_THAT(radio.radio.requests(), IsEmpty());
  EXPECT_EQ(Morvane80211ScanAsync(nullptr, nullptr), kM11ParamErr);
}

TEST(ScanRequest, ARadioWithout6GHzIgnoresItsKeys) {
  // A 6 GHz radio refuses an SSID together with a short SSID; here the short one is ignored. Of
  // the flags 0xF01 just 01 is sent, and the odd follow-up value causes no error.
  Radio{}.expectRequest(
      {{"SSID_STR", "a"}, {"SCAN_SHORT_SSID", 1}, {"SCAN_FLAGS", 0xF01}, {"SCAN_6GHZ_FOLLOWUP", "bad"}}, 10,
      {anyBSS, activeScan, {16, "01000000 61"_hex}, {4872, "01"_hex}});
}

TEST(ScanRequest, TheMachineDecidesWhich6GHzChannelsAreSearched) {
  Radio radio{{Capability::band6GHz}};
  const Array channels{channel(9, on6GHz), channel(21, on6GHz), channel(37, 0x2004)};
  const auto nine = "01000000 09000000 02200000"_hex, preferred = "01000000 15000000 02200000"_hex,
             wide = "01000000 25000000 04200000"_hex;
  const BoundLibrary::Patch all{68, "03000000"_hex + nine + preferred + wide};

  // With no flag set and no particular network asked for, none of the three channels is sent: the
  // scan type becomes 3, and the list holds one entry with channel 0.
  radio.expectRequest({{"SCAN_CHANNELS", channels}}, 10,
                      {anyBSS, {52, "03000000 01000000"_hex}, {68, "01000000 01000000"_hex}});
  radio.expectRequest({{"SCAN_CHANNELS", channels}, {"BSSID", "2:0:0:0:0:0"}}, 10,
                      {anyBSS, activeScan, {8, "02"_hex}, all});
  Radio::enable(R"("WiFi6EStandalone6GHz": true)");
  // The first flag lets just channel 21 through. Channel 9 is not a preferred scanning channel,
  // and 37 has other channel flags, 0x2004. The second flag adds both.
  radio.expectRequest({{"SCAN_CHANNELS", channels}}, 10, {anyBSS, activeScan, {68, "01000000"_hex + preferred}});
  Radio::enable(R"("WiFi6EStandalone6GHz": true, "WiFi6EStandalone6GHzNonPSC": true)");
  radio.expectRequest({{"SCAN_CHANNELS", channels}}, 10, {anyBSS, activeScan, all});
}

TEST(Scan, FindsTheNetworksInRange) {
  Radio radio;
  MorvaneValueRef reference = nullptr;
  ASSERT_EQ(Morvane80211Scan(radio.handle, &reference, nullptr), 0);
  const auto results = platform::adoptRef(reference);
  ASSERT_THAT(each(results), ElementsAre("Home", "Cafe"));
  EXPECT_EQ(results.get<Array>()->front()["RSN_IE"]["IE_KEY_RSN_AUTHSELS"], Value{Array{2}});

  EXPECT_THAT(each(radio.scan({{"SCAN_CLOSED_NETWORKS", 1}, {"SCAN_NUM_SCANS", 2}}), "CHANNEL"),
              ElementsAre("6", "44", "44"));
  EXPECT_THAT(each(radio.scan({{"SSID_STR", "Attic"}}), "SCAN_DIRECTED"), ElementsAre("true"));
  EXPECT_THAT(each(radio.scan({{"SCAN_NUM_SCANS", 0}})), IsEmpty());
}

TEST(Scan, ReportsADriverThatFails) {
  Radio radio;
  radio.radio.refuse({.status = errors::poweredOff, .number = Request::scanRequest, .times = 1});
  EXPECT_EQ(radio.scan(), int{errors::poweredOff});
  radio.radio.refuse({.status = errors::networkDown, .number = Request::scanResult, .times = 1});
  EXPECT_EQ(radio.scan(), int{errors::networkDown});
  // This driver answers each request with the same zeroed record and never ends the list. The scan
  // must still return.
  radio.radio.script(Request::scanResult, Direction::get, [](auto& call) { return call.answer(ByteString(1164)); });
  EXPECT_EQ(radio.scan(), int{kM11UnknownErr});
}

TEST(Scan, WaitsTwentySecondsForItsOwnEvent) {
  Radio radio;
  radio.radio.script(Request::scanRequest, Direction::set, [](auto&) { return 0; });
  // Every three seconds come the end of a scan on another role and a different event on the right
  // one. They may neither end the wait nor start the twenty seconds anew.
  const platform::Timer others{3s, platform::SerialQueue{"others"}, 3s, [&] {
                                 radio.radio.injectEvent(Role::fennel, drvbus::Event::scanDone);
                                 radio.radio.injectEvent(Role::infrastructure, drvbus::Event::powerChanged);
                               }};
  const auto start = now();
  EXPECT_EQ(radio.scan(), int{kM11TimeoutErr});
  EXPECT_EQ(now() - start, TimeInterval{20s});
}

TEST(Scan, WaitsOnWhenAnotherClientsScanEnds) {
  Radio radio;
  // This event has the right kind and role but comes before the scan is done, so the library has
  // to wait on.
  const platform::Timer other{10ms, platform::SerialQueue{"other"},
                              [&] { radio.radio.injectEvent(Role::infrastructure, drvbus::Event::scanDone); }};
  EXPECT_THAT(each(radio.scan()), ElementsAre("Home", "Cafe"));
}

TEST(Scan, AsksADriverAgainThatIsBusyAfterItsOwnEvent) {
  Radio radio;
  // The scan is already over when the driver refuses the results, so waiting for another event
  // would end in the timeout of 20 s. The limit of 5 s shows that the library asks again by
  // itself.
  radio.radio.refuse({.status = errors::busy, .number = Request::scanResult, .times = 1});
  const auto start = now();
  EXPECT_THAT(each(radio.scan()), ElementsAre("Home", "Cafe"));
  EXPECT_LT(now() - start, TimeInterval{5s});
}

TEST(Scan, TakesItsTurnAfterThoseOfOtherClients) {
  Radio radio;
  const LibraryHandle other{"en0"};
  ASSERT_EQ(Morvane80211ScanAsync(other, nullptr), 0);
  EXPECT_THAT(each(radio.scan()), ElementsAre("Home", "Cafe"));
  ASSERT_EQ(Morvane80211ScanAsync(other, nullptr), 0);
  MorvaneValueRef results = nullptr;
  EXPECT_EQ(Morvane80211Scan(other, &results, nullptr), errors::busy) << "the handle has a scan of its own";
}

TEST(Scan, EndsWhenItsHandleIsClosedOrBoundAgain) {
  const Radio radio;
  const auto openHandle = [] {
    Morvane80211Ref handle = nullptr;
    Morvane80211Open(&handle);
    Morvane80211BindToInterface(handle, "en0");
    return handle;
  };
  const auto handle = openHandle();
  const platform::Timer closing{10ms, platform::SerialQueue{"other"}, [&] { Morvane80211Close(handle); }};
  MorvaneValueRef results = nullptr;
  EXPECT_NE(Morvane80211Scan(handle, &results, nullptr), 0);
  EXPECT_EQ(results, nullptr);

  const platform::Timer binding{10ms, platform::SerialQueue{"other"},
                                [&] { Morvane80211BindToInterface(radio.handle, "en0"); }};
  EXPECT_EQ(Morvane80211Scan(radio.handle, &results, nullptr), kM11NotBoundErr);

  int reports = 0;
  // Closes the handle from within its own callback. Channels 6 and 44 both have a network, so a
  // scan that went on would report twice.
  const auto closeAtOnce = [](std::int32_t, Morvane80211Ref closed, MorvaneValueRef, void* count) {
    ++*static_cast<int*>(count);
    Morvane80211Close(closed);
  };
  Value channels = Dictionary{{"SCAN_CHANNELS", Array{channel(6, 0xA), channel(44, on5GHz)}}};
  EXPECT_NE(Morvane80211ScanDynamic(openHandle(), borrowedRef(channels), closeAtOnce, &reports), 0);
  EXPECT_EQ(reports, 1);
}

TEST(ScanResult, HasTheRecordsFieldsCutToTheirRoom) {
  // Capabilities 0x12 are ad hoc with the privacy bit, which counts as WEP because there is no
  // security element. Flags 0xE3 lack 0x10, the bit for multiple OWE SSIDs. E9 alone is not valid
  // UTF-8, so SSID_STR reads it as Latin-1 while SSID keeps the bytes.
  auto record = Heard{.id = 10, .ssid = "Caf\xE9", .capabilities = 0x12, .flags = 0xE3}.record();
  platform::copyPrefix(std::span{record}.subspan(18), "a4ff"_hex);
  // Offset 34 counts the rates, which take four bytes each from 36 up to the SSID's length at 96.
  // That is room for 15, however many the count claims.
  record[24] = 100, record[34] = 2, record[36] = 6, record[40] = 54, record[132] = 9;
  Radio radio;
  EXPECT_EQ(radio.scanRecords({record}), Value(Array{Dictionary{{"CHANNEL", 10},
                                                                {"CHANNEL_FLAGS", on5GHz},
                                                                {"CHANNEL_WIDTH", 20},
                                                                {"NOISE", -92},
                                                                {"RSSI", -50},
                                                                {"BEACON_INT", 100},
                                                                {"AP_MODE", 1},
                                                                {"CAPABILITIES", 0x12},
                                                                {"WEP", true},
                                                                {"BSSID", "2:0:0:0:0:a"},
                                                                {"SSID", bytes("Caf\xE9")},
                                                                {"SSID_STR", "Café"},
                                                                {"RATES", Array{6, 54}},
                                                                {"AGE", 9},
                                                                {"SCAN_RESULT_NET_FLAGS", Array{0, 1}},
                                                                {"SCAN_RESULT_FROM_PROBE_RSP", true},
                                                                {"SCAN_RESULT_OWE_MULTI_SSID", false}}}));

  const auto hostile = radio.scanRecords({ByteString(1164, 0xFF)}).as<Array>().value().at(0);
  EXPECT_EQ(hostile["RATES"], Value{Array(15, -1)});
  EXPECT_EQ(hostile["SSID"], ByteString(32, 0xFF));
  EXPECT_EQ(hostile["IE"], ByteString(1024, 0xFF));
}

TEST(ScanResult, ChannelWidthComesFromTheNewestElementThatTellsOne) {
  Radio radio{{Capability::band6GHz}};
  Radio::enable(R"("WiFi6E": true)");
  // HT capabilities (45) that allow 40 MHz, with an HT operation element (61) that uses it. The
  // first case has the operation element alone, and the width stays at 20.
  const auto ht40 = element(45, "02"_hex + ByteString(25)) + element(61, "24 05"_hex + ByteString(20));
  const auto vht = [](std::uint8_t code) { return element(192, {code, 42, 0, 0, 0}); };
  // With width code 1 in the VHT operation element (192), the two channel centres decide: 42 and
  // 50 are 8 apart, which makes 160; 42 and 155 are separate blocks of 80 and also count as 160;
  // an equal or missing second centre leaves 80. Code 0 leaves the width to HT, and the unknown
  // code 9 gives 20. An HE operation element (255, 24) beats VHT, so the last case is 40 although
  // VHT says 80.
  const std::pair<ByteString, int> cases[] = {
      {element(61, "24 05"_hex + ByteString(20)), 20},
      {ht40 + vht(0), 40},
      {ht40 + vht(1), 80},
      {element(192, {1, 42, 50, 0, 0}), 160},
      {element(192, {1, 122, 114, 0, 0}), 160},
      {element(192, {1, 42, 155, 0, 0}), 160},
      {element(192, {1, 155, 0, 0, 0}), 80},
      {element(192, {1, 42, 42, 0, 0}), 80},
      {element(255, "24 004000 00 0000 012a32"_hex), 160},
      {vht(3), 160},
      {vht(9), 20},
      {vht(1) + element(255, "24 004000 00 0000 020000"_hex), 160},
      {vht(1) + element(255, "24 000002 00 0000 2501000000"_hex), 40},
  };
  for (const auto& [elements, width] : cases)
    EXPECT_EQ(radio.resultOf({.id = 1, .ssid = "a", .elements = elements})["CHANNEL_WIDTH"], width);
}

TEST(ScanResult, AMalformedElementDoesNotHideTheNetwork) {
  // The first element is a country whose code is no text, and the last claims nine bytes but has
  // one. The vendor element between them must still be read.
  const auto elements = element(7, "ffff20 010b14"_hex) + element(221, "024d5609 010101 01"_hex) + "dd 09 00"_hex;
  EXPECT_EQ(Radio{}.resultOf({.id = 1, .ssid = "a", .elements = elements})["MORVANE_GABLE"], true);
}

TEST(ScanResult, AnElementWithAGroupCipherThatTheRadioLacksIsLeftOut) {
  // Group cipher 5 is WEP-104. A radio without it gets no RSN_IE, but the privacy bit must not
  // make the network look like WEP either.
  const Heard network{.id = 1, .ssid = "a", .capabilities = 0x11, .elements = element(48, "0100 000fac05"_hex)};
  const auto without = Radio{}.resultOf(network), with = Radio{{Capability::wep104GroupCipher}}.resultOf(network);
  EXPECT_TRUE(without["WEP"].isNull() && without["RSN_IE"].isNull());
  EXPECT_TRUE(with["WEP"].isNull() && !with["RSN_IE"].isNull());
}

TEST(ScanResult, ANetworkWhoseSecurityElementIsRefusedIsNeitherWEPNorOpen) {
  // Complete, but with nine key management selectors. The WPA element further down promises two
  // pairwise ciphers and holds one. Both are refused.
  ByteString nineAKMs = "0100 000fac04 0100 000fac04 0900"_hex;
  for (std::uint8_t type = 1; type <= 9; ++type) nineAKMs = nineAKMs + ByteString{0x00, 0x0F, 0xAC, type};
  Radio radio;
  for (const auto& elements : {element(48, nineAKMs), element(221, "0050f201 0100 0050f202 0200 0050f202"_hex)}) {
    auto network = radio.resultOf({.id = 1, .ssid = "Cafe", .capabilities = 0x11, .elements = elements});
    EXPECT_TRUE(network["RSN_IE"].isNull() && network["WPA_IE"].isNull() && network["WEP"].isNull());
    EXPECT_EQ(Morvane80211Associate(radio.handle, borrowedRef(network), "password"), kM11NotSupportedErr);
  }
}

TEST(ScanResult, FILSDiscoveryResultsComeOnlyWhenAskedFor) {
  Radio radio{{Capability::band6GHz}};
  const Heard beacon{1, "a"};
  // Has the BSSID of the beacon, but its SSID field holds the four bytes of a short SSID:
  // 00010000, which is 256 in little-endian order.
  const Heard fils{.id = 1,
                   .ssid = {"\0\1\0\0", 4},
                   .capabilities = 0x11,
                   .flags = 0xC,
                   .elements = "0422 4300 0000000000000000 6400 00010000"_hex};
  EXPECT_THAT(radio.survivors({fils, {.id = 2, .ssid = "too long", .flags = 8}}), IsEmpty());

  // The short SSID keeps the frame apart from the beacon in spite of the shared BSSID, and the
  // second frame duplicates the first, so three records make two results.
  const auto results = radio.hear({beacon, fils, fils}, {{"SCAN_INCL_FILS_DISC_FRAMES", true}}).as<Array>().value();
  ASSERT_EQ(results.size(), 2U);
  EXPECT_EQ(results[1]["SHORT_SSID"], 256);
  EXPECT_EQ(results[1]["FILS_DISC_INFO"]["SHORT_SSID"], 256);
  EXPECT_EQ(results[1]["SCAN_RESULT_FROM_FILS_DISC_FRAME"], true);
  EXPECT_TRUE(results[1]["CHANNEL_WIDTH"].isNull());
  EXPECT_TRUE(results[1]["WEP"].isNull()) << "the frame has the privacy bit, but carries no RSN element";
}

TEST(ScanResultList, KeepsOneAccessPointForEachNetwork) {
  const auto owe = element(48, "0100 000fac04 0000 0100 000fac12"_hex);
  // The order of the survivors counts, as a replacement goes to the end. In "one that was
  // replaced", 2 takes the place of 1, so 1 is no longer listed when it comes again at -40, and it
  // replaces 2. In "a partner in front", the ad hoc 2 stays beside 1; then the infrastructure 2
  // meets the weaker 1 first and takes its place, so 2 appears twice. In the last case the
  // stronger network is discarded before it can replace anything.
  const struct {
    const char* what;
    std::vector<Heard> heard;
    std::vector<int> survivors;
  } cases[] = {
      {"the stronger, at the end", {{1, "a", -60}, {2, "b"}, {3, "a", -40}}, {2, 3}},
      {"the first of equals", {{1, "a"}, {2, "a"}}, {1}},
      {"6 GHz gives way", {{1, "a", -40, on6GHz}, {2, "a", -60}, {3, "a", -30, on6GHz}}, {2}},
      {"a duplicate replaces nothing", {{1, "a", -60}, {2, "b"}, {1, "a", -40}}, {1, 2}},
      {"one that was replaced is no duplicate", {{1, "a", -60}, {2, "a", -50}, {1, "a", -40}}, {1}},
      {"modes stay apart", {{1, "a"}, {2, "a", -40, on5GHz, 2}}, {1, 2}},
      {"an unknown mode meets any", {{1, "a", -50, on5GHz, 0}, {2, "a", -40, on5GHz, 2}}, {2}},
      {"a partner in front of the duplicate", {{1, "a", -60}, {2, "a", -50, on5GHz, 2}, {2, "a", -40}}, {2, 2}},
      {"one BSSID, two SSIDs", {{1, "a"}, {1, "b"}}, {1, 1}},
      {"hidden OWE replaces nothing", {{1, "a", -60}, {2, "a", -40, on5GHz, 0x11, 0x10, owe}}, {1}},
  };
  Radio radio;
  for (const auto& [what, heard, survivors] : cases) EXPECT_EQ(radio.survivors(heard), survivors) << what;
  EXPECT_THAT(radio.survivors({{1, "a"}, {2, "a", -40}, {1, "a"}}, {{"SCAN_MERGE", false}}), ElementsAre(1, 2));
  // Closed networks are not merged, since they have no name to share. An SSID of two zero bytes
  // counts as empty, so the third record is a duplicate of the second.
  EXPECT_THAT(radio.survivors({{1, ""}, {2, {"\0\0", 2}}, {2, ""}}, {{"SCAN_CLOSED_NETWORKS", true}}),
              ElementsAre(1, 2));
}

TEST(NeighborReports, Tell6GHzResultsWhereTheyWereAnnounced) {
  Radio radio{{Capability::band6GHz, Capability::ssidListInScanRecord}};
  Radio::enable(R"("WiFi6E": true)");
  // Builds one entry of a reduced neighbour report (201). Its length covers a time offset, the
  // BSSID and the parameters, 1 + 6 + 1 = 8, or 12 with the four bytes of a short SSID. Parameter
  // 0x40 marks a co-located access point, and 0x02 one with the sender's SSID.
  const auto announces = [](std::uint8_t id, std::string_view ssid, std::uint8_t parameters = 0x40) {
    const auto shortSSID = ssid.empty() ? ByteString{} : copyOf(bytesOf(shortSSIDOf(bytes(ssid))));
    return ByteString{0, static_cast<std::uint8_t>(8 + shortSSID.size()), 131, 5, 0, 2, 0, 0, 0, 0, id} + shortSSID +
           ByteString{parameters};
  };
  const std::vector<Heard> heard{
      {.id = 1, .ssid = "", .elements = element(201, announces(11, "a") + announces(12, "b"))},
      {.id = 2,
       .ssid = "a",
       .elements = element(201, announces(11, "", 0x42) + announces(11, "a") + announces(13, "c", 0))},
      {11, "a", -50, on6GHz},
      {12, "b", -50, on6GHz},
      {13, "c", -50, on6GHz},
  };
  // Merging is off because 11 would otherwise give way to 2, which has the same SSID outside 6
  // GHz. Closed networks are included because 1 is one and its announcements are needed.
  const auto asking = [](Dictionary parameters) {
    for (const auto* key : {"SCAN_INCL_ORIG_RNR", "SCAN_CLOSED_NETWORKS"}) parameters.set(key, true);
    parameters.set("SCAN_MERGE", false);
    return parameters;
  };

  // 13 goes, as it was announced without the co-located bit and not asked for. 11 names channel 2
  // once for two announcements and leaves out the closed network's channel. 12 has just the closed
  // one to name, and marks it.
  const auto results = radio.hear(heard, asking({{"SCAN_SSID_LIST", Array{"b"}}})).as<Array>().value();
  ASSERT_THAT(each(results, "CHANNEL"), ElementsAre("1", "2", "11", "12"));
  EXPECT_EQ(results[2]["ORIG_RNR_CHANNEL_LIST"], Value{Array{channel(2, on5GHz)}});
  EXPECT_EQ(
      results[3]["ORIG_RNR_CHANNEL_LIST"],
      Value(Array{Dictionary{{"CHANNEL", 1}, {"CHANNEL_FLAGS", on5GHz}, {"ORIG_RNR_CHANNEL_FROM_HIDDEN_BSS", true}}}));

  // With nothing asked for, 12 goes too, since only a closed network announces it. With one
  // network as the target, all others go, and the target needs no announcement: 13 stays when its
  // short SSID is given.
  EXPECT_THAT(radio.survivors(heard, asking({})), ElementsAre(1, 2, 11));
  EXPECT_THAT(radio.survivors(heard, asking({{"SSID_STR", "a"}})), ElementsAre(2, 11));
  EXPECT_THAT(radio.survivors(heard, asking({{"SCAN_SHORT_SSID", shortSSIDOf(bytes("c"))}})), ElementsAre(13));
  EXPECT_THAT(radio.survivors(heard, asking({{"BSSID", "02:00:00:00:00:0C"}})), ElementsAre(12));
  EXPECT_THAT(radio.survivors(heard), ElementsAre(2, 12, 13));
}

TEST(DynamicScan, ReportsEachNewResultChannelByChannel) {
  Radio radio;
  using Reports = std::vector<std::vector<std::string>>;
  Reports reports;
  const auto scan = [&](Value parameters) {
    const auto note = [](std::int32_t, Morvane80211Ref handle, MorvaneValueRef results, void* context) {
      static_cast<Reports*>(context)->push_back(each(*platform::valueOf(results)));
      MorvaneValueRef others = nullptr;
      EXPECT_EQ(Morvane80211Scan(handle, &others, nullptr), errors::busy);
      EXPECT_EQ(Morvane80211ScanAsync(handle, nullptr), errors::busy);
    };
    return Morvane80211ScanDynamic(radio.handle, borrowedRef(parameters), note, &reports);
  };
  EXPECT_EQ(scan(Dictionary{}), kM11ParamErr);
  // Channel 44 brings Cafe, channel 1 nothing and so no report, and channel 6 Home, reported along
  // with Cafe. The second pass hears just duplicates and reports nothing.
  EXPECT_EQ(scan(Dictionary{{"SCAN_CHANNELS", Array{channel(44, on5GHz), channel(1, 0xA), channel(6, 0xA)}},
                            {"SCAN_NUM_SCANS", 2}}),
            0);
  EXPECT_EQ(reports, (Reports{{"Cafe"}, {"Cafe", "Home"}}));

  reports.clear();
  radio.radio.putNetwork({.ssid = "Home", .bssid{2, 0, 0, 0, 0, 9}, .channel = 36, .signalStrength = -20});
  EXPECT_EQ(scan(Dictionary{{"SCAN_CHANNELS", Array{channel(6, 0xA), channel(36, on5GHz)}}}), 0);
  EXPECT_EQ(reports, (Reports{{"Home"}, {"Home"}})) << "the stronger access point takes the place of the weaker one";
}

class AsynchronousScan : public testing::Test, protected Radio {
 protected:
  AsynchronousScan() { listen(handle); }

  void listen(Morvane80211Ref listener) {
    const auto note = [](std::int32_t status, Morvane80211Ref, std::uint32_t, void* data, std::uint32_t length,
                         void* context) {
      // An event without a length is noted as bare, one with a length but no data as the status of
      // a failure, and any other as its results.
      static_cast<Array*>(context)->push_back(length == 0 ? Value{"bare"}
                                              : data == nullptr
                                                  ? Value{status}
                                                  : *platform::valueOf(static_cast<MorvaneValueRef>(data)));
    };
    ASSERT_EQ(Morvane80211EventMonitoringInit2(listener, note, &events, &queue), 0);
    ASSERT_EQ(Morvane80211StartMonitoringEvent(listener, 10), 0);
  }

  Array takeEvents() {
    simulation.runFor(5s);
    return std::exchange(events, {});
  }

  Array events;
  MorvaneQueue queue{platform::SerialQueue{"events"}};
};

TEST_F(AsynchronousScan, DeliversItsResultsOnceAndToItsOwnHandle) {
  Morvane80211Ref other = nullptr;
  Morvane80211Open(&other);
  Morvane80211BindToInterface(other, "en0");
  listen(other);

  Value parameters = Dictionary{{"SCAN_CLOSED_NETWORKS", true}};
  ASSERT_EQ(Morvane80211ScanAsync(handle, borrowedRef(parameters)), 0);
  EXPECT_EQ(Morvane80211ScanAsync(handle, nullptr), errors::busy);
  radio.injectEvent(Role::infrastructure, drvbus::Event::scanDone);  // too early: the results are still refused
  const auto delivered = takeEvents();
  ASSERT_EQ(delivered.size(), 1U);
  EXPECT_THAT(each(delivered[0], "CHANNEL"), ElementsAre("6", "44", "44"));

  radio.injectEvent(Role::infrastructure, drvbus::Event::scanDone);
  EXPECT_THAT(takeEvents(), IsEmpty());
  Morvane80211Close(other);
}

TEST_F(AsynchronousScan, AsksADriverAgainThatIsBusyAfterItsOwnEvent) {
  // The refusal hits the first request for results, then in the next round the second, amid the
  // list. Either way nothing may be lost or doubled.
  for (const std::size_t every : {1, 2}) {
    radio.refuse({.status = errors::busy, .number = Request::scanResult, .every = every, .times = 1});
    ASSERT_EQ(Morvane80211ScanAsync(handle, nullptr), 0);
    const auto delivered = takeEvents();
    ASSERT_EQ(delivered.size(), 1U);
    EXPECT_THAT(each(delivered[0]), ElementsAre("Home", "Cafe"));
  }
}

TEST_F(AsynchronousScan, IsNotEndedByAnotherClientsWhileTheDriverIsAsked) {
  const auto endOther = [&] { radio.injectEvent(Role::infrastructure, drvbus::Event::scanDone); };
  Morvane80211StopMonitoringEvent(handle, 10);
  scan();  // Nobody hears of its end.
  Morvane80211StartMonitoringEvent(handle, 10);
  // A scan whose request was refused must leave nothing behind that the other client's event could
  // then deliver.
  radio.refuse({.status = errors::busy, .number = Request::scanRequest, .times = 1});
  EXPECT_EQ(Morvane80211ScanAsync(handle, nullptr), errors::busy);
  endOther();
  EXPECT_THAT(takeEvents(), IsEmpty());

  auto& faults = platform::EdgeFaults::current();
  // From here the driver gets each request late, which leaves time for the events of others to
  // arrive first.
  faults.setRate(platform::EdgeFault::driverRequestIsLate, 1);
  {
    const platform::Timer others{10ms, platform::SerialQueue{"others"}, 10ms, endOther};
    ASSERT_EQ(Morvane80211ScanAsync(handle, nullptr), 0);
  }
  faults.setRate(platform::EdgeFault::driverRequestIsLate, 0);
  const auto delivered = takeEvents();
  ASSERT_EQ(delivered.size(), 1U);
  EXPECT_THAT(each(delivered[0]), ElementsAre("Home", "Cafe"));
}

TEST_F(AsynchronousScan, IsNotReplacedByABlockingOneWhileTheDriverIsAsked) {
  auto& faults = platform::EdgeFaults::current();
  for (int round = 0; round < 8; ++round) {
    faults.setRate(platform::EdgeFault::driverRequestIsLate, 1);
    // Fires while the asynchronous call still waits for its late request. The handle must count as
    // taken although the driver has not answered yet.
    const platform::Timer other{1us, platform::SerialQueue{"other"}, [&] { EXPECT_EQ(scan(), int{errors::busy}); }};
    ASSERT_EQ(Morvane80211ScanAsync(handle, nullptr), 0);
    faults.setRate(platform::EdgeFault::driverRequestIsLate, 0);
    const auto delivered = takeEvents();
    ASSERT_EQ(delivered.size(), 1U);
    EXPECT_THAT(each(delivered[0]), ElementsAre("Home", "Cafe"));
  }
}

TEST_F(AsynchronousScan, IsForgottenWhenItsHandleIsBoundAgain) {
  auto& faults = platform::EdgeFaults::current();
  faults.setRate(platform::EdgeFault::driverRequestIsLate, 1);
  // Binds again in the middle of the late request and listens on the new binding, so that results
  // of the old scan would be seen if they were delivered.
  const platform::Timer binding{1us, platform::SerialQueue{"other"}, [&] {
                                  faults.setRate(platform::EdgeFault::driverRequestIsLate, 0);
                                  Morvane80211BindToInterface(handle, "en0");
                                  listen(handle);
                                }};
  // The request is so late that the driver gets it after that.
  ASSERT_EQ(Morvane80211ScanAsync(handle, nullptr), 0);
  EXPECT_THAT(takeEvents(), IsEmpty());
}

TEST_F(AsynchronousScan, DeliversAFailureWithoutResults) {
  // The call itself succeeds, since the scan request is accepted. The failure to read the results
  // arrives later, as the event's status.
  radio.refuse({.status = errors::networkDown, .number = Request::scanResult});
  ASSERT_EQ(Morvane80211ScanAsync(handle, nullptr), 0);
  EXPECT_THAT(takeEvents(), ElementsAre(Value{int{errors::networkDown}}));
}

TEST_F(AsynchronousScan, LeavesTheResultsOfABlockingScanToIt) {
  EXPECT_THAT(each(scan()), ElementsAre("Home", "Cafe"));
  // The listener hears that the blocking scan ended, but without data, since the results went to
  // the caller.
  EXPECT_THAT(takeEvents(), ElementsAre(Value{"bare"}));
}

}  // namespace
}  // namespace wlanctl
