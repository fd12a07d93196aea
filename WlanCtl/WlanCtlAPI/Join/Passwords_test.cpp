#include "WlanCtl/WlanCtlAPI/Join/Passwords.h"

#include <gtest/gtest.h>

#include "WlanCtl/Morvane80211Join.h"
#include "WlanCtl/WlanCtlAPI/Base.h"
#include "testing/Hex.h"

namespace wlanctl {
namespace {

using platform::asBytes;

TEST(Passwords, AWPAPasswordIsAPassphraseOrTheKeyInDigits) {
  const struct {
    std::string password, ssid;
    ByteString key;  // empty: refused
    bool isPassphrase = false;
  } cases[] = {
      // The first two are test vectors of IEEE 802.11i. Of an SSID, 32 bytes count.
      {"password", "IEEE", "f42c6fc52df0ebef9ebb4b90b38a5f902e83fe1b135a70e23aed762e9710a12e"_hex, true},
      {std::string(32, 'a'), std::string(40, 'Z'),
       "becb93866bb8c3832cb777c2f559807c8c59afcb6eae734885001300a981cc62"_hex, true},
      {std::string(32, 'a') + std::string(32, 'A'), "IEEE", ByteString(32, 0xAA)},
      {std::string(63, 'a') + "g", "IEEE"},
      {"  " + std::string(62, 'a'), "IEEE"},
      {"-1" + std::string(62, 'a'), "IEEE"},
      {std::string(66, 'a'), "IEEE"},
      {"seven77", "IEEE"},
  };
  for (const auto& [password, ssid, expected, isPassphrase] : cases) {
    SCOPED_TRACE(password);
    ByteString key(32);
    std::uint8_t wasPassphrase = 9;
    EXPECT_EQ(Morvane80211ParseWPAPassword(password.c_str(), key.data(), nullptr, &wasPassphrase, asBytes(ssid).data(),
                                           ssid.size()),
              expected.empty() ? kM11ParamErr : 0);
    EXPECT_EQ(key, expected.empty() ? ByteString(32) : expected);
    EXPECT_EQ(wasPassphrase, isPassphrase);
  }
}

TEST(Passwords, TheBareHashTakesUpTo63Bytes) {
  const std::string passphrase(64, 'a');
  const auto ssid = asBytes("IEEE");
  ByteString key(32);
  IEEE80211iPasswordHash(passphrase.data(), 64, ssid.data(), ssid.size(), key.data());
  EXPECT_EQ(key, ByteString(32));
  IEEE80211iPasswordHash(passphrase.data(), 63, ssid.data(), ssid.size(), key.data());
  EXPECT_EQ(SecretBytes{key}, parseWPAPassword(passphrase.substr(1), ssid));
}

TEST(Passwords, AWEPPasswordSpellsOutItsKeyOrIsHashed) {
  using enum KeyCipher;
  const auto parsed = [](std::string_view password, KeyCipher cipher, WEPHashing hashing = WEPHashing::refused) {
    return platform::copyOf(parseWEPPassword(password, cipher, hashing).value_or(SecretBytes{}).bytes());
  };
  for (const auto* form : {"hello", "\"hello\"", "68656c6C6f", "$68656c6c6f", "0x68656c6c6f", "0X68656c6c6f"}) {
    EXPECT_EQ(parsed(form, wep40), "68656c6c6f"_hex) << form;
    EXPECT_EQ(parsed(form, wep104), ByteString{}) << form;
  }
  EXPECT_EQ(parsed("$" + std::string(26, '7'), wep104), ByteString(13, 0x77));
  for (const auto* other : {"\"hello!", "68656c6c6g", "0y68656c6c6f"})
    EXPECT_EQ(parsed(other, wep40), ByteString{}) << other;

  // From a separate implementation of the rounds. Only seven characters count.
  EXPECT_EQ(parsed("abc", wep40, WEPHashing::allowed), "484b556281"_hex);
  EXPECT_EQ(parsed("open se" + std::string(51, '!'), wep104, WEPHashing::allowed), "49165fa6df33605a4f81ff943b"_hex);
  for (const auto& bad : {std::string{}, std::string(59, 'x'), std::string{"  68656c6c"}}) {
    EXPECT_EQ(parsed(bad, wep40, WEPHashing::allowed), ByteString{}) << bad;
  }
}

}  // namespace
}  // namespace wlanctl
