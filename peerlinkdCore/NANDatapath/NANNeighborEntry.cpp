/*
 * Keeps the neighbour entries for one datapath's peer in step with its addresses. `set` chooses
 * the link-local address and replaces the old entries if needed. `enteredOn_` records where adding
 * succeeded, and the interface generation tells whether those entries can still exist.
 */
#include "peerlinkdCore/NANDatapath/NANNeighborEntry.h"

#include "PeerFabric/Logging/LogCategory.h"
#include "peerlinkdCore/NANLink/NANLink.h"

namespace peerlink {

std::vector<NDIKind> NANNeighborEntry::kinds() const {
  // When this link is itself the interface of that kind, one entry is enough.
  if (&link_.secondaryInterfaces().ndi(kind_) == &link_) return {NDIKind::discovery};
  if (kind_ == NDIKind::lowLatency) return {NDIKind::lowLatency, NDIKind::discovery};
  return {kind_};
}

bool NANNeighborEntry::belongsToAnother(const Peer& peer) const {
  return std::ranges::any_of(kinds(), [&](NDIKind kind) {
    const auto& neighbors = link_.secondaryInterfaces().ndi(kind).neighborDiscoveryTable;
    return neighbors.belongsToAnother(peer.macAddress, peer.linkLocalAddress);
  });
}

bool NANNeighborEntry::set(const WiFiAddress& macAddress, const std::optional<InterfaceIdentifier>& announced) {
  Peer peer{macAddress, announced ? announced->linkLocalAddress() : macAddress.ipv6LinkLocalAddress()};
  if (belongsToAnother(peer)) peer.linkLocalAddress = macAddress.ipv6LinkLocalAddress();
  const bool isOther = peer != peer_;
  // An unchanged peer is entered again if nothing was entered before or the interfaces have been
  // renewed. The result is then still false.
  if (!isOther && !enteredOn_.empty() && interfaceGeneration_ == link_.interfaceGeneration()) return false;
  // This must come before the assignments, because it removes by the old addresses and compares
  // the old generation.
  clear();
  peer_ = peer;
  interfaceGeneration_ = link_.interfaceGeneration();
  try {
    for (const auto kind : kinds()) {
      link_.secondaryInterfaces().ndi(kind).neighborDiscoveryTable.add(peer.macAddress, peer.linkLocalAddress);
      // Recorded only after `add` has succeeded, so a failure on the second interface leaves the
      // first to be removed.
      enteredOn_.push_back(kind);
    }
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to post peer presence for {} because {}", peer.macAddress, error);
  }
  return isOther;
}

void NANNeighborEntry::clear() {
  const auto kinds = std::exchange(enteredOn_, {});
  if (interfaceGeneration_ != link_.interfaceGeneration()) return;  // The entries went with the old interfaces.
  for (const auto kind : kinds) {
    try {
      link_.secondaryInterfaces().ndi(kind).neighborDiscoveryTable.remove(peer_.macAddress, peer_.linkLocalAddress);
    } catch (const WiFiError& error) {
      interfaceLogger.logError("Failed to post peer absence for {} because {}", peer_.macAddress, error);
    }
  }
}

}  // namespace peerlink
