// What the daemon adds to finding a service, and what a crowd of peers costs it. All of it runs in the simulation,
// where waiting takes no time: the times are those of the work, and `air_ms` is what passes on the virtual clock.

#include <malloc.h>

#include <benchmark/benchmark.h>

#include "testing/Node.h"
#include "testing/RadioHost.h"
#include "testing/ScriptedNAN.h"

namespace peerlink {
namespace {

using namespace platform::drvbus;
using benchmark::Counter;
using standins::radio::RadioHost, standins::radio::Role;

/// Times `search`, but not the `cancel` that follows.
void timeSearches(benchmark::State& state, platform::Simulation& simulation, const auto& search, const auto& cancel) {
  TimeInterval onAir;
  for (auto _ : state) {
    const auto began = now();
    if (!search()) return state.SkipWithError("nothing was found");
    state.PauseTiming();
    onAir += now() - began;
    cancel();
    simulation.runFor(100ms);
    state.ResumeTiming();
  }
  state.counters["air_ms"] = Counter(onAir.fractionalSeconds() * 1000, Counter::kAvgIterations);
}

/// The baseline: from the subscribe record to the result event, between two bare radios.
void subscribeToResultOnRadiosAlone(benchmark::State& state) {
  platform::Simulation simulation;
  RadioHost alice{simulation}, bob{simulation};
  alice.enableNAN();
  bob.enableNAN();
  morvane80211_nan_publish_data publish{};
  publish.publish_id = 1;
  publish.publish_type = morvane80211_nan_publish_data::Type::solicited;
  alice.set(Role::nan, Request::nanPublish, publish);
  morvane80211_nan_subscribe_data subscribe{};
  subscribe.subscribe_id = 1;
  subscribe.subscribe_type = morvane80211_nan_subscribe_data::Type::active;

  const auto isFound = [&] { return !bob.take(Event::nanDiscoveryResult).empty(); };
  const auto search = [&] {
    isFound();  // drops what the last search has left
    bob.set(Role::nan, Request::nanSubscribe, subscribe);
    bool found = false;
    return simulation.runUntil([&] { return found = found || isFound(); });
  };
  timeSearches(state, simulation, search,
               [&] { bob.set(Role::nan, Request::nanCancelSubscribe, morvane80211_nan_cancel_subscribe_data{1}); });
}

/// From the client's call to its handler: its connections, both daemons and both radios.
void subscribeToResult(benchmark::State& state, bool isNANOn) {
  platform::Simulation simulation;
  Node alice{simulation, "alice"}, bob{simulation, "bob"};
  const Publication chat{{"chat"}, alice.client.queue};
  const Subscription other{{"other"}, bob.client.queue};
  if (!isNANOn) other.subscriber.cancel();
  simulation.runFor(10s);

  std::optional<Subscription> subscription;
  const auto search = [&] {
    subscription.emplace(hopkit::WiFiAwareSubscribeConfiguration{"chat"}, bob.client.queue);
    return simulation.runUntil([&] { return !subscription->found.empty(); });
  };
  timeSearches(state, simulation, search, [&] { subscription.reset(); });
}

/// An engine with one subscribe, whose client takes no notes. The driver is left out.
struct Crowd : ScriptedNAN {
  Crowd() {
    onQueue([&, &engine = engine()] { engine.createSubscribe(client, {"chat"}); });
  }

  /// The result of each peer, with its key as our own publishes carry one.
  static std::vector<DriverEvent> results(std::int64_t peers, std::uint8_t updateIndicator) {
    NANGenericServiceProtocol info{.instanceName = "Living Room"};
    info.modifyCustomAttributes().publicKey = OWEKeys::generate().publicKey();
    std::vector<DriverEvent> events;
    for (std::int64_t number = 0; number < peers; ++number) {
      events.emplace_back(
          NANDiscoveryResultEvent{1, 7, peerAddress(number), {}, announcement(7, updateIndicator, info)});
    }
    return events;
  }

  const std::shared_ptr<NANSubscribe::Instance::Delegate> client = std::make_shared<NANSubscribe::Instance::Delegate>();
};

/// Each known peer in turn repeats itself, or has new information that the client is told.
void discoveryEvent(benchmark::State& state, bool isNews) {
  Crowd crowd;
  auto events = Crowd::results(state.range(), 0);
  if (isNews) std::ranges::copy(Crowd::results(state.range(), 1), std::back_inserter(events));
  for (const auto& event : events) crowd.report(event);
  Crowd::onQueue([&, &nan = crowd.nan()] {
    std::size_t next = 0;
    for (auto _ : state) {
      nan.handle(events[next]);
      if (++next == events.size()) next = 0;
    }
  });
}

/// The mean over all peers of a crowd that is heard for the first time, and the memory that they then take.
void firstDiscoveryEvent(benchmark::State& state) {
  const auto allocated = [] { return static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd); };
  double bytes = 0;
  while (state.KeepRunningBatch(state.range())) {
    state.PauseTiming();
    {
      Crowd crowd;
      const auto events = Crowd::results(state.range(), 0);
      Crowd::onQueue([&, &nan = crowd.nan()] {
        const auto before = allocated();
        state.ResumeTiming();
        for (const auto& event : events) nan.handle(event);
        state.PauseTiming();
        bytes = allocated() - before;
      });
    }
    state.ResumeTiming();
  }
  state.counters["bytes"] = bytes;
  state.counters["bytes_per_peer"] = bytes / static_cast<double>(state.range());
}

BENCHMARK(subscribeToResultOnRadiosAlone)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK_CAPTURE(subscribeToResult, nanIsOn, true)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK_CAPTURE(subscribeToResult, nanIsOff, false)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK_CAPTURE(discoveryEvent, repeated, false)->RangeMultiplier(10)->Range(10, 1000);
BENCHMARK_CAPTURE(discoveryEvent, newInformation, true)->RangeMultiplier(10)->Range(10, 1000);
BENCHMARK(firstDiscoveryEvent)->RangeMultiplier(10)->Range(10, 1000);

}  // namespace
}  // namespace peerlink
