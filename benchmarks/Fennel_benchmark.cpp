// What one Fennel frame costs the daemon, from the driver's bytes to the peer's record, in a crowd of peers.

#include <benchmark/benchmark.h>

#include "standins/radio/Fennel/FennelFrames.h"
#include "testing/FennelNode.h"

namespace peerlink {
namespace {

/// The peers take turns. Every tenth has a session with this device.
void fennelFrameAmongPeers(benchmark::State& state) {
  platform::Simulation simulation;
  FennelNode alice{simulation, "alice"};
  alice.withFennel([](auto& fennel) { fennel.beginTransaction(hopkit::PeerlinkSPITransactionType::meetwire); });
  simulation.runFor(10ms);

  const auto peerCount = static_cast<std::size_t>(state.range(0));
  const auto bytes = standins::radio::masterIndication({.countryCode = asBytes("US")}).take();
  alice.withFennel([&](FennelInterface& fennel) {
    for (std::size_t i = 0; i < peerCount; ++i) {
      auto event = fennelFrameFrom(neighborAddress(i));
      using enum FennelActionFrame::UnicastMasterIndicationOptions;
      if (i % 10 == 0) event.frame.attributes = {{FennelActionFrame::DataPathState{.unicastOptions = deskspanStart}}};
      fennel.handle(event);
    }
    std::size_t turn = 0;
    for (auto _ : state) {
      auto event = fennelFrameFrom(neighborAddress(turn));
      if (++turn == peerCount) turn = 0;
      BinaryDecoder in{bytes};
      event.frame = FennelActionFrame::Frame::read(in);
      fennel.handle(std::move(event));
    }
  });
  if (alice.peerCount() != peerCount) state.SkipWithError("the peers were not heard");
}
BENCHMARK(fennelFrameAmongPeers)->Arg(10)->Arg(100)->Arg(1000)->UseRealTime();

}  // namespace
}  // namespace peerlink
