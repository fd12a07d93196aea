#include "peerlinkdCore/FennelLink/FennelActivities.h"

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {

void FennelActivities::begin(Transaction transaction) {
  sendToDriver(transaction, HoldChange::take);
  activeTransactions_.insert(transaction);
}

void FennelActivities::end(Transaction transaction) {
  activeTransactions_.erase(transaction);
  sendToDriver(transaction, HoldChange::withdraw);
}

void FennelActivities::sendToDriver(Transaction transaction, HoldChange change) {
  const bool isActive = change != HoldChange::withdraw;
  const auto send = [&](const std::function<void()>& request) {
    requests_.send(std::string{description(transaction)}, change, request);
  };
  switch (transaction) {
    case Transaction::infraRelayMACAddressInUse:
      throw WiFiError{PeerlinkError::invalidRequest};
    case Transaction::fennelMACAddressInUse:
      return;  // This transaction only keeps the daemon from rotating the address, so the driver is not told.
    case Transaction::vidcastSoloMode:
      return send([=, this] { driver_.setSocialTimeSlotsEnabled(isActive); });
    default:
      return send([=, this] {
        driver_.registerPeerTraffic({.service = hopkit::services::tarnPolicy, .transaction = transaction}, isActive);
      });
  }
}

void FennelActivities::suspend() {
  if (suspension_ != Suspension::held) sendSuspension(HoldChange::take);
  suspension_ = Suspension::held;
}

void FennelActivities::resume() {
  if (suspension_ == Suspension::none) return;
  suspension_ = Suspension::unwanted;
  sendSuspension(HoldChange::withdraw);
}

void FennelActivities::sendSuspension(HoldChange change) {
  requests_.send("suspension", change, [=, this] {
    if (change != HoldChange::withdraw) return driver_.setOperatingMode(FennelWiFiDriver::suspendedMode);
    driver_.setOperatingMode(FennelWiFiDriver::normalMode);
    suspension_ = Suspension::none;
    resumed_();
  });
}

void FennelActivities::endAbandonedActivities() {
  const auto attempt = [](const auto& withdraw) {
    try {
      withdraw();
    } catch (const WiFiError& error) {
      interfaceLogger.logError("Failed to end a Fennel activity of an earlier daemon because: {}", error);
    }
  };
  attempt([this] { sendSuspension(HoldChange::withdraw); });
  attempt([this] { sendToDriver(Transaction::vidcastSoloMode, HoldChange::withdraw); });
}

void FennelActivities::restore() {
  if (suspension_ == Suspension::unwanted) suspension_ = Suspension::none;
  try {
    if (isSuspended()) sendSuspension(HoldChange::restore);
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to suspend Fennel after interface recovery: {}", error);
  }
  for (const auto transaction : activeTransactions_) {
    try {
      sendToDriver(transaction, HoldChange::restore);
    } catch (const WiFiError& error) {
      interfaceLogger.logError("Failed to recover transaction {}: {}", description(transaction), error);
    }
  }
}

}  // namespace peerlink
