#include "peerlinkdCore/NANDatapath/NANNeighborEntry.h"

#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/NANLink/NANLinkLog.h"

namespace peerlink {

void NANNeighborEntry::set(const Peer& peer) {
  if (!enteredOn_.empty() && peer == peer_ && interfaceGeneration_ == link_.interfaceGeneration()) return;
  clear();
  peer_ = peer;
  interfaceGeneration_ = link_.interfaceGeneration();
  const auto& interfaces = link_.secondaryInterfaces();
  const auto enter = [&](NDIKind kind) {
    interfaces.ndi(kind).neighborDiscoveryTable.add(peer.macAddress, peer.linkLocalAddress);
    enteredOn_.push_back(kind);
  };
  try {
    const auto kind = &interfaces.ndi(kind_) == &link_ ? NDIKind::discovery : kind_;
    enter(kind);
    if (kind == NDIKind::lowLatency) enter(NDIKind::discovery);
  } catch (const WiFiError& error) {
    linkLogger.logError("Failed to post peer presence for {} because {}", peer.macAddress, error);
  }
}

void NANNeighborEntry::clear() {
  const auto kinds = std::exchange(enteredOn_, {});
  if (interfaceGeneration_ != link_.interfaceGeneration()) return;  // The entries went with the old interfaces.
  for (const auto kind : kinds) {
    try {
      link_.secondaryInterfaces().ndi(kind).neighborDiscoveryTable.remove(peer_.macAddress, peer_.linkLocalAddress);
    } catch (const WiFiError& error) {
      linkLogger.logError("Failed to post peer absence for {} because {}", peer_.macAddress, error);
    }
  }
}

}  // namespace peerlink
