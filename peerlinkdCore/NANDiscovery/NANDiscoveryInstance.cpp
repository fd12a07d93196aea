#include "peerlinkdCore/NANDiscovery/NANDiscoveryInstance.h"

#include "PeerFabric/NAN/NANTimeouts.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "platform/drvbus/NANRequestRecords.h"

namespace peerlink {

using hopkit::WiFiAwareTerminationReason;

/// Counted, since the encoder leaves out a value that is too long for an attribute.
bool fitsIntoOneRequest(const NANGenericServiceProtocol& info) {
  constexpr std::size_t envelopeSize = 4;
  constexpr std::size_t attributeHeaderSize = 3;
  const auto sizeOf = [](const auto& value) { return value ? attributeHeaderSize + value->size() : 0; };
  return envelopeSize + sizeOf(info.instanceName) + sizeOf(info.textInfo) + sizeOf(info.blob) <=
         sizeof(platform::drvbus::morvane80211_nan_service_info::info);
}

NANDiscoveryInstance::~NANDiscoveryInstance() { logger.logInfo("Destroyed {}", description_); }

void NANDiscoveryInstance::loadPairingKeys(const NANServiceName& service) {
  longTermPairingKeys_ = discoveryInterface_.components->longTermKeyStore->keys(service, true);
  if (!longTermPairingKeys_) throw WiFiError{PeerlinkError::invalidSecurityParameters};
}

void NANDiscoveryInstance::start() {
  if (isActive_) return;
  try {
    prepare();
    discoveryInterface_.ensureEnabled();
    program();
  } catch (const WiFiError& error) {
    if (!error.is(PeerlinkError::unavailable) || discoveryInterface_.state() != NANState::enabled) throw;
    logger.logError("{} faking start until NAN becomes available", description_);
  }
  isActive_ = true;
  logger.log("{} was started", description_);
  didStart();
}

void NANDiscoveryInstance::stop() {
  nanMain().assertCurrent();
  if (!std::exchange(isActive_, false)) return;
  logger.log("{} will attempt to stop", description_);
  try {
    discoveryInterface_.ensureEnabled();
    cancelAtDriver();
  } catch (const WiFiError& error) {
    logger.logError("{} was unable to stop because of error {}", description_, error);
    return end(WiFiAwareTerminationReason::userRequested);
  }
  const auto giveUp = [](NANDiscoveryInstance& self) {
    self.logger.logError("{} timed out while waiting for terminate event", self.description_);
    self.end(WiFiAwareTerminationReason::userRequested);
  };
  waitingForTerminationTimer_ = {terminationTimeout, nanMain(), weakly(weak_from_this(), giveUp)};
}

void NANDiscoveryInstance::release(WiFiAwareTerminationReason reason) {
  try {
    if (isActive_) cancelAtDriver();
  } catch (const WiFiError& error) {
    logger.logInfo("{} was not cancelled because of error {}", description_, error);
  }
  finish(reason);
}

void NANDiscoveryInstance::handle(const DriverEvent& event) {
  if (event == WatchdogResetStatus::complete) return restoreAfterWatchdogReset();
  if (const auto* ended = event.as<NANPublishTerminatedEvent>()) return terminatedByDriver(ended->reason);
  if (const auto* ended = event.as<NANSubscribeTerminatedEvent>()) return terminatedByDriver(ended->reason);
  if (!handleServiceEvent(event)) logger.logError("{} received an unexpected {}", description_, event);
}

void NANDiscoveryInstance::restoreAfterWatchdogReset() {
  if (!isActive_) return;
  try {
    discoveryInterface_.ensureEnabled();
    program();
  } catch (const WiFiError& error) {
    logger.logError("Failed to restore {} after watchdog reset because {}", description_, error);
    isActive_ = false;
    terminatedByDriver(WiFiAwareTerminationReason::chipFailure);
  }
}

void NANDiscoveryInstance::terminatedByDriver(WiFiAwareTerminationReason reason) {
  if (isActive_ && restart(reason)) return;
  logger.log("{} was terminated with reason {}", description_, reason);
  end(reason);
}

bool NANDiscoveryInstance::restart(WiFiAwareTerminationReason reason) {
  if (lastRetriedAt_ && now() - *lastRetriedAt_ <= instanceRetryInterval) return false;
  logger.logError("{} got an early termination with reason: {}. Retrying", description_, reason);
  lastRetriedAt_ = now();
  try {
    discoveryInterface_.ensureEnabled();
    program();
    return true;
  } catch (const WiFiError& error) {
    logger.logError("Failed to restart {} because {}", description_, error);
    return false;
  }
}

void NANDiscoveryInstance::end(WiFiAwareTerminationReason reason) {
  const auto self = shared_from_this();  // the engine is about to drop it
  finish(reason);
  discoveryInterface_.discoveryEngine().terminated(*this);
}

void NANDiscoveryInstance::finish(WiFiAwareTerminationReason reason) {
  isActive_ = false;
  waitingForTerminationTimer_ = {};
  didEnd(reason);
}

PeerlinkError NANDiscoveryInstance::sendClientMessage(const ByteString& message, const hopkit::WiFiMACAddress& peer,
                                                      std::uint8_t peerInstanceID) {
  nanMain().assertCurrent();
  if (!isActive_) return PeerlinkError::invalidHandle;
  const NANGenericServiceProtocol followUp{.blob = message};
  if (!fitsIntoOneRequest(followUp)) {
    logger.logError("{} cannot send a message of {} bytes", description_, message.size());
    return PeerlinkError::invalidRequest;
  }
  const bool isTaken = sendFollowUp(followUp, NANGenericServiceProtocol::AttributeFilter::all,
                                    {peerInstanceID, WiFiAddress::fromMacAddress(peer)});
  return isTaken ? PeerlinkError::success : PeerlinkError::insufficientResources;
}

bool NANDiscoveryInstance::sendFollowUp(const NANGenericServiceProtocol& message,
                                        NANGenericServiceProtocol::AttributeFilter filter,
                                        const NANPeerServiceIdentifier& peer) {
  auto& transmitter = discoveryInterface_.discoveryEngine().followUpTransmitter();
  return transmitter.enqueue(NANServiceInfo::fromGenericServiceProtocol(message, filter), peer, instanceID_);
}

std::optional<NANGenericServiceProtocol> NANDiscoveryInstance::readFollowUp(
    const NANFollowUpReceivedEvent& followUp) const {
  const NANPeerServiceIdentifier sender{followUp.peerInstanceID, followUp.peerAddress};
  auto message = followUp.genericServiceProtocol();
  if (message) {
    logger.log("Received a follow up message from {}", sender);
  } else {
    logger.logError("Failed to parse the follow up received from {}", sender);
  }
  return message;
}

}  // namespace peerlink
