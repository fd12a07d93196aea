#pragma once

#include "platform/drvbus/InterfaceRecords.h"

namespace platform::drvbus {

/// The 802.11 authentication algorithm.
enum class LowerAuthentication : std::uint16_t { openSystem = 1, sharedKey = 2 };

/// The authentication and key management (AKM). An association uses one; an access point may offer several.
namespace upperAuthentication {
enum : std::uint16_t {
  none = 0,
  wpa = 0x1,
  wpaPSK = 0x2,
  wpa2 = 0x4,
  wpa2PSK = 0x8,
  ftPSK = 0x10,
  ft8021X = 0x80,
  wps = 0x100,
  sha256PSK = 0x400,
  sha256_8021X = 0x800,
  sae = 0x1000,
  ftSAE = 0x2000,
  sha384_8021X = 0x4000,
  ftSHA384_8021X = 0x8000,
};
}  // namespace upperAuthentication

enum class KeyCipher : std::uint32_t { none = 0, wep40 = 1, wep104 = 2, pmk = 6, passphrase = 10 };

struct morvane80211_key {
  static constexpr bool isSecret = true;
  static constexpr std::uint16_t forAllTraffic = 0xF;

  std::uint32_t version;
  std::uint32_t key_len;
  KeyCipher key_cipher;
  std::uint16_t key_flags;
  std::uint16_t key_index;
  std::array<std::uint8_t, 64> key;
  std::array<std::uint8_t, 12> reserved1;
  ether_addr address;  ///< The peer that a Fennel key is shared with.
  std::array<std::uint8_t, 50> reserved2;
};
static_assert(sizeof(morvane80211_key) == 148);

/// The record of `Request::associate`.
struct morvane80211_assoc_data {
  static constexpr bool isSecret = true;

  enum Mode : std::uint16_t { ibss = 1, infrastructure = 2 };
  /// Bit numbers within `flag_bits`.
  enum FlagBit : std::uint8_t { mfpCapable = 6, mfpRequired = 7, hasColocatedScope = 14 };
  enum Flag : std::uint32_t {
    allowsOpen = 0x1,
    allowsPSK = 0x4,
    saeOnly = 0x100,
    oweOnly = 0x40000,
    oweTransition = 0x20000000,
    saeTransition = 0x40000000,
  };

  std::uint32_t version;
  std::uint16_t mode;
  LowerAuthentication auth_lower;
  std::uint16_t auth_upper;
  std::uint16_t pad;
  std::uint32_t ssid_len;
  std::array<std::uint8_t, 32> ssid;
  ether_addr bssid;  ///< All zeros mean any access point of the network.
  std::uint16_t pad2;
  morvane80211_key key;
  std::uint16_t element_len;
  std::array<std::uint8_t, 257> element;  ///< The station's WPA or RSN element, with its header.
  std::array<std::uint8_t, 2> flag_bits;
  std::array<std::uint8_t, 3> pad3;
  std::uint32_t second_key_len;
  std::array<std::uint8_t, 32> second_key;  ///< The PMK, when `key` holds a passphrase.
  std::uint32_t flags;
  std::array<std::uint8_t, 28> reserved;
  std::uint32_t colocated_scope_len;
  std::array<char, 37> colocated_scope;
  std::array<std::uint8_t, 3> pad4;
  std::uint32_t owe;
  std::uint32_t transition_disabled_flags;
  std::uint32_t band_preference;
};
static_assert(sizeof(morvane80211_assoc_data) == 592 && offsetof(morvane80211_assoc_data, flag_bits) == 463);

/// The value field of `Request::associateResult`. The driver has more numbers than these.
enum class AssociationResult : std::int32_t {
  pending = 0,
  success = 1,
  unspecifiedFailure = 2,
  associationDenied = 5,
  challengeFailure = 8,
  timeout = 9,
  invalidAKMP = 17,
  invalidPMK = 21,
  supplicantTimeout = 22,
};

/// The record of `Request::ibssMode` and `Request::hostAPMode`.
struct morvane80211_apmode_data {
  static constexpr bool isSecret = true;

  /// The request's value field. A stop has no record.
  enum Action : std::int32_t { start = 1, stop = 2 };
  enum Mode : std::uint16_t { ibss = 1, hostAP = 2 };

  std::uint32_t version;
  std::uint16_t mode;
  LowerAuthentication auth_lower;
  std::uint16_t auth_upper;
  std::uint16_t pad;
  morvane80211_channel channel;
  std::uint32_t ssid_len;
  std::array<std::uint8_t, 32> ssid;
  morvane80211_key key;
  std::uint32_t phy_mode;
  std::array<std::uint8_t, 260> rsn_element;
  std::uint32_t elements_len;
  std::array<std::uint8_t, 1024> elements;
};
static_assert(sizeof(morvane80211_apmode_data) == 1500 && offsetof(morvane80211_apmode_data, phy_mode) == 208);

}  // namespace platform::drvbus
