#pragma once

#include "PeerFabric/Driver/DriverEvent.h"
#include "frameworks/sigbase/SgbInterface.h"
#include "peerlinkdCore/FennelInterface/FennelInterface.h"
#include "testing/Node.h"

namespace peerlink {

/// The address of a made-up neighbour.
constexpr WiFiAddress neighborAddress(std::size_t number) {
  return {{2, 0, 0, static_cast<std::uint8_t>(number >> 16), static_cast<std::uint8_t>(number >> 8),
           static_cast<std::uint8_t>(number)}};
}

/// A frame as the driver reports it. Add attributes to `frame.attributes`.
inline FennelActionFrameEvent fennelFrameFrom(const WiFiAddress& sender) {
  return {.header = {.macAddress = sender, .channel = ChannelInformation{149}, .rssi = -50}};
}

/// A node whose Fennel side a test can look into. With a channel, it has joined a Wi-Fi network of its own there.
class FennelNode : public Node {
 public:
  FennelNode(platform::Simulation& simulation, const std::string& name, std::uint8_t channel = 0, Setup setup = {})
      : Node{simulation, name, std::move(setup)}, ssid{name + "'s home"} {
    if (channel == 0) return;
    radio().putNetwork({.ssid = ssid, .bssid = {6, 0, 0, 0, 0, channel}, .channel = channel});
    radio().join(ssid);
  }

  /// Calls `work` with the daemon's Fennel interface, on its queue.
  auto withFennel(const auto& work) {
    return daemon().run([&] {
      return fennelMain().runAndWait([&] { return work(*P2PMain::current()->controller().fennelInterface()); });
    });
  }

  WiFiAddress fennelAddress() { return {radio().address(standins::radio::Role::fennel)}; }
  bool isOnNetwork() { return radio().network().has_value(); }

  std::size_t registrationCount() {
    return withFennel([](FennelInterface& fennel) { return fennel.trafficRegistrations().size(); });
  }
  std::size_t peerCount() {
    return withFennel([](FennelInterface& fennel) { return fennel.peers().all().size(); });
  }
  bool isFennelEnabled() {
    return withFennel([](FennelInterface& fennel) { return fennel.state() == NANState::enabled; });
  }

  /// This is the interface as the kernel has it.
  platform::net::Interface kernelInterface(const char* name) {
    return daemon().run([&] { return platform::net::Stack::current().interface(name).value(); });
  }

  /// Lists what the daemon has asked of the manager of the infrastructure link, such as to hold back its recovery.
  std::set<sigbase::SgbActivity::Type> infrastructureHolds() {
    return daemon().run([] { return sigbase::SgbManager::current().activities(); });
  }

  const std::string ssid;
};

}  // namespace peerlink
