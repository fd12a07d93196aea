#pragma once

#include "platform/crypto/SecretBytes.h"
#include "platform/drvbus/AssociationRecords.h"

/// From what a user types to the keys that the driver takes.
namespace wlanctl {

using platform::crypto::SecretBytes;
using platform::drvbus::KeyCipher;

/// A WPA password of this length is the key itself, in hexadecimal digits.
inline constexpr std::size_t hexadecimalPMKLength = 64;

/// The PMK; none unless `password` is a passphrase of 8 to 63 characters or the key in digits.
std::optional<SecretBytes> parseWPAPassword(std::string_view password, platform::ByteView ssid);

enum class WEPHashing { refused, allowed };

/// The key for `KeyCipher::wep40` or `wep104`. A password may spell it out: as its characters, bare or in double
/// quotes, or as hexadecimal digits, bare or behind "$" or "0x". Any other is a passphrase, which needs hashing.
std::optional<SecretBytes> parseWEPPassword(std::string_view password, KeyCipher cipher, WEPHashing hashing);

/// Leaves nothing of an earlier key.
void storeKey(platform::drvbus::morvane80211_key& record, KeyCipher cipher, platform::ByteView key);

/// A record of the driver that holds keys: all zero at first, and wiped when it goes.
template <platform::PlainData Record>
struct SecretRecord : Record {
  SecretRecord() : Record{} {}
  SecretRecord(const SecretRecord&) = delete;
  ~SecretRecord() { platform::crypto::wipe(bytes()); }

  platform::MutableBytes bytes() { return platform::mutableBytesOf<Record>(*this); }
};

}  // namespace wlanctl
