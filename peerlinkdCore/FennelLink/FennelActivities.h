#pragma once

#include <set>

#include "frameworks/hopkit/PeerlinkSPITransactionType.h"

namespace peerlink {

class FennelWiFiDriver;

/// The transactions and the suspension that clients hold on the Fennel link, as the driver has accepted them. Each
/// change throws what the driver throws, and then nothing has changed. A release succeeds while the interface is gone.
class FennelActivities {
 public:
  using Transaction = hopkit::PeerlinkSPITransactionType;

  explicit FennelActivities(FennelWiFiDriver& driver) : driver_{driver} {}

  void begin(Transaction transaction);
  void end(Transaction transaction);
  bool isMACAddressInUse() const { return activeTransactions_.contains(Transaction::fennelMACAddressInUse); }

  void suspend();
  void resume();
  bool isSuspended() const { return isSuspended_; }

  /// Ends what a killed daemon may have left in the driver and the driver does not drop by itself. A failure is logged.
  void endAbandonedActivities();
  /// Tells a re-created interface what is held. Failures are logged.
  void restore();

 private:
  void sendToDriver(Transaction transaction, bool isActive);

  FennelWiFiDriver& driver_;
  std::set<Transaction> activeTransactions_;
  bool isSuspended_ = false;
};

}  // namespace peerlink
