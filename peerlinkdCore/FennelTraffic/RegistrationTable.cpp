#include "peerlinkdCore/FennelTraffic/RegistrationTable.h"

#include "PeerFabric/ClientBridging/ServiceClassification.h"
#include "PeerFabric/FennelStatistics/TrafficRegistrationStatistics.h"
#include "peerlinkdCore/Analytics/EventMetricsCommunicator.h"

namespace peerlink {

bool RegistrationKey::isLowLatency() const {
  return serviceTypeForTrafficRegistration(service) == NANDatapath::ServiceType::lowLatency;
}

void RegistrationTable::Entry::reportStop(bool isInitiator) const {
  EventMetricsCommunicator::sendTrafficRegistrationStop({.service = configuration.uniqueIdentifier,
                                                         .isInitiator = isInitiator,
                                                         .duration = platform::now() - startedTime});
}

auto RegistrationTable::find(const RegistrationKey& key) const -> const Entry* {
  const auto found = entries_.find(key);
  return found == entries_.end() ? nullptr : &found->second;
}

bool RegistrationTable::hasActive() const {
  return std::ranges::any_of(entries_, [](const auto& entry) { return !entry.second.isParked(); });
}

auto RegistrationTable::parked() const -> std::vector<Entry> {
  std::vector<Entry> copies;
  for (const auto& [key, entry] : entries_) {
    if (entry.isParked()) copies.push_back(entry);
  }
  return copies;
}

auto RegistrationTable::withPeer(const WiFiAddress& peer) const -> std::vector<Entry> {
  std::vector<Entry> copies;
  for (auto next = entries_.lower_bound({.peer = peer}); next != entries_.end() && next->first.peer == peer; ++next) {
    copies.push_back(next->second);
  }
  return copies;
}

void RegistrationTable::put(Entry entry) {
  auto key = entry.key();
  entries_.insert_or_assign(std::move(key), std::move(entry));
  ++revision_;
}

auto RegistrationTable::take(const RegistrationKey& key) -> std::optional<Entry> {
  auto node = entries_.extract(key);
  if (!node) return std::nullopt;
  ++revision_;
  return std::move(node.mapped());
}

std::vector<RegistrationKey> RegistrationTable::park(const WiFiAddress& peer) {
  std::vector<RegistrationKey> keys;
  for (const auto& entry : withPeer(peer)) {
    if (entry.isParked()) continue;
    put({.configuration = entry.configuration, .startedTime = entry.startedTime, .agedOutTime = platform::now()});
    keys.push_back(entry.key());
  }
  return keys;
}

}  // namespace peerlink
