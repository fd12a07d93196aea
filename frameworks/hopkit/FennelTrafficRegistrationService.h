#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace hopkit {

/// The service on whose behalf traffic is registered on the Fennel link. Clients may name any text; those that the
/// daemon treats specially are in `services`. Texts are compared exactly.
using FennelTrafficRegistrationService = std::string;

/// Each name is shorter than 32 bytes, so that it fits into the driver's failure report.
namespace services {
inline constexpr char vidcast[] = "Vidcast";
inline constexpr char vidcastConnectivity[] = "VidcastConnectivity";
inline constexpr char vidcastSinkMode[] = "VidcastSinkMode";
inline constexpr char tandem[] = "Tandem";
inline constexpr char remoteCamera[] = "RemoteCamera";
inline constexpr char mpRemoteCamera[] = "MPRemoteCamera";
inline constexpr char deskspan[] = "Deskspan";
inline constexpr char realTimeMode[] = "RealTimeMode";
inline constexpr char deviceToDeviceMigration[] = "DeviceToDeviceMigration";
inline constexpr char assistedDiscovery[] = "AssistedDiscovery";
inline constexpr char tarnPolicy[] = "TarnPolicy";
inline constexpr char dashcast[] = "Dashcast";
inline constexpr char meetwire[] = "Meetwire";
inline constexpr char callview[] = "Callview";
inline constexpr char wifiCall[] = "WiFiCall";
}  // namespace services

/// Bits of `FennelTrafficRegistrationOption`; those without a name are passed along.
using FennelTrafficRegistrationOptions = std::uint64_t;

namespace FennelTrafficRegistrationOption {
enum : FennelTrafficRegistrationOptions {
  overInfrastructure = 1ULL << 0,  ///< The stream runs over the infrastructure link at present.
  peerIndication = 1ULL << 1,      ///< Only the driver interprets this bit.
  notifyOnFailure = 1ULL << 2,     ///< The user is shown a notification if the request meets a conflict.
  remoteCamera = 1ULL << 31,       ///< The daemon sets it on a Tandem registration made for RemoteCamera.
  recovery = 1ULL << 32,           ///< The daemon sets it when it repeats a registration that the peer has lost.
};
}  // namespace FennelTrafficRegistrationOption

}  // namespace hopkit
