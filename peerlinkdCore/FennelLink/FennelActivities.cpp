/*
 * Turns the activities of clients into holds that the driver is told about. A transaction ends up
 * as a flag, as a mode or as a traffic registration, and the last two go through `DriverHeld`
 * tables, which call the driver by way of the functions given to them here. A failed change is
 * thrown to the caller, whereas a failure during recovery has no caller and is logged.
 */
#include "peerlinkdCore/FennelLink/FennelActivities.h"

#include "PeerFabric/Driver/FennelWiFiDriver.h"

namespace peerlink {

FennelActivities::FennelActivities(FennelWiFiDriver& driver, std::function<void()> resumed)
    : modes_{[&driver, resumed = std::move(resumed)](Mode mode, std::monostate, bool isOn) {
               if (mode == Mode::vidcastSolo) return driver.setSocialTimeSlotsEnabled(isOn);
               driver.setOperatingMode(isOn ? FennelWiFiDriver::suspendedMode : FennelWiFiDriver::normalMode);
               // This is reached only if the driver has taken the normal mode, since a refusal
               // throws one line earlier. The solo mode has returned before.
               if (!isOn) resumed();
             },
             [](Mode mode, std::monostate, const WiFiError& error) {
               if (mode == Mode::suspended) {
                 interfaceLogger.logError("Failed to suspend Fennel after interface recovery: {}", error);
               } else {
                 interfaceLogger.logError("Failed to recover transaction {}: {}",
                                          description(Transaction::vidcastSoloMode), error);
               }
             }},
      traffic_{[&driver](const FennelPeerTraffic::Record&, const FennelPeerTraffic& traffic, bool isActive) {
                 driver.registerPeerTraffic(traffic, isActive);
               },
               [](const FennelPeerTraffic::Record&, const std::string& holder, const WiFiError& error) {
                 interfaceLogger.logError("Failed to recover {}: {}", holder, error);
               }} {}

void FennelActivities::change(Transaction transaction, bool isActive) {
  switch (transaction) {
    case Transaction::fennelMACAddressInUse:
      isMACAddressInUse_ = isActive;  // This only keeps the daemon from rotating the address.
      return;
    case Transaction::vidcastSoloMode:
      return isActive ? modes_.take(Mode::vidcastSolo) : modes_.release(Mode::vidcastSolo);
    default:
      // The holder's name keeps apart transactions that share one record, so that ending one does
      // not end the other's hold.
      const auto holder = "transaction " + description(transaction);
      const FennelPeerTraffic traffic{.service = hopkit::services::tarnPolicy, .transaction = transaction};
      return isActive ? registerTraffic(holder, traffic) : withdrawTraffic(holder, traffic);
  }
}

void FennelActivities::registerTraffic(const std::string& holder, const FennelPeerTraffic& traffic) {
  traffic_.take(traffic.record(), holder, traffic);
}

void FennelActivities::withdrawTraffic(const std::string& holder, const FennelPeerTraffic& traffic) {
  traffic_.release(traffic.record(), holder, traffic);
}

void FennelActivities::endAbandonedActivities() {
  for (const auto mode : {Mode::suspended, Mode::vidcastSolo}) {
    // The `try` is inside the loop so that a failure with one mode does not keep the other from
    // being ended.
    try {
      modes_.release(mode);
    } catch (const WiFiError& error) {
      interfaceLogger.logError("Failed to end a Fennel activity of an earlier daemon because: {}", error);
    }
  }
}

void FennelActivities::restore() {
  modes_.restore();
  traffic_.restore();
}

}  // namespace peerlink
