#pragma once

#include "standins/radiantd/Join.h"
#include "standins/radiantd/KnownNetworks.h"
#include "standins/radiantd/LinkMonitor.h"
#include "standins/radiantd/ScanCache.h"
#include "standins/radiantd/UserAgents.h"

namespace standins::radiantd {

/// Enters successful joins into the known networks, and tells a user's agent what belongs into the cloud.
class JoinRecorder {
 public:
  JoinRecorder(SerialQueue queue, KnownNetworks& known, const ScanCache& cache, const UserAgents& agents)
      : queue_{std::move(queue)}, known_{known}, cache_{cache}, agents_{agents} {}

  /// `password` is the one that has worked. Returns true if the network was not known before.
  bool record(const Join& join, const Link& link, const std::optional<Password>& password);
  /// Tells the agents what their users' cloud accounts do not know yet. Call this also when an agent has come.
  void tellCloud();

 private:
  const SerialQueue queue_;
  KnownNetworks& known_;
  const ScanCache& cache_;
  const UserAgents& agents_;
};

}  // namespace standins::radiantd
