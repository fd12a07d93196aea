// A small request through the real morvaneradio, against as many bytes bounced over a bare local socket.

#include <benchmark/benchmark.h>

#include "benchmarks/BareSocket.h"
#include "platform/queue/Process.h"
#include "platform/radioport/RadioPort.h"
#include "testing/LiveProgram.h"

namespace platform::radioport {
namespace {

void smallGetThroughMorvaneradio(benchmark::State& state) {
  // The process ID keeps benchmarks that run at the same time out of each other's directory.
  const auto root = std::filesystem::temp_directory_path() / ("morvane-benchmark-" + std::to_string(getpid()));
  std::filesystem::create_directory(root);
  {
    // The inner block ends the client and the radio, in reverse order of their making, before
    // their directory is removed.
    const LiveProgram radio{"morvaneradio", root};
    auto identity = Process::current().identity();
    // Has to be set before the client is made from this identity, so that it has the same root as
    // the radio.
    identity.environment["MORVANE_ROOT"] = root;
    Process client{Machine::current(), identity};
    const Process::Scope scope{client};

    auto& port = RadioPort::current();
    std::array<std::uint8_t, 3> code{};
    const auto get = [&] {
      return port.request(Role::infrastructure, drvbus::Request::countryCode, Direction::get, 0, code, code).status ==
             0;
    };
    // The program starts on its own time, so the request is repeated until one succeeds. After a
    // failure the loop below makes no iterations.
    if (!eventually(get)) state.SkipWithError("the radio did not start");
    for (auto _ : state) {
      if (get()) continue;
      // Marking the error does not leave a running loop, hence the `break`.
      state.SkipWithError("a request failed");
      break;
    }
  }
  std::filesystem::remove_all(root);
}

BENCHMARK(bareSocket)->Arg(64)->UseRealTime();
BENCHMARK(smallGetThroughMorvaneradio)->UseRealTime();

}  // namespace
}  // namespace platform::radioport
