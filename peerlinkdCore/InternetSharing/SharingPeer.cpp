#include "peerlinkdCore/InternetSharing/SharingPeer.h"

#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/NANLink/NANPeerTable.h"

namespace peerlink {

void SharingPeer::reportUnsatisfiable(NANDiscoveryEngine& engine, std::string_view reason) const {
  // A peer with several parent datapaths stays known when one of them ends. The identifier of the ended datapath may
  // since have gone to another peer's.
  const auto parent = engine.datapaths().find(parentDatapathIdentifier);
  if (parent && parent->peerManagementAddress() == managementAddress) {
    engine.datapaths().unsatisfiablePolicy(parentDatapathIdentifier, reason);
  }
}

ChannelInformation infraChannelOfPeer(const NANLink& link, const WiFiAddress& managementAddress) {
  const auto* peer = link.peers().find(managementAddress);
  if (peer == nullptr || !peer->extendedWLANInfrastructure) return ChannelInformation::none;
  return ChannelInformation{peer->extendedWLANInfrastructure->operatingChannelInformation.channelNumber};
}

}  // namespace peerlink
