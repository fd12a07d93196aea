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

  /// `resumed` is called whenever the driver has ended a suspension, which may be long after the client's request.
  FennelActivities(FennelWiFiDriver& driver, std::function<void()> resumed)
      : driver_{driver}, resumed_{std::move(resumed)} {}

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
  void sendSuspension(HoldChange change);

  FennelWiFiDriver& driver_;
  const std::function<void()> resumed_;
  std::set<Transaction> activeTransactions_;
  Suspension suspension_ = Suspension::none;
  HoldRequests requests_;
};

}  // namespace peerlink
