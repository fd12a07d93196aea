#include "peerlinkdCore/Locale/LocaleManager.h"

#include "PeerFabric/Preferences/Preferences.h"
#include "PeerFabric/WiFiInterface/WiFiInterface.h"

namespace peerlink {
namespace {

constexpr auto localeLogger = loggerFor(LogCategory::localeManager);

bool namesACountry(CountryCode code) {
  const auto isLetter = [](std::uint8_t byte) { return (byte >= 'A' && byte <= 'Z') || (byte >= 'a' && byte <= 'z'); };
  return code != CountryCode::xz && isLetter(code.firstByte) && isLetter(code.secondByte);
}

}  // namespace

LocaleManager::LocaleManager(WiFiInterface& interface, const Preferences& preferences)
    : interface_{interface}, preferences_{preferences} {
  updateState();
}

bool LocaleManager::isEnabled() const {
  return preferences_.enableUserspaceP2POptions.get().contains(PreferenceDefaults::UserspaceP2POption::localeManager) &&
         interface_.driver().capabilities().supportsLocaleManager();
}

void LocaleManager::receivedPeerCountryCode(CountryCode code) {
  if (!namesACountry(code) || !isEnabled()) return;
  localeLogger.log("Peer country code: {}", code);
  enter(State::requestChangeToHost);
  interface_.countryCode.set(code);
  if (interface_.countryCode.get() != code) return enter(State::unknown);

  localeLogger.log("Successfully set country code '{}' received from peer", code);
  enter(State::changedByPeer);
  updateSupportedChannels();
}

void LocaleManager::handleCountryCodeChanged() {
  interface_.countryCode.updateCachedValue(interface_.driver().countryCode());
  if (isEnabled()) updateState();
}

void LocaleManager::enter(State state) {
  state_ = state;
  localeLogger.log("Current country code state: {}", state);
  if (state != State::requestChangeToHost) localeLogger.logInfo("Nothing to do");
}

void LocaleManager::updateState() {
  enter(interface_.countryCode.get() == CountryCode::xz ? State::requestFromPeer : State::valid);
  updateSupportedChannels();
}

void LocaleManager::updateSupportedChannels() {
  supportedChannelsInformation_.clear();
  if (interface_.countryCode.get() != CountryCode::xz) {
    supportedChannelsInformation_ = interface_.driver().supportedChannels();
  }
  localeLogger.log("Supported channels information: {}", supportedChannelsInformation_);
  // The channels on which peers meet do not follow the country.
  localeLogger.log("WARNING: Calling empty updateSocialChannels()");
}

}  // namespace peerlink
