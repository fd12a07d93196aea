#include "peerlinkdCore/FennelTraffic/ResponderRegistrations.h"

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "peerlinkdCore/FennelLink/FennelLink.h"
#include "peerlinkdCore/FennelTraffic/LowLatencySession.h"

namespace peerlink {
namespace {

constexpr TimeInterval responderExpiry = 180s;
constexpr TimeInterval expiryCheckInterval = 10s;
/// A request for recovery may be lost on the air, or meet a busy driver at the peer.
constexpr TimeInterval recoveryRequestInterval = 10s;

bool isExpired(const RegistrationTable::Entry& entry) {
  return entry.isParked() && entry.timeParked() >= responderExpiry;
}

}  // namespace

ResponderRegistrations::ResponderRegistrations(FennelLink& link, LowLatencySession& session,
                                               std::function<void()> timedOut)
    : link_{link},
      session_{session},
      retroMode_{link, session, [this, timedOut = std::move(timedOut)](const RegistrationKey& key) {
                   clear(key, "the infrastructure network can wait no longer");
                   timedOut();
                 }} {}

bool ResponderRegistrations::hasSessions() const {
  return std::ranges::any_of(table_.entries(), [](const auto& entry) { return !isExpired(entry.second); });
}

void ResponderRegistrations::start(const hopkit::FennelTrafficRegistrationConfiguration& configuration,
                                   const FennelPeer& peer) {
  const auto key = RegistrationKey::of(configuration);
  if (const auto* known = table_.find(key); known != nullptr && !known->isParked()) {
    return interfaceLogger.logInfo("Received a duplicate traffic registration indication for {} from {}", key.service,
                                   key.peer);
  }
  const auto parked = table_.take(key);
  if (table_.entries().size() >= mostRegistrations && !makeRoom()) {
    return interfaceLogger.logError("Ignoring the traffic registration for {} from {} because there are too many",
                                    key.service, key.peer);
  }
  table_.put({configuration});
  if (key.isLowLatency()) session_.begin();
  if (parked) {
    retroMode_.recovered(key, peer);
    interfaceLogger.log("Successfully recovered traffic registration for {} from {} (in recovery for {})", key.service,
                        key.peer, parked->timeParked());
  } else {
    retroMode_.started(key, peer);
    interfaceLogger.log("Successfully set traffic registration for {} from {}", key.service, key.peer);
    if (key.isLowLatency()) clearParkedOnesOfService(key);
  }
}

bool ResponderRegistrations::makeRoom() {
  const auto& [key, oldest] = *std::ranges::min_element(table_.entries(), {}, [](const auto& entry) {
    return entry.second.agedOutTime.value_or(TimePoint::distantFuture());
  });
  if (!oldest.isParked()) return false;
  clear(key, "there are too many");
  return true;
}

/// The new peer may well be the old one under a new address.
void ResponderRegistrations::clearParkedOnesOfService(const RegistrationKey& successor) {
  for (const auto& entry : table_.parked()) {
    if (entry.configuration.uniqueIdentifier != successor.service) continue;
    clear(entry.key(),
          fmt::format("new registration from {} while in recovery for {}", successor.peer, entry.timeParked()));
  }
}

void ResponderRegistrations::stop(const RegistrationKey& key) {
  const auto* entry = table_.find(key);
  if (entry == nullptr) return;
  interfaceLogger.log("Successfully cleared traffic registration for {} from {}{}", key.service, key.peer,
                      entry->isParked() ? fmt::format(" (in recovery for {})", entry->timeParked()) : "");
  end(key);
}

void ResponderRegistrations::clear(RegistrationKey key, std::string_view reason) {
  if (table_.find(key) == nullptr) return;
  interfaceLogger.log("Cleared responder traffic registration for {} from {} ({})", key.service, key.peer, reason);
  end(key);
}

void ResponderRegistrations::end(const RegistrationKey& key) {
  table_.take(key)->reportStop(/*isInitiator=*/false);
  retroMode_.ended(key);
}

std::size_t ResponderRegistrations::park(const WiFiAddress& peer) {
  const auto parked = table_.park(peer);
  for (const auto& key : parked) retroMode_.parked(key);
  return parked.size();
}

void ResponderRegistrations::peerHeard(FennelPeer& peer) {
  if (now() - expiryLastChecked_ >= expiryCheckInterval) expireParked(peer.macAddress);
  if (peersOfExpired_.erase(peer.macAddress) > 0) mayLackSomeUntil_ = now() + timeToAskAll;
  if (now() >= peer.nextResponderRecovery && !link_.isRecoveringFromWatchdogReset()) requestRecovery(peer);
}

void ResponderRegistrations::expireParked(const WiFiAddress& spared) {
  expiryLastChecked_ = now();
  for (const auto& entry : table_.parked()) {
    const auto key = entry.key();
    if (key.peer == spared || !isExpired(entry)) continue;
    interfaceLogger.logError("Cleared responder traffic registration for {} from {} (expired while in recovery for {})",
                             key.service, key.peer, entry.timeParked());
    end(key);
    if (peersOfExpired_.size() >= mostRegistrations) peersOfExpired_.clear();
    peersOfExpired_.insert(key.peer);
  }
}

/// One indication stands for all registrations of the peer.
void ResponderRegistrations::requestRecovery(FennelPeer& peer) {
  bool isNeeded = now() < mayLackSomeUntil_;
  for (const auto& entry : table_.withPeer(peer.macAddress)) {
    if (!entry.isParked()) continue;
    interfaceLogger.log("Attempting to recover responder traffic registration for {} from {} (in recovery for {})",
                        entry.configuration.uniqueIdentifier, peer.macAddress, entry.timeParked());
    isNeeded = true;
  }
  if (!isNeeded) return;
  try {
    interfaceLogger.logInfo("Attempting to send responder traffic registration recovery frame to {}", peer.macAddress);
    link_.driver().setUMITransmitPeer(FennelActionFrame::UnicastMasterIndicationOptions::recovery, peer.macAddress);
    peer.nextResponderRecovery = now() + recoveryRequestInterval;
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to send responder traffic registration recovery frame to {}: {}", peer.macAddress,
                             error);
    peer.nextResponderRecovery = now() + busyDriverRetryDelay;
  }
}

}  // namespace peerlink
