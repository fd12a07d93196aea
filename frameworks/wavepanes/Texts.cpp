/*
 * Turns a key and up to two arguments into a finished text. The table is a constant, and the gaps
 * of its texts are checked while it is compiled; localized searches it for the key and lets fmt
 * fill the gaps. Nothing is cached or changed between calls, so they need no order. A new text
 * takes just a row, but one with three gaps would also need a wider row type and a third parameter
 * of localized, here and in the header.
 */
#include "frameworks/wavepanes/Texts.h"

#include <algorithm>

#include <fmt/format.h>

namespace wavepanes {
namespace {

// A row owns no characters. Both members refer to string literals, which last as long as the
// program, so a row must not be made from a temporary string. This is also what lets the whole
// table be constexpr.
struct Text {
  // Compared by its characters, case included, so a caller may pass a key that it has put together
  // at run time. The whole key must match: "kWiFiLocNoInternet" finds nothing, although four keys
  // begin with it.
  std::string_view key;
  // The argument types are those that fmt deduces for the two parameters of localized, which are
  // non-const variables and so count as std::string_view&. Making them const there would change
  // the deduced types, and these texts would no longer fit the call. A third automatic gap or an
  // unpaired brace in a literal stops the build. Fewer than two gaps are fine, as fmt passes over
  // arguments that no gap uses.
  fmt::format_string<std::string_view&, std::string_view&> english;
};

// The order of the rows matters to the search only if two keys are equal, when the first wins.
// Gaps take the arguments from left to right, so the wording fixes the order in which callers pass
// them: kMenuWPS wants the PIN first and the name second. Adjacent literals are joined without a
// space, so a sentence split over two lines carries its own space before the break. No text ends
// in a line break, and leading spaces are indentation. A brace that is meant literally must be
// doubled.
constexpr Text texts[] = {
    // A join has failed.
    {"kRadiantAlertPanelTimeoutTitle", "The Wi-Fi network \"{}\" could not be found."},
    {"kRadiantAlertPanelNotFoundDescription", "Check its name, or move closer to the router and try again."},
    {"kRadiantAlertPanelNoRadioDescription", "Wi-Fi is off or has no radio, or its daemon (radiantd) is not running."},
    {"kRadiantAlertPanelOpenNetworkDescription",
     "A network of that name is in range, but it asks for no password. It may not be the one that you mean."},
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
    {"kWiFiLocJoinColocatedSSIDTitle", "Another network is available"},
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

    // wifimenu: its commands.
    {"kMenuUsage",
     "usage: wifimenu list          lists the networks and phones in range\n"
     "       wifimenu join [NAME]   joins a network, and asks for what that needs\n"
     "       wifimenu status        tells the state of Wi-Fi\n"
     "       wifimenu watch         tells it again whenever it changes\n"
     "       wifimenu health        tells what could be better about the joined network\n"
     "       wifimenu present       shows the agent's own dialogs and questions\n"
     "Answers, and so passwords, are read from standard input."},
    {"kMenuNoAgent", "The Wi-Fi agent (zevovaze) of this user is not running, or does not answer."},
    {"kMenuRequestFailed", "The Wi-Fi agent could not do that: {}."},
    {"kMenuPresenting", "The dialogs of the Wi-Fi agent appear here until you press Ctrl-C."},
    {"kMenuHealthy", "There is nothing to recommend."},
    {"kMenuJoined", "The network is joined."},
    {"kMenuJoinedNetwork", "\"{}\" is joined."},
    {"kMenuNewDevice", "\"{}\" can be set up now."},
    {"kMenuCancelled", "The join was cancelled."},
    {"kMenuJoinError", "The join has failed: {}."},
    {"kMenuNotEntitled", "This program may not join networks. See /etc/morvanesys/entitlements.json."},
    {"kMenuLine", "{}"},
    {"kMenuNotice", "{}\n  {}"},
    {"kMenuDetail", "  {}"},
    {"kMenuLink", "  Learn more at {}"},

    // wifimenu: the dialogs and questions.
    {"kMenuNoKnownNetwork", "None of your networks could be joined."},
    {"kMenuChoose", "Type a number or a name (Enter looks again, Ctrl-D cancels):"},
    {"kMenuPassword", "Password for \"{}\":"},
    {"kMenuPasswordRefused", "That password was not accepted."},
    {"kMenuSharedPassword", "A device nearby has shared the password."},
    {"kMenuUsername", "User name for \"{}\":"},
    {"kMenuMismatch", "\"{}\" may not be the network that you joined before."},
    {"kMenuMismatchDetail", "  Its security was {}, and is now {}."},
    {"kMenuJoinAnyway", "Join it anyway? [y/N]"},
    {"kMenuLimitedNetwork", "\"{}\" is on 6 GHz only, which does not reach far. On other bands its router offers:"},
    {"kMenuJoinOtherBand", "Join one of them too? [y/N]"},
    {"kMenuWPS", "Enter the PIN {} at the router of \"{}\"."},
    {"kMenuJoinFailed", "\"{}\" could not be joined."},
    {"kMenuAccess", "The program {} wants to read or change your password for \"{}\"."},
    {"kMenuAllow", "Allow it? [y/N]"},

    // wifimenu: the UI state.
    {"kMenuNoState", "The state of Wi-Fi is not known yet."},
    {"kMenuNoHardware", "There is no Wi-Fi radio, or its daemon (radiantd) is not running."},
    {"kMenuNoConfiguration", "Wi-Fi is not set up."},
    {"kMenuOff", "Wi-Fi is off."},
    {"kMenuNotAssociated", "No network is joined."},
    {"kMenuJoining", "A join is under way."},
    {"kMenuAutoJoining", "Known networks are being tried."},
    {"kMenuOneBar", "The signal has 1 of 4 bars."},
    {"kMenuTwoBars", "The signal has 2 of 4 bars."},
    {"kMenuThreeBars", "The signal has 3 of 4 bars."},
    {"kMenuFourBars", "The signal has 4 of 4 bars."},
    {"kMenuPocketshare", "The network is a phone's hotspot."},
    {"kMenuIBSS", "The network is computer-to-computer."},
    {"kMenuAuthenticating", "The account is being checked."},
    {"kMenuNoIP", "There is no IP address."},
    {"kMenuNoInternet", "The internet cannot be reached."},
    {"kMenuHostAP", "This computer is an access point."},
    {"kMenuMonitor", "The radio is in monitor mode."},
    {"kMenuVidcast", "Vidcast is running."},

    // wifimenu: the list of networks.
    {"kMenuNoNetworks", "No network has been found."},
    {"kMenuHotspots", "Hotspots"},
    {"kMenuKnownNetworks", "Known networks"},
    {"kMenuOtherNetworks", "Other networks"},
    {"kMenuComputerNetworks", "Computer-to-computer networks"},
    {"kMenuRow", "{}  {}"},
    {"kMenuBattery", "battery {}%"},
    {"kMenuUnknown", "unknown"},
    {"kMenuOpen", "open"},
    {"kMenuOWE", "Enhanced Open"},
    {"kMenuWEP", "WEP"},
    {"kMenuWPA", "WPA"},
    {"kMenuWPAMixed", "WPA/WPA2"},
    {"kMenuWPA2", "WPA2"},
    {"kMenuWPA3Transition", "WPA2/WPA3"},
    {"kMenuWPA3", "WPA3"},
    {"kMenuDynamicWEP", "Dynamic WEP"},
    {"kMenuWPAEnterprise", "WPA Enterprise"},
    {"kMenuWPAEnterpriseMixed", "WPA/WPA2 Enterprise"},
    {"kMenuWPA2Enterprise", "WPA2 Enterprise"},
    {"kMenuWPA3Enterprise", "WPA3 Enterprise"},
};

}  // namespace

// Arguments are text already, so a caller first turns a number into digits: "kMenuBattery" with
// "80" gives "battery 80%". With two gaps, "kMenuMismatchDetail" with "WPA2" and "open" gives "Its
// security was WPA2, and is now open.", indented by two spaces. A gap whose argument is left out
// is filled with nothing, so "kMenuJoinedNetwork" alone shows an empty pair of quotation marks.
// The result has its own characters, and the views need to last only until the call returns.
std::string localized(std::string_view key, std::string_view first, std::string_view second) {
  // Searches from the top, and the projection makes it compare only the keys. Without a match it
  // gives the end of the table, where there is no row to read, so the next line must test for that
  // first.
  const auto* const text = std::ranges::find(texts, key, &Text::key);
  // Arguments are inserted as they are and not read as a format: a network whose name is {}
  // appears as just those two characters. Texts without a gap go through fmt too, so the rule
  // about doubled braces holds for every row.
  return text == std::end(texts) ? std::string{} : fmt::format(text->english, first, second);
}

}  // namespace wavepanes
