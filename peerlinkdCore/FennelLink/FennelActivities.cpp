#include "peerlinkdCore/FennelLink/FennelActivities.h"

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "platform/errors/ErrorNumber.h"

namespace peerlink {
namespace {

/// An interface that is gone has forgotten the hold, so the release has succeeded. If it failed, the re-created
/// interface would get back a hold that no client has.
void giveBack(std::invocable auto release) {
  try {
    release();
  } catch (const WiFiError& error) {
    const bool isInterfaceGone =
        error.is(PeerlinkError::invalidRequest) || error.is(Morvane80211Status{platform::errors::deviceNotConfigured});
    if (!isInterfaceGone) throw;
  }
}

void requireFennelTransaction(FennelActivities::Transaction transaction) {
  if (transaction == FennelActivities::Transaction::infraRelayMACAddressInUse) {
    throw WiFiError{PeerlinkError::invalidRequest};
  }
}

}  // namespace

void FennelActivities::begin(Transaction transaction) {
  requireFennelTransaction(transaction);
  sendToDriver(transaction, true);
  activeTransactions_.insert(transaction);
}

void FennelActivities::end(Transaction transaction) {
  requireFennelTransaction(transaction);
  giveBack([&] { sendToDriver(transaction, false); });
  activeTransactions_.erase(transaction);
}

void FennelActivities::sendToDriver(Transaction transaction, bool isActive) {
  switch (transaction) {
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
  if (isSuspended_) giveBack([&] { driver_.setOperatingMode(FennelWiFiDriver::normalMode); });
  isSuspended_ = false;
}

void FennelActivities::endAbandonedActivities() {
  try {
    driver_.setOperatingMode(FennelWiFiDriver::normalMode);
    sendToDriver(Transaction::vidcastSoloMode, false);
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to end the Fennel activities of an earlier daemon because: {}", error);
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
