#include "peerlinkdCore/InternetSharing/SharingPeer.h"

#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/NANLink/NANPeerTable.h"

namespace peerlink {

void SharingPeer::addParent(const NANPeerServiceIdentifier& parent, const std::optional<NANPMK>& pmk) {
  removeParent(parent);
  parents_.insert(parents_.begin(), {parent, pmk});
}

bool SharingPeer::removeParent(const NANPeerServiceIdentifier& parent) {
  std::erase_if(parents_, [&](const auto& known) { return known.first == parent; });
  return parents_.empty();
}

std::optional<NANPMK> SharingPeer::pmk(std::size_t number) const { return parents_[number % parents_.size()].second; }

void SharingPeer::reportUnsatisfiable(NANDiscoveryEngine& engine, std::string_view reason) const {
  for (const auto& [parent, pmk] : parents_) engine.datapaths().unsatisfiablePolicy(parent, reason);
}

ChannelInformation infraChannelOfPeer(const NANLink& link, const WiFiAddress& managementAddress) {
  const auto* peer = link.peers().find(managementAddress);
  if (peer == nullptr || !peer->extendedWLANInfrastructure) return ChannelInformation::none;
  return peer->extendedWLANInfrastructure->operatingChannelInformation.channelInformation();
}

}  // namespace peerlink
