#pragma once

#include "PeerFabric/Driver/FennelPeerTraffic.h"
#include "PeerFabric/WiFiInterface/DriverHeld.h"

namespace peerlink {

class FennelWiFiDriver;

/// What clients make the driver hold on the Fennel link besides services: transactions, traffic registrations and the
/// suspension. Each change throws what the driver throws. A hold that has been given up while the interface was gone
/// does not come back with it.
class FennelActivities {
 public:
  using Transaction = hopkit::PeerlinkSPITransactionType;

  /// `resumed` is called whenever the driver has ended a suspension, which may be long after the client's request.
  FennelActivities(FennelWiFiDriver& driver, std::function<void()> resumed);

  void begin(Transaction transaction) { change(transaction, /*isActive=*/true); }
  void end(Transaction transaction) { change(transaction, /*isActive=*/false); }
  bool isMACAddressInUse() const { return isMACAddressInUse_; }

  /// `holder` is for whom the traffic is registered, as the log names it. The driver tells the peer each time.
  void registerTraffic(const std::string& holder, const FennelPeerTraffic& traffic);
  void withdrawTraffic(const std::string& holder, const FennelPeerTraffic& traffic);

  void suspend() { modes_.take(Mode::suspended); }
  void resume() { modes_.release(Mode::suspended); }
  bool isSuspended() const { return modes_.state(Mode::suspended) != HoldState::absent; }

  /// Ends what a killed daemon may have left in the driver and the driver does not drop by itself. A failure is logged.
  void endAbandonedActivities();
  /// Tells a re-created interface what is held. Failures are logged.
  void restore();

 private:
  enum class Mode { suspended, vidcastSolo };

  void change(Transaction transaction, bool isActive);

  DriverHeld<Mode> modes_;
  DriverHeld<FennelPeerTraffic::Record, std::string, FennelPeerTraffic> traffic_;
  bool isMACAddressInUse_ = false;
};

}  // namespace peerlink
