#pragma once

#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"
#include "frameworks/hopkit/PeerlinkSPITransactionRequestor.h"
#include "frameworks/radiostat/Templates.h"
#include "frameworks/radiostat/Timestamp.h"
#include "radiostatd/Recovery/Verdicts.h"
#include "testing/AgentNode.h"
#include "testing/AnalyticsNode.h"
#include "testing/FennelNode.h"
#include "testing/StallModel.h"

namespace scenarios {

using namespace platform;
using standins::radio::Network;

/// Fennel cannot serve this network's channel beside that of `zevovaze::attic()`.
inline Network cellar() {
  return {.ssid = "Cellar",
          .bssid = {2, 0, 0, 0, 0, 0xB1},
          .channel = 149,
          .password = "mind the step",
          .security = standins::radio::Security::wpa3Personal};
}

inline hopkit::WiFiAwarePublishConfiguration chatOffer() {
  return {.serviceName = "chat", .datapathConfiguration = hopkit::WiFiAwarePublishDatapathConfiguration{}};
}

/// The notice with which a client tells `radiostatd` that the link moves no data.
inline radiostat::Message stallNotice() {
  auto notice = radiostat::makeMessage("DPSN");
  notice.set("DPSN_symptom", radiostatd::StallSymptom::datapathStall);
  notice.set("DPSN_timestamp", radiostat::getTelemTimestamp());
  notice.set("DPSN_problemAC", 0b1111);
  return notice;
}

/// A simulated machine on which `peerlinkd`, `radiostatd`, `radiantd` and the agent share one radio. The network `home`
/// and an open one are in range, and `radiantd` joins known networks by itself.
struct WholeMachine {
  WholeMachine(Simulation& simulation, const std::string& name, Network homeNetwork)
      : home{std::move(homeNetwork)},
        links{simulation, name},
        analytics{simulation, withStallModel(links.machine)},
        desk{simulation, links.machine, {.networks = {home, zevovaze::cafe()}, .files = {{"radiantd.json", {}}}}} {}

  standins::radio::VirtualRadio& radio() { return links.radio(); }
  bool isAtHome() { return desk.joinedSSID() == home.ssid; }

  /// The link to `home` moves no data until the chip is reset.
  void stall() {
    using enum standins::radio::AccessCategory;
    radio().setFault(home.ssid, {.stalled = {bestEffort, background, video, voice}, .isCuredByReset = true});
  }

  hopkit::FennelTrafficRegistrationConfiguration trafficOf(const char* service) {
    return {service, links.fennelAddress().macAddressObject()};
  }

  bool showsRetroModeBanner() {
    return std::ranges::count(desk.desktop().banners(), "infrastructure-disconnect", &Notification::identifier) > 0;
  }

  const Network home;
  peerlink::FennelNode links;
  radiostatd::AnalyticsNode analytics;
  zevovaze::AgentNode desk;

 private:
  static Machine& withStallModel(Machine& machine) {
    Process{machine, {"/usr/bin/installer"}}.run(radiostatd::installStallModel);
    return machine;
  }
};

/// A client that keeps its machine's Fennel link on the air, so that peers can find it.
struct FennelPresence {
  explicit FennelPresence(const SerialQueue& queue) : transactions{queue} {
    transactions.beginTransaction(hopkit::PeerlinkSPITransactionType::meetwire, {});
  }

  hopkit::PeerlinkSPITransactionRequestor transactions;
};

}  // namespace scenarios
