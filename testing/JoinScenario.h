/*
 * Builds a simulated machine that runs the agent, and beside it a second process whose client
 * follows the radio daemon. A test puts networks on the air, prepares passwords or profiles, and
 * can then see both the agent's side and the joins that the daemon reports. Work on the observer's
 * client runs on its own queue, after which the simulation settles, so follow-up events are
 * handled before the call returns.
 */
#pragma once

#include <gmock/gmock.h>

#include "platform/log/Log.h"
#include "testing/AgentNode.h"

namespace zevovaze {

/// A machine with the agent, and a program of root that looks at the radio daemon's side of each join.
class JoinScenario {
 protected:
  using Action = wavepanes::Action;
  using RadioSecurity = radioport::Security;

  explicit JoinScenario(std::uint64_t seed = 1, const AgentSetup& setup = {})
      : simulation{seed}, node{simulation, setup} {
    simulation.settle();
  }
  // Ends the observer process first, while its client, its queue and the node still exist.
  ~JoinScenario() { observer_.kill(); }

  /// Puts an access point on the air under an address of its own.
  Network put(Network network) {
    ++accessPointCount_;
    // The counter fills the last two bytes, so the 300th network gets 2, 0, 0, 1, 1, 44. This
    // overwrites the caller's `bssid`, so later steps need the returned copy.
    network.bssid = {2, 0, 0, 1, std::uint8_t(accessPointCount_ >> 8), std::uint8_t(accessPointCount_)};
    if (network.channel == 0) network.channel = 11;
    node.radio().putNetwork(network);
    return network;
  }

  /// Returns the row that a client would have from an earlier scan.
  static RdDisplayedScanResult rowOf(const Network& network) {
    // The 6 GHz flag is tested first because channel numbers repeat across bands: channel 37 with
    // the flag gives `ghz6`, while 36 without it gives `ghz5`.
    const auto band = network.is6GHz ? Band::ghz6 : network.channel > 14 ? Band::ghz5 : Band::ghz2;
    // OWE needs no password, so its row shows `none` like an open network. Every other kind is
    // shown as `wpa2Personal`.
    const bool isOpen = network.effectiveSecurity() == RadioSecurity::open || network.security == RadioSecurity::owe;
    return RdDisplayedScanResult::of({.ssidData = ssidOf(network.ssid),
                                      .bssid = network.bssid,
                                      .channel = {network.channel, band},
                                      .securities = {isOpen ? Security::none : Security::wpa2Personal}});
  }
  static RdDisplayedScanResult rowNaming(std::string_view name) {
    return {.displayName = std::string{name},
            .profile = RdNetworkProfile{.ssidData = ssidOf(name), .security = Security::unknown}};
  }

  static Credentials typed(std::string_view password) { return {.password = passwordOf(password)}; }
  static Credentials accountOf(std::string user, std::string_view password) {
    return {.username = std::move(user), .password = passwordOf(password)};
  }
  static Action accept(Credentials credentials = {}) {
    return {.kind = Action::Kind::accept, .credentials = std::move(credentials), .remember = true};
  }

  void storeUserPassword(std::string_view ssid, std::string_view password) {
    node.changeSecrets([&](auto& secrets) { return secrets.setPassword(ssidOf(ssid), passwordOf(password)); });
  }
  void sharePassword(std::string_view ssid, std::string_view password) {
    node.configure("nearby.json", {{"SharedPasswords", Array{Dictionary{{"SSID", ssid}, {"Password", password}}}}});
  }

  void withDaemon(auto work) {
    observerQueue_.runAndWait([&] { work(wifi_); });
    simulation.settle();
  }
  void remember(RdNetworkProfile profile) {
    withDaemon([&](RdWiFiClient& wifi) { wifi.rememberWiFiProfile(profile, ProfileEvent::user); });
  }
  const RdNetworkProfile* known(std::string_view ssid) const {
    return RdFindNetworkProfile(wifi_.allNetworkProfiles(), ssidOf(ssid));
  }

  const RdInterface& interface() const { return wifi_.interface(); }

  Simulation simulation;
  LogCapture log;
  AgentNode node;
  // Set by `joinDidStart` and cleared by `joinDidComplete` or `connectionLost`, as the observer's
  // client receives them.
  bool isDaemonAssociating = false;

 private:
  void observe(const Event& event) {
    using enum EventType;
    if (event.type == joinDidStart) isDaemonAssociating = true;
    if (event.type == joinDidComplete || event.type == connectionLost) isDaemonAssociating = false;
  }

  unsigned accessPointCount_ = 0;
  Process observer_{node.machine, {"/usr/bin/observer"}};
  SerialQueue observerQueue_ = observer_.run([] { return SerialQueue{"observer"}; });
  // Comes last because it needs the observer process and its queue, and its events write to
  // `isDaemonAssociating`.
  RdWiFiClient wifi_ =
      observer_.run([this] { return RdWiFiClient{observerQueue_, [this](const Event& event) { observe(event); }}; });
};

}  // namespace zevovaze
