#pragma once

#include "zevovaze/Base/Base.h"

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
  bool isRunning() const;
  /// Writes both stores to files below the user's home. `done` runs on the agent's queue.
  void dumpCloudKVS(Task done);
};

}  // namespace zevovaze
