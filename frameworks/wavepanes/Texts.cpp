#include "frameworks/wavepanes/Texts.h"

#include <algorithm>

#include <fmt/format.h>

namespace wavepanes {
namespace {

struct Text {
  std::string_view key;
  fmt::format_string<std::string_view&, std::string_view&> english;
};

constexpr Text texts[] = {
    // A join has failed.
    {"kRadiantAlertPanelTimeoutTitle", "The Wi-Fi network \"{}\" could not be found."},
    {"kRadiantAlertPanelNotFoundDescription", "Check its name, or move closer to the router and try again."},
    {"kWiFiPocketshareErrorTitle", "The hotspot of \"{}\" could not be switched on."},
    {"kWiFiPocketshareErrorDescription", "Check that the phone is nearby and has a signal, and try again."},
    {"wpaIsFailureMIC",
     "Messages on this network have failed their integrity check, which can be a sign of an attack. The network is "
     "not available for about a minute."},

    // The banners.
    {"kWiFiLocPocketshareAvailableTitle", "A hotspot is available"},
    {"kWiFiLocPocketshareAvailableBody", "Do you want to join the hotspot of \"{}\"?"},
    {"kWiFiLocPocketshareFailureTitle", "The hotspot could not be joined"},
    {"kWiFiLocPocketshareFailureBody", "Do you want to try the hotspot of \"{}\" again?"},
    {"kWiFiLocPocketshareLowBatteryTitle", "The hotspot's battery is low"},
    {"kWiFiLocPocketshareLowBatteryBody", "Disconnect from \"{}\" to save its battery."},
    {"kWiFiLocPocketshareEnableAutomaticTitle", "Join hotspots automatically?"},
    {"kWiFiLocPocketshareEnableAutomaticBody",
     "This computer can join your phone's hotspot whenever no known network is in range."},
    {"kWiFiLocJoinColocatedSSIDTitle", "A faster network is available"},
    {"kWiFiLocJoinColocatedSSIDBody", "Your router also offers \"{}\" on another band. Do you want to join it?"},
    {"kWiFiLocInfrastructureDisconnectTitle", "Wi-Fi has been disconnected"},
    {"kWiFiLocInfrastructureDisconnectBody",
     "This computer has left its Wi-Fi network while it is connected to a nearby device."},

    // The banners' buttons.
    {"kWiFiLocJoinButton", "Join"},
    {"kWiFiLocDisconnectButton", "Disconnect"},
    {"kWiFiLocTurnOnButton", "Turn On"},
    {"kWiFiLocMoreButton", "Learn More"},
    {"kWiFiLocDiagnoseButton", "Diagnose"},
    {"kWiFiLocIgnoreButton", "Ignore"},

    // The health of the joined network. A troubleshooting step is the body of a banner, and so is short.
    {"kWiFiLocNoInternetTitle", "No internet connection"},
    {"kWiFiLocNoInternetDescription", "This computer has joined the Wi-Fi network, but cannot reach the internet."},
    {"kWiFiLocNoInternetRecommendation",
     "Restart the modem and the router. If that does not help, ask your internet provider."},
    {"kWiFiLocNoInternetTroubleshoot", "Try restarting the modem and the router."},
    {"kWiFiLocNoSecurityTitle", "Unsecured network"},
    {"kWiFiLocNoSecurityDescription", "Anyone nearby can join this network and read what is sent over it."},
    {"kWiFiLocNoSecurityRecommendation", "If this is your network, set the router to WPA3 or WPA2 Personal."},
    {"kWiFiLocNoSecurityTroubleshoot", "Others nearby can read what you send over this network."},
    {"kWiFiLocWEPSecurityTitle", "Broken security (WEP)"},
    {"kWiFiLocWEPSecurityDescription", "This network uses WEP, whose key anyone nearby can work out in minutes."},
    {"kWiFiLocWEPSecurityRecommendation", "If this is your network, set the router to WPA3 or WPA2 Personal."},
    {"kWiFiLocWEPSecurityTroubleshoot", "WEP does not protect what you send over this network."},
    {"kWiFiLocWPASecurityTitle", "Weak security (WPA)"},
    {"kWiFiLocWPASecurityDescription", "This network uses the first version of WPA, which is no longer secure."},
    {"kWiFiLocWPASecurityRecommendation", "If this is your network, set the router to WPA3 or WPA2 Personal."},
    {"kWiFiLocWPASecurityTroubleshoot", "This network uses an outdated kind of security."},
    {"kWiFiLoc80211bRatesTitle", "Slow data rates"},
    {"kWiFiLoc80211bRatesDescription", "This network is limited to the rates of 802.11b, at most 11 Mbit/s."},
    {"kWiFiLoc80211bRatesRecommendation", "If this is your network, let the router use all the modes that it has."},
    {"kWiFiLoc80211bRatesTroubleshoot", "The router is set to an old and slow mode."},
    {"kWiFiLocAmbiguousNameTitle", "Common network name"},
    {"kWiFiLocAmbiguousNameDescription",
     "Many other networks have this name, so this computer may try to join one of them by mistake."},
    {"kWiFiLocAmbiguousNameRecommendation", "If this is your network, give it a name of its own."},
    {"kWiFiLocAmbiguousNameTroubleshoot", "This network can be confused with others of the same name."},
    {"kWiFiLocHiddenNetworkTitle", "Hidden network"},
    {"kWiFiLocHiddenNetworkDescription",
     "To find a hidden network, this computer calls out its name wherever it is, and so can be recognised."},
    {"kWiFiLocHiddenNetworkRecommendation", "If this is your network, let the router announce its name."},
    {"kWiFiLocLearnMoreLinkURL", "https://www.wi-fi.org/security"},
};

}  // namespace

std::string localized(std::string_view key, std::string_view first, std::string_view second) {
  const auto* const text = std::ranges::find(texts, key, &Text::key);
  return text == std::end(texts) ? std::string{} : fmt::format(text->english, first, second);
}

}  // namespace wavepanes
