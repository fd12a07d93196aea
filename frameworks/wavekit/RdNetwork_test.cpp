/*
 * Checks the matching of known networks by security, the cleaning of names for display, the list
 * that a user sees after a scan, and the check digit of WPS PINs. The tests run on literal data,
 * and the networks in them are mostly built by `heard`, which takes only what tells one network
 * from another.
 */
#include <gmock/gmock.h>

#include "frameworks/wavekit/Functions.h"
#include "frameworks/wavekit/RdDisplayedScanResult.h"
#include "platform/queue/Simulation.h"

namespace wavekit {
namespace {

using testing::ElementsAre;
using enum Security;

SSID bytesOfName(std::string_view text) { return platform::copyOf(platform::asBytes(text)); }

// The address becomes the second byte of the BSSID, by which the list test recognises a network
// again with `at(1)`.
RdNetwork heard(std::string_view name, std::uint8_t address, std::int32_t rssi, Security security = wpa2Personal) {
  return {.ssidData = bytesOfName(name), .bssid = {{2, address}}, .rssi = rssi, .securities = {security}};
}

TEST(RdNetwork, MatchesAKnownNetworkOnlyIfItIsOfItsKindAndNoWeaker) {
  const struct {
    Security known;
    std::vector<Security> matching;
  } rows[] = {
      {none, {none, owe}},
      {owe, {owe}},
      {wep, {wep, wpaPersonal, wpa2Personal, wpa3Transition, wpa3Personal}},
      {wpaPersonalMixed, {wpa2Personal, wpa3Transition, wpa3Personal}},
      {wpa3Transition, {wpa2Personal, wpa3Transition, wpa3Personal}},
      {wpa3Personal, {wpa3Transition, wpa3Personal}},
      {dynamicWEP, {wep, wpaEnterprise, wpa2Enterprise, wpa3Enterprise}},
      {wpa2Enterprise, {wpa2Enterprise, wpa3Enterprise}},
      {wpa3Enterprise, {wpa2Enterprise, wpa3Enterprise}},
      {unknown, {}},
      {Security{99}, {}},
  };
  for (const auto& [known, matching] : rows) {
    // The kinds that do not match are erased in place, so each row above must list its matches in
    // this order. `Security{99}` is not in the table of kinds, counts as unknown and matches
    // nothing.
    std::vector offered{none,           owe,          wep,           wpaPersonal,    wpa2Personal,
                        wpa3Transition, wpa3Personal, wpaEnterprise, wpa2Enterprise, wpa3Enterprise};
    std::erase_if(offered,
                  [known = known](Security one) { return !heard("A", 1, 0, one).matchesKnownNetworkSecurity(known); });
    EXPECT_EQ(offered, matching) << static_cast<std::int64_t>(known);
  }
}

TEST(RdNetwork, ShowsAHostileNameAsPlainText) {
  // The first hostile name has an explicit length of 9, as its NUL would otherwise end it after
  // "a". The next literal is split because "\x9B2" would be read as one escape. "Caf\xE9\x9D" is
  // not UTF-8, yet its é is still shown.
  const std::pair<std::string_view, std::string_view> rows[] = {
      {"Café ☕", "Café ☕"},
      {{"a\0b\n\x1B[2J\x7F", 9}, "a\uFFFDb\uFFFD\uFFFD[2J\uFFFD"},
      {"\xC2\x9B"
       "2J",
       "\uFFFD2J"},
      {"Caf\xE9\x9D", "Café\uFFFD"},
      {"\xE2\x80\xAE"
       "xy\xE2\x80\xAC\xE2\x80\xA8",
       "\uFFFDxy\uFFFD\uFFFD"},
  };
  for (const auto& [name, shown] : rows) EXPECT_EQ(displayName(bytesOfName(name)), shown);
}

TEST(RdNetwork, ShowsAnInvisibleCharacterUnlessItMayShapeTheOneBeforeIt) {
  // Left as they are, these would make a name look the same as plain "本店".
  for (const auto* invisible : {"\u200B", "\u2060", "\u00AD", "\u3164"}) {
    EXPECT_EQ(displayName(bytesOfName(std::string{"本店"} + invisible)), "本店\uFFFD");
  }
  // After "é" a joiner, a variation selector or a tag letter has nothing to shape, so it is
  // replaced too.
  for (const auto* invisible : {"\u200B", "\u200C", "\u200D", "\uFE0F", "\U000E0061"}) {
    EXPECT_EQ(displayName(bytesOfName(std::string{"Café"} + invisible)), "Café\uFFFD");
  }
  // Here the same characters change what is drawn: they join emoji, spell a flag that U+E007F
  // closes, shape Persian and Devanagari letters, or pick a variant of an ideograph. The names
  // must come through unchanged.
  for (const auto* name : {"❤\uFE0F\u200D🔥", "👩🏽\u200D🚀", "🏴\U000E0067\U000E0062\U000E0065\U000E007F",
                           "می\u200Cخواهم", "क्\u200Dष", "葛\U000E0100"}) {
    EXPECT_EQ(displayName(bytesOfName(name)), name);
  }
}

TEST(DisplayedScanResults, HaveOneRowForEachNameAndKindInOrder) {
  auto cafe = heard("Roaming", 7, -70, wpa2Enterprise), desk = heard("Desk", 8, -30, none);
  cafe.isPasspoint = desk.isIBSS = true;
  cafe.colocatedBSSIDs = {{2, 9}};
  const RdNetwork networks[] = {desk,
                                heard("attic", 1, -40),
                                heard("Cellar", 2, -80),
                                heard("", 3, -40),
                                heard("Cellar", 4, -50, wpa3Personal),
                                heard("attic", 5, -30, none),
                                cafe};
  // The address is that of "Roaming", which links these elements to it. The consortium differs
  // from the profile's in case only, and the domain name is absent, so the match rests on the
  // consortium.
  const RdANQPElements operators[] = {{.bssid = {2, 7}, .roamingConsortia = {"5a03ba"}}};
  const RdTetherDevice phones[] = {{.deviceName = "Zoe's\nphone"}};
  const RdNetworkProfile profiles[] = {
      {.ssidData = bytesOfName("attic"), .security = wpa2Personal},
      {.isPasspoint = true, .domainName = "a.example", .roamingConsortia = {"5A03BA"}}};
  // The joined "attic" is weaker than the one heard at -40, but its address 6 is the one expected
  // in the row.
  const RdInterface interface{.network = heard("attic", 6, -75)};
  const Surroundings surroundings{networks, operators, phones, profiles, interface};

  std::vector<std::tuple<GroupTag, std::string, int, bool>> rows;
  for (const auto& row : displayedScanResults(surroundings, false)) {
    rows.emplace_back(row.groupTag, row.displayName, row.network ? row.network->bssid->at(1) : 0,
                      row.profile.has_value());
  }
  using testing::FieldsAre;
  // The open "attic" gets a row of its own without a profile, since it is weaker than the
  // remembered WPA2. The two "Cellar" networks, WPA2 at -80 and WPA3 at -50, share one row that
  // shows the latter. The network without a name has no row.
  EXPECT_THAT(
      rows, ElementsAre(FieldsAre(GroupTag::hotspots, "Zoe's\uFFFDphone", 0, false),
                        FieldsAre(GroupTag::known, "attic", 6, true), FieldsAre(GroupTag::known, "Roaming", 7, true),
                        FieldsAre(GroupTag::others, "attic", 5, false), FieldsAre(GroupTag::others, "Cellar", 4, false),
                        FieldsAre(GroupTag::computerToComputer, "Desk", 8, false)));
  // With `true`, the addresses of colocated access points must go along with the BSSID.
  for (const auto& row : displayedScanResults(surroundings, true)) {
    EXPECT_TRUE(!row.network || (!row.network->bssid && row.network->colocatedBSSIDs.empty()));
  }
}

TEST(WPSPin, EndsInItsCheckDigit) {
  const platform::Simulation simulation;
  for (int count = 0; count < 100; ++count) {
    const auto pin = generateWPSPin();
    // Stops the test before `digit` could read past the end of a shorter PIN.
    ASSERT_EQ(pin.size(), 8U);
    const auto digit = [&](int place) { return pin[place] - '0'; };
    // Digits in even places, counted from 0, weigh three times. For 12345670 that is 3 * 16 + 12 =
    // 60, which ends in 0.
    EXPECT_EQ((3 * (digit(0) + digit(2) + digit(4) + digit(6)) + digit(1) + digit(3) + digit(5) + digit(7)) % 10, 0);
  }
}

}  // namespace
}  // namespace wavekit
