#pragma once

#include "PeerFabric/Preferences/Preference.h"
#include "platform/system/System.h"

namespace peerlink {

/// The daemon's preferences with their defaults: `preferences.nan.get()`. Copies share the storage.
class Preferences {
  using SharingOptions = PreferenceDefaults::InternetSharingOptions;
  using P2POptions = PreferenceDefaults::EnableUserspaceP2POptions;

  std::shared_ptr<PreferencesStorage> storage_;
  bool allowsInternalSecurityPolicies_ = platform::allowsSecuritySensitivePreferences();

 public:
  explicit Preferences(std::shared_ptr<PreferencesStorage> storage) : storage_{std::move(storage)} {}

  Preference<bool> automaticallyUseEncryption{storage_, "automaticallyUseEncryption", true,
                                              allowsInternalSecurityPolicies_};
  Preference<bool> disableAuthentication{storage_, "disableAuthentication", false, allowsInternalSecurityPolicies_};
  Preference<bool> subscribeFilterEnabled{storage_, "subscribeFilterEnabled", true};
  Preference<bool> unsolicitedPublishOnUpdate{storage_, "unsolicitedPublishOnUpdate", true};
  Preference<std::uint32_t> unsolicitedPublishSeconds{storage_, "unsolicitedPublishSeconds", 4};
  Preference<SharingOptions> internetSharingOptions{storage_, "internetSharingOptions", SharingOptions::policyBased};
  Preference<bool> createNetworkAgent{storage_, "createNetworkAgent", false};
  Preference<bool> fennel{storage_, "fennel", true};
  WiFiAddressPreference fennelMACAddress{storage_, "fennelMACAddress", std::nullopt};
  Preference<bool> nan{storage_, "nan", true};
  WiFiAddressPreference nanMACAddress{storage_, "nanMACAddress", std::nullopt};
  WiFiAddressPreference nanDataMACAddress{storage_, "nanDataMACAddress", std::nullopt};
  Preference<P2POptions> enableUserspaceP2POptions{storage_, "enableUserspaceP2POptions",
                                                   P2POptions::infraRealTimePacketThreshold};
  Preference<bool> reportSoftErrorsWithBugdrop{storage_, "reportSoftErrorsWithBugdrop", false};

  std::string description() const;  ///< A line for each.

  /// Logs each key of the preferences file that names no preference, which is usually a misspelt one, and each value
  /// that does not fit its preference.
  void logMistakes() const;
};

std::optional<std::string> userAssignedDeviceName();

}  // namespace peerlink
