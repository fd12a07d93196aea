#pragma once

#include <memory>
#include <mutex>

namespace radiostatd {

class RSMorvane80211;

/// Keeps the one wrapper of the infrastructure interface, which engine, studies and populator share. Any thread may
/// call.
class RSMorvane80211Manager {
 public:
  static RSMorvane80211Manager& sharedObject();

  /// Null while the machine has no such interface; the next call looks again.
  std::shared_ptr<RSMorvane80211> getInfraMorvane80211();

 private:
  std::mutex mutex_;
  std::shared_ptr<RSMorvane80211> infrastructure_;
};

}  // namespace radiostatd
