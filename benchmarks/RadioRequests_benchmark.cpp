/*
 * Times the two directions of traffic with a simulated radio: a small request to it, and bursts of
 * events from it. The argument of each benchmark switches one option of the radio, so that two
 * ways of doing the same work can be compared.
 */
#include <benchmark/benchmark.h>

#include "PeerFabric/MorvaneDevice/MorvaneDevice.h"
#include "platform/queue/Simulation.h"
#include "standins/radio/VirtualRadio.h"

namespace peerlink {
namespace {

using standins::radio::VirtualRadio;

void smallGet(benchmark::State& state) {
  const platform::Simulation simulation;
  VirtualRadio::start({.prefersUserClient = state.range(0) != 0});
  const auto device = MorvaneDevice::make();
  std::array<std::uint8_t, 3> code{};
  for (auto _ : state) device->get(rawValue(platform::drvbus::Request::countryCode), code, "en0");
}
BENCHMARK(smallGet)->ArgName("userClient")->Arg(0)->Arg(1);

void burstOfEvents(benchmark::State& state) {
  constexpr int burst = 100;
  platform::Simulation simulation;
  auto& radio = VirtualRadio::start({.offersEventPipe = state.range(0) != 0});
  const auto device = MorvaneDevice::make();
  std::int64_t count = 0;
  const auto source = device->startEventSource("fennel0", [&](std::int32_t, ByteView) { ++count; });
  const ByteString payload(400);
  for (auto _ : state) {
    for (int event = 0; event < burst; ++event) {
      radio.injectEvent(standins::radio::Role::fennel, platform::drvbus::Event::fennelActionFrame, payload);
    }
    // Lets the burst be handled within the timed part, which would otherwise cover little more
    // than the injection.
    simulation.settle();
  }
  // The rate is of events that reached the handler, not of those injected: 100 an iteration if
  // none is lost.
  state.SetItemsProcessed(count);
}
BENCHMARK(burstOfEvents)->ArgName("pipe")->Arg(0)->Arg(1);

}  // namespace
}  // namespace peerlink
