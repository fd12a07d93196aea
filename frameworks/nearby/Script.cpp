/*
 * Reads the neighbourhood from nearby.json and watches that file for changes. Nothing is cached:
 * each read parses the file again and returns a separate Script, so callers compare successive
 * results themselves. Errors in the settings or in setting up the watch are logged here and turned
 * into an empty script or a null token.
 */
#include "frameworks/nearby/Script.h"

#include "platform/log/LogHandle.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"

namespace nearby {
namespace {

using platform::Setting;

constexpr platform::LogHandle logger{"morvanesys.nearby", "script"};

wavekit::Password passwordOf(const Setting& network) {
  return wavekit::Password{platform::asBytes(*network["Password"].required().text())};
}

// A missing "Hotspot" is no mistake: it yields no value, which enableRemoteHotspot answers with
// connectionRefused. Once the entry is there, its name, password and channel are all required.
std::optional<wavekit::HotspotInfo> readHotspot(const Setting& hotspot) {
  if (!hotspot.isPresent()) return std::nullopt;
  hotspot.allowOnly({"SSID", "Password", "Channel"});
  return wavekit::HotspotInfo{.name = *hotspot["SSID"].required().text(),
                              .password = passwordOf(hotspot),
                              .channel = *hotspot["Channel"].required().integer<std::uint8_t>(1)};
}

// Only the identifier and the name are required. A phone with just these two has 4 bars, a full
// battery and no hotspot, and it is not silent.
Script::Phone readPhone(const Setting& phone) {
  phone.allowOnly({"Identifier", "Name", "Signal", "Battery", "NetworkType", "Group", "Hotspot", "Silent"});
  return {.device = {.deviceIdentifier = *phone["Identifier"].required().text(),
                     .deviceName = *phone["Name"].required().text(),
                     .signalStrength = phone["Signal"].integer(0, 4).value_or(4),
                     .batteryLife = phone["Battery"].integer(0, 100).value_or(100),
                     .networkType = phone["NetworkType"].integer(0).value_or(0),
                     .deviceGroup = phone["Group"].integer(0).value_or(0)},
          .hotspot = readHotspot(phone["Hotspot"]),
          .isSilent = phone["Silent"].boolean().value_or(false)};
}

}  // namespace

platform::Path Script::path() { return platform::configurationDirectory() / "nearby.json"; }

// The try block spans the whole function, so an error in any entry discards the phones and
// passwords already read.
Script Script::read() try {
  const auto file = Setting::fromFile(path());
  file.allowOnly({"Phones", "SharedPasswords", "PasswordSharing"});
  Script script{.isPasswordSharingAvailable = file["PasswordSharing"].boolean().value_or(true)};
  for (const auto& phone : file["Phones"].elements()) script.phones.push_back(readPhone(phone));
  for (const auto& network : file["SharedPasswords"].elements()) {
    network.allowOnly({"SSID", "Password"});
    // `emplace` keeps an existing entry: if "Attic" is listed twice, its first password counts.
    script.sharedPasswords.emplace(*network["SSID"].required().text(), passwordOf(network));
  }
  return script;
} catch (const platform::SettingError& error) {
  logIgnored(error);
  // The empty script has no phones or passwords, but password sharing still counts as available,
  // as the member's default is true.
  return {};
}

platform::Files::Token Script::watch(const platform::SerialQueue& queue, platform::Task handler) try {
  return platform::Files::current().watch(path(), queue, std::move(handler));
} catch (const platform::FileError& error) {
  logger.logError("Nearby devices will not be seen to come or go: {}", error.what());
  // Callers can go on with a null token: they still read the script once themselves, but hear of
  // no later change.
  return nullptr;
}

}  // namespace nearby
