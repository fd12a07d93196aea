#pragma once

#include <limits>

#include "platform/base/Bytes.h"
#include "platform/base/MACAddress.h"
#include "platform/base/Record.h"

namespace wavekit {

/// A network's name: up to 32 bytes of any kind, which a stranger has chosen.
using SSID = platform::ByteString;
inline constexpr std::size_t longestSSID = 32;

/// The "mixed" kinds stand for WPA or WPA2, and `personal` and `enterprise` for those two or WEP.
enum class Security : std::int64_t {
  none = 0,
  wep = 1,
  wpaPersonal = 2,
  wpaPersonalMixed = 3,
  wpa2Personal = 4,
  personal = 5,
  dynamicWEP = 6,
  wpaEnterprise = 7,
  wpaEnterpriseMixed = 8,
  wpa2Enterprise = 9,
  enterprise = 10,
  wpa3Personal = 11,
  wpa3Enterprise = 12,
  wpa3Transition = 13,
  owe = 14,  ///< Opportunistic wireless encryption, which needs no password.
  unknown = std::numeric_limits<std::int64_t>::max(),
};

enum class Band : std::uint8_t { unknown = 0, ghz2 = 1, ghz5 = 2, ghz6 = 3 };

struct RdChannel {
  std::uint8_t number = 0;
  Band band = Band::unknown;

  bool operator==(const RdChannel&) const = default;
};
BOOST_DESCRIBE_STRUCT(RdChannel, (), (number, band))

/// What a scan has heard of one access point, or of one computer-to-computer network (IBSS).
struct RdNetwork {
  SSID ssidData;                              ///< Empty if the network hides its name.
  std::optional<platform::MACAddress> bssid;  ///< Absent for a client that may not learn the machine's location.
  RdChannel channel;
  std::int32_t rssi = 0;
  std::vector<Security> securities;  ///< Every kind by which it can be joined. An open network has only `none`.
  bool isIBSS = false;
  bool isPasspoint = false;
  bool supportsWPS = false;  ///< The access point accepts Wi-Fi Protected Setup right now.
  bool requiresWPSPin = false;
  bool isUnconfiguredBaseStation = false;
  bool isUnconfiguredAccessory = false;
  /// The access points on other bands that this one announces as parts of the same device.
  std::vector<platform::MACAddress> colocatedBSSIDs;

  /// Returns none if the name is empty or not UTF-8.
  std::optional<std::string> ssid() const;
  bool isOpen() const;
  bool supportsSecurity(Security security) const;
  /// The strongest of `securities`.
  Security securityType() const;
  /// Tells whether a network that was remembered with `known` may be this one. A weaker network never is.
  bool matchesKnownNetworkSecurity(Security known) const;

  bool operator==(const RdNetwork&) const = default;
};
BOOST_DESCRIBE_STRUCT(RdNetwork, (),
                      (ssidData, bssid, channel, rssi, securities, isIBSS, isPasspoint, supportsWPS, requiresWPSPin,
                       isUnconfiguredBaseStation, isUnconfiguredAccessory, colocatedBSSIDs))

/// What a user needs to join a network: nothing, a password, or an 802.1X account.
enum class SecurityFamily : std::uint8_t { unknown, open, personal, enterprise };
SecurityFamily familyOf(Security security);

/// Orders kinds of security from the weakest to the strongest.
std::weak_ordering compareSecurity(Security first, Security second);

// Both give 1 to 4 bars.
int barsForSignal(std::int64_t rssi);
int barsForMappedTransmitRate(std::int32_t megabitsPerSecond);

/// Returns none if the name is empty or not UTF-8.
std::optional<std::string> stringFromData(const SSID& ssid);
/// Returns text that is safe to show on one line: it is UTF-8 without control, direction or invisible characters.
std::string displayName(const SSID& ssid);

/// What a Passpoint access point has told by the access network query protocol (ANQP).
struct RdANQPElements {
  platform::MACAddress bssid{};
  RdChannel channel;
  std::vector<std::string> domainNames;
  std::vector<std::string> naiRealms;
  std::vector<std::string> roamingConsortia;  ///< In hexadecimal digits.

  bool operator==(const RdANQPElements&) const = default;
};
BOOST_DESCRIBE_STRUCT(RdANQPElements, (), (bssid, channel, domainNames, naiRealms, roamingConsortia))

/// A nearby phone that can share its Pocketshare hotspot.
struct RdTetherDevice {
  std::string deviceIdentifier;
  std::string deviceName;
  std::int32_t signalStrength = 0;  ///< The bars of the cellular signal, from 0 to 4.
  std::int32_t batteryLife = 0;     ///< In percent.
  std::int32_t networkType = 0;     ///< The kind of cellular network, in the phone's own numbering.
  std::int32_t deviceGroup = 0;     ///< Whose phone it is, in the account's own numbering.

  bool operator==(const RdTetherDevice&) const = default;
};
BOOST_DESCRIBE_STRUCT(RdTetherDevice, (),
                      (deviceIdentifier, deviceName, signalStrength, batteryLife, networkType, deviceGroup))

}  // namespace wavekit
