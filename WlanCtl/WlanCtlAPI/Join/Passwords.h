#pragma once

#include "platform/crypto/SecretBytes.h"
#include "platform/drvbus/AssociationRecords.h"

/// These functions turn the password that a user types into the key that the driver takes.
namespace wlanctl {

using platform::crypto::SecretBytes;
using platform::drvbus::KeyCipher;

/// A WPA password of this length is the key itself, in hexadecimal digits.
inline constexpr std::size_t hexadecimalPMKLength = 64;

/// Derives the pairwise master key (PMK). Returns none unless `password` is a passphrase of 8 to 63 characters or the
/// key in hexadecimal digits.
std::optional<SecretBytes> parseWPAPassword(std::string_view password, platform::ByteView ssid);

enum class WEPHashing { refused, allowed };

/// Gives the key for `KeyCipher::wep40` or `wep104`. A password may spell the key out: as its characters, bare or in
/// double quotes, or as hexadecimal digits, bare or after "$" or "0x". Any other password is a passphrase and is
/// hashed.
std::optional<SecretBytes> parseWEPPassword(std::string_view password, KeyCipher cipher, WEPHashing hashing);

/// Stores `key` and erases any earlier key in the record.
void storeKey(platform::drvbus::morvane80211_key& record, KeyCipher cipher, platform::ByteView key);

/// A driver record that holds keys. It starts all zero and is wiped when it is destroyed.
template <platform::PlainData Record>
struct SecretRecord : Record {
  // NOLINTNEXTLINE(clang-analyzer-optin.cplusplus.UninitializedObject): the braces zero every field.
  SecretRecord() : Record{} {}
  SecretRecord(const SecretRecord&) = delete;
  ~SecretRecord() { platform::crypto::wipe(bytes()); }

  platform::MutableBytes bytes() { return platform::mutableBytesOf<Record>(*this); }
};

}  // namespace wlanctl
