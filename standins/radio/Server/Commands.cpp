#include "standins/radio/Server/Commands.h"

#include <fmt/format.h>

#include "platform/system/Setting.h"
#include "platform/text/Displayable.h"
#include "standins/radio/Configuration/Securities.h"
#include "standins/radio/VirtualRadio.h"

namespace standins::radio {
namespace {

CommandResult listNetworks(VirtualRadio& radio, const std::string&) {
  const auto joined = radio.network();
  std::string text;
  for (const auto& network : radio.networks()) {
    text += fmt::format("{}  channel {:3}  {:4} dBm  {:14}  {}{}{}\n", colonHexString(network.bssid), network.channel,
                        network.signalStrength, kindOf(network.effectiveSecurity()).name, displayable(network.ssid),
                        network.is6GHz ? " (6 GHz)" : "", joined && joined->bssid == network.bssid ? " (joined)" : "");
  }
  return {true, text};
}

/// It takes the keys of radio.json, so a new property of networks needs no new command.
CommandResult changeNetwork(VirtualRadio& radio, const std::string& json) {
  const auto settings = Setting::fromText("network", json);
  const auto networks = radio.networks();
  const auto known = std::ranges::find(networks, *settings["SSID"].required().text(), &Network::ssid);
  auto network = known != networks.end() ? *known : Network{.bssid = unusedBSSID(networks)};
  network.read(settings);
  radio.putNetwork(network);
  return {true};
}

CommandResult removeNetwork(VirtualRadio& radio, const std::string& ssid) {
  const auto networks = radio.networks();
  const auto known = std::ranges::find(networks, ssid, &Network::ssid);
  if (known == networks.end()) return {false, fmt::format("{} is not in range\n", ssid)};
  radio.removeNetwork(known->bssid);
  return {true};
}

CommandResult resetChip(VirtualRadio& radio, const std::string&) {
  radio.reset();
  return {true};
}

CommandResult failMIC(VirtualRadio& radio, const std::string&) {
  if (!radio.network()) return {false, "No network is joined\n"};
  radio.injectEvent(Role::infrastructure, drvbus::Event::unicastMICFailure);
  return {true};
}

struct Command {
  std::string_view name;
  std::string_view argument;  ///< It is empty for a command that takes none.
  std::string_view help;
  CommandResult (*perform)(VirtualRadio& radio, const std::string& argument);
};

constexpr Command commands[] = {
    {.name = "list", .help = "show the networks in range", .perform = listNetworks},
    {.name = "network",
     .argument = "<JSON>",
     .help = R"(add a network or change some keys of one: '{"SSID": "Attic", "RSSI": -80}')",
     .perform = changeNetwork},
    {.name = "remove", .argument = "<SSID>", .help = "take a network out of range", .perform = removeNetwork},
    {.name = "mic", .help = "let a frame fail its message integrity check (MIC)", .perform = failMIC},
    {.name = "reset", .help = "reset the chip", .perform = resetChip},
};

std::string usage() {
  std::string text = "usage: radioctl <command> [<argument>, or - to read it from standard input]\n";
  for (const auto& command : commands) {
    text += fmt::format("  {:8}{:8}{}\n", command.name, command.argument, command.help);
  }
  return text;
}

}  // namespace

CommandResult performCommand(VirtualRadio& radio, std::span<const std::string> words) {
  for (const auto& command : commands) {
    if (words.size() != (command.argument.empty() ? 1U : 2U) || words.front() != command.name) continue;
    try {
      return command.perform(radio, words.back());
    } catch (const SettingError& error) {
      return {false, fmt::format("{}\n", error.what())};
    }
  }
  return {false, usage()};
}

}  // namespace standins::radio
