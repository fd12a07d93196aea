#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

class NANDatapathTable;
struct NANOOBActionFrameReceivedEvent;

/// The out-of-band frames with which two daemons keep their view of their datapaths in step. A keep-alive lists the
/// established datapaths with its receiver. An SOS announces that the sender's chip was reset and has lost its keys.
///
/// A chip without keys cannot protect the SOS, so anybody could forge one. Each protected keep-alive therefore carries
/// a random UUID, and an SOS counts for secure datapaths only if it repeats that UUID.
class NANKeepAliveExchange {
 public:
  explicit NANKeepAliveExchange(NANDatapathTable& datapaths) : datapaths_{datapaths} {}
  NANKeepAliveExchange(const NANKeepAliveExchange&) = delete;

  /// Sends one keep-alive to each peer of an established datapath, unless the last ones went out too recently.
  void sendKeepAlivesIfDue();
  /// Sends them at once if a peer of a secure datapath has yet to learn the UUID, because no SOS could reach it before.
  void sendFirstKeepAlives();
  /// Sends one SOS to each peer of a secure datapath. The engine calls this before it tells the datapaths of the reset.
  void watchdogResetCompleted();
  void handle(const NANOOBActionFrameReceivedEvent& received);

 private:
  void sendKeepAlives();
  void receiveKeepAlive(const NANOOBActionFrameReceivedEvent& received);
  void receiveSOS(const NANOOBActionFrameReceivedEvent& received);

  NANDatapathTable& datapaths_;
  TimePoint lastSentKeepAlivesAt_ = platform::now();
};

}  // namespace peerlink
