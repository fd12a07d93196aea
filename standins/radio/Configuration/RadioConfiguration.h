#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/drvbus/DriverCodes.h"
#include "platform/net/Layouts.h"
#include "platform/queue/Time.h"
#include "platform/radioport/JoinedNetwork.h"
#include "standins/radio/Base/Names.h"

namespace platform {
class Setting;
}

namespace standins::radio {

inline constexpr std::size_t longestSSID = 32;

struct ANQPElement {
  std::uint16_t infoID = 0;
  std::vector<std::uint8_t> body;

  bool operator==(const ANQPElement&) const = default;
};

using radioport::AccessCategory;
using radioport::Security;

/// What is wrong with the link to a network. A cure removes all of it.
///
///     {"Loss": 20, "Stalled": ["BE", "BK", "VI", "VO"], "DeadGateway": true, "DeadDNS": true,
///      "CuredBy": ["Reset", "Reassociation"]}
struct Fault {
  std::uint8_t loss = 0;                ///< The percentage of frames that the access point never acknowledges.
  std::vector<AccessCategory> stalled;  ///< The chip sends nothing from these queues, and new frames expire.
  bool isGatewayDead = false;           ///< The access point acknowledges frames, but nothing behind it answers.
  bool isDNSDead = false;
  bool isCuredByReset = false;
  bool isCuredByReassociation = false;

  /// Throws `SettingError`.
  static Fault read(const Setting& settings);

  bool operator==(const Fault&) const = default;
};

/// Somebody whom a network's 802.1X server admits, by name and password or by the identity.
///
///     {"User": "ada", "Password": "secret"} or {"Identity": "ada's certificate"}
struct Account {
  std::string userName;
  std::string password;
  std::string identity;

  bool operator==(const Account&) const = default;
};

/// What a Passpoint (Hotspot 2.0) network tells of its operators through ANQP.
///
///     {"Domains": ["example.com"], "Realms": ["example.com"], "Consortia": ["5a03ba0000"]}
struct Passpoint {
  std::vector<std::string> domainNames;
  std::vector<std::string> realms;
  std::vector<ByteString> roamingConsortia;

  bool operator==(const Passpoint&) const = default;
};

/// How an access point accepts Wi-Fi Protected Setup (WPS) at the moment. One enrollment switches WPS off.
enum class WPSMode { off, pushButton, pin };

/// A new device opens a network through which it can be set up.
enum class Unconfigured { no, baseStation, accessory };

/// An access point.
struct Network {
  std::string ssid;
  MACAddress bssid{};
  std::uint8_t channel = 0;
  std::string password;              ///< Only WEP and the personal securities use it.
  std::int8_t signalStrength = -55;  ///< In dBm.
  bool isClosed = false;             ///< Its beacons hide its SSID.
  std::vector<std::uint8_t> furtherElements{};
  std::vector<ANQPElement> anqpElements{};
  std::optional<float> distance{};  ///< In metres. A network without it does not support ranging.
  std::uint16_t rate = 65;          ///< The link's PHY rate, in Mbit/s.
  std::uint8_t channelLoad = 0;     ///< The percentage of the time in which other networks keep the channel busy.
  bool isCaptive = false;
  std::vector<std::string> dnsServers{radioport::lease::gateway};
  Fault fault{};
  std::optional<Security> security{};  ///< Read it through `effectiveSecurity`.
  std::vector<Account> accounts{};
  WPSMode wps = WPSMode::off;
  std::string wpsPIN{};  ///< The station's PIN, once the user has entered it at the access point.
  std::optional<Passpoint> passpoint{};
  Unconfigured unconfigured = Unconfigured::no;
  bool is6GHz = false;   ///< `channel` is a number of the 6 GHz band.
  std::string device{};  ///< Networks that name the same device are colocated, and announce each other.
  bool hasOnly11bRates = false;
  bool hasDHCP = true;
  std::string dhcpMessage{};
  bool deniesAssociation = false;
  TimeInterval associationTime = 90ms;

  /// A network that names no security is open, or takes WPA2-Personal if it has a password.
  Security effectiveSecurity() const {
    return security.value_or(password.empty() ? Security::open : Security::wpa2Personal);
  }

  /// Takes over the keys that `settings` has, and keeps its other values. Throws `SettingError`.
  void read(const Setting& settings);

  bool operator==(const Network&) const = default;
};

/// Returns the lowest of 02:00:00:00:00:01, 02:00:00:00:00:02 ... that none of the networks has.
MACAddress unusedBSSID(const std::vector<Network>& networks);

/// What kind of radio a machine has, and what is around it.
struct RadioConfiguration {
  /// Returns the usual radio among the networks of radio.json in the configuration directory, which may be missing.
  /// Throws `SettingError` for a file that has any mistake.
  ///
  ///     {"Networks": [{"SSID": "Attic", "Channel": 36, "Password": "optional", "RSSI": -50, "Hidden": false,
  ///                    "Rate": 65, "ChannelLoad": 10, "Captive": false, "DNS": ["192.168.1.1"], "Fault": {},
  ///                    "Security": "WPA2/WPA3", "Accounts": [], "WPS": "PIN", "WPSPIN": "12345670", "Passpoint": {},
  ///                    "Unconfigured": "Accessory", "6GHz": false, "Device": "router", "Only11b": false,
  ///                    "DHCP": true, "DHCPMessage": "Welcome", "DeniesAssociation": false, "AssociationTime": 90}]}
  static RadioConfiguration fromFile();

  // These five are read only when the radio starts or is plugged in.
  bool isPluggedIn = true;
  std::optional<MACAddress> macAddress;  ///< The station's address; random when absent.
  bool hasFennelInterface = true;        ///< The interface exists before anybody asks for it.
  std::string countryCode = "US";
  /// The peer-to-peer interfaces exist in the host's kernel too, as TAP devices. radio.json says `"Packets": true`.
  bool carriesPackets = false;

  std::vector<drvbus::Capability> capabilities{drvbus::Capability::simultaneousDualBand,
                                               drvbus::Capability::fennel,
                                               drvbus::Capability::soloMode,
                                               drvbus::Capability::nanDataTransfer,
                                               drvbus::Capability::nan,
                                               drvbus::Capability::rsn,
                                               drvbus::Capability::ccmp,
                                               drvbus::Capability::wep,
                                               drvbus::Capability::tkip,
                                               drvbus::Capability::wpa,
                                               drvbus::Capability::mfp,
                                               drvbus::Capability::sae,
                                               drvbus::Capability::owe,
                                               drvbus::Capability::multipleSSIDScan,
                                               drvbus::Capability::band6GHz};
  std::uint8_t mostPublishes = 64;
  std::uint8_t mostSubscribes = 64;
  std::uint8_t mostDatapaths = 64;
  TimeInterval longestDatapathSilence = 15s;  ///< This leaves the hosts time to recover from a reset.
  bool offersLeases = true;  ///< When false, a peer that asks for this machine's internet connection gets no address.

  bool opensUserClients = true;
  bool prefersUserClient = true;
  bool offersEventPipe = true;
  std::uint32_t eventRingSize = 1 << 20;  ///< A multiple of four.
  TimeInterval resetDuration = 500ms;

  bool isInRange = true;             ///< When false, no frame passes to or from other radios.
  std::int8_t signalStrength = -45;  ///< Other radios hear this one at this level, in dBm.
  std::vector<Network> networks;     ///< The access points in range.
};

}  // namespace standins::radio
