#pragma once

#include <algorithm>

#include "frameworks/wavekit/RdNetworkProfile.h"

namespace wavekit {

enum class InterfaceMode : std::uint8_t { none = 0, station = 1, ibss = 2, hostAP = 3 };

enum class Capability : std::uint32_t { scanWithSSIDList = 22, wpa3 = 75, band6GHz = 94 };

/// What an administrator has set for an interface.
struct RdConfiguration {
  bool rememberJoinedNetworks = true;
  bool requireAdministratorForAssociation = false;

  bool operator==(const RdConfiguration&) const = default;
};
BOOST_DESCRIBE_STRUCT(RdConfiguration, (), (rememberJoinedNetworks, requireAdministratorForAssociation))

/// The addresses of one IP version.
struct IPStatus {
  bool hasAddresses = false;
  bool isRoutable = false;

  bool operator==(const IPStatus&) const = default;
};
BOOST_DESCRIBE_STRUCT(IPStatus, (), (hasAddresses, isRoutable))

/// Why and when the link last went down.
struct LinkDownStatus {
  bool isInvoluntary = false;
  bool isDebounceInProgress = false;
  double timestamp = 0;  ///< In seconds since 2001-01-01 UTC.

  bool operator==(const LinkDownStatus&) const = default;
};
BOOST_DESCRIBE_STRUCT(LinkDownStatus, (), (isInvoluntary, isDebounceInProgress, timestamp))

/// The state of the machine's Wi-Fi interface at one moment. The default value stands for a machine without a radio, or
/// without the radio daemon.
struct RdInterface {
  std::string name;
  bool isDeviceAttached = false;
  bool isServiceActive = false;
  bool isPowerOn = false;
  InterfaceMode mode = InterfaceMode::none;
  bool isMonitorMode = false;
  std::vector<Capability> capabilities;
  std::optional<RdConfiguration> configuration;

  std::optional<RdNetwork> network;  ///< The joined network, with its present signal.
  Security security = Security::unknown;
  double transmitRate = 0;  ///< In Mbit/s.
  std::optional<RdNetwork> lastJoinedNetwork;
  bool isLastJoinedPocketshare = false;
  LinkDownStatus linkDownStatus;

  bool isAuthenticating8021X = false;
  IPStatus ipv4;
  IPStatus ipv6;
  bool hasDNS = false;

  bool isAutoJoinBusy = false;
  bool isVidcastInProgress = false;
  bool isFennelRealTimeModeInProgress = false;

  bool has(Capability capability) const { return std::ranges::count(capabilities, capability) > 0; }
  /// Tells whether the link is complete. Before that, it may still fail to authenticate.
  bool isJoined() const { return network && !isAuthenticating8021X; }
  /// Without a configuration, which the daemon has not told yet, the default counts.
  bool rememberJoinedNetworks() const { return configuration.value_or(RdConfiguration{}).rememberJoinedNetworks; }
  bool requiresAdministrator() const { return configuration && configuration->requireAdministratorForAssociation; }
  bool operator==(const RdInterface&) const = default;
};
BOOST_DESCRIBE_STRUCT(RdInterface, (),
                      (name, isDeviceAttached, isServiceActive, isPowerOn, mode, isMonitorMode, capabilities,
                       configuration, network, security, transmitRate, lastJoinedNetwork, isLastJoinedPocketshare,
                       linkDownStatus, isAuthenticating8021X, ipv4, ipv6, hasDNS, isAutoJoinBusy, isVidcastInProgress,
                       isFennelRealTimeModeInProgress))

}  // namespace wavekit
