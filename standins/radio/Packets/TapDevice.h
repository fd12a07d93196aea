#pragma once

#include "platform/files/Descriptor.h"
#include "platform/radioport/RadioMessages.h"
#include "standins/radio/Packets/Netlink.h"

namespace standins::radio {

/// The kernel's copy of one interface of the radio, with the same name and index. Changes go one way, to the kernel.
class TapDevice {
 public:
  /// `ipv6Settings` is the directory /proc/sys/net/ipv6/conf. Throws `std::system_error`.
  TapDevice(Role role, Netlink& netlink, const Descriptor& ipv6Settings);
  /// The device goes at once, even if duplicates of its descriptor are still open.
  ~TapDevice();

  /// Each read gives one Ethernet frame that the kernel sends, and each write gives the kernel one. Neither blocks.
  const Descriptor& descriptor() const { return descriptor_; }

  /// Gives the device the link state, addresses and neighbour entries of `state`. What the kernel refuses is logged.
  void mirror(const radioport::InterfaceEntry& state);

 private:
  struct Mirrored {
    MACAddress macAddress{};
    bool isUp = false;
    std::vector<Netlink::Address> addresses;
    std::vector<Netlink::Neighbor> neighbors;
  };

  static Mirrored mirroredPartOf(const radioport::InterfaceEntry& state);
  template <class Entry>
  void changeEach(Netlink::Change change, const std::vector<Entry>& entries, const std::vector<Entry>& except);
  void attempt(const std::function<void()>& work) const;

  const std::string name_;
  const int index_;
  Netlink& netlink_;
  const Descriptor descriptor_;
  Mirrored mirrored_;
};

}  // namespace standins::radio
