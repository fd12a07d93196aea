/*
 * Turns the agent's values into lines of text, and finds the row that a typed name stands for.
 * Tables map states, securities and sections to text keys, from which `describe` makes the wording
 * and the printing functions make columns and headings. `findRow` and `hiddenRow` go the other
 * way, from a name to a row that can be joined.
 */
#include "examples/wifimenu/Views.h"

#include <algorithm>

#include <fmt/ranges.h>

#include "examples/wifimenu/Terminal.h"

namespace wifimenu {
namespace {

using namespace wavekit;

template <class T>
using Keyed = std::pair<T, std::string_view>;

// The order here is the order of the sentences in `describe`, which stops after some bits. A row
// moved above those would be printed along with them.
constexpr Keyed<UIStateBits> stateKeys[] = {
    {uiState::noHardware, "kMenuNoHardware"},
    {uiState::noConfiguration, "kMenuNoConfiguration"},
    {uiState::off, "kMenuOff"},
    {uiState::notAssociated, "kMenuNotAssociated"},
    {uiState::join, "kMenuJoining"},
    {uiState::autoJoin, "kMenuAutoJoining"},
    {uiState::oneBar, "kMenuOneBar"},
    {uiState::twoBars, "kMenuTwoBars"},
    {uiState::threeBars, "kMenuThreeBars"},
    {uiState::fourBars, "kMenuFourBars"},
    {uiState::pocketshare, "kMenuPocketshare"},
    {uiState::ibss, "kMenuIBSS"},
    {uiState::authenticating8021X, "kMenuAuthenticating"},
    {uiState::noIP, "kMenuNoIP"},
    {uiState::noInternet, "kMenuNoInternet"},
    {uiState::hostAP, "kMenuHostAP"},
    {uiState::monitor, "kMenuMonitor"},
    {uiState::vidcast, "kMenuVidcast"},
};

constexpr Keyed<Security> securityKeys[] = {
    {Security::none, "kMenuOpen"},
    {Security::owe, "kMenuOWE"},
    {Security::wep, "kMenuWEP"},
    {Security::wpaPersonal, "kMenuWPA"},
    {Security::wpaPersonalMixed, "kMenuWPAMixed"},
    {Security::personal, "kMenuWPAMixed"},
    {Security::wpa2Personal, "kMenuWPA2"},
    {Security::wpa3Transition, "kMenuWPA3Transition"},
    {Security::wpa3Personal, "kMenuWPA3"},
    {Security::dynamicWEP, "kMenuDynamicWEP"},
    {Security::wpaEnterprise, "kMenuWPAEnterprise"},
    {Security::wpaEnterpriseMixed, "kMenuWPAEnterpriseMixed"},
    {Security::enterprise, "kMenuWPAEnterpriseMixed"},
    {Security::wpa2Enterprise, "kMenuWPA2Enterprise"},
    {Security::wpa3Enterprise, "kMenuWPA3Enterprise"},
};

constexpr Keyed<GroupTag> sectionKeys[] = {
    {GroupTag::hotspots, "kMenuHotspots"},
    {GroupTag::known, "kMenuKnownNetworks"},
    {GroupTag::others, "kMenuOtherNetworks"},
    {GroupTag::computerToComputer, "kMenuComputerNetworks"},
};

// A value that has no row, such as `Security::unknown`, gets the key for unknown ones.
template <class T, std::size_t count>
std::string_view keyOf(const Keyed<T> (&table)[count], T value) {
  const auto* const row = std::ranges::find(table, value, &Keyed<T>::first);
  return row == std::end(table) ? "kMenuUnknown" : row->second;
}

Security securityOf(const RdDisplayedScanResult& row) {
  return row.network ? row.network->securityType() : Security::none;
}

/// The name comes last, where it cannot pass for another column.
void printRow(std::size_t number, const RdDisplayedScanResult& row) {
  // A row with neither a device nor a network keeps no bars and an empty kind.
  int bars = 0;
  std::string kind;
  if (row.tetherDevice) {
    bars = std::clamp(row.tetherDevice->signalStrength, 0, 4);
    kind = text("kMenuBattery", std::to_string(row.tetherDevice->batteryLife));
  } else if (row.network) {
    bars = barsForSignal(row.network->rssi);
    kind = describe(securityOf(row));
  }
  // Two bars become "##..", so the columns stay aligned. The kind is padded to 19 characters but
  // not cut, so a longer one pushes the name to the right.
  say("kMenuRow", fmt::format("{:3}  {:.<4}  {:19}", number, std::string(bars, '#'), kind), row.displayName);
}

}  // namespace

std::string describe(UIStateBits state) {
  std::vector<std::string> sentences;
  // With `off` and `notAssociated` set, only the sentence for `off` comes out.
  for (const auto& [bit, key] : stateKeys) {
    if ((state & bit) == 0) continue;
    sentences.push_back(text(key));
    // Whatever else is set follows from these.
    if (bit == uiState::noHardware || bit == uiState::off) break;
  }
  return sentences.empty() ? text("kMenuNoState") : fmt::to_string(fmt::join(sentences, " "));
}

std::string describe(Security security) { return text(keyOf(securityKeys, security)); }

void printNetworks(const DisplayedScanResults& rows) {
  if (rows.empty()) say("kMenuNoNetworks");
  for (std::size_t index = 0; index < rows.size(); ++index) {
    // Compares with the row before, so the rows of a section must be adjacent, or its heading is
    // repeated. The check for the first row must come first, since there is no row before it.
    if (index == 0 || rows[index].groupTag != rows[index - 1].groupTag) say(keyOf(sectionKeys, rows[index].groupTag));
    printRow(index + 1, rows[index]);
  }
}

void printRecommendation(const RdRecommendationItem& item) {
  say("kMenuNotice", item.title, item.description);
  say("kMenuDetail", item.recommendation);
  if (item.externalLink) say("kMenuLink", *item.externalLink);
}

// The first match fixes the section. A later one replaces it only within that section and with
// strictly stronger security, so a tie keeps the earlier row. The result points into `rows` and
// must not outlive them.
const RdDisplayedScanResult* findRow(const DisplayedScanResults& rows, std::string_view name) {
  const RdDisplayedScanResult* best = nullptr;
  for (const auto& row : rows) {
    if (row.displayName != name && !(row.network && platform::asText(row.network->ssidData) == name)) continue;
    if (best == nullptr ||
        (row.groupTag == best->groupTag && std::is_gt(compareSecurity(securityOf(row), securityOf(*best))))) {
      best = &row;
    }
  }
  return best;
}

// Only the profile is filled in, with its security left unknown, as there is no scan result to
// take it from.
RdDisplayedScanResult hiddenRow(std::string_view name) {
  const auto ssid = platform::copyOf(platform::asBytes(name));
  return {.displayName = displayName(ssid),
          .profile = {{.ssidData = ssid, .security = Security::unknown, .isPossiblyHidden = true}}};
}

}  // namespace wifimenu
