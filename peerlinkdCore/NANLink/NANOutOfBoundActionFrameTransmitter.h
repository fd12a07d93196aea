#pragma once

#include <deque>
#include <map>

#include "PeerFabric/NANFrames/NANActionFrame.h"
#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

class NANLink;
struct NANOOBActionFrameTrasmitStatus;

/// Sends NAN action frames (NAF) out of band (OOB): straight to one peer, outside the discovery windows and outside any
/// datapath. The driver holds one frame at a time. Of the frames that wait the newest goes first, but none overtakes an
/// SOS, which names the peer's last keep-alive. The outcome of a frame shows only in the log.
class NANOutOfBoundActionFrameTransmitter {
 public:
  /// The oldest frame is dropped when more than this many wait.
  static constexpr std::size_t mostPending = 256;

  explicit NANOutOfBoundActionFrameTransmitter(NANLink& link) : discoveryInterface_{link} {}
  NANOutOfBoundActionFrameTransmitter(const NANOutOfBoundActionFrameTransmitter&) = delete;

  /// Hands the frame to the driver or queues it, as for a busy driver. Throws `WiFiError` for an unknown peer, and when
  /// a frame that need not wait is refused for another reason.
  void transmit(NANActionFrame actionFrame, const WiFiAddress& peerAddress);

  /// The status counts for the frame in flight, whatever its token.
  void handle(const NANOOBActionFrameTrasmitStatus& status);
  /// Sends the newest frame that waits, and drops all others.
  void watchdogResetCompleted();
  /// Drops all frames. The link calls this when NAN is switched off.
  void reset();

  bool hasWaitingFrames() const { return !pendingOutOfBandActionFrames_.empty(); }
  std::size_t timerCount() const { return std::size_t{static_cast<bool>(statusTimer_)} + sosRetryTimers_.size(); }

 private:
  struct InFlightActionFrame {
    NANActionFrame actionFrame;
    WiFiAddress peerAddress;
    int retries = 0;  ///< This counts the transmissions, the first one included.
    TimePoint transmissionStartedTime;
  };

  /// A frame for which the driver is busy waits. Throws `WiFiError`, and then leaves the slot as it was.
  void send(InFlightActionFrame frame);
  /// The frame, which may be a repeated one, is the next to go unless an SOS waits.
  void enqueue(InFlightActionFrame frame);
  /// Gives up the frame in flight, and sends the newest waiting frame that the driver takes.
  void transmitNextPending();
  void giveUp(const InFlightActionFrame& frame);
  NANBitmap::Band transmissionBand(const WiFiAddress& peerAddress) const;

  NANLink& discoveryInterface_;
  std::optional<InFlightActionFrame> outOfBandActionFrameInFlight_;
  std::deque<InFlightActionFrame> pendingOutOfBandActionFrames_;
  P2PTimer statusTimer_;  // It runs while a frame is in flight or the driver is busy.
  std::map<WiFiAddress, P2PTimer> sosRetryTimers_;
};

}  // namespace peerlink
