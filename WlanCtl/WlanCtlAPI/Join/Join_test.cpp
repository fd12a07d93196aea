#include <gmock/gmock.h>

#include "WlanCtl/WlanCtlAPI/Join/Association.h"
#include "testing/BoundLibrary.h"
#include "testing/Hex.h"
#include "testing/RecordBytes.h"

namespace wlanctl {
namespace {

using platform::borrowedRef, platform::copyOf, platform::recordBytes, standins::radio::Direction;
using testing::ElementsAre;

// The key of the passphrase "password" on the network "IEEE".
const auto pmk = "f42c6fc52df0ebef9ebb4b90b38a5f902e83fe1b135a70e23aed762e9710a12e"_hex;
const std::string keyInDigits = platform::hexString(pmk);

ByteString bytes(std::string_view text) { return copyOf(platform::asBytes(text)); }

Dictionary merged(Dictionary base, const Dictionary& changes) {
  for (const auto& [key, value] : changes) base.set(key, value);
  return base;
}

Dictionary rsn(Array suites, const Dictionary& changes = {}) {
  return merged({{"IE_KEY_RSN_VERSION", 1},
                 {"IE_KEY_RSN_MCIPHER", 4},
                 {"IE_KEY_RSN_UCIPHERS", Array{4}},
                 {"IE_KEY_RSN_AUTHSELS", std::move(suites)},
                 {"IE_KEY_RSN_CAPS", Dictionary{{"MFP_CAPABLE", true}}}},
                changes);
}

const Dictionary wpa{
    {"IE_KEY_WPA_MCIPHER", 2}, {"IE_KEY_WPA_UCIPHERS", Array{2, 4, 9}}, {"IE_KEY_WPA_AUTHSELS", Array{7, 2, 1}}};

// Bit numbers of the capabilities.
const std::vector<int> basicRadio{0, 1, 3, 13, 14};
const std::vector<int> fullRadio{0, 1, 3, 13, 14, 33, 48, 49, 59, 75, 76, 96};

class Join : public testing::Test, protected BoundLibrary {
 protected:
  void setCapabilities(const std::vector<int>& bits) {
    radio.configure([&](auto& configuration) {
      configuration.capabilities.clear();
      for (const auto bit : bits) configuration.capabilities.push_back(static_cast<Capability>(bit));
    });
    Morvane80211BindToInterface(handle, "en0");
  }

  /// The driver's results for the attempts to come; the last one stays.
  void scriptResults(std::vector<std::int32_t> results) {
    radio.script(Request::associateResult, Direction::get, [results, next = std::size_t{0}](auto& call) mutable {
      call.value = results[std::min(next++, results.size() - 1)];
      return 0;
    });
  }

  /// The network is called "IEEE" unless `entries` say otherwise.
  std::int32_t join(const Dictionary& entries, const char* password = "password") {
    radio.recordRequests();
    details = Dictionary{};
    Value network = merged({{"SSID", bytes("IEEE")}}, entries);
    return Morvane80211Associate2(handle, borrowedRef(network), password, borrowedRef(details));
  }

  std::int32_t start(std::int32_t type, const Dictionary& entries) {
    radio.recordRequests();
    Value parameters =
        merged({{"AP_MODE_AUTH_LOWER", 1}, {"CHANNEL", 6}, {"AP_MODE_CYPHER_TYPE", 0}, {"SSID", "IEEE"}}, entries);
    return Morvane80211Set(handle, type, 0, borrowedRef(parameters), 8);
  }

  std::vector<ByteString> sent(Request type = Request::associate) const {
    std::vector<ByteString> records;
    for (const auto& request : radio.requests()) {
      if (request.number == type) records.push_back(request.data);
    }
    return records;
  }
  ByteString lastSent(Request type = Request::associate) const {
    return sent(type).empty() ? ByteString{} : sent(type).back();
  }

  Value details;
};

TEST_F(Join, JoinsWhatAScanHasFoundAndTellsWhyItCannot) {
  radio.configure([](auto& configuration) {
    configuration.networks = {{"IEEE", {2, 0, 0, 0, 0, 1}, 6, "password"}, {"Open", {2, 0, 0, 0, 0, 2}, 36}};
  });
  MorvaneValueRef results = nullptr;
  ASSERT_EQ(Morvane80211Scan(handle, &results, nullptr), 0);
  const auto networks = *platform::adoptRef(results).as<Array>();
  const auto secured = *networks.at(0).as<Dictionary>(), open = *networks.at(1).as<Dictionary>();

  EXPECT_EQ(join(secured), 0);
  EXPECT_EQ(radio.network()->ssid, "IEEE");
  EXPECT_EQ(join(secured, keyInDigits.c_str()), 0);
  EXPECT_TRUE(sent(Request::disassociate).empty());
  EXPECT_EQ(join(secured, "passwore"), kM11SupplicantTimeoutErr);
  EXPECT_EQ(sent(Request::disassociate).size(), 1U);
  EXPECT_FALSE(radio.network());
  EXPECT_EQ(join(secured, nullptr), kM11InvalidPMKErr);
  EXPECT_EQ(join({}, nullptr), kM11InvalidAKMPErr);
  EXPECT_EQ(join(merged(open, {{"FORCE_BSSID", true}, {"BSSID", "2:0:0:0:0:9"}}), ""), kM11TimeoutErr);
  EXPECT_EQ(join(open, nullptr), 0);
  EXPECT_EQ(Morvane80211Disassociate(handle), 0);
  EXPECT_FALSE(radio.network());
  radio.setPower(false);
  EXPECT_EQ(join(open, nullptr), errors::poweredOff);
}

TEST_F(Join, WaitsTenSecondsForAnOutcome) {
  scriptResults({0});
  const auto began = now();
  EXPECT_EQ(join({{"RSN_IE", rsn({2})}}), kM11TimeoutErr);
  EXPECT_EQ(now() - began, TimeInterval{10s});
  EXPECT_EQ(sent(Request::associateResult).size(), 500U);
  EXPECT_EQ(radio.requests().back().number, Request::disassociate);

  scriptResults({0, 0, 25});
  EXPECT_EQ(join({}, nullptr), -3936);
  radio.refuse({.status = errors::inputOutput, .number = Request::associateResult});
  EXPECT_EQ(join({}, nullptr), errors::inputOutput);
  EXPECT_EQ(radio.requests().back().number, Request::disassociate) << "or the driver would join after all";
}

TEST_F(Join, TellsTheTruthAlsoIfTheDriverIsBusyForAMoment) {
  const std::pair<platform::TimeInterval, std::int32_t> cases[] = {{1s, 0}, {11s, kM11TimeoutErr}};
  for (const auto& [associationTime, status] : cases) {
    radio.putNetwork({.ssid = "IEEE", .bssid = {2, 0, 0, 0, 0, 1}, .channel = 6, .associationTime = associationTime});
    for (const auto number : {Request::associateResult, Request::disassociate}) {
      radio.refuse({.status = errors::busy, .number = number, .times = 5});
    }
    EXPECT_EQ(join({}, nullptr), status);
    simulation.runFor(1min);
    EXPECT_EQ(radio.network().has_value(), status == 0);
  }
}

TEST_F(Join, FillsTheWholeRecord) {
  setCapabilities(fullRadio);
  scriptResults({1});
  const auto element = rsn({2, 8}, {{"IE_KEY_RSN_UCIPHERS", Array{9, 4}},
                                    {"IE_KEY_RSN_BCIPHER", 12},
                                    {"IE_KEY_RSN_CAPS", Dictionary{{"MFP_CAPABLE", 1}, {"RSN_CAPABILITIES", 0x1080}}}});
  EXPECT_EQ(join({{"RSN_IE", element},
                  {"FORCE_BSSID", 1},
                  {"BSSID", "2:0:5e:a:45:e6"},
                  {"ASSOC_FLAGS", 0x10201},
                  {"COLOCATED_NETWORK_SCOPE_ID", "scope"},
                  {"BAND_PREFERENCE", 4},
                  {"TRANS_DISABLED_FLAGS_ASSOC", 2}}),
            0);
  EXPECT_EQ(lastSent(),
            recordBytes(592, {{0, "01000000 0200 0100 0010 0000 04000000"_hex},
                              {16, bytes("IEEE")},
                              {48, "02005e0a45e6"_hex},
                              {56, "01000000 08000000 0a000000"_hex},
                              {72, bytes("password")},
                              {204, "1c00 301a 0100 000fac04 0100 000fac09 0100 000fac08 c000 0000 000fac0c"_hex},
                              {463, "c1 42"_hex},
                              {468, {32}},
                              {472, pmk},
                              {504, "04000040"_hex},
                              {536, {5}},
                              {540, bytes("scope")},
                              {584, {2}},
                              {588, {4}}}));
  EXPECT_EQ(details, (Dictionary{{"ASSOC_RET_OPEN_SYSTEM", false}, {"ASSOC_RET_40_BIT_WEP", false}}));

  EXPECT_EQ(join({{"WPA_IE", wpa}, {"COLOCATED_NETWORK_SCOPE_ID", std::string(37, 's')}}), 0);
  EXPECT_EQ(lastSent(), recordBytes(592, {{0, "01000000 0200 0100 0200 0000 04000000"_hex},
                                          {16, bytes("IEEE")},
                                          {56, "01000000 20000000 06000000"_hex},
                                          {72, pmk},
                                          {204, "1800 dd16 0050f201 0100 0050f202 0100 0050f204 0100 0050f202"_hex}}));

  EXPECT_EQ(join({}, nullptr), 0);
  EXPECT_EQ(lastSent(), recordBytes(592, {{0, "01000000 0200 0100 0000 0000 04000000"_hex},
                                          {16, bytes("IEEE")},
                                          {504, "01000020"_hex},
                                          {580, {1}}}));
  EXPECT_EQ(join({{"WPA_IE", wpa}, {"WPS_ASSOCIATE", true}}), 0);
  EXPECT_EQ(lastSent(), recordBytes(592, {{0, "01000000 0200 0100 0001 0000 04000000"_hex}, {16, bytes("IEEE")}}));
}

TEST_F(Join, ChoosesTheKeyManagement) {
  const Dictionary tkipGroup{{"IE_KEY_RSN_MCIPHER", 2}}, noMFP{{"IE_KEY_RSN_CAPS", Dictionary{}}};
  const Dictionary fastEnterprise{{"FAST_ENTERPRISE_NETWORK", Dictionary{{"FT_STATE", true}}}};
  const struct {
    const std::vector<int>& radio;
    Dictionary element, entries;
    std::array<std::uint32_t, 5> expected;  // auth_upper, flags, key cipher, suite type, RSN capabilities
    const char* password = "password";
  } cases[] = {
      {basicRadio, rsn({8, 4, 2, 18}), {}, {0x8, 0x4, 6, 2, 0}},
      {basicRadio, rsn({6, 2}), {}, {0x400, 0x4, 6, 6, 0}},
      {basicRadio, rsn({}), {}, {0x4, 0, 0, 1, 0}},
      {basicRadio, rsn({2, 12, 3, 5, 1}), {}, {0x800, 0, 0, 5, 0}},
      {fullRadio, rsn({2, 12, 3, 5}), {}, {0x80, 0, 0, 3, 0x80}},
      {fullRadio, rsn({3, 13}), {}, {0x8000, 0, 0, 13, 0x80}},
      {fullRadio, rsn({12, 1}, noMFP), {}, {0x4, 0, 0, 1, 0}},
      {fullRadio, rsn({8, 2}, noMFP), {}, {0x8, 0x40000004, 10, 2, 0x80}},
      {fullRadio,
       rsn({8}, {{"IE_KEY_RSN_CAPS", Dictionary{{"MFP_CAPABLE", true}, {"MFP_REQUIRED", true}}}}),
       {},
       {0x1000, 0x100, 10, 8, 0xC0}},
      {fullRadio, rsn({8, 9}), {{"ALLOW_WPA2_PSK", true}}, {0x2000, 0x40000004, 10, 9, 0x80}},
      {fullRadio, rsn({2, 8}), {{"TRANS_DISABLED_FLAGS_ASSOC", 1}}, {0x1000, 0x40000100, 10, 8, 0x80}},
      {fullRadio, rsn({18}), {}, {0, 0x40000, 0, 18, 0x80}, nullptr},
      {fullRadio, rsn({18}), {{"ALLOW_OWE_TSN", 1}}, {0, 0x20000001, 0, 18, 0x80}, nullptr},
      {fullRadio, rsn({1}), fastEnterprise, {0x80, 0, 0, 1, 0x80}},
      {fullRadio,
       rsn({1}),
       merged(fastEnterprise, {{"FAST_ENTERPRISE_NETWORK_SUPPORTED_DEVICE", 0}}),
       {0x4, 0, 0, 1, 0x80}},
      {fullRadio, rsn({2}), fastEnterprise, {0x10, 0, 6, 2, 0x80}, keyInDigits.c_str()},
      {fullRadio, rsn({2, 8}), {{"AUTH_SEL_OVERRIDE", 6}}, {0x400, 0x40000004, 10, 6, 0x80}},
      // Back to the last kind of WPA2-Personal that is listed, unless the driver has the key already.
      {fullRadio, rsn({6, 2, 8}), {}, {0x8, 0, 6, 2, 0x80}, keyInDigits.c_str()},
      {fullRadio, rsn({2, 8}), {{"WPA_IE", wpa}}, {0x8, 0, 10, 2, 0x80}},
      {fullRadio, rsn({8, 4}, tkipGroup), {}, {0x10, 0, 10, 4, 0x80}},
      {fullRadio, rsn({8, 4}, tkipGroup), {}, {0x1000, 0x40000004, 0, 8, 0x80}, nullptr},
  };
  scriptResults({1});
  for (const auto& [capabilities, element, entries, expected, password] : cases) {
    const auto network = merged(entries, {{"RSN_IE", element}});
    SCOPED_TRACE(network.description());
    setCapabilities(capabilities);
    EXPECT_EQ(join(network, password), 0);
    const auto record = lastSent();
    const RecordReader in{record};
    EXPECT_THAT(expected, ElementsAre(in.at<std::uint16_t>(8), in.at<std::uint32_t>(504), in.at<std::uint32_t>(64),
                                      in.at<std::uint8_t>(225), in.at<std::uint16_t>(226)));
    EXPECT_EQ(in.at<std::uint32_t>(580), expected[3] == 18);
  }
}

TEST_F(Join, SendsNothingWhenItCannotWork) {
  const std::vector<int> noSecurity, ccmpOnly{3, 14};
  const std::string overlong(86, 'p');
  const struct {
    const std::vector<int>& radio;
    Dictionary network;
    std::int32_t status;
    const char* password = "password";
  } cases[] = {
      {basicRadio, {{"SSID", ByteString{}}}, kM11ParamErr},
      {basicRadio, {{"SSID", ByteString(33)}}, kM11ParamErr},
      {basicRadio, {{"FORCE_BSSID", true}}, kM11ParamErr},
      {basicRadio, {}, kM11ParamErr, overlong.c_str()},
      {basicRadio, {{"WEP", true}}, kM11ParamErr, nullptr},
      // An open namesake has no use for the security that the caller names.
      {basicRadio, {}, kM11ParamErr},
      {fullRadio, {}, kM11ParamErr},
      {fullRadio, {{"RSN_IE", rsn({18})}}, kM11ParamErr},
      {basicRadio, {{"AUTH_SEL_OVERRIDE", 1}}, kM11ParamErr, nullptr},
      {fullRadio, {{"RSN_IE", rsn({2, 8})}, {"TRANS_DISABLED_FLAGS_ASSOC", "1"}}, kM11ParamErr},
      {basicRadio, {{"RSN_IE", rsn({2})}}, kM11ParamErr, "short"},
      {basicRadio, {{"RSN_IE", rsn({8, 7})}}, kM11ParamErr},
      {basicRadio, {{"RSN_IE", rsn({2}, {{"IE_KEY_RSN_MCIPHER", 3}})}}, kM11ParamErr},
      {basicRadio, {{"RSN_IE", rsn({2}, {{"IE_KEY_RSN_UCIPHERS", Array{1, 9}}})}}, kM11ParamErr},
      {basicRadio, {{"RSN_IE", rsn({8})}, {"AUTH_SEL_OVERRIDE", 8}}, kM11NotSupportedErr},
      {fullRadio, {{"RSN_IE", rsn({4})}, {"AUTH_SEL_OVERRIDE", 4}}, kM11ParamErr},
      {fullRadio, {{"WPA_IE", wpa}, {"AUTH_SEL_OVERRIDE", 6}}, kM11ParamErr},
      {fullRadio, {{"WPA_IE", merged(wpa, {{"IE_KEY_WPA_MCIPHER", 9}})}}, kM11ParamErr},
      {fullRadio, {{"RSN_IE", rsn({8})}}, kM11ParamErr, keyInDigits.c_str()},
      {fullRadio, {{"RSN_IE", rsn({8})}, {"WPA_IE", wpa}}, kM11NotSupportedErr},
      {fullRadio, {{"RSN_IE", rsn({2, 8})}, {"WPA_IE", wpa}, {"TRANS_DISABLED_FLAGS_ASSOC", 1}}, kM11NotSupportedErr},
      {ccmpOnly, {{"RSN_IE", rsn({2}, {{"IE_KEY_RSN_MCIPHER", 2}})}}, kM11NotSupportedErr},
      {noSecurity, {{"RSN_IE", rsn({2})}, {"WPA_IE", wpa}}, kM11NotSupportedErr},
  };
  for (const auto& [capabilities, network, status, password] : cases) {
    SCOPED_TRACE(network.description());
    setCapabilities(capabilities);
    EXPECT_EQ(join(network, password), status);
    EXPECT_TRUE(radio.requests().empty());
    EXPECT_EQ(details["ASSOC_RET_OPEN_SYSTEM"], false);
  }
  EXPECT_EQ(join({{"ASSOC_FLAGS", 0x80000000U}}), kM11ParamErr);
  EXPECT_EQ(details, Dictionary{});
  EXPECT_EQ(Morvane80211Associate(nullptr, borrowedRef(details), nullptr), kM11ParamErr);
  EXPECT_EQ(Morvane80211Associate(handle, nullptr, nullptr), kM11ParamErr);
}

TEST_F(Join, TriesTheKindsOfWEPInTurn) {
  constexpr std::int32_t success = 1, otherAlgorithm = 6, challenge = 8, timeout = 9;
  const Dictionary maker{{"MORVANE_IE", true}}, openMaker{{"BSSID", "0:30:65:1:2:3"}, {"WEPOPENSYSTEM", true}};
  const struct {
    Dictionary entries;
    const char* password;
    std::vector<std::int32_t> results;
    std::string attempts;  // open or shared, and the key's length
    std::int32_t status;
    bool isOpenSystem, is40Bit;
  } cases[] = {
      {{}, "hello", {success}, "o5 ", 0, true, true},
      {{}, "thirteen keys", {otherAlgorithm, timeout}, "o13 s13 ", kM11TimeoutErr, false, false},
      {{}, "a passphrase", {success}, "", kM11ChallengeFailureErr, true, false},
      {maker, "a passphrase", {success}, "s13 ", 0, false, false},
      {maker, "hello", {timeout, challenge}, "s13 s5 ", kM11ChallengeFailureErr, false, true},
      {maker, "hello", {otherAlgorithm, success}, "s13 o5 ", 0, true, true},
      {merged(maker, {{"AP_MODE", 1}}), "hello", {success}, "s5 ", 0, false, true},
      {merged(maker, {{"WEP40", true}}),
       "a passphrase",
       {otherAlgorithm, otherAlgorithm, success},
       "s5 s5 s13 ",
       0,
       false,
       true},
      {openMaker, "a passphrase", {challenge, success}, "s13 s5 ", 0, false, true},
      {openMaker, "a passphrase", {timeout}, "s13 ", kM11TimeoutErr, false, false},
      {openMaker, "a passphrase", {otherAlgorithm}, "s13 ", kM11ChallengeFailureErr, false, false},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.entries.description() + test.attempts);
    scriptResults(test.results);
    EXPECT_EQ(join(merged(test.entries, {{"WEP", true}}), test.password), test.status);
    std::string attempts;
    for (const auto& record : sent()) attempts += fmt::format("{}{} ", record[6] == 1 ? 'o' : 's', record[60]);
    EXPECT_EQ(attempts, test.attempts);
    EXPECT_EQ(details,
              (Dictionary{{"ASSOC_RET_OPEN_SYSTEM", test.isOpenSystem}, {"ASSOC_RET_40_BIT_WEP", test.is40Bit}}));
  }

  scriptResults({timeout, success});
  join(merged(maker, {{"WEP", true}}), "hello");
  EXPECT_EQ(lastSent(), recordBytes(592, {{0, "01000000 0200 0200 0000 0000 04000000"_hex},
                                          {16, bytes("IEEE")},
                                          {60, "05000000 01000000 0f00"_hex},
                                          {72, bytes("hello")}}));
}

TEST_F(Join, ASecuredIBSSIsStartedWithItsOneKindOfSecurity) {
  Dictionary capabilities{
      {"PRE_AUTH", false}, {"NO_PAIRWISE", false}, {"PTKSA_REPLAY_COUNTERS", 4}, {"GTKSA_REPLAY_COUNTERS", 1}};
  const Dictionary ibss{{"AP_MODE", 1},
                        {"CHANNEL", 11},
                        {"CHANNEL_FLAGS", 0x2A},
                        {"RSN_IE", rsn({1, 2}, {{"IE_KEY_RSN_CAPS", capabilities}})}};
  EXPECT_EQ(join(ibss), 0);
  EXPECT_EQ(lastSent(Request::ibssMode),
            recordBytes(1500, {{0, "01000000 0100 0100 0800 0000 01000000 0b000000 2a000000 04000000"_hex},
                               {28, bytes("IEEE")},
                               {64, "20000000 06000000"_hex},
                               {76, pmk},
                               {208, "01000000 3014 0100 000fac04 0100 000fac04 0100 000fac02 0800"_hex}}));
  EXPECT_EQ(details, Dictionary{});

  EXPECT_EQ(join(ibss, nullptr), kM11ParamErr);
  capabilities.set("PTKSA_REPLAY_COUNTERS", 1);
  EXPECT_EQ(join(merged(ibss, {{"RSN_IE", rsn({2}, {{"IE_KEY_RSN_CAPS", capabilities}})}})), kM11ParamErr);
  EXPECT_EQ(join({{"AP_MODE", 1}, {"WPA_IE", wpa}}), kM11ParamErr);
}

TEST_F(Join, HostsAnAccessPoint) {
  removeCapability(Capability::sae);
  constexpr auto host = MORVANE80211_IOC_HOST_AP_MODE;
  const Dictionary personal{{"AP_MODE_AUTH_UPPER", 0x1008}, {"AP_MODE_CYPHER_TYPE", 6}, {"AP_MODE_KEY", "password"}};
  EXPECT_EQ(start(host, merged(personal, {{"CHANNEL", 36}, {"AP_MODE_PHY_MODE", 16}, {"AP_MODE_IE_LIST", "dd00"_hex}})),
            0);
  EXPECT_EQ(lastSent(Request::hostAPMode),
            recordBytes(1500, {{0, "01000000 0200 0100 0800 0000 01000000 24000000 12000000 04000000"_hex},
                               {28, bytes("IEEE")},
                               {64, "20000000 06000000"_hex},
                               {76, pmk},
                               {208, {16}},
                               {472, "02000000 dd00"_hex}}));
  EXPECT_EQ(radio.network()->channel, 36);
  EXPECT_EQ(Morvane80211Set(handle, host, 0, nullptr, 0), 0);
  EXPECT_FALSE(radio.network());

  EXPECT_EQ(start(host, {{"AP_MODE_CYPHER_TYPE", 1}, {"AP_MODE_KEY", "hello"}, {"AP_MODE_SSID_BYTES", "ff"_hex}}), 0);
  EXPECT_EQ(lastSent(Request::hostAPMode),
            recordBytes(1500, {{0, "01000000 0200 0100 0000 0000 01000000 06000000 0a000000 01000000 ff"_hex},
                               {64, "05000000 01000000 0f00"_hex},
                               {76, bytes("hello")},
                               {208, {1}}}));

  EXPECT_EQ(start(host, {{"AP_MODE_AUTH_UPPER", 8}}), kM11ParamErr);
  EXPECT_EQ(start(host, {{"AP_MODE_CYPHER_TYPE", 6}}), kM11ParamErr);
  EXPECT_EQ(start(host, {{"AP_MODE_IE_LIST", ByteString(1025)}}), kM11ParamErr);
  EXPECT_EQ(start(host, {{"CHANNEL", 200}}), kM11ParamErr);
  EXPECT_EQ(start(host, merged(personal, {{"AP_MODE_CYPHER_TYPE", 3}})), kM11NotSupportedErr);
  EXPECT_EQ(start(host, merged(personal, {{"AP_MODE_AUTH_UPPER", 0x1000}})), kM11NotSupportedErr);
  setCapabilities(fullRadio);
  EXPECT_EQ(start(host, personal), kM11NotSupportedErr);
  EXPECT_EQ(start(host, merged(personal, {{"AP_MODE_KEY", keyInDigits}})), 0);

  radio.refuse({.status = errors::deviceNotConfigured, .times = 1});
  EXPECT_EQ(start(host, {}), kM11NotSupportedErr);
  radio.refuse({.status = errors::operationNotSupported});
  EXPECT_EQ(start(host, {}), errors::operationNotSupported);
}

TEST_F(Join, AnOwnNetworkWithAPasswordHasItsKey) {
  const std::pair<std::int32_t, Request> modes[] = {{MORVANE80211_IOC_HOST_AP_MODE, Request::hostAPMode},
                                                    {MORVANE80211_IOC_IBSS_MODE, Request::ibssMode}};
  for (const auto& [type, request] : modes) {
    for (const auto keyManagement : {0x2, 0x8, 0x10, 0x400}) {
      const Dictionary named{{"AP_MODE_AUTH_UPPER", keyManagement}};
      EXPECT_EQ(start(type, merged(named, {{"AP_MODE_CYPHER_TYPE", 6}, {"AP_MODE_KEY", "password"}})), 0);
      EXPECT_EQ(copyOf(ByteView{lastSent(request)}.subspan(76, 32)), pmk) << keyManagement;
      EXPECT_EQ(start(type, named), kM11ParamErr) << keyManagement;
    }
    for (const Dictionary& unusable : {Dictionary{{"AP_MODE_KEY", "password"}},
                                       {{"AP_MODE_KEY", bytes("password")}},
                                       {{"AP_MODE_KEY", "password"}, {"AP_MODE_CYPHER_TYPE", 6}},
                                       {{"AP_MODE_KEY", "password"}, {"AP_MODE_AUTH_UPPER", 4}}}) {
      EXPECT_EQ(start(type, unusable), kM11ParamErr) << Value{unusable}.description();
      EXPECT_TRUE(radio.requests().empty());
    }
    EXPECT_EQ(start(type, {{"AP_MODE_AUTH_UPPER", 0x2000}}), kM11NotSupportedErr);
    EXPECT_EQ(start(type, {{"AP_MODE_KEY", ""}}), 0);
  }
}

TEST_F(Join, EndsAsItSaysAlthoughItsHandleIsClosed) {
  for (const auto associationTime : {1s, 11s}) {
    radio.putNetwork({.ssid = "IEEE", .bssid = {2, 0, 0, 0, 0, 1}, .channel = 6, .associationTime = associationTime});
    Morvane80211Ref closed = nullptr;
    Morvane80211Open(&closed);
    Morvane80211BindToInterface(closed, "en0");
    std::int32_t status = 1;
    const platform::SerialQueue worker{"join"};
    worker.async([&] {
      Value network = Dictionary{{"SSID", bytes("IEEE")}};
      status = Morvane80211Associate(closed, borrowedRef(network), nullptr);
    });
    simulation.runFor(500ms);
    Morvane80211Close(closed);
    simulation.runFor(1min);
    EXPECT_EQ(status, associationTime == 1s ? 0 : kM11TimeoutErr);
    EXPECT_EQ(radio.network().has_value(), status == 0);
  }
}

}  // namespace
}  // namespace wlanctl
