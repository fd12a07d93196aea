#pragma once

#include "frameworks/skyshelf/Engine.h"
#include "zevovaze/Base/Base.h"
#include "zevovaze/Cloud/LocalNetworks.h"

namespace zevovaze {

/// Keeps the known networks in step with the user's cloud account. Its engine has a queue of its own, so each call
/// returns at once.
class RdSkyshelf {
 public:
  explicit RdSkyshelf(const Context& context);

  void synchronize();
  /// Adds the profile's record, or replaces it.
  void addProfile(RdNetworkProfile profile);
  void removeProfile(SSID ssid);
  bool isRunning() const { return engine_.isRunning(); }
  /// Writes both stores to files below the user's home. `done` runs on the agent's queue.
  void dumpCloudKVS(Task done);

  /// Begins to sync. Call this again when the radio is back: changes that came while it was away wait for it.
  void schedule();
  /// No change from the cloud is begun after this. `done` runs on another queue once the store has the user's own.
  void invalidate(Task done);

 private:
  void dump(skyshelf::StoreKind kind, std::string_view fileName);

  const Context& context_;
  const SerialQueue engineQueue_{"Cloud Sync Engine"};
  LocalNetworks localNetworks_{context_};
  skyshelf::Engine engine_{localNetworks_, "morvanesys.wifi.zevovaze", engineQueue_};
};

}  // namespace zevovaze
