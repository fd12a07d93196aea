#include "peerlinkdCore/NANLink/NANOutOfBoundActionFrameTransmitter.h"

#include "PeerFabric/Driver/NANEvents.h"
#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "PeerFabric/Errors/TransientError.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "peerlinkdCore/NANLink/NANDriverSettings.h"
#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/NANLink/NANPeerTable.h"

namespace peerlink {
namespace {

constexpr auto frameLogger = loggerFor(LogCategory::discoveryEngine);

constexpr int mostTransmissions = 4;
/// A new frame takes the place of a frame whose status has been missing for longer than this.
constexpr TimeInterval statusOverdueAfter = 4s;
/// The frames that wait go out when the status has been missing for this long.
constexpr TimeInterval statusLostAfter = 10s;
/// An SOS frame gets fresh attempts for this long after a reset, while the chip finds its cluster again.
constexpr TimeInterval sosRetryWindow = 10s;
constexpr TimeInterval sosRetryDelay = 2s;

bool isSOS(const NANActionFrame& frame) {
  return frame.serviceSpecificInfo.hasCustomFlag(NANCustomAttributes::Flag::watchdogResetTriggered);
}

void logExceededRetries(const WiFiAddress& peerAddress) {
  frameLogger.logError("Exceeded retries while transmitting out of band action frame to {}", peerAddress);
}

}  // namespace

void NANOutOfBoundActionFrameTransmitter::transmit(NANActionFrame actionFrame, const WiFiAddress& peerAddress) {
  nanMain().assertCurrent();
  if (discoveryInterface_.peers().find(peerAddress) == nullptr) {
    frameLogger.logError("Failed to transmit out of band action frame to {}, since the peer was not found",
                         peerAddress);
    throw WiFiError{PeerlinkError::invalidHandle};
  }
  InFlightActionFrame frame{.actionFrame = std::move(actionFrame), .peerAddress = peerAddress};
  const auto& inFlight = outOfBandActionFrameInFlight_;
  // With no frame in flight, the timer runs only while the driver is busy.
  const bool isSlotFree = inFlight ? now() - inFlight->transmissionStartedTime > statusOverdueAfter : !statusTimer_;
  if (isSlotFree && pendingOutOfBandActionFrames_.empty()) return send(std::move(frame));

  frameLogger.logInfo("Deferring transmission of out of band action frame to peer: {}", peerAddress);
  if (pendingOutOfBandActionFrames_.size() >= mostPending) pendingOutOfBandActionFrames_.pop_front();
  enqueue(std::move(frame));
  if (isSlotFree) transmitNextPending();
}

void NANOutOfBoundActionFrameTransmitter::send(InFlightActionFrame frame) {
  auto& link = discoveryInterface_;
  link.ensureEnabled();
  const auto clusterID = link.settings().clusterID.get();
  frameLogger.logInfo("Attempting to transmit out of band action frame to peer: {} on clusterID: {}", frame.peerAddress,
                      clusterID);
  ++frame.retries;
  frame.transmissionStartedTime = now();
  try {
    link.driver().transmitOutOfBandActionFrame(frame.actionFrame, link.macAddress.get(), frame.peerAddress, clusterID,
                                               transmissionBand(frame.peerAddress));
  } catch (const WiFiError& error) {
    if (!isTransient(error) || frame.retries >= mostTransmissions) throw;
    // A busy driver gets the frame later, because there is only one SOS for each reset.
    outOfBandActionFrameInFlight_.reset();
    enqueue(std::move(frame));
    statusTimer_ = {busyDriverRetryDelay, nanMain(), [this] { transmitNextPending(); }};
    return;
  }
  outOfBandActionFrameInFlight_ = std::move(frame);
  statusTimer_ = {statusLostAfter, nanMain(), [this] { transmitNextPending(); }};
}

void NANOutOfBoundActionFrameTransmitter::enqueue(InFlightActionFrame frame) {
  auto& pending = pendingOutOfBandActionFrames_;
  pending.insert(std::ranges::find_if(pending, isSOS, &InFlightActionFrame::actionFrame), std::move(frame));
}

void NANOutOfBoundActionFrameTransmitter::transmitNextPending() {
  outOfBandActionFrameInFlight_.reset();
  statusTimer_ = {};
  while (!statusTimer_ && !pendingOutOfBandActionFrames_.empty()) {
    const auto frame = std::move(pendingOutOfBandActionFrames_.back());
    pendingOutOfBandActionFrames_.pop_back();
    try {
      send(frame);
    } catch (const WiFiError& error) {
      frameLogger.logError("Failed to transmit out of band action frame to {} because {}", frame.peerAddress, error);
    }
  }
}

NANBitmap::Band NANOutOfBoundActionFrameTransmitter::transmissionBand(const WiFiAddress& peerAddress) const {
  using enum NANBitmap::BandFlag;
  const auto& link = discoveryInterface_;
  const auto* peer = link.peers().find(peerAddress);
  const auto peerBands =
      peer != nullptr && peer->deviceCapability ? peer->deviceCapability->supportedBands : NANBitmap::Band{};
  const bool mayUse5GHz = link.countryCode.get() != CountryCode::xz && link.supportsDataTransfer() &&
                          peerBands.contains(band5GHz) && peerBands.contains(band2_4GHz);
  return {mayUse5GHz ? band5GHz : band2_4GHz};
}

void NANOutOfBoundActionFrameTransmitter::handle(const NANOOBActionFrameTrasmitStatus& status) {
  using Result = NANOOBActionFrameTrasmitStatus::Result;
  if (!outOfBandActionFrameInFlight_) return;
  const auto frame = *outOfBandActionFrameInFlight_;
  if (status.result == Result::success) {
    frameLogger.log("Successfully transmitted out of band action frame to {}", frame.peerAddress);
    return transmitNextPending();
  }
  frameLogger.logError("Failed to transmit out of band action frame to {}: {} [{}]", frame.peerAddress, status.result,
                       status.reason);
  if (status.result == Result::noAcknowledgement || status.result == Result::expired) {
    if (frame.retries < mostTransmissions) {
      frameLogger.logInfo("Retry #{} transmission of out of band action frame to {}", frame.retries, frame.peerAddress);
      enqueue(frame);
    } else {
      giveUp(frame);
    }
  }
  transmitNextPending();
}

void NANOutOfBoundActionFrameTransmitter::giveUp(const InFlightActionFrame& frame) {
  if (!isSOS(frame.actionFrame) || discoveryInterface_.timeSinceLastWatchdogReset() >= sosRetryWindow) {
    return logExceededRetries(frame.peerAddress);
  }
  const auto tryAfresh = [this, frame] {
    sosRetryTimers_.erase(frame.peerAddress);
    try {
      transmit(frame.actionFrame, frame.peerAddress);
    } catch (const WiFiError&) {
      logExceededRetries(frame.peerAddress);
    }
  };
  sosRetryTimers_[frame.peerAddress] = {sosRetryDelay, nanMain(), tryAfresh};
}

void NANOutOfBoundActionFrameTransmitter::watchdogResetCompleted() {
  transmitNextPending();
  pendingOutOfBandActionFrames_.clear();
}

void NANOutOfBoundActionFrameTransmitter::reset() {
  outOfBandActionFrameInFlight_.reset();
  pendingOutOfBandActionFrames_.clear();
  statusTimer_ = {};
  sosRetryTimers_.clear();
}

}  // namespace peerlink
