#include "standins/radio/Configuration/RadioConfiguration.h"

#include <fmt/format.h>

#include "platform/system/Directories.h"
#include "platform/system/Setting.h"
#include "standins/radio/Base/Channels.h"

namespace standins::radio {
namespace {

/// The names are in the order of `AccessCategory`.
constexpr std::string_view accessCategoryNames[] = {"BE", "BK", "VI", "VO"};

constexpr std::size_t mostDNSServers = 8;

}  // namespace

Fault Fault::read(const Setting& settings) {
  settings.allowOnly({"Loss", "Stalled", "DeadGateway", "DeadDNS", "CuredBy"});

  Fault fault{.loss = settings["Loss"].integer<std::uint8_t>(0, 100).value_or(0),
              .isGatewayDead = settings["DeadGateway"].boolean().value_or(false),
              .isDNSDead = settings["DeadDNS"].boolean().value_or(false)};
  for (const auto& category : settings["Stalled"].elements()) {
    const auto* name = std::ranges::find(accessCategoryNames, *category.required().text());
    if (name == std::end(accessCategoryNames)) category.reject("BE, BK, VI or VO");
    fault.stalled.insert(static_cast<AccessCategory>(name - accessCategoryNames));
  }
  for (const auto& cure : settings["CuredBy"].elements()) {
    if (cure.text() != "Reset" && cure.text() != "Reassociation") cure.reject("Reset or Reassociation");
    (cure.text() == "Reset" ? fault.isCuredByReset : fault.isCuredByReassociation) = true;
  }
  return fault;
}

void Network::read(const Setting& settings) {
  settings.allowOnly(
      {"SSID", "Channel", "Password", "RSSI", "Hidden", "Rate", "ChannelLoad", "Captive", "DNS", "Fault"});

  ssid = *settings["SSID"].required().text();
  if (ssid.empty() || ssid.size() > longestSSID) settings["SSID"].reject("a text of 1 to 32 bytes");
  channel = settings["Channel"].integer<std::uint8_t>().value_or(channel);
  if (std::ranges::count(supportedChannels, channel) == 0) {
    settings["Channel"].reject(fmt::format("one of the channels {}", fmt::join(supportedChannels, ", ")));
  }
  password = settings["Password"].text().value_or(password);
  signalStrength = settings["RSSI"].integer<std::int8_t>(INT8_MIN, 0).value_or(signalStrength);
  isClosed = settings["Hidden"].boolean().value_or(isClosed);
  rate = settings["Rate"].integer<std::uint16_t>(1).value_or(rate);
  channelLoad = settings["ChannelLoad"].integer<std::uint8_t>(0, 100).value_or(channelLoad);
  isCaptive = settings["Captive"].boolean().value_or(isCaptive);
  if (settings["DNS"].isPresent()) {
    dnsServers.clear();
    for (const auto& server : settings["DNS"].elements()) dnsServers.push_back(*server.required().text());
    if (dnsServers.size() > mostDNSServers) settings["DNS"].reject(fmt::format("at most {} servers", mostDNSServers));
  }
  if (settings["Fault"].isPresent()) fault = Fault::read(settings["Fault"]);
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
  file.allowOnly({"Networks", "Packets"});

  RadioConfiguration configuration{.carriesPackets = file["Packets"].boolean().value_or(false)};
  for (const auto& settings : file["Networks"].elements()) {
    Network network{.bssid = unusedBSSID(configuration.networks)};
    network.read(settings);
    configuration.networks.push_back(std::move(network));
  }
  return configuration;
}

}  // namespace standins::radio
