/*
 * Keeps a TAP device and a packet relay for each role in the chip's interface table except the
 * infrastructure one. Devices are changed directly on the caller's thread, while relays are
 * touched only through the packet queue. `mirror` must come before `setPeers`, which hands each
 * relay the address that `mirror` stored.
 */
#include "standins/radio/Packets/KernelInterfaces.h"

#include <fcntl.h>

#include "platform/errors/HostCall.h"
#include "standins/radio/Base/Log.h"

namespace standins::radio {
namespace {

constexpr auto ipv6SettingsPath = "/proc/sys/net/ipv6/conf";

}  // namespace

std::unique_ptr<KernelInterfaces> KernelInterfaces::make() {
  try {
    // Throwing here sends a simulated machine down the same path as a host that refuses: a log
    // entry and null.
    if (World::current().isSimulated()) throw std::runtime_error{"a simulated machine has no kernel"};
    return std::unique_ptr<KernelInterfaces>{new KernelInterfaces};
  } catch (const std::runtime_error& error) {
    logger.logError("The radio will carry no packets: {}", error.what());
    return nullptr;
  }
}

KernelInterfaces::KernelInterfaces()
    : ipv6Settings_{checked(open(ipv6SettingsPath, O_PATH | O_CLOEXEC), ipv6SettingsPath)} {}

KernelInterfaces::Interface KernelInterfaces::create(Role role) {
  try {
    auto device = std::make_unique<TapDevice>(role, netlink_, ipv6Settings_);
    auto relay = std::make_shared<PacketRelay>(role, device->descriptor(), queue_);
    return {std::move(device), std::move(relay)};
  } catch (const std::system_error& error) {
    logger.logError(
        "{} will carry no packets. The radio needs CAP_NET_ADMIN, write access to /dev/net/tun and {} also in its "
        "sandbox profile, and a network namespace without another radio: {}",
        interfaceName(role), ipv6SettingsPath, error.what());
    // The empty entry stays in the map, so creation is not tried again until the role has left the
    // table and come back.
    return {};
  }
}

void KernelInterfaces::mirror(const radioport::InterfaceTable& table) {
  auto gone = std::exchange(interfaces_, {});
  for (const auto& state : table.interfaces) {
    if (state.role == Role::infrastructure) continue;
    // Extracting the entry reuses its device and relay, and leaves in `gone` only the interfaces
    // that the table no longer has.
    auto known = gone.extract(state.role);
    auto& interface = interfaces_[state.role] = known ? std::move(known.mapped()) : create(state.role);
    interface.address = state.macAddress;
    if (interface.device) interface.device->mirror(state);
  }
  // A relay must be released on its queue.
  for (auto& [role, interface] : gone) queue_.async([relay = std::move(interface.relay)] {});
}

void KernelInterfaces::setPeers(const std::vector<DataPeer>& peers) {
  for (const auto& [role, interface] : interfaces_) {
    if (!interface.relay) continue;
    auto own = peers;
    std::erase_if(own, [role = role](const DataPeer& peer) { return peer.interface != role; });
    // The task shares ownership of the relay, which therefore outlives it even if `mirror` drops
    // the interface meanwhile.
    queue_.async([relay = interface.relay, address = interface.address, own = std::move(own)] {
      relay->setPeers(address, own);
    });
  }
}

}  // namespace standins::radio
