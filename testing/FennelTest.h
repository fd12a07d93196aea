#pragma once

#include <gmock/gmock.h>

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "frameworks/hopkit/PeerlinkFennelStateMonitor.h"
#include "platform/drvbus/FennelRecords.h"
#include "platform/log/Log.h"
#include "platform/sinks/EventSink.h"
#include "testing/FennelNode.h"

namespace peerlink {

/// One daemon over its radio. The tests mostly play the activity coordinator, and hand the interface the frames of
/// neighbours.
class FennelTest : public testing::Test {
 protected:
  using Role = standins::radio::Role;
  using Request = platform::drvbus::Request;
  using TrafficRecord = platform::drvbus::morvane80211_fennel_peer_traffic_registration;
  using Indication = FennelActionFrame::UnicastMasterIndicationOptions;
  using Registration = FennelInterface::Registration;
  using Transaction = hopkit::PeerlinkSPITransactionType;

  static constexpr auto bob = neighborAddress(1), carol = neighborAddress(2);

  static Registration traffic(const char* service, const WiFiAddress& peer = WiFiAddress::zero,
                              std::uint64_t options = 0) {
    return {service, peer.macAddressObject(), options};
  }

  /// Makes a call on the interface, and gives the text of the error that it throws.
  std::string call(auto method, const auto&... argument) {
    auto failure = alice.withFennel([&](FennelInterface& fennel) -> std::string {
      try {
        (fennel.*method)(argument...);
        return "";
      } catch (const WiFiError& error) {
        return error.description();
      }
    });
    simulation.runFor(10ms);
    return failure;
  }
  std::string set(const Registration& what) { return call(&FennelInterface::setTrafficRegistration, what); }
  std::string clear(const Registration& what) { return call(&FennelInterface::clearTrafficRegistration, what); }

  /// A transaction keeps the radio on the air.
  void switchOn() {
    ASSERT_EQ(call(&FennelInterface::beginTransaction, Transaction::meetwire), "");
    alice.radio().recordRequests();
  }

  void deliver(const DriverEvent& event) {
    alice.withFennel([&](FennelInterface& fennel) { fennel.handle(event); });
    simulation.runFor(10ms);
  }
  void hear(const WiFiAddress& peer) { deliver(fennelFrameFrom(peer)); }
  void lose(const WiFiAddress& peer) { deliver(FennelLostPeerEvent{peer}); }
  /// The peer is on another network, whose channel calls for retro mode.
  void hear(const WiFiAddress& peer, Indication indication, std::optional<WiFiAddress> hash = {}) {
    auto event = fennelFrameFrom(peer);
    event.frame.attributes.push_back({FennelActionFrame::DataPathState{
        .infraChannel = Channel{149}, .infraAddress = hash, .unicastOptions = indication}});
    deliver(event);
  }

  /// Gives the records of one kind that the radio has been sent since the last call.
  template <class Record>
  std::vector<Record> sent(Request number) {
    std::vector<Record> records;
    for (const auto& request : alice.radio().requests()) {
      if (request.number == number) records.push_back(platform::loadPrefix<Record>(request.data).value());
    }
    alice.radio().recordRequests();
    return records;
  }
  std::vector<std::string> sentRegistrations() {
    std::vector<std::string> texts;
    for (const auto& record : sent<TrafficRecord>(Request::fennelPeerTrafficRegistration)) {
      texts.push_back(fmt::format("{}{} {}", record.active != 0 ? '+' : '-', record.unique_id, record.address[5]));
    }
    return texts;
  }
  std::size_t neighborsOn(const char* interface) { return alice.kernelInterface(interface).neighbors.size(); }

  void collectAnalytics() {
    alice.daemon().run([] { platform::eventSink::collect(); });
  }
  std::vector<platform::Dictionary> analytics(const std::string& name) {
    std::vector<platform::Dictionary> payloads;
    for (const auto& event : alice.daemon().run([] { return platform::eventSink::storedEvents("peerlinkd"); })) {
      if (event.name.ends_with(name)) payloads.push_back(event.payload);
    }
    return payloads;
  }

  /// Writes into `news` what a watcher of Tandem is told.
  hopkit::PeerlinkFennelStateMonitor watchTandem() {
    hopkit::PeerlinkFennelStateMonitor monitor{
        alice.client.queue,
        {.availabilityUpdated = [this](const auto&, const auto& conflict) { news.push_back(conflict ? "no" : "yes"); }},
        {"Tandem"}};
    simulation.runFor(10ms);
    return monitor;
  }

  platform::Simulation simulation;
  platform::LogCapture log;
  FennelNode alice{simulation, "alice", 36};
  std::vector<std::string> news;
};

}  // namespace peerlink
