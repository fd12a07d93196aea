/*
 * Decides which weaknesses a joined network has, by means of one table that ties a test to a name
 * and a predicate. `hasWeakness` looks up the row of a single test, and `weaknessNames` goes
 * through all rows for the report. A new weakness needs only a new row, besides its `TestID` and
 * its case in `TestRun::perform`.
 */
#include "frameworks/tracewise/Weaknesses.h"

#include "platform/text/Unicode.h"

namespace tracewise {
namespace {

using platform::radioport::JoinedNetwork;
using platform::radioport::Security;

// The entries must be in lower case, since the network's name is lowercased before the comparison.
constexpr std::string_view commonNames[] = {"default", "guest", "home", "internet", "network",
                                            "router",  "wi-fi", "wifi", "wireless", "wlan"};

bool hasCommonName(const JoinedNetwork& network) {
  // Only the whole name counts: "WLAN" matches, but "WLAN 2" does not.
  return std::ranges::count(commonNames, platform::lowercased(platform::asText(network.ssid))) > 0;
}

template <Security... kind>
bool usesOneOf(const JoinedNetwork& network) {
  // The fold joins one comparison per template argument, so the two WEP kinds become `security ==
  // wep || security == dynamicWEP`.
  return ((network.security == kind) || ...);
}

struct Weakness {
  TestID test;
  std::string_view name;
  bool (*isIn)(const JoinedNetwork&);
};

// The order of the rows is the order of the names in the report.
constexpr Weakness weaknesses[] = {
    {TestID::noSecurity, "no security", usesOneOf<Security::open>},
    {TestID::wepSecurity, "WEP security", usesOneOf<Security::wep, Security::dynamicWEP>},
    {TestID::wpaSecurity, "WPA security", usesOneOf<Security::wpaPersonal, Security::wpaEnterprise>},
    {TestID::only11bRates, "802.11b rates", [](const JoinedNetwork& network) { return network.hasOnly11bRates; }},
    {TestID::commonNetworkName, "common network name", hasCommonName},
    {TestID::hiddenNetwork, "hidden network", [](const JoinedNetwork& network) { return network.isHidden; }},
};

}  // namespace

bool hasWeakness(const JoinedNetwork& network, TestID test) {
  // A test without a row, such as a ping, gives false.
  return std::ranges::any_of(weaknesses, [&](const Weakness& each) { return each.test == test && each.isIn(network); });
}

platform::Array weaknessNames(const JoinedNetwork& network) {
  platform::Array names;
  for (const auto& weakness : weaknesses) {
    if (weakness.isIn(network)) names.emplace_back(weakness.name);
  }
  return names;
}

}  // namespace tracewise
