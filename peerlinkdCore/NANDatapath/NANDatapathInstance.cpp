/*
 * Keeps the state that both sides of a datapath share, and carries out its resets, timeouts and
 * end. The subclasses change the state through enter() and make driver calls through attempt(),
 * which turns an error into a wait or an end. monitorDatapath() compares the age of the state with
 * its limit and passes most expiries to timedOut(). Both release() and datapathWasTerminated() go
 * through finish(), which enters ended before it tells the client, so a datapath ends only once.
 */
#include "peerlinkdCore/NANDatapath/NANDatapathInstance.h"

#include "PeerFabric/Driver/DriverEvent.h"
#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "PeerFabric/Errors/TransientError.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/NANDatapath/NANDatapathTable.h"
#include "peerlinkdCore/NANLink/NANLink.h"

namespace peerlink {

using NANDatapath::Phase;

NANDatapathInstance::NANDatapathInstance(NANDatapathTable& table, const Identity& identity)
    : table_{table},
      discoveryInterface_{table.discoveryInterface()},
      logger{loggerFor(identity.logCategory)},
      neighborEntry_{discoveryInterface_, identity.ndiKind},
      identity_{identity},
      state_{identity.firstState},
      interfaceGeneration_{discoveryInterface_.interfaceGeneration()},
      statisticsBaseline_{discoveryInterface_.driver()},
      linkStatus_{"link status", std::nullopt, [&driver = discoveryInterface_.driver()](const auto& wanted) {
                    // Nothing is sent to the driver until a status has been set. The callback
                    // refers to the driver, which must therefore outlive this datapath.
                    if (wanted) driver.setDatapathLinkStatus(wanted->status, wanted->datapath);
                  }} {}

bool NANDatapathInstance::isNegotiating() const {
  // The teardown counts as well, so enter() reports the negotiation as ended only when the
  // datapath has left that phase too.
  const auto phase = traitsOf(state_).phase;
  return phase == Phase::handshake || phase == Phase::teardown;
}

WiFiInterface& NANDatapathInstance::localDataInterface() const {
  return discoveryInterface_.secondaryInterfaces().ndi(identity_.ndiKind);
}

void NANDatapathInstance::enter(State next, int retryCount) {
  const bool wasNegotiating = isNegotiating();
  state_ = next;
  retryCount_ = retryCount;
  // Entering the current state again is meaningful: it restarts the time limit and drops the
  // scheduled work.
  lastUpdatedAt_ = now();
  stateTimer_ = {};
  // The table is told only after state_ has changed, so whatever it starts in response already
  // sees the new state.
  if (wasNegotiating && !isNegotiating()) table_.negotiationEnded();
  if (isEstablished()) linkStatus_.reapply();
}

void NANDatapathInstance::scheduleInThisState(TimeInterval delay, std::function<void()> work) {
  // There is one timer, so new work replaces what was scheduled before. The work is bound to a
  // weak reference and does not keep the datapath alive.
  stateTimer_ = {delay, nanMain(), weakly(weak_from_this(), [work = std::move(work)](auto&) { work(); })};
}

bool NANDatapathInstance::attempt(std::string_view failure, const std::function<void()>& operation) {
  try {
    discoveryInterface_.ensureEnabled();
    operation();
    return true;
  } catch (const WiFiError& error) {
    // Only a datapath that is not ending waits for another try. If the terminate call fails during
    // stop(), the datapath ends at once, even after a transient error, instead of returning to the
    // waiting state.
    if (isTransient(error) && !isEnding()) {
      enter(identity_.waitingState, retryCount_ + 1);
    } else {
      datapathWasTerminated(Reason::chipFailure, fmt::format("{}: {}", failure, error));
    }
    // By now the state has changed or the datapath has ended, so the caller must not enter a state
    // of its own.
    return false;
  }
}

// The end

void NANDatapathInstance::stop() {
  nanMain().assertCurrent();
  if (isEnding()) {
    return logger.logInfo("{} was already in process of termination, ignoring request to terminate", *this);
  }
  // If the driver does not hold the datapath, there is no termination event to wait for, so it
  // ends immediately.
  if (!table_.isHeldByDriver(identifier())) return datapathWasTerminated(Reason::userRequested, "user request");
  logger.log("{} will attempt to stop", *this);
  // The state comes first, so that attempt() sees an ending datapath if the driver call fails. A
  // termination event or the time limit then completes the end.
  enter(State::terminating);
  attempt("stopping failed", [this] { table_.terminateAtDriver(identifier()); });
}

void NANDatapathInstance::release(Reason reason) {
  if (state_ == State::ended) return;
  try {
    // Unlike stop(), this does not wait for the driver's event, and an error does not prevent the
    // end. The table is not told through terminated() either.
    if (table_.isHeldByDriver(identifier())) table_.terminateAtDriver(identifier());
  } catch (const WiFiError& error) {
    logger.logInfo("{} was not terminated at the driver because of error {}", *this, error);
  }
  finish(reason, "released");
  endInternetSharing();
}

void NANDatapathInstance::datapathWasTerminated(Reason reason, std::string_view reasonDescription) {
  if (state_ == State::ended) return;
  const auto self = shared_from_this();  // The engine is about to drop this datapath.
  finish(reason, reasonDescription);
  // The client has already been told by finish() at this point. The sharing is ended last, which
  // still needs the object that `self` keeps alive.
  table_.terminated(*this);
  endInternetSharing();
}

void NANDatapathInstance::finish(Reason reason, std::string_view reasonDescription) {
  logger.write(reason == Reason::userRequested ? platform::LogLevel::normal : platform::LogLevel::error,
               fmt::format("{} was terminated because {}", *this, reasonDescription));
  neighborEntry_.clear();
  statisticsBaseline_.stopObserving();
  enter(State::ended);
  tellTerminated(reason);
}

std::optional<NANPMK> NANDatapathInstance::key() const {
  return isSecure() ? std::optional{securityConfiguration()->key} : std::nullopt;
}

// Resets and supervision

/// An open datapath survives a reset of the chip, but not the loss of its interface.
void NANDatapathInstance::watchdogResetCompleted() {
  const auto generation = discoveryInterface_.interfaceGeneration();
  // The new generation is stored in the same step, so one loss of the interface is acted on only
  // once.
  const bool hasLostInterface = std::exchange(interfaceGeneration_, generation) != generation;
  if (state_ == State::terminating) {
    return datapathWasTerminated(Reason::userRequested, "watchdog reset during datapath termination");
  }
  // An initiator that has not started stays as it is, because only its start tells the client the local interface.
  if (state_ == State::initialized || state_ == State::ended) return;
  // A secure datapath has to be negotiated again even if its interface is still there. One without
  // security stays in its state, and only its link status is sent to the driver again.
  if (isSecure() || hasLostInterface) return enter(identity_.waitingState);
  linkStatus_.reapply();
}

void NANDatapathInstance::handleOutOfBandFrame(const NANGenericServiceProtocol& frame) {
  if (!frame.hasCustomFlag(NANCustomAttributes::Flag::watchdogResetTriggered)) {
    // An ordinary frame serves as a sign of life only when established. If it counted during the
    // handshake, a talkative peer could keep a stalled handshake from timing out.
    if (isEstablished()) lastUpdatedAt_ = now();
  } else if (state_ == identity_.waitingState) {
    datapathWasTerminated(Reason::timedOut, "peer watchdog reset while waiting to reestablish");
  } else if (!isEnding()) {
    // The waiting state is entered only if the terminate call succeeded, since attempt() has dealt
    // with a failure itself.
    if (attempt("terminate after peer watchdog failed", [this] { table_.terminateAtDriver(identifier()); })) {
      enter(identity_.waitingState);
    }
  }
}

void NANDatapathInstance::monitorDatapath() {
  const auto elapsed = now() - lastUpdatedAt_;
  if (elapsed <= traitsOf(state_).limit) return;
  if (state_ == State::terminating) {
    return datapathWasTerminated(Reason::userRequested, "timed out waiting for terminated event");
  }
  if (!isEstablished()) return timedOut(elapsed);
  const auto options = discoveryInterface_.components->preferences.enableUserspaceP2POptions.get();
  // Without this option an established datapath stays open, however long the peer is silent.
  if (!options.contains(PreferenceDefaults::UserspaceP2POption::keepAliveTermination)) return;
  logger.logError("{} will be terminated because no keep alive was received for {}", *this, elapsed);
  stop();
}

// The client's calls

auto NANDatapathInstance::statisticsReport(const WiFiAddress& peerDataAddress)
    -> std::pair<PeerlinkError, std::optional<StatisticsReport>> {
  nanMain().assertCurrent();
  try {
    auto report = statisticsBaseline_.report(peerDataAddress);
    addSharingStatus(report);  // The status is no running total, so it is added after the baseline is subtracted.
    return {PeerlinkError::success, std::move(report)};
  } catch (const WiFiError& error) {
    logger.logError("Unable to generate data session statistics for {} because {}", *this, error);
    return {clientErrorCode(error), std::nullopt};
  }
}

// The log lines that both sides write

void NANDatapathInstance::logUnexpected(const NANEvent& event) const {
  logger.logError("{} received an unexpected {}", *this, DriverEvent{event});
}

void NANDatapathInstance::logTransferStatus(const NANDataManagementFrameTransferCompleteEvent& report) const {
  const bool isSuccess = report.status == NANTransferCompleteStatus::success;
  logger.write(isSuccess ? platform::LogLevel::normal : platform::LogLevel::error,
               fmt::format("{} got a {} tx status for {} in {}", *this, report.status, report.frameType, state_));
}

void NANDatapathInstance::logIgnoredTermination(const NANDataTerminationEvent& end) const {
  logger.logInfo("{} got early termination ({}) when {}, ignoring", *this, end.reason, state_);
}

void NANDatapathInstance::logEarlyTermination(const NANDataTerminationEvent& end) const {
  // The count is the one before the retry, so this must be called before the retry raises it.
  logger.logError("{} got early termination ({}) when {} for retry #{}", *this, end.reason, state_, retryCount_);
}

}  // namespace peerlink
