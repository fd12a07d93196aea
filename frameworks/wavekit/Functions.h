#pragma once

#include "frameworks/wavekit/RdNetwork.h"
#include "platform/msgport/Peer.h"

namespace wavekit {

/// Tells whether the machine runs the installer or the recovery image, which set the feature flag "InstallEnvironment".
bool RdIsInstallEnvironment();

/// Names a network in metrics, in a way that differs from device to device.
std::string RdHashedSSIDUsingDeviceID(const SSID& ssid);
/// Returns the time stamp of a metric, in milliseconds since 1970-01-01 UTC.
std::uint64_t RdCurrentTimestamp();

/// Returns a PIN for Wi-Fi Protected Setup: seven random digits and their check digit.
std::string generateWPSPin();

/// A BSSID gives the machine's location away, so only root and programs with this entitlement may see one.
inline constexpr std::string_view locationEntitlement = "morvanesys.wifi.bypass-location-services";
bool locationServicesBlockBSSIDAccess(const platform::msgport::Peer& client);
void removeBSSIDs(RdNetwork& network);

}  // namespace wavekit
