#pragma once

#include <map>

#include "PeerFabric/Addresses/NANPeerServiceIdentifier.h"
#include "PeerFabric/Driver/NANEvents.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "peerlinkdCore/NANLink/NANPeerTable.h"

namespace peerlink {

class NANDiscoveryEngine;
class NANLink;

/// Feeds the follow-ups of all publishes and subscribes to the driver, a few at a time, and repeats those that fail
/// until they expire. A follow-up is a unicast service discovery frame (SDF). Between one service of ours and one of a
/// peer, one follow-up may be in transit, and one message of the client and one follow-up of the daemon's own may wait.
/// Their outcome goes only to the log.
class NANFollowUpTransmitter {
 public:
  /// Peers can make us answer, so the queue has a limit.
  static constexpr std::size_t mostQueued = 1024;
  /// Each service may queue this many beyond the limit, so that a service that fills the queue cannot block the others.
  static constexpr std::ptrdiff_t leastQueuedPerService = 8;

  explicit NANFollowUpTransmitter(NANDiscoveryEngine& engine);
  NANFollowUpTransmitter(const NANFollowUpTransmitter&) = delete;

  /// Who has written a follow-up.
  enum class Author { daemon, client };

  /// Replaces the follow-up of that author that waits between the same two services. Gives false when the queue is
  /// full.
  bool enqueue(NANServiceInfo information, const NANPeerServiceIdentifier& peer, std::uint8_t localInstanceID,
               Author author);
  void handle(const NANFollowUpTransferCompleteEvent& report);
  /// Sends the follow-ups that need not wait any longer.
  void transmitQueuedFollowUps();
  /// None of the service's follow-ups, or none of those by `author`, is sent or repeated any more.
  void forget(std::uint8_t localInstanceID, std::optional<Author> author = std::nullopt);
  void reset();
  /// The chip has forgotten what was in transit. What has waited for it goes out.
  void watchdogResetCompleted();
  /// Tells whether a request for the publisher's long information has yet to reach it.
  bool isRequestUnderWay(const NANPeerServiceIdentifier& publisher, std::uint8_t localInstanceID) const;
  void addNeededPeers(NANPeerNeeds& needs) const;

  std::size_t size() const { return queuedFollowUps_.size() + inTransitFollowUps_.size(); }
  bool hasTimer() const { return static_cast<bool>(monitor_); }

 private:
  struct FollowUpIdentifier {
    WiFiAddress peerAddress;  // It comes first, so that a peer's follow-ups are neighbours in the maps.
    std::uint8_t peerInstanceID = 0;
    std::uint8_t localInstanceID = 0;

    auto operator<=>(const FollowUpIdentifier&) const = default;
    std::string description() const;
  };

  /// The place of a follow-up that waits.
  using Turn = std::pair<FollowUpIdentifier, Author>;

  struct FollowUpInformation {
    NANServiceInfo information;
    Author author;
    bool forceExpire = false;
    int failures = 0;
    TimePoint creationTime = now();
    TimePoint lastUpdateTime = creationTime;  ///< The driver last took the follow-up at this time.

    bool isTooOld() const;
    bool failsTooFast() const;
    /// These two apply to a follow-up in transit.
    bool isStatusOverdue() const;
    bool isExpired() const { return forceExpire || isStatusOverdue() || isTooOld(); }
  };

  enum class Decision { transmit, wait, discard };

  void advance(const FollowUpIdentifier& key);
  Decision transmitDecision(const Turn& turn) const;
  bool hasRoomInQueue(const Turn& turn) const;
  bool hasRoomInTransit(const WiFiAddress& peer) const;
  void transmit(const Turn& turn);
  void updateMonitor();
  void expireStaleFollowUps();

  NANDiscoveryEngine& engine_;
  NANLink& discoveryInterface_;
  const bool limitsPerPeer_;
  std::map<Turn, FollowUpInformation> queuedFollowUps_;
  std::map<FollowUpIdentifier, FollowUpInformation> inTransitFollowUps_;
  P2PTimer monitor_;  // It runs while there are follow-ups.
};

}  // namespace peerlink
