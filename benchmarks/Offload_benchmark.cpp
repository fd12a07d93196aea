// What one result of the DNS-SD offload costs while a client has 1, 10 or 100 browses: from a Fennel peer's new list of
// services, through the engine and the browser, to the encoded PTR and TXT records. The connection is left out.

#include <benchmark/benchmark.h>

#include "peerlinkdCore/FennelDiscovery/FennelDiscoveryEngine.h"
#include "peerlinkdCore/FennelInterface/FennelInterface.h"
#include "peerlinkdCore/SonarOffload/OffloadedServices.h"
#include "testing/Node.h"

namespace peerlink {
namespace {

struct EventCounter : SonarClient::Delegate {
  void handleEvent(SonarClient::EventType, const ByteString&, const std::optional<ByteString>&) override { ++events; }

  std::int64_t events = 0;
};

/// A peer's instance of each browsed type in turn appears and disappears, which makes two results.
void measureResults(benchmark::State& state, FennelDiscoveryEngine& engine) {
  const auto client = std::make_shared<EventCounter>();
  OffloadedServices services{engine, SonarClient{platform::msgport::Proxy<SonarClient::Delegate>{client}}};
  const FennelPeer silent{WiFiAddress::randomLocallyAdministered()};
  std::vector<FennelPeer> advertising(state.range(), silent);
  for (int number = 0; auto& peer : advertising) {
    const DNSRecords::PTR instance{"Living Room", {fmt::format("_service{}", number++)}};
    peer.advertisedServices.insert({1, instance, DNSRecords::TXT{instance, ByteString(100)}, {instance, 7000, "host"}});
    services.startBrowse(instance.identifier);
  }

  for (std::size_t next = 0; state.KeepRunningBatch(2); next = (next + 1) % advertising.size()) {
    engine.peerServicesUpdated(advertising[next], silent.advertisedServices);
    engine.peerServicesUpdated(silent, advertising[next].advertisedServices);
  }
  if (client->events != 2 * state.iterations()) state.SkipWithError("results were lost");
  services.removeAllServices();
}

void offloadResult(benchmark::State& state) {
  platform::Simulation simulation;
  Node node{simulation, "alice"};
  node.daemon().run([&] {
    fennelMain().runAndWait(
        [&] { measureResults(state, P2PMain::current()->controller().fennelInterface()->discoveryEngine()); });
  });
}

BENCHMARK(offloadResult)->RangeMultiplier(10)->Range(1, 100);

}  // namespace
}  // namespace peerlink
