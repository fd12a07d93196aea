#pragma once

#include <map>

#include "PeerFabric/Addresses/NANPeerServiceIdentifier.h"
#include "PeerFabric/Driver/DriverEvent.h"
#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

class NANInterface;

/// Feeds the follow-ups of all publishes and subscribes to the driver, a few at a time, and repeats those that fail
/// until they expire. Between one service of ours and one of a peer, one may be in transit and one may wait. It tells
/// nobody but the log how they fared.
class NANFollowUpTransmitter {
 public:
  /// Peers can make us answer, so the queue has an end.
  static constexpr std::size_t mostQueued = 1024;
  /// So many of each service may wait beyond that end, or one that fills the queue would silence all.
  static constexpr std::ptrdiff_t leastQueuedPerService = 8;

  explicit NANFollowUpTransmitter(NANInterface& interface);
  NANFollowUpTransmitter(const NANFollowUpTransmitter&) = delete;

  /// Replaces the one that waits between the same two services. False when the queue is full.
  bool enqueue(NANServiceInfo information, const NANPeerServiceIdentifier& peer, std::uint8_t localInstanceID);
  void handle(const NANFollowUpTransferCompleteEvent& report);
  /// Sends what need not wait any longer.
  void transmitQueuedFollowUps();
  /// The service has ended at the driver: nothing of it is sent, or sent again.
  void forget(std::uint8_t localInstanceID);
  void reset();

  std::size_t size() const { return queuedFollowUps_.size() + inTransitFollowUps_.size(); }
  bool hasTimer() const { return static_cast<bool>(monitor_); }

 private:
  struct FollowUpIdentifier {
    WiFiAddress peerAddress;  // first, so that those of one peer lie together
    std::uint8_t peerInstanceID = 0;
    std::uint8_t localInstanceID = 0;

    auto operator<=>(const FollowUpIdentifier&) const = default;
    std::string description() const;
  };

  struct FollowUpInformation {
    NANServiceInfo information;
    bool forceExpire = false;
    int failures = 0;
    TimePoint creationTime = now();
    TimePoint lastUpdateTime = creationTime;  ///< When the driver last took it.

    bool isTooOld() const;
    bool failsTooFast() const;
    /// These two are for one in transit.
    bool isStatusOverdue() const;
    bool isExpired() const { return forceExpire || isStatusOverdue() || isTooOld(); }
  };

  enum class Decision { transmit, wait, discard };

  void advance(const FollowUpIdentifier& key);
  Decision transmitDecision(const FollowUpIdentifier& key) const;
  bool hasRoomInQueue(const FollowUpIdentifier& key) const;
  bool hasRoomInTransit(const WiFiAddress& peer) const;
  void transmit(const FollowUpIdentifier& key);
  void updateMonitor();
  void expireStaleFollowUps();

  NANInterface& discoveryInterface_;
  const bool limitsPerPeer_;
  std::map<FollowUpIdentifier, FollowUpInformation> queuedFollowUps_;
  std::map<FollowUpIdentifier, FollowUpInformation> inTransitFollowUps_;
  P2PTimer monitor_;  // runs while there are follow-ups
};

}  // namespace peerlink
