#pragma once

#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

/// What clients hold on the NAN side. A hold counts even while NAN has no interface, which is made at first need and
/// may be away. This belongs to the NAN queue.
class NANActivities {
 public:
  /// Keeps the data interface's address from changing.
  void setDataAddressInUse(bool isInUse) {
    nanMain().assertCurrent();
    isDataAddressInUse_ = isInUse;
  }
  bool isDataAddressInUse() const { return isDataAddressInUse_; }

 private:
  bool isDataAddressInUse_ = false;
};

}  // namespace peerlink
