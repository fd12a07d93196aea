#pragma once

#include <set>

#include "frameworks/hopkit/PeerlinkSPITransactionType.h"
#include "peerlinkdCore/FennelLink/HoldRequests.h"

namespace peerlink {

class FennelWiFiDriver;

/// The transactions and the suspension that clients hold on the Fennel link. Each change throws what the driver throws.
/// A release fails while the interface is gone, so the re-created interface gets no hold back whose release has failed.
class FennelActivities {
 public:
  using Transaction = hopkit::PeerlinkSPITransactionType;

  explicit FennelActivities(FennelWiFiDriver& driver) : driver_{driver} {}

  void begin(Transaction transaction);
  void end(Transaction transaction);
  bool isMACAddressInUse() const { return activeTransactions_.contains(Transaction::fennelMACAddressInUse); }

  void suspend();
  void resume();
  bool isSuspended() const { return suspension_ != Suspension::none; }

  /// Ends what a killed daemon may have left in the driver and the driver does not drop by itself. A failure is logged.
  void endAbandonedActivities();
  /// Tells a re-created interface what is held. Failures are logged.
  void restore();

 private:
  enum class Suspension {
    none,
    held,
    unwanted,  ///< No client holds it any more, but the driver has refused to resume.
  };

  void sendToDriver(Transaction transaction, HoldChange change);

  FennelWiFiDriver& driver_;
  std::set<Transaction> activeTransactions_;
  Suspension suspension_ = Suspension::none;
  HoldRequests requests_;
};

}  // namespace peerlink
