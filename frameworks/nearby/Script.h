#pragma once

#include <map>

#include "frameworks/wavekit/Requests.h"
#include "platform/files/Files.h"

/// Device sharing: what the user's phones and other devices nearby offer to this one. No real devices stand behind it.
namespace nearby {

/// The devices near this machine, as nearby.json of the configuration directory describes them. The file stands for
/// those devices as radio.json stands for access points, and a change takes effect at once.
///
///     {"Phones": [{"Identifier": "phone-1", "Name": "Ada's phone", "Signal": 3, "Battery": 80,
///                  "Hotspot": {"SSID": "Ada's phone", "Password": "sesame 123", "Channel": 6}}],
///      "SharedPasswords": [{"SSID": "Attic", "Password": "open sesame"}]}
///
/// A phone may also have a "NetworkType" and a "Group". One without a "Hotspot" refuses to be enabled, and one with
/// `"Silent": true` never answers. The hotspot's network itself must be among the radio's networks.
/// `"PasswordSharing": false` makes password sharing unavailable.
struct Script {
  struct Phone {
    wavekit::RdTetherDevice device;
    std::optional<wavekit::HotspotInfo> hotspot;
    bool isSilent = false;
  };

  static platform::Path path();
  /// A mistake in the file is logged, and no device is near then.
  static Script read();
  /// Returns null, with the reason in the log, if the file cannot be watched.
  static platform::Files::Token watch(const platform::SerialQueue& queue, platform::Task handler);

  std::vector<Phone> phones;
  std::map<std::string, wavekit::Password> sharedPasswords;  ///< By the names of their networks.
  bool isPasswordSharingAvailable = true;
};

}  // namespace nearby
