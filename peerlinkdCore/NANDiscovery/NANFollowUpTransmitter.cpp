/*
 * Moves follow-ups from a waiting queue into transit at the driver, and back again when a
 * transmission fails. `enqueue`, completion reports, the end of a chip reset and a periodic
 * monitor all lead to `advance`, which lets `transmitDecision` choose between sending, waiting and
 * discarding. The queue is keyed by the two services and the author, but the transit map by the
 * services alone, since a report does not name the author. A follow-up keeps its creation time
 * through all retries, so its total life is limited. Methods that change the maps finish by
 * bringing the monitor in line with them.
 */
#include "peerlinkdCore/NANDiscovery/NANFollowUpTransmitter.h"

#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "PeerFabric/NAN/NANTimeouts.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/NANService/NANEngineLog.h"

namespace peerlink {
namespace {

constexpr TimeInterval monitorInterval = 5s;
// The first three failures cost no delay. After that, each one moves the earliest retry 100 ms
// further from the creation time.
constexpr int immediateRetries = 3;
constexpr auto retrySpacing = 100ms;
constexpr std::ptrdiff_t mostInTransitPerPeer = 10;
constexpr std::size_t mostInTransitPerInterface = 4;

}  // namespace

std::string NANFollowUpTransmitter::FollowUpIdentifier::description() const {
  return fmt::format("to {} from {}", NANPeerServiceIdentifier{peerInstanceID, peerAddress}, localInstanceID);
}

// The age counts from creation and not from the last attempt, so retries do not extend it.
bool NANFollowUpTransmitter::FollowUpInformation::isTooOld() const { return now() - creationTime >= setupTimeout; }

/// Retries are spaced out, because a radio that reports each failure at once would otherwise repeat without pause.
bool NANFollowUpTransmitter::FollowUpInformation::failsTooFast() const {
  // With 5 failures the product is 2 * 100 ms, so the follow-up waits until it is 200 ms old. With
  // 3 or fewer the product is zero or negative and the test is false.
  return now() - creationTime < (failures - immediateRetries) * retrySpacing;
}

bool NANFollowUpTransmitter::FollowUpInformation::isStatusOverdue() const {
  return now() - lastUpdateTime >= followUpUpdateTimeout;
}

// With simultaneous dual band the transit limit applies to each peer, otherwise to the interface
// as a whole.
NANFollowUpTransmitter::NANFollowUpTransmitter(NANDiscoveryEngine& engine)
    : engine_{engine},
      discoveryInterface_{engine.discoveryInterface()},
      limitsPerPeer_{discoveryInterface_.supportsSimultaneousDualBand()} {}

bool NANFollowUpTransmitter::enqueue(NANServiceInfo information, const NANPeerServiceIdentifier& peer,
                                     std::uint8_t localInstanceID, Author author) {
  const Turn turn{{peer.peerAddress, peer.instanceID, localInstanceID}, author};
  if (!hasRoomInQueue(turn)) {
    engineLogger.logError("Dropping follow up {} because the queue is full", turn.first);
    return false;
  }
  // A replacement starts afresh, with a new creation time and no failures. The result is true even
  // if `advance` discards the follow-up at once, because it only tells that the queue had room.
  queuedFollowUps_.insert_or_assign(turn, FollowUpInformation{std::move(information), author});
  advance(turn.first);
  // This comes after `advance`, which may have emptied the queue again.
  updateMonitor();
  return true;
}

/// Those that were tried longest ago go first, so that peers that have left do not hold up the follow-ups to others.
void NANFollowUpTransmitter::transmitQueuedFollowUps() {
  // The keys are copied because `advance` removes entries from the map while it works. A follow-up
  // that was never sent is sorted by its creation time. A key whose two authors both wait appears
  // twice, which is harmless as the second pass decides anew.
  std::vector<std::pair<TimePoint, FollowUpIdentifier>> turns;
  for (const auto& [turn, followUp] : queuedFollowUps_) turns.emplace_back(followUp.lastUpdateTime, turn.first);
  std::ranges::sort(turns);
  for (const auto& [lastTriedAt, key] : turns) advance(key);
  updateMonitor();
}

/// Moves what waits between these two services, the daemon's own first.
void NANFollowUpTransmitter::advance(const FollowUpIdentifier& key) {
  // Once the daemon's follow-up is sent, it occupies the transit place of this key and the
  // client's message waits. If it is discarded instead, the client's message can go in the same
  // pass.
  for (const auto author : {Author::daemon, Author::client}) {
    const Turn turn{key, author};
    if (!queuedFollowUps_.contains(turn)) continue;
    switch (transmitDecision(turn)) {
      case Decision::transmit:
        transmit(turn);
        break;
      case Decision::wait:
        break;
      case Decision::discard:
        queuedFollowUps_.erase(turn);
    }
  }
}

auto NANFollowUpTransmitter::transmitDecision(const Turn& turn) const -> Decision {
  const auto& key = turn.first;
  const auto& followUp = queuedFollowUps_.at(turn);
  // Reasons to discard are checked before reasons to wait, so a follow-up that has aged out or
  // lost its service or peer leaves the queue even while the interface is unusable.
  if (followUp.isTooOld() || !engine_.hasActiveService(key.localInstanceID) ||
      discoveryInterface_.peers().find(key.peerAddress) == nullptr) {
    return Decision::discard;
  }
  if (!discoveryInterface_.isUsable() || engine_.datapaths().isNegotiatingWith(key.peerAddress) ||
      followUp.failsTooFast())
    return Decision::wait;
  // A peer that waits for the daemon's own follow-up would take a message for it.
  if (turn.second == Author::client && queuedFollowUps_.contains({key, Author::daemon})) return Decision::wait;
  // A follow-up that has expired in transit no longer holds back its successor.
  const auto ahead = inTransitFollowUps_.find(key);
  // An expired predecessor is overwritten in the transit map by `transmit`, so the number in
  // transit does not grow and the limit need not be checked. A predecessor that has not expired
  // blocks the key even when there is room.
  const bool mayGo = ahead != inTransitFollowUps_.end() ? ahead->second.isExpired() : hasRoomInTransit(key.peerAddress);
  return mayGo ? Decision::transmit : Decision::wait;
}

bool NANFollowUpTransmitter::hasRoomInQueue(const Turn& turn) const {
  // Replacing a waiting follow-up adds nothing to the queue, so it is allowed even when the queue
  // is full.
  if (queuedFollowUps_.size() < mostQueued || queuedFollowUps_.contains(turn)) return true;
  const auto isOfSender = [sender = turn.first.localInstanceID](const auto& entry) {
    return entry.first.first.localInstanceID == sender;
  };
  // With 1024 follow-ups waiting, a service that has 7 of them may add an eighth, but one that
  // already has 8 is refused. The queue can therefore grow beyond `mostQueued`.
  return std::ranges::count_if(queuedFollowUps_, isOfSender) < leastQueuedPerService;
}

bool NANFollowUpTransmitter::hasRoomInTransit(const WiFiAddress& peer) const {
  if (!limitsPerPeer_) return inTransitFollowUps_.size() < mostInTransitPerInterface;
  // The bounds span every pair of instance identifiers, 0 to 255 each, for this peer. This works
  // only because the address is compared first in the key. With 9 in transit a tenth may go, and
  // with 10 none.
  return std::distance(inTransitFollowUps_.lower_bound({peer, 0, 0}),
                       inTransitFollowUps_.upper_bound({peer, UINT8_MAX, UINT8_MAX})) < mostInTransitPerPeer;
}

void NANFollowUpTransmitter::transmit(const Turn& turn) {
  const auto& key = turn.first;
  // The entry leaves the queue before the driver is called. One that cannot be encoded is thereby
  // dropped, since a retry would encode the same content.
  auto entry = queuedFollowUps_.extract(turn);
  const auto bytes = entry.mapped().information.encoded();
  if (!bytes) return;
  try {
    discoveryInterface_.driver().transmitFollowUp(*bytes, key.localInstanceID, key.peerAddress, key.peerInstanceID);
  } catch (const WiFiError& error) {
    engineLogger.logError("Failed to transmit follow up {} because {}", key, error);
    // The entry returns unchanged: a refusal by the driver does not count as a failure, and the
    // old `lastUpdateTime` keeps its place in the order. The monitor brings the next attempt if
    // nothing else does sooner.
    queuedFollowUps_.insert(std::move(entry));
    return;
  }
  engineLogger.logInfo("Transmitted a follow up of size {} {}", bytes->size(), key);
  // The wait for the driver's status report is measured from here.
  entry.mapped().lastUpdateTime = now();
  inTransitFollowUps_.insert_or_assign(key, std::move(entry.mapped()));
}

void NANFollowUpTransmitter::handle(const NANFollowUpTransferCompleteEvent& report) {
  const FollowUpIdentifier key{report.peerAddress, report.peerInstanceID, report.localInstanceID};
  // The handle is empty when the follow-up was already given up, for example as overdue or by a
  // reset. The report is then only logged.
  auto entry = inTransitFollowUps_.extract(key);
  if (report.status == NANTransferCompleteStatus::success) {
    engineLogger.logInfo("Follow up transmission {} completed", key);
  } else {
    engineLogger.logError("Follow up transmission {} failed with reason: {}", key, report.status);
    // A follow-up that `forget` has marked counts as expired, so it is not repeated. One that
    // returns to the queue bypasses the limit of `enqueue`.
    if (entry && !entry.mapped().isExpired()) {
      ++entry.mapped().failures;
      // A newer follow-up that waits is kept instead.
      queuedFollowUps_.try_emplace({key, entry.mapped().author}, std::move(entry.mapped()));
    }
  }
  // The report has freed a place in transit, which may let follow-ups between other services go
  // too.
  transmitQueuedFollowUps();
}

void NANFollowUpTransmitter::forget(std::uint8_t localInstanceID, std::optional<Author> author) {
  const auto isConcerned = [&](const FollowUpIdentifier& key, const FollowUpInformation& followUp) {
    return key.localInstanceID == localInstanceID && (!author || followUp.author == author);
  };
  std::erase_if(queuedFollowUps_, [&](const auto& entry) { return isConcerned(entry.first.first, entry.second); });
  // The driver still holds what is in transit, so these entries are marked and not erased. The
  // mark stops a repeat and lets a successor go. The `|=` keeps a mark set by an earlier call for
  // another author.
  for (auto& [key, followUp] : inTransitFollowUps_) followUp.forceExpire |= isConcerned(key, followUp);
  updateMonitor();
}

void NANFollowUpTransmitter::reset() {
  queuedFollowUps_.clear();
  inTransitFollowUps_.clear();
  updateMonitor();
}

void NANFollowUpTransmitter::watchdogResetCompleted() {
  // No report can be expected for these entries, and each would block its successor until it
  // expired. They are not queued again.
  inTransitFollowUps_.clear();
  transmitQueuedFollowUps();
}

bool NANFollowUpTransmitter::isRequestUnderWay(const NANPeerServiceIdentifier& publisher,
                                               std::uint8_t localInstanceID) const {
  const FollowUpIdentifier key{publisher.peerAddress, publisher.instanceID, localInstanceID};
  const auto hasRequest = [](const auto& followUps, const auto& place) {
    const auto found = followUps.find(place);
    const auto message = found != followUps.end() ? found->second.information.genericServiceProtocol() : std::nullopt;
    return message && message->hasCustomFlag(NANCustomAttributes::Flag::furtherServiceDiscoveryRequest);
  };
  // The transit map does not tell authors apart by key, so the flag inside the decoded message
  // decides there whether it is a request.
  return hasRequest(queuedFollowUps_, Turn{key, Author::daemon}) || hasRequest(inTransitFollowUps_, key);
}

void NANFollowUpTransmitter::addNeededPeers(NANPeerNeeds& needs) const {
  // `try_emplace` leaves a need that is already recorded for the peer as it is.
  for (const auto& [turn, followUp] : queuedFollowUps_) needs.try_emplace(turn.first.peerAddress, NANPeerNeed::client);
  for (const auto& [key, followUp] : inTransitFollowUps_) needs.try_emplace(key.peerAddress, NANPeerNeed::client);
}

void NANFollowUpTransmitter::updateMonitor() {
  if (size() == 0) {
    monitor_ = {};
  } else if (!monitor_) {
    // A running monitor is left alone. Arming it anew on each call would let frequent follow-ups
    // postpone its tick again and again.
    monitor_ = {monitorInterval, nanMain(), monitorInterval, [this] { expireStaleFollowUps(); }};
  }
}

/// All stale follow-ups are erased before any is sent, so that a successor is never mistaken for its stale predecessor.
void NANFollowUpTransmitter::expireStaleFollowUps() {
  // A follow-up without a status report is given up and not repeated, unlike one that is reported
  // as failed. As the sweep runs every 5 s, an entry may stay somewhat longer than
  // `followUpUpdateTimeout`.
  const auto staleCount = std::erase_if(inTransitFollowUps_, [](const auto& entry) {
    if (!entry.second.isStatusOverdue()) return false;
    engineLogger.logError("Follow up transmission {} failed with reason: {}", entry.first,
                          NANTransferCompleteStatus::timedOut);
    return true;
  });
  // One sweep triggers this at most once, however many follow-ups were stale.
  if (staleCount > 0) discoveryInterface_.triggerLogsnare("NoFollowUpTxStatus");
  transmitQueuedFollowUps();
}

}  // namespace peerlink
