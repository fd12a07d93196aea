#pragma once

#include "standins/radio/Packets/PacketRelay.h"
#include "standins/radio/Packets/TapDevice.h"

namespace standins::radio {

/// Backs every interface of the radio but the station's with a TAP device, so that ordinary sockets reach the peers.
/// The chip calls it under its lock. The packets flow on a queue of their own, which never takes that lock.
class KernelInterfaces {
 public:
  /// Logs the reason and returns null where the host does not allow it.
  static std::unique_ptr<KernelInterfaces> make();

  /// The kernel has the change when this returns. An interface whose device cannot be made is logged and left out.
  void mirror(const radioport::InterfaceTable& table);
  void setPeers(const std::vector<DataPeer>& peers);

 private:
  struct Interface {
    std::unique_ptr<TapDevice> device;
    std::shared_ptr<PacketRelay> relay;
    MACAddress address{};
  };

  KernelInterfaces();
  Interface create(Role role);

  const SerialQueue queue_{"radio.packets"};
  Netlink netlink_;
  // The sandbox's rule for this directory holds only while the kernel keeps the directory cached, which it does while
  // the directory is open.
  const Descriptor ipv6Settings_;
  std::map<Role, Interface> interfaces_;
};

}  // namespace standins::radio
