#include "frameworks/wavekit/RdNetwork.h"

#include <algorithm>

#include "platform/text/Displayable.h"
#include "platform/text/Unicode.h"

namespace wavekit {
namespace {

struct SecurityKind {
  Security security;
  SecurityFamily family;
  int generation;  ///< Counts from WEP (1) to WPA3 (4), and is 0 without any encryption.
};

/// The weakest comes first.
constexpr SecurityKind securityKinds[] = {
    {Security::unknown, SecurityFamily::unknown, 0},
    {Security::none, SecurityFamily::open, 0},
    {Security::owe, SecurityFamily::open, 4},
    {Security::wep, SecurityFamily::personal, 1},
    {Security::personal, SecurityFamily::personal, 1},
    {Security::dynamicWEP, SecurityFamily::enterprise, 1},
    {Security::enterprise, SecurityFamily::enterprise, 1},
    {Security::wpaPersonal, SecurityFamily::personal, 2},
    {Security::wpaEnterprise, SecurityFamily::enterprise, 2},
    {Security::wpaPersonalMixed, SecurityFamily::personal, 3},
    {Security::wpaEnterpriseMixed, SecurityFamily::enterprise, 3},
    {Security::wpa2Personal, SecurityFamily::personal, 3},
    {Security::wpa2Enterprise, SecurityFamily::enterprise, 3},
    {Security::wpa3Transition, SecurityFamily::personal, 4},
    {Security::wpa3Personal, SecurityFamily::personal, 4},
    {Security::wpa3Enterprise, SecurityFamily::enterprise, 4},
};

const SecurityKind* kindOf(Security security) {
  const auto* kind = std::ranges::find(securityKinds, security, &SecurityKind::security);
  return kind != std::end(securityKinds) ? kind : std::begin(securityKinds);
}

/// Returns the weakest kind that an access point of a known network may have. A network that takes WPA2 beside WPA3
/// often has older ones, such as repeaters, that take only WPA2. With 802.1X, a forged one learns no more from WPA2.
Security weakestKindOf(Security known) {
  if (known == Security::wpa3Transition) return Security::wpa2Personal;
  return known == Security::wpa3Enterprise ? Security::wpa2Enterprise : known;
}

int barsFor(std::int64_t value, std::array<std::int64_t, 3> thresholds) {
  return 1 + static_cast<int>(std::ranges::count_if(thresholds, [&](auto threshold) { return value >= threshold; }));
}

}  // namespace

std::optional<std::string> RdNetwork::ssid() const { return stringFromData(ssidData); }

bool RdNetwork::isOpen() const { return familyOf(securityType()) == SecurityFamily::open; }

bool RdNetwork::supportsSecurity(Security security) const { return std::ranges::count(securities, security) > 0; }

Security RdNetwork::securityType() const {
  return securities.empty() ? Security::unknown : std::ranges::max(securities, {}, kindOf);
}

bool RdNetwork::matchesKnownNetworkSecurity(Security known) const {
  const auto& wanted = *kindOf(weakestKindOf(known));
  if (wanted.family == SecurityFamily::unknown) return false;
  // A beacon does not tell dynamic WEP from static WEP.
  if (wanted.generation == kindOf(Security::wep)->generation && supportsSecurity(Security::wep)) return true;
  return std::ranges::any_of(securities, [&](Security offered) {
    return kindOf(offered)->family == wanted.family && kindOf(offered)->generation >= wanted.generation;
  });
}

SecurityFamily familyOf(Security security) { return kindOf(security)->family; }

std::weak_ordering compareSecurity(Security first, Security second) { return kindOf(first) <=> kindOf(second); }

int barsForSignal(std::int64_t rssi) { return barsFor(rssi, {-80, -70, -60}); }
int barsForMappedTransmitRate(std::int32_t megabitsPerSecond) { return barsFor(megabitsPerSecond, {100, 300, 600}); }

std::optional<std::string> stringFromData(const SSID& ssid) {
  const auto text = platform::asText(ssid);
  if (text.empty() || !platform::isValidUTF8(text)) return std::nullopt;
  return std::string{text};
}

std::string displayName(const SSID& ssid) { return platform::displayable(platform::ssidText(ssid)); }

}  // namespace wavekit
