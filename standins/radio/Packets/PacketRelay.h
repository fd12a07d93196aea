#pragma once

#include <map>

#include "platform/log/DropCounter.h"
#include "standins/radio/Packets/DataPeer.h"
#include "standins/radio/Packets/PacketReceiver.h"

namespace standins::radio {

/// Carries Ethernet frames between one TAP device and the peers of its interface, and drops all others. Each peer has
/// a connection of its own, because a TCP stream would crowd the control frames out of the antenna's socket. A frame
/// that a peer has no room for is dropped, so a stopped peer holds up nobody. Any thread may make a relay, which from
/// then on belongs to its queue.
class PacketRelay {
 public:
  /// The relay works on a duplicate of `tap`. Throws `std::system_error`.
  PacketRelay(Role role, const Descriptor& tap, SerialQueue queue);

  /// The peers send to `ownAddress`.
  void setPeers(const MACAddress& ownAddress, const std::vector<DataPeer>& peers);

 private:
  struct Peer {
    Role interface{};
    Descriptor connection{-1};  ///< The first frame opens it.
  };

  void listenAt(const MACAddress& ownAddress);
  void readFromKernel();
  void sendTo(const MACAddress& address, Peer& peer, ByteView frame);
  bool writeToKernel(ByteView frame);

  const Role role_;
  const SerialQueue queue_;
  const Descriptor tap_;
  std::map<MACAddress, Peer> peers_;
  MACAddress ownAddress_{};
  std::optional<PacketReceiver> receiver_;  // It exists while there are peers.
  DropCounter drops_;
  DescriptorSource source_;
};

}  // namespace standins::radio
