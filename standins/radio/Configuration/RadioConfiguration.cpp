#include "standins/radio/Configuration/RadioConfiguration.h"

#include <fmt/format.h>

#include "platform/system/Directories.h"
#include "platform/system/Setting.h"
#include "standins/radio/Base/Channels.h"

namespace standins::radio {

void Network::read(const Setting& settings) {
  settings.allowOnly({"SSID", "Channel", "Password", "RSSI", "Hidden"});

  ssid = *settings["SSID"].required().text();
  if (ssid.empty() || ssid.size() > longestSSID) settings["SSID"].reject("a text of 1 to 32 bytes");
  channel = settings["Channel"].integer<std::uint8_t>().value_or(channel);
  if (std::ranges::count(supportedChannels, channel) == 0) {
    settings["Channel"].reject(fmt::format("one of the channels {}", fmt::join(supportedChannels, ", ")));
  }
  password = settings["Password"].text().value_or(password);
  signalStrength = settings["RSSI"].integer<std::int8_t>(INT8_MIN, 0).value_or(signalStrength);
  isClosed = settings["Hidden"].boolean().value_or(isClosed);
}

MACAddress unusedBSSID(const std::vector<Network>& networks) {
  constexpr std::uint8_t locallyAdministered = 0x02;
  for (std::uint32_t number = 1;; ++number) {
    MACAddress bssid{locallyAdministered};
    std::ranges::copy(bytesOf(number), bssid.rbegin());
    if (std::ranges::count(networks, bssid, &Network::bssid) == 0) return bssid;
  }
}

RadioConfiguration RadioConfiguration::fromFile() {
  const auto file = Setting::fromFile(configurationDirectory() / "radio.json");
  file.allowOnly({"Networks"});

  RadioConfiguration configuration;
  for (const auto& settings : file["Networks"].elements()) {
    Network network{.bssid = unusedBSSID(configuration.networks)};
    network.read(settings);
    configuration.networks.push_back(std::move(network));
  }
  return configuration;
}

}  // namespace standins::radio
