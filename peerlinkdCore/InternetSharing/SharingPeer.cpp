#include "peerlinkdCore/InternetSharing/SharingPeer.h"

#include "peerlinkdCore/NANDatapath/NANDatapathInstance.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/NANLink/NANPeerTable.h"

namespace peerlink {

std::shared_ptr<NANDatapathInstance> SharingPeer::Parent::running() const {
  const auto held = datapath.lock();
  return held && held->state() != NANDatapath::State::ended ? held : nullptr;
}

void SharingPeer::addParent(NANDiscoveryEngine& engine, const NANPeerServiceIdentifier& parent,
                            const std::optional<NANPMK>& pmk) {
  const auto datapath = engine.datapaths().find(parent);
  std::erase_if(parents_, [&](const Parent& known) { return !known.running() || known.running() == datapath; });
  parents_.insert(parents_.begin(), {datapath, pmk});
}

std::optional<NANPMK> SharingPeer::pmk(std::size_t number) const {
  std::vector<std::optional<NANPMK>> keys;
  for (const auto& parent : parents_) {
    if (parent.running()) keys.push_back(parent.pmk);
  }
  return keys.empty() ? std::nullopt : keys[number % keys.size()];
}

void SharingPeer::reportUnsatisfiable(NANDiscoveryEngine& engine, std::string_view reason) const {
  for (const auto& parent : parents_) {
    if (const auto datapath = parent.running()) engine.datapaths().unsatisfiablePolicy(datapath->identifier(), reason);
  }
}

ChannelInformation infraChannelOfPeer(const NANLink& link, const WiFiAddress& managementAddress) {
  const auto* peer = link.peers().find(managementAddress);
  if (peer == nullptr || !peer->extendedWLANInfrastructure) return ChannelInformation::none;
  return peer->extendedWLANInfrastructure->operatingChannelInformation.channelInformation();
}

}  // namespace peerlink
