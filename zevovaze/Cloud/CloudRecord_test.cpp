/*
 * Checks the conversion between network profiles and cloud records in both directions. Most tests
 * write a record with cloudRecordOf(), read it with profileOf(), with or without a known profile,
 * and compare the result. Others pin down the exact form of the security elements, or build
 * records by hand that cloudRecordOf() would not write.
 */
#include "zevovaze/Cloud/CloudRecord.h"

#include <gtest/gtest.h>

namespace zevovaze {
namespace {

using namespace platform;
using namespace wavekit;

const SSID attic = copyOf(asBytes("Attic"));

Dictionary recordWith(Security security) { return cloudRecordOf({.ssidData = attic, .security = security}).value(); }

TEST(CloudRecordTest, EverySecurityButOWEReadsBackAsItself) {
  for (std::int64_t number = 0; number <= 14; ++number) {
    const auto profile = profileOf(recordWith(Security{number})).value();
    // Number 14 has no form of its own and is written like an open network, so it comes back as 0.
    EXPECT_EQ(profile.security, Security{number == 14 ? 0 : number}) << number;
    // System mode is set when the record is not marked as EAP. Numbers 6 to 10 and 12 are marked:
    // 10 gives false, 11 true and 12 false.
    EXPECT_EQ(profile.isSystemMode, (number < 6 || number > 10) && number != 12) << number;
  }
}

TEST(CloudRecordTest, ElementsHaveTheFormsThatOtherMachinesRead) {
  // The numbers are spelled out here instead of shared with the writer, so that a changed constant
  // there makes this test fail.
  const auto rsn = [](int groupCipher, Array ciphers, Array akms) {
    return Dictionary{{"IE_KEY_RSN_VERSION", 1},
                      {"IE_KEY_RSN_MCIPHER", groupCipher},
                      {"IE_KEY_RSN_UCIPHERS", ciphers},
                      {"IE_KEY_RSN_AUTHSELS", akms}};
  };
  const auto wpa = [](Array ciphers, Array akms) {
    return Dictionary{{"IE_KEY_WPA_VERSION", 1},
                      {"IE_KEY_WPA_MCIPHER", 2},
                      {"IE_KEY_WPA_UCIPHERS", ciphers},
                      {"IE_KEY_WPA_AUTHSELS", akms}};
  };
  const std::pair<Security, Dictionary> rows[] = {
      {Security::wpaPersonal, {{"WPA_IE", wpa({2}, {2})}}},
      {Security::wpa2Personal, {{"RSN_IE", rsn(4, {4}, {2})}}},
      {Security::enterprise, {{"WEP", true}, {"WPA_IE", wpa({2, 4}, {1})}, {"RSN_IE", rsn(2, {4, 2}, {1})}}},
      {Security::wpa3Personal, {{"WPA3_RSN_IE", rsn(4, {4}, {8})}}},
      {Security::wpa3Enterprise, {{"RSN_IE", rsn(4, {4}, {5})}}},
      {Security::wpa3Transition, {{"RSN_IE", rsn(4, {4}, {8, 2})}}},
  };
  for (const auto& [security, expected] : rows) {
    // All four keys are compared for each row, so an element that ought to be absent is checked
    // too.
    for (const auto* key : {"WEP", "WPA_IE", "RSN_IE", "WPA3_RSN_IE"}) {
      EXPECT_EQ(recordWith(security)[key], expected[key]) << key;
    }
  }
  // The elements hold 0 instead of a dictionary, because for this pair of keys their presence
  // alone decides.
  const Dictionary both{{"SSID_STR", "Attic"}, {"RSN_IE", 0}, {"WPA3_RSN_IE", 0}};
  EXPECT_EQ(profileOf(both)->security, Security::wpa3Transition);
}

TEST(CloudRecordTest, ARecordStrengthensAKnownNetworkButNeverWeakensIt) {
  using enum Security;
  // The row of `owe` passes because its record looks open, reads as `none` and is refused as
  // weaker. Moving from a password to 802.1X is accepted, but the way back is not.
  const std::array<Security, 3> rows[] = {
      // known, in the record, result
      {wpa2Personal, wpa3Personal, wpa3Personal},
      {none, wpa2Personal, wpa2Personal},
      {wpa2Personal, none, wpa2Personal},
      {wpa2Personal, wep, wpa2Personal},
      {wpa2Personal, personal, wpa2Personal},
      {wpa2Personal, wpaPersonalMixed, wpa2Personal},
      {wpa3Personal, wpa3Transition, wpa3Personal},
      {wpa3Personal, wpa3Enterprise, wpa3Personal},
      {wpa3Enterprise, wpa2Enterprise, wpa3Enterprise},
      {wpa2Enterprise, wpa2Personal, wpa2Enterprise},
      {wpa2Enterprise, wpa3Personal, wpa2Enterprise},
      {wpa2Personal, wpa2Enterprise, wpa2Enterprise},
      {owe, owe, owe},
      {unknown, none, unknown},
  };
  for (const auto& [known, recorded, result] : rows) {
    const RdNetworkProfile profiles[] = {{.ssidData = attic, .security = known}};
    const auto profile = profileOf(recordWith(recorded), profiles).value();
    EXPECT_EQ(profile.security, result);
    // System mode starts out false and changes only if the record's security is taken. WPA2 raised
    // to WPA3 with a password gives true, while WPA2 kept against WEP gives false.
    EXPECT_EQ(profile.isSystemMode, result != known && familyOf(result) != SecurityFamily::enterprise);
  }
}

TEST(CloudRecordTest, ANewNetworkTakesAllSettingsAndAKnownOneKeepsItsOwn) {
  RdNetworkProfile sent{.ssidData = attic,
                        .isSystemMode = true,
                        .isHidden = true,
                        .isDisabled = true,
                        .captiveStatus = CaptiveStatus::captive,
                        .addedAt = 10,
                        .joinedByUserAt = 20,
                        .joinedBySystemAt = 3 * 604800 - 1,
                        .isPrivacyProxyEnabled = true,
                        .moving = Attribute::no};
  const auto record = cloudRecordOf(sent).value();
  EXPECT_EQ(record["lastJoinedBySystemAtWeek"], 2);
  // An unset attribute is left out of the record, not written as false.
  EXPECT_FALSE(record.contains("IS_PUBLIC"));
  // Two things differ on the receiving side: the profile counts as added by the cloud, and the
  // time of the system's join is missing, since profileOf() does not read the week.
  sent.addedBy = AddedBy::cloud;
  sent.joinedBySystemAt.reset();
  EXPECT_EQ(profileOf(record), sent);

  const RdNetworkProfile known[] = {{.ssidData = attic, .addedAt = 1, .preferredAt = 2, .isPublic = Attribute::yes}};
  // The known network keeps its own hidden, disabled and captive settings, and its `preferredAt`,
  // for which the record has no date. `isPublic` falls back to unset, because a missing attribute
  // clears the old value.
  const RdNetworkProfile updated{.ssidData = attic,
                                 .isSystemMode = true,
                                 .addedAt = 10,
                                 .joinedByUserAt = 20,
                                 .preferredAt = 2,
                                 .isPrivacyProxyEnabled = true,
                                 .moving = Attribute::no};
  EXPECT_EQ(profileOf(record, known), updated);

  // Such a profile is written without the key for hidden networks, and a new profile takes that
  // absence as possibly hidden.
  EXPECT_TRUE(profileOf(*cloudRecordOf({.ssidData = attic, .isPossiblyHidden = true}))->isPossiblyHidden);
}

TEST(CloudRecordTest, OnlyATextThatCanBeAnSSIDNamesANetwork) {
  // In turn: no name, an empty one, a number, a text one byte over the 32 that an SSID may have,
  // and a byte that is not UTF-8.
  for (const Value& name : {Value{}, Value{""}, Value{7}, Value{std::string(33, 'a')}, Value{"\xFF"}}) {
    EXPECT_FALSE(profileOf({{"SSID_STR", name}})) << name.description();
  }
  EXPECT_FALSE(cloudRecordOf({.ssidData = {0xFF}}));
}

}  // namespace
}  // namespace zevovaze
