#pragma once

#include "platform/base/Record.h"
#include "platform/crypto/SecretBytes.h"

/// Device sharing: what the user's phones and other devices nearby offer to this one. No real devices stand behind it;
/// `Script.h` tells how they are described.
namespace nearby {

/// A phone that can share its cellular connection as a Wi-Fi hotspot (tethering).
struct RemoteHotspotDevice {
  std::string deviceIdentifier;
  std::string deviceName;
  int signalStrength = 0;  ///< The bars of the cellular signal, from 0 to 4.
  int batteryLife = 0;     ///< In percent.
  int networkType = 0;     ///< The kind of cellular network, in the phone's own numbering.
  int group = 0;           ///< Whose phone it is, in the account's own numbering.

  bool operator==(const RemoteHotspotDevice&) const = default;
};
BOOST_DESCRIBE_STRUCT(RemoteHotspotDevice, (),
                      (deviceIdentifier, deviceName, signalStrength, batteryLife, networkType, group))

/// The network that a phone has switched on.
struct HotspotInfo {
  std::string name;
  platform::crypto::SecretBytes password;
  int channel = 0;
};

/// A network's pre-shared key (PSK), as a nearby device has shared it.
struct SharedNetworkInfo {
  std::string networkName;
  platform::crypto::SecretBytes password;
};

}  // namespace nearby
