/*
 * Carries a discovery service from its start to its end, and leaves the driver calls and the news
 * to the client to virtual methods of the derived class. `start` programs the driver and `stop`
 * asks it to cancel, while `terminatedByDriver` either programs the service again or ends it. Each
 * state change goes through `enter`, which also owns the one timer, so a timer never outlives the
 * state that armed it. An end passes through `finish`, which sets the state before it tells the
 * client and runs `endHandler`. Only `end` also reports to the engine, which then drops the
 * instance.
 */
#include "peerlinkdCore/NANDiscovery/NANDiscoveryInstance.h"

#include "PeerFabric/Errors/TransientError.h"
#include "PeerFabric/NAN/NANTimeouts.h"
#include "PeerFabric/Pairing/LongTermPairingKeys.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANDiscovery/NANServiceRequests.h"

namespace peerlink {

using hopkit::WiFiAwareTerminationReason;

NANDiscoveryInstance::NANDiscoveryInstance(NANDiscoveryEngine& engine, LogCategory category, std::string description,
                                           std::uint8_t instanceID)
    : engine_{engine},
      discoveryInterface_{engine.discoveryInterface()},
      logger{loggerFor(category)},
      description_{std::move(description)},
      instanceID_{instanceID} {
  logger.logInfo("Created {}", description_);
}

NANDiscoveryInstance::~NANDiscoveryInstance() { logger.logInfo("Destroyed {}", description_); }

LongTermPairingKeys NANDiscoveryInstance::loadPairingKeys(const NANServiceName& service) const {
  // A missing identity is created by this call, so an empty result means that the store has failed
  // and not that the service is new.
  auto keys = discoveryInterface_.components->longTermKeyStore.keys(service, /*createIfMissing=*/true);
  if (!keys) throw WiFiError{PeerlinkError::invalidSecurityParameters};
  return *std::move(keys);
}

// Clearing the timer first cancels whatever the previous state was waiting for. Only `restoring`
// and `stopping` arm a new one: the former asks the driver again, the latter ends the instance if
// no terminate event arrives in time. Both timers hold the instance weakly, so they do not keep it
// alive.
void NANDiscoveryInstance::enter(State next) {
  state_ = next;
  stateTimer_ = {};
  if (next == State::restoring) {
    stateTimer_ = {busyDriverRetryDelay, nanMain(),
                   weakly(weak_from_this(), &NANDiscoveryInstance::watchdogResetCompleted)};
  }
  if (next != State::stopping) return;
  const auto giveUp = [](NANDiscoveryInstance& self) {
    self.logger.logError("{} timed out while waiting for terminate event", self.description_);
    self.end(WiFiAwareTerminationReason::userRequested);
  };
  stateTimer_ = {terminationTimeout, nanMain(), weakly(weak_from_this(), giveUp)};
}

void NANDiscoveryInstance::start() {
  if (isActive()) return;
  try {
    prepare();
    discoveryInterface_.ensureEnabled();
    program();
  } catch (const WiFiError& error) {
    // Just one failure counts as a start: NAN is enabled but reported as unavailable. The instance
    // then becomes active although the driver has not taken it, and `watchdogResetCompleted` can
    // program it later because it asks for an active state. Any other error reaches the caller
    // with the state unchanged.
    if (!error.is(PeerlinkError::unavailable) || discoveryInterface_.state() != NANState::enabled) throw;
    logger.logError("{} faking start until NAN becomes available", description_);
  }
  enter(State::active);
  logger.log("{} was started", description_);
  didStart();
}

void NANDiscoveryInstance::stop() {
  nanMain().assertCurrent();
  if (!isActive()) return;
  logger.log("{} will attempt to stop", description_);
  // Dependents go first, while the service is still active. `requestCancellation` leaves that
  // state at once.
  endDependents();
  requestCancellation();
}

/// A service that a busy driver has refused to cancel stays on the air, so it keeps its identifier and tries again for
/// as long as it takes. The same holds while the interface is missing, because a radio that has only hung comes back
/// with all its services. Its client does not wait for that.
void NANDiscoveryInstance::requestCancellation() {
  // This arms the termination timeout before the driver is called. If the call succeeds, the
  // instance stays in `stopping` until the driver confirms the end or the timeout fires.
  enter(State::stopping);
  try {
    cancelAtDriver();
  } catch (const WiFiError& error) {
    logger.logError("{} was unable to stop because of error {}", description_, error);
    // Errors that are neither transient nor due to a missing interface will not pass with time, so
    // the instance ends here instead of trying again.
    if (!isTransient(error) && !isInterfaceMissing(error)) return end(WiFiAwareTerminationReason::userRequested);
    // The retry timer takes the place of the termination timeout, which would otherwise end the
    // instance and give up its identifier while the driver may still run the service. Each retry
    // enters `stopping` anew and so gets a fresh timeout.
    stateTimer_ = {busyDriverRetryDelay, nanMain(),
                   weakly(weak_from_this(), &NANDiscoveryInstance::requestCancellation)};
    // The client hears of the end now, though the state stays `stopping`. Later retries come
    // through here again, so `didEnd` has to tolerate repeated calls.
    didEnd(WiFiAwareTerminationReason::userRequested);
  }
}

// Unlike `end`, this neither ends dependents nor reports to the engine, and it does not wait for a
// terminate event. A failed cancellation is only logged, and the instance is finished all the
// same.
void NANDiscoveryInstance::release(WiFiAwareTerminationReason reason) {
  try {
    if (isActive()) cancelAtDriver();
  } catch (const WiFiError& error) {
    logger.logInfo("{} was not cancelled because of error {}", description_, error);
  }
  finish(reason);
}

/// A busy driver is asked until it takes the service. The service never ends for that, because the driver may still
/// hold it: the news of a reset can come late.
void NANDiscoveryInstance::watchdogResetCompleted() {
  // The retry timer of `restoring` leads here too. An instance that was stopped in the meantime
  // must not be programmed again.
  if (!isActive() || !discoveryInterface_.isUsable()) return;
  try {
    program();
    enter(State::active);
  } catch (const WiFiError& error) {
    logger.logError("Failed to restore {} after watchdog reset because {}", description_, error);
    // Entering `restoring` again arms the next retry. The instance still counts as active
    // meanwhile, so it can be stopped as usual.
    if (isTransient(error)) return enter(State::restoring);
    enter(State::stopping);  // This rules out a restart.
    terminatedByDriver(WiFiAwareTerminationReason::chipFailure);
  }
}

void NANDiscoveryInstance::terminatedByDriver(WiFiAwareTerminationReason reason) {
  // An instance in `stopping` is not active, so the event that confirms a cancellation skips the
  // restart and goes straight to `end`.
  if (isActive() && restart(reason)) return;
  logger.log("{} was terminated with reason {}", description_, reason);
  end(reason);
}

bool NANDiscoveryInstance::restart(WiFiAwareTerminationReason reason) {
  // One attempt is allowed per interval. A second termination that comes within
  // `instanceRetryInterval` of the last attempt, or exactly at its limit, is final, which keeps a
  // service that the driver keeps ending from looping.
  if (lastRetriedAt_ && now() - *lastRetriedAt_ <= instanceRetryInterval) return false;
  logger.logError("{} got an early termination with reason: {}. Retrying", description_, reason);
  // The time is taken before the attempt, so an attempt that fails counts as well.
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
  const auto self = shared_from_this();  // The engine is about to drop this instance.
  // The order matters: dependents end first, then the client is told, and the engine drops the
  // instance last, when nothing more is to be done with it.
  endDependents();
  finish(reason);
  engine_.terminated(*this);
}

void NANDiscoveryInstance::finish(WiFiAwareTerminationReason reason) {
  // The state changes before the callbacks run, so code that they call already finds the instance
  // inactive and its timer gone.
  enter(State::ended);
  didEnd(reason);
  // The exchange empties the member before the call, so the handler cannot run a second time, even
  // if it leads back here.
  if (const auto handler = std::exchange(endHandler, {})) handler();
}

PeerlinkError NANDiscoveryInstance::sendClientMessage(const ByteString& message, const hopkit::WiFiMACAddress& peer,
                                                      std::uint8_t peerInstanceID) {
  nanMain().assertCurrent();
  // An instance in `restoring` passes this check. Its message then waits in the transmitter's
  // queue.
  if (!isActive()) return PeerlinkError::invalidHandle;
  const NANGenericServiceProtocol followUp{.blob = message};
  // The peer's daemon does not deliver an empty message.
  if (message.empty() || !fitsIntoOneRequest(followUp, discoveryInterface_, /*isSealed=*/false)) {
    logger.logError("{} cannot send a message of {} bytes", description_, message.size());
    return PeerlinkError::invalidRequest;
  }
  const auto information =
      NANServiceInfo::fromGenericServiceProtocol(followUp, NANGenericServiceProtocol::AttributeFilter::all);
  // Success means only that the message was queued. Whether it reaches the peer is not reported to
  // the caller, and a full queue gives `insufficientResources`.
  const bool isTaken =
      engine_.followUpTransmitter().enqueue(information, {peerInstanceID, WiFiAddress::fromMacAddress(peer)},
                                            instanceID_, NANFollowUpTransmitter::Author::client);
  return isTaken ? PeerlinkError::success : PeerlinkError::insufficientResources;
}

void NANDiscoveryInstance::sendFollowUp(const NANGenericServiceProtocol& message,
                                        NANGenericServiceProtocol::AttributeFilter filter,
                                        const NANPeerServiceIdentifier& peer) {
  // The result is ignored: when the queue is full, the follow-up is dropped and the transmitter
  // logs it.
  engine_.followUpTransmitter().enqueue(NANServiceInfo::fromGenericServiceProtocol(message, filter), peer, instanceID_,
                                        NANFollowUpTransmitter::Author::daemon);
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
