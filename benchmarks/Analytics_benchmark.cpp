// What radiostatd adds to the driver's own cost, and what it keeps. The radio and the daemon are the real programs.

#include <benchmark/benchmark.h>

#include "frameworks/radiostat/Client.h"
#include "platform/msgport/Entitlements.h"
#include "platform/queue/Process.h"
#include "platform/queue/WaitForResult.h"
#include "platform/radioport/RadioPort.h"
#include "platform/system/Setting.h"
#include "radiostatd/Population/ChannelDiscovery.h"
#include "radiostatd/Population/Populator.h"
#include "radiostatd/Population/Sampler.h"
#include "radiostatd/Sampling/InfrastructureRadio.h"
#include "testing/LiveProgram.h"

namespace radiostatd {
namespace {

namespace fs = std::filesystem;

/// A temporary machine whose radio has joined a network. The calling thread works as one of its processes.
class JoinedMachine {
 public:
  JoinedMachine() {
    const Dictionary network{{"SSID", "Attic"}, {"Channel", 36}};
    writeConfigurationFile(configurationDirectory() / "radio.json", {{"Networks", Array{network}}});
    radio_.emplace("morvaneradio", root);
    eventually([] { return radioport::RadioPort::current().join("Attic", "") == 0; });
  }
  ~JoinedMachine() { fs::remove_all(root); }

  const Path root = fs::temp_directory_path() / ("morvane-benchmark-" + std::to_string(getpid()));

 private:
  Process::Identity identity() const {
    fs::create_directory(root);
    auto identity = Process::current().identity();
    identity.environment["MORVANE_ROOT"] = identity.environment["HOME"] = root;
    return identity;
  }

  Process process_{Machine::current(), identity()};
  const Process::Scope scope_{process_};
  std::optional<LiveProgram> radio_;
};

void fetchSamplesAlone(benchmark::State& state) {
  const JoinedMachine machine;
  InfrastructureRadio radio;
  UsageLedger usage;
  Sampler sampler{usage};
  ChannelDiscovery discovery{radio, sampler, usage, false, 0};
  discovery.build();
  if (!sampler.prepare(discovery.channels())) return state.SkipWithError("no subscription");
  state.counters["channels"] = static_cast<double>(discovery.channels().size());
  for (auto _ : state) {
    if (!sampler.refresh()) return state.SkipWithError("no sample");
  }
}

void fillNetworkActivity(benchmark::State& state) {
  const JoinedMachine machine;
  InfrastructureRadio radio;
  Populator populator{radio};
  populator.populate(Message{"NWA"});
  for (auto _ : state) {
    if (populator.populate(Message{"NWA"}).error) return state.SkipWithError("the message is incomplete");
  }
}

/// Each message is filled by the daemon and ingested. Every other one is submitted, and the rest are left to be purged.
void memoryAndDiskAfterMessages(benchmark::State& state) {
  const JoinedMachine machine;
  const Dictionary entry{{"Program", fs::read_symlink("/proc/self/exe").string()},
                         {"Entitlements", Dictionary{{entitlements::base, true}}}};
  writeConfigurationFile(msgport::entitlementTablePath(), {{"Clients", Array{entry}}});
  writeConfigurationFile(configurationDirectory() / "sandbox/morvanesys.radiostatd.json", {{"Write", Array{"$HOME"}}});
  const LiveProgram daemon{"radiostatd", machine.root};
  const Client client{SerialQueue{"client"}};
  constexpr auto group = GroupType::metricsService;
  const auto succeeds = [](const auto& start) { return !waitForResult<std::optional<ErrorObject>>(start); };
  eventually([&] { return succeeds([&](auto done) { client.registerMessageGroup(group, done); }); });

  constexpr int batch = 100;  // The daemon writes its state once for the requests that it finds waiting.
  for (auto _ : state) {
    for (int count = 0; count < state.range(); count += batch) {
      std::vector<Message> messages;
      while (messages.size() < batch) {
        auto filled = waitForResult<Response<Message>>([&](auto done) { client.getNewMessage("MMOSAI", group, done); });
        if (filled.error) return state.SkipWithError(filled.error->description.c_str());
        messages.push_back(std::move(*filled.result));
      }
      for (const auto& message : messages) client.ingestMessage(message);
      for (int index = 2; index < batch; index += 2) client.submitMessage(messages[index], group);
      if (!succeeds([&](auto done) { client.submitMessage(messages[0], group, done); })) {
        return state.SkipWithError("a submission failed");
      }
    }
  }

  state.counters["resident KiB"] = static_cast<double>(daemon.residentBytes()) / 1024;
  for (const auto& file : fs::recursive_directory_iterator{machine.root}) {
    if (!file.is_regular_file() || file.path().extension() == ".log") continue;
    const bool isSpool = file.path().filename().string().find(".jsonl") != std::string::npos;
    state.counters[isSpool ? "spools KiB" : "other files KiB"].value += static_cast<double>(file.file_size()) / 1024;
  }
}

BENCHMARK(fetchSamplesAlone)->UseRealTime()->Unit(benchmark::kMicrosecond);
BENCHMARK(fillNetworkActivity)->UseRealTime()->Unit(benchmark::kMicrosecond);
BENCHMARK(memoryAndDiskAfterMessages)->Arg(1'000)->Arg(100'000)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);

}  // namespace
}  // namespace radiostatd
