/*
 * Reads the list of networks for the radio from radio.json in the configuration directory. Each
 * entry is checked and turned into a Network; one that fails is logged and left out. If the file
 * yields no dictionary, the default configuration is returned.
 */
#include "platform/radio/RadioConfiguration.h"

#include "platform/radio/Channels.h"
#include "platform/radio/Log.h"
#include "platform/system/ConfigurationFile.h"
#include "platform/system/Directories.h"

namespace platform::radio {
namespace {

/// Its place in the list gives it its address.
std::optional<Network> networkOf(const Value& entry, std::size_t place) {
  constexpr std::size_t longestSSID = 32;
  const auto ssid = entry["SSID"].as<std::string>().value_or("");
  const auto channel = entry["Channel"].integer<std::uint8_t>().value_or(0);
  if (ssid.empty() || ssid.size() > longestSSID || std::ranges::count(supportedChannels, channel) == 0) return {};

  // Place 1 gives 02:00:00:00:00:01 and place 300 gives 02:00:00:00:01:2c, so addresses differ up
  // to place 65535.
  return Network{.ssid = ssid,
                 .bssid = {0x02, 0, 0, 0, static_cast<std::uint8_t>(place >> 8), static_cast<std::uint8_t>(place)},
                 .channel = channel,
                 .password = entry["Password"].as<std::string>().value_or(""),
                 .signalStrength = entry["RSSI"].integer<std::int8_t>().value_or(Network{}.signalStrength),
                 .isClosed = entry["Hidden"] == true};
}

}  // namespace

RadioConfiguration RadioConfiguration::fromFile() {
  const auto path = configurationDirectory() / "radio.json";
  const auto file = readConfigurationFile(path).value_or(Dictionary{});
  const auto entries = file["Networks"].as<Array>().value_or(Array{});

  RadioConfiguration configuration;
  for (std::size_t place = 1; place <= entries.size(); ++place) {
    // A rejected entry still uses up its place, so the addresses of those after it do not depend
    // on whether it is valid.
    if (auto network = networkOf(entries[place - 1], place)) {
      configuration.networks.push_back(std::move(*network));
    } else {
      logger.logError("Ignoring network {} of {}: it needs an SSID and a supported channel", place, path.string());
    }
  }
  return configuration;
}

}  // namespace platform::radio
