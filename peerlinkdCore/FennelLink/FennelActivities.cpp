#include "peerlinkdCore/FennelLink/FennelActivities.h"

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {

void FennelActivities::begin(Transaction transaction) {
  sendToDriver(transaction, true);
  activeTransactions_.insert(transaction);
}

void FennelActivities::end(Transaction transaction) {
  sendToDriver(transaction, false);
  activeTransactions_.erase(transaction);
}

void FennelActivities::sendToDriver(Transaction transaction, bool isActive) {
  switch (transaction) {
    case Transaction::infraRelayMACAddressInUse:
      throw WiFiError{PeerlinkError::invalidRequest};
    case Transaction::fennelMACAddressInUse:
      return;  // It only stops the daemon from rotating the address.
    case Transaction::vidcastSoloMode:
      return driver_.setSocialTimeSlotsEnabled(isActive);
    default:
      return driver_.registerPeerTraffic({.service = hopkit::services::tarnPolicy, .transaction = transaction},
                                         isActive);
  }
}

void FennelActivities::suspend() {
  if (!isSuspended_) driver_.setOperatingMode(FennelWiFiDriver::suspendedMode);
  isSuspended_ = true;
}

void FennelActivities::resume() {
  if (isSuspended_) driver_.setOperatingMode(FennelWiFiDriver::normalMode);
  isSuspended_ = false;
}

void FennelActivities::endAbandonedSuspension() {
  try {
    driver_.setOperatingMode(FennelWiFiDriver::normalMode);
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to initially resume Fennel because: {}", error);
  }
}

void FennelActivities::restore() {
  try {
    if (isSuspended_) driver_.setOperatingMode(FennelWiFiDriver::suspendedMode);
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to suspend Fennel after interface recovery: {}", error);
  }
  for (const auto transaction : activeTransactions_) {
    try {
      sendToDriver(transaction, true);
    } catch (const WiFiError& error) {
      interfaceLogger.logError("Failed to recover transaction {}: {}", description(transaction), error);
    }
  }
}

}  // namespace peerlink
