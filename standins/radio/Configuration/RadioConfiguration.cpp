#include "standins/radio/Configuration/RadioConfiguration.h"

#include <boost/algorithm/hex.hpp>
#include <fmt/ranges.h>

#include "platform/system/Directories.h"
#include "platform/system/Setting.h"
#include "standins/radio/Base/Channels.h"
#include "standins/radio/Configuration/Securities.h"

namespace standins::radio {
namespace {

/// The names are in the order of `AccessCategory`.
constexpr std::string_view accessCategoryNames[] = {"BE", "BK", "VI", "VO"};

/// These names are in the order of `WPSMode` and of `Unconfigured`.
constexpr std::string_view wpsModeNames[] = {"Off", "PushButton", "PIN"};
constexpr std::string_view unconfiguredNames[] = {"No", "BaseStation", "Accessory"};

/// With these limits the lists of a Passpoint network fit into one ANQP answer.
constexpr std::size_t mostListedTexts = 8;
constexpr std::size_t longestListedText = 63;

/// Returns the position of the setting's text among `names`, or none if the setting is absent.
template <class Position>
std::optional<Position> choiceAmong(std::span<const std::string_view> names, const Setting& setting) {
  const auto text = setting.text();
  if (!text) return std::nullopt;
  const auto name = std::ranges::find(names, *text);
  if (name == names.end()) {
    setting.reject(fmt::format("{} or {}", fmt::join(names.first(names.size() - 1), ", "), names.back()));
  }
  return static_cast<Position>(name - names.begin());
}

std::vector<std::string> listedTexts(const Setting& list) {
  std::vector<std::string> texts;
  for (const auto& entry : list.elements()) {
    texts.push_back(*entry.required().text());
    if (texts.back().size() > longestListedText) entry.reject(fmt::format("at most {} bytes", longestListedText));
  }
  if (texts.size() > mostListedTexts) list.reject(fmt::format("at most {} entries", mostListedTexts));
  return texts;
}

/// Returns 02:00:00:00:00:01 for the number 1.
MACAddress numberedBSSID(std::uint32_t number) {
  constexpr std::uint8_t locallyAdministered = 0x02;
  MACAddress bssid{locallyAdministered};
  std::ranges::copy(bytesOf(number), bssid.rbegin());
  return bssid;
}

Account readAccount(const Setting& settings) {
  settings.allowOnly({"User", "Password", "Identity"});
  if (const auto identity = settings["Identity"].text()) return {.identity = *identity};
  return {*settings["User"].required().text(), *settings["Password"].required().text()};
}

Passpoint readPasspoint(const Setting& settings) {
  settings.allowOnly({"Domains", "Realms", "Consortia"});
  Passpoint passpoint{listedTexts(settings["Domains"]), listedTexts(settings["Realms"])};
  try {
    for (const auto& digits : listedTexts(settings["Consortia"])) {
      boost::algorithm::unhex(digits, std::back_inserter(passpoint.roamingConsortia.emplace_back()));
    }
  } catch (const boost::algorithm::hex_decode_error&) {
    settings["Consortia"].reject("texts of hexadecimal digits in pairs");
  }
  return passpoint;
}

void readAir(const Setting& settings, Network& network) {
  network.is6GHz = settings["6GHz"].boolean().value_or(network.is6GHz);
  network.channel = settings["Channel"].integer<std::uint8_t>().value_or(network.channel);
  const auto channels = network.is6GHz ? ByteView{supported6GHzChannels} : ByteView{supportedChannels};
  if (std::ranges::count(channels, network.channel) == 0) {
    settings["Channel"].reject(fmt::format("one of the channels {}", fmt::join(channels, ", ")));
  }
  network.signalStrength = settings["RSSI"].integer<std::int8_t>(INT8_MIN, 0).value_or(network.signalStrength);
  network.rate = settings["Rate"].integer<std::uint16_t>(1).value_or(network.rate);
  network.hasOnly11bRates = settings["Only11b"].boolean().value_or(network.hasOnly11bRates);
  network.channelLoad = settings["ChannelLoad"].integer<std::uint8_t>(0, 100).value_or(network.channelLoad);
}

void readAnnouncements(const Setting& settings, Network& network) {
  network.isClosed = settings["Hidden"].boolean().value_or(network.isClosed);
  network.device = settings["Device"].text().value_or(network.device);
  network.unconfigured =
      choiceAmong<Unconfigured>(unconfiguredNames, settings["Unconfigured"]).value_or(network.unconfigured);
  if (settings["Passpoint"].isPresent()) network.passpoint = readPasspoint(settings["Passpoint"]);
}

void readSecurity(const Setting& settings, Network& network) {
  std::array<std::string_view, securityKinds.size()> names;
  std::ranges::transform(securityKinds, names.begin(), &SecurityKind::name);
  if (const auto row = choiceAmong<std::size_t>(names, settings["Security"]))
    network.security = securityKinds[*row].security;

  network.password = settings["Password"].text().value_or(network.password);
  constexpr std::size_t wep40KeySize = 5, wep104KeySize = 13, shortestPassphrase = 8, longestPassphrase = 63;
  const auto size = network.password.size();
  const auto credential = kindOf(network.effectiveSecurity()).credential;
  if (credential == SecurityKind::Credential::passphrase && (size < shortestPassphrase || size > longestPassphrase)) {
    settings["Password"].reject("a password of 8 to 63 characters");
  }
  if (credential == SecurityKind::Credential::wepKey && size != wep40KeySize && size != wep104KeySize) {
    settings["Password"].reject("a WEP key of 5 or 13 characters");
  }
}

void readAdmission(const Setting& settings, Network& network) {
  if (settings["Accounts"].isPresent()) {
    network.accounts.clear();
    for (const auto& account : settings["Accounts"].elements()) network.accounts.push_back(readAccount(account));
  }
  network.wps = choiceAmong<WPSMode>(wpsModeNames, settings["WPS"]).value_or(network.wps);
  network.wpsPIN = settings["WPSPIN"].text().value_or(network.wpsPIN);
  network.deniesAssociation = settings["DeniesAssociation"].boolean().value_or(network.deniesAssociation);
  if (const auto time = settings["AssociationTime"].integer<std::uint16_t>()) {
    network.associationTime = std::chrono::milliseconds{*time};
  }
}

void readServices(const Setting& settings, Network& network) {
  network.hasDHCP = settings["DHCP"].boolean().value_or(network.hasDHCP);
  network.dhcpMessage = settings["DHCPMessage"].text().value_or(network.dhcpMessage);
  network.isCaptive = settings["Captive"].boolean().value_or(network.isCaptive);
  if (settings["DNS"].isPresent()) network.dnsServers = listedTexts(settings["DNS"]);
  if (settings["Fault"].isPresent()) network.fault = Fault::read(settings["Fault"]);
}

}  // namespace

Fault Fault::read(const Setting& settings) {
  settings.allowOnly({"Loss", "Stalled", "DeadGateway", "DeadDNS", "CuredBy"});

  Fault fault{.loss = settings["Loss"].integer<std::uint8_t>(0, 100).value_or(0),
              .isGatewayDead = settings["DeadGateway"].boolean().value_or(false),
              .isDNSDead = settings["DeadDNS"].boolean().value_or(false)};
  for (const auto& category : settings["Stalled"].elements()) {
    fault.stalled.push_back(*choiceAmong<AccessCategory>(accessCategoryNames, category.required()));
  }
  for (const auto& cure : settings["CuredBy"].elements()) {
    if (cure.text() != "Reset" && cure.text() != "Reassociation") cure.reject("Reset or Reassociation");
    (cure.text() == "Reset" ? fault.isCuredByReset : fault.isCuredByReassociation) = true;
  }
  return fault;
}

void Network::read(const Setting& settings) {
  settings.allowOnly({"SSID",
                      "Channel",
                      "Password",
                      "RSSI",
                      "Hidden",
                      "Rate",
                      "ChannelLoad",
                      "Captive",
                      "DNS",
                      "Fault",
                      "Security",
                      "Accounts",
                      "WPS",
                      "WPSPIN",
                      "Passpoint",
                      "Unconfigured",
                      "6GHz",
                      "Device",
                      "Only11b",
                      "DHCP",
                      "DHCPMessage",
                      "DeniesAssociation",
                      "AssociationTime"});

  ssid = *settings["SSID"].required().text();
  if (ssid.empty() || ssid.size() > longestSSID) settings["SSID"].reject("a text of 1 to 32 bytes");
  for (const auto read : {readAir, readAnnouncements, readSecurity, readAdmission, readServices}) read(settings, *this);
}

MACAddress unusedBSSID(const std::vector<Network>& networks) {
  std::uint32_t number = 1;
  while (std::ranges::count(networks, numberedBSSID(number), &Network::bssid) > 0) ++number;
  return numberedBSSID(number);
}

RadioConfiguration RadioConfiguration::fromFile() {
  const auto file = Setting::fromFile(configurationDirectory() / "radio.json");
  file.allowOnly({"Networks", "Packets"});

  RadioConfiguration configuration{.carriesPackets = file["Packets"].boolean().value_or(false)};
  for (const auto& settings : file["Networks"].elements()) {
    Network network{.bssid = numberedBSSID(configuration.networks.size() + 1)};
    network.read(settings);
    configuration.networks.push_back(std::move(network));
  }
  return configuration;
}

}  // namespace standins::radio
