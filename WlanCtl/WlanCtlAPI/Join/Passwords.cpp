#include "WlanCtl/WlanCtlAPI/Join/Passwords.h"

#include <charconv>

#include "WlanCtl/Morvane80211Join.h"
#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Fields/Texts.h"
#include "platform/crypto/KeyDerivation.h"
#include "platform/crypto/MD5.h"

namespace wlanctl {
namespace {

namespace crypto = platform::crypto;
using platform::asBytes, platform::copyPrefix;

constexpr std::size_t pmkSize = 32;
constexpr std::size_t shortestWPAPassphrase = 8;
constexpr std::size_t longestWEPPassphrase = 58;

/// This salt is not secret. It is specific to this library, so keys hashed with it match those of no other system.
constexpr std::string_view wepSalt = "WlanCtl WEP salt";
static_assert(wepSalt.size() == crypto::MD5Digest::size());

/// Parses pairs of hexadecimal digits, skipping white space before them.
std::optional<SecretBytes> parseHexEncodedData(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
  if (text.size() % 2 != 0) return std::nullopt;
  SecretBytes data{text.size() / 2};
  const char* pair = text.data();
  for (auto& byte : data.mutableBytes()) {
    if (std::from_chars(pair, pair + 2, byte, 16).ptr != pair + 2) return std::nullopt;
    pair += 2;
  }
  return data;
}

SecretBytes hashWPAPassphrase(std::string_view passphrase, ByteView ssid) {
  constexpr int iterations = 4096;
  const auto salt = ssid.first(std::min(ssid.size(), longestSSID));
  return crypto::pbkdf2(crypto::HashFunction::sha1, asBytes(passphrase), salt, iterations, pmkSize);
}

SecretBytes hashWEPPassphrase(std::string_view passphrase, std::size_t keySize) {
  constexpr std::size_t charactersUsed = 7;
  crypto::MD5Digest block;
  const auto filled = copyPrefix(block.mutableBytes(), asBytes(passphrase.substr(0, charactersUsed)));
  copyPrefix(block.mutableBytes().subspan(filled), asBytes(wepSalt));

  block = crypto::md5(block.bytes());
  block = crypto::md5FromZeroState(block.bytes());
  block = crypto::md5FromZeroState(block.bytes());
  return SecretBytes{block.bytes().first(keySize)};
}

/// Gives the key that a password spells out, if it has the form of a key of `keySize`. White space among the digits
/// makes the key too short.
std::optional<SecretBytes> spelledOutWEPKey(std::string_view password, std::size_t keySize) {
  if (password.size() == keySize) return SecretBytes{asBytes(password)};
  if (password.size() == keySize + 2 && password.starts_with('"') && password.ends_with('"')) {
    return SecretBytes{asBytes(password.substr(1, keySize))};
  }
  for (const std::string_view prefix : {"", "$", "0x", "0X"}) {
    if (password.starts_with(prefix) && password.size() == prefix.size() + 2 * keySize) {
      return parseHexEncodedData(password.substr(prefix.size()));
    }
  }
  return std::nullopt;
}

}  // namespace

std::optional<SecretBytes> parseWPAPassword(std::string_view password, ByteView ssid) {
  if (password.size() < shortestWPAPassphrase || password.size() > hexadecimalPMKLength) return std::nullopt;
  if (password.size() < hexadecimalPMKLength) return hashWPAPassphrase(password, ssid);
  const auto key = parseHexEncodedData(password);
  return key && key->size() == pmkSize ? key : std::nullopt;
}

std::optional<SecretBytes> parseWEPPassword(std::string_view password, KeyCipher cipher, WEPHashing hashing) {
  const std::size_t keySize = cipher == KeyCipher::wep40 ? 5 : 13;
  if (const auto key = spelledOutWEPKey(password, keySize)) return key->size() == keySize ? key : std::nullopt;
  if (hashing == WEPHashing::refused || password.empty() || password.size() > longestWEPPassphrase) return std::nullopt;
  return hashWEPPassphrase(password, keySize);
}

void storeKey(drvbus::morvane80211_key& record, KeyCipher cipher, ByteView key) {
  record.key_cipher = cipher;
  record.key = {};
  record.key_len = copyPrefix(record.key, key);
}

extern "C" std::int32_t Morvane80211ParseWPAPassword(const char* password, std::uint8_t key[32], void*,
                                                     std::uint8_t* isPassphrase, const std::uint8_t* ssid,
                                                     std::size_t ssidLength) {
  if (isPassphrase != nullptr) *isPassphrase = 0;
  if (password == nullptr || key == nullptr || ssid == nullptr) return kM11ParamErr;
  return exported([&]() -> std::int32_t {
    const std::string_view text = password;
    const auto pmk = parseWPAPassword(text, {ssid, ssidLength});
    if (!pmk) return kM11ParamErr;
    copyPrefix({key, pmkSize}, pmk->bytes());
    if (isPassphrase != nullptr) *isPassphrase = text.size() != hexadecimalPMKLength;
    return 0;
  });
}

extern "C" void IEEE80211iPasswordHash(const char* passphrase, std::size_t length, const std::uint8_t* ssid,
                                       std::size_t ssidLength, std::uint8_t key[32]) {
  exported([&] {
    if (length < hexadecimalPMKLength) {
      copyPrefix({key, pmkSize}, hashWPAPassphrase({passphrase, length}, {ssid, ssidLength}).bytes());
    } else {
      logger.logError("IEEE80211iPasswordHash::IEEE80211iPasswordHash[{}] Error: Assert failure", __LINE__);
    }
    return 0;
  });
}

}  // namespace wlanctl
