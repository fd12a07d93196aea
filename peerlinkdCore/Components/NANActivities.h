#pragma once

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "frameworks/hopkit/PeerlinkSPITransactionType.h"

namespace peerlink {

/// What clients hold on the NAN side. A hold counts even while NAN has no interface, which is made at first need and
/// may be away. This belongs to the NAN queue.
class NANActivities {
 public:
  using Transaction = hopkit::PeerlinkSPITransactionType;

  /// The transaction keeps the data interface's address from changing. Any type but `infraRelayMACAddressInUse` is
  /// refused as an `invalidRequest`.
  void activateTransaction(Transaction type) { setDataAddressInUse(type, true); }
  void deactivateTransaction(Transaction type) { setDataAddressInUse(type, false); }
  bool isDataAddressInUse() const { return isDataAddressInUse_; }

 private:
  void setDataAddressInUse(Transaction type, bool isInUse) {
    nanMain().assertCurrent();
    if (type != Transaction::infraRelayMACAddressInUse) throw WiFiError{PeerlinkError::invalidRequest};
    isDataAddressInUse_ = isInUse;
  }

  bool isDataAddressInUse_ = false;
};

}  // namespace peerlink
