#include "standins/radio/Packets/TapDevice.h"

#include <fcntl.h>
#include <linux/if_tun.h>
#include <net/if.h>
#include <sys/ioctl.h>

#include "platform/errors/HostCall.h"
#include "standins/radio/Base/Log.h"

namespace standins::radio {
namespace {

Descriptor createTap(const std::string& name, int index) {
  constexpr auto path = "/dev/net/tun";
  Descriptor tap{checked(open(path, O_RDWR | O_NONBLOCK | O_CLOEXEC), path)};
  ifreq request{};
  setFixedFieldText(request.ifr_name, name);
  request.ifr_flags = static_cast<short>(IFF_TAP | IFF_NO_PI | IFF_TUN_EXCL);
  // Clients use the radio's index as the scope of link-local addresses, so the kernel must not choose another.
  checked(ioctl(tap.get(), TUNSETIFINDEX, &index), "Choosing the index");
  checked(ioctl(tap.get(), TUNSETIFF, &request), "Creating the device");
  return tap;
}

void writeKernelSetting(const Descriptor& directory, const std::string& path, std::string_view value) {
  const Descriptor file{checked(openat(directory.get(), path.c_str(), O_WRONLY | O_CLOEXEC), path)};
  checked(::write(file.get(), value.data(), value.size()), path);
}

}  // namespace

TapDevice::TapDevice(Role role, Netlink& netlink, const Descriptor& ipv6Settings)
    : name_{interfaceName(role)},
      index_{radioport::interfaceIndex(role)},
      netlink_{netlink},
      descriptor_{createTap(name_, index_)} {
  constexpr auto noGeneratedAddress = "1";
  writeKernelSetting(ipv6Settings, name_ + "/addr_gen_mode", noGeneratedAddress);
  // Where the machine's settings switch IPv6 off, the kernel would refuse the radio's addresses.
  writeKernelSetting(ipv6Settings, name_ + "/disable_ipv6", "0");
  // A single router advertisement from a peer would make that peer the machine's default route.
  writeKernelSetting(ipv6Settings, name_ + "/accept_ra", "0");
}

TapDevice::~TapDevice() {
  attempt([this] { netlink_.deleteLink(index_); });
}

TapDevice::Mirrored TapDevice::mirroredPartOf(const radioport::InterfaceEntry& state) {
  constexpr std::uint8_t ipv4PrefixLength = 24, ipv6PrefixLength = 64;
  Mirrored part{.macAddress = state.macAddress, .isUp = (state.flags & net::interfaceFlags::up) != 0};
  if (!part.isUp) return part;  // The kernel keeps neither IPv6 addresses nor neighbours on a link that is down.
  if (state.ipv4Address) part.addresses.push_back({copyOf(*state.ipv4Address), ipv4PrefixLength});
  if (state.linkLocalAddress) part.addresses.push_back({copyOf(*state.linkLocalAddress), ipv6PrefixLength});
  for (const auto& address : state.routableAddresses) part.addresses.push_back({copyOf(address), ipv6PrefixLength});
  for (const auto& [address, macAddress] : state.neighbors) part.neighbors.emplace_back(address, macAddress);
  return part;
}

void TapDevice::mirror(const radioport::InterfaceEntry& state) {
  using enum Netlink::Change;
  auto wanted = mirroredPartOf(state);
  changeEach(remove, mirrored_.neighbors, wanted.neighbors);
  changeEach(remove, mirrored_.addresses, wanted.addresses);
  if (wanted.macAddress != mirrored_.macAddress) {
    attempt([&] { netlink_.setLinkAddress(index_, wanted.macAddress); });
    mirrored_.neighbors.clear();  // The kernel has dropped them with the old address.
  }
  if (wanted.isUp != mirrored_.isUp) attempt([&] { netlink_.setLinkUp(index_, wanted.isUp); });
  changeEach(add, wanted.addresses, mirrored_.addresses);
  changeEach(add, wanted.neighbors, mirrored_.neighbors);
  mirrored_ = std::move(wanted);
}

template <class Entry>
void TapDevice::changeEach(Netlink::Change change, const std::vector<Entry>& entries,
                           const std::vector<Entry>& except) {
  for (const auto& entry : entries) {
    if (std::ranges::find(except, entry) == except.end()) attempt([&] { netlink_.change(change, index_, entry); });
  }
}

void TapDevice::attempt(const std::function<void()>& work) const {
  try {
    work();
  } catch (const std::system_error& error) {
    logger.logError("The kernel's {} differs from the radio's: {}", name_, error.what());
  }
}

}  // namespace standins::radio
