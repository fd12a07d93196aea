#pragma once

#include "PeerFabric/Addresses/InterfaceIdentifier.h"
#include "PeerFabric/Addresses/WiFiAddress.h"
#include "peerlinkdCore/NANLink/NANSecondaryInterfaces.h"

namespace peerlink {

/// The IPv6 neighbour entry for the peer of one datapath. NAN runs no neighbour discovery, so the daemon enters the
/// peer by hand. A peer on the companion interface is entered on the discovery interface too.
class NANNeighborEntry {
 public:
  struct Peer {
    WiFiAddress macAddress;
    IPv6Address linkLocalAddress;

    bool operator==(const Peer&) const = default;
  };

  NANNeighborEntry(NANLink& link, NDIKind kind) : link_{link}, kind_{kind} {}

  /// Enters the peer in place of the one before it, and tells whether it has other addresses. Its link-local address is
  /// the one that it has announced, if any, and otherwise follows from its MAC address. Anybody can announce the
  /// address of somebody else, so one that is in use does not count. A failure of the driver is only logged.
  bool set(const WiFiAddress& macAddress, const std::optional<InterfaceIdentifier>& announced);
  /// Gives the peer that was entered last.
  const Peer& peer() const { return peer_; }
  /// Removes exactly what `set` has entered.
  void clear();

 private:
  std::vector<NDIKind> kinds() const;
  bool belongsToAnother(const Peer& peer) const;

  NANLink& link_;
  const NDIKind kind_;
  Peer peer_;
  std::vector<NDIKind> enteredOn_;
  std::size_t interfaceGeneration_ = 0;
};

}  // namespace peerlink
