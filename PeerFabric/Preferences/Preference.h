#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Preferences/PreferenceDefaults.h"
#include "PeerFabric/Preferences/PreferencesStorage.h"

namespace peerlink {

/// One key with its type and its default. A stored value that does not fit the type reads as the default. Any queue
/// may use it if its storage is a locked one.
template <class T>
class Preference {
 public:
  /// Without `allowOverride` the preference always reads as its default, and the storage is not asked.
  Preference(std::shared_ptr<PreferencesStorage> storage, PreferencesName name, T defaultValue,
             bool allowOverride = true)
      : storage_{std::move(storage)}, name_{name}, defaultValue_{defaultValue}, allowOverride_{allowOverride} {}

  PreferencesName name() const { return name_; }
  T get() const;
  void set(const T& value) const;
  void remove() const { storage_->removeValue(name_); }

  /// Says in words what the preference would accept, or gives an empty text if it accepts `stored`.
  std::string_view expectedInsteadOf(const platform::Value& stored) const;

  std::string description() const;  ///< "nan = true"

 private:
  std::shared_ptr<PreferencesStorage> storage_;
  PreferencesName name_;
  T defaultValue_;
  bool allowOverride_;
};

/// None stands for a random address; setting none removes the key.
using WiFiAddressPreference = Preference<std::optional<WiFiAddress>>;

}  // namespace peerlink
