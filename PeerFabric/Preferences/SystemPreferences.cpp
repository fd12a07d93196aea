#include "PeerFabric/Preferences/SystemPreferences.h"

#include "PeerFabric/Queues/MainQueues.h"
#include "platform/queue/Process.h"
#include "platform/settings/SettingsStore.h"

namespace peerlink {
namespace {

class SystemPreferences final : public PreferencesStorage {
 public:
  /// Reads the file again, to catch changes that were made before the watch began.
  SystemPreferences() { store_.synchronize(); }

  /// Reads from the store's copy in memory, and so never waits for another process.
  platform::Value value(PreferencesName name) override { return store_.get(name); }

  void setValue(PreferencesName name, const platform::Value& value) override {
    change([&] { store_.set(name, value); });
  }

  void removeValue(PreferencesName name) override {
    change([&] { store_.remove(name); });
  }

 private:
  template <class Edit>
  void change(Edit edit) {
    const auto lock = store_.lock();
    store_.synchronize();
    edit();
    if (store_.commit()) store_.apply();
  }

  void follow() {
    const auto lock = store_.lock();
    store_.synchronize();
  }

  platform::SettingsStore store_{preferencesIdentifier};
  const platform::Files::Token changes_ = store_.observeChanges(p2pMain(), [this] { follow(); });
};

struct SharedSystemPreferences {
  const std::shared_ptr<PreferencesStorage> storage = std::make_shared<SystemPreferences>();
};

}  // namespace

std::shared_ptr<PreferencesStorage> sharedSystemPreferences() {
  return platform::Process::current().the<SharedSystemPreferences>().storage;
}

std::shared_ptr<PreferencesStorage> makeDaemonPreferencesStorage() {
  return std::make_shared<LockedPreferencesStorage>(
      std::make_shared<CachedPreferenceStorage>(sharedSystemPreferences()));
}

}  // namespace peerlink
