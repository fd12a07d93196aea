// What the user's agent costs: its list of networks, the delay of its UI state, and its wake-ups at rest. The last two
// run the real radio, radio daemon and agent.

#include <benchmark/benchmark.h>

#include "frameworks/wavekit/DaemonMsgport.h"
#include "frameworks/wavekit/UIProxyMsgport.h"
#include "platform/msgport/Connection.h"
#include "platform/msgport/Entitlements.h"
#include "platform/queue/Process.h"
#include "platform/queue/WaitForResult.h"
#include "platform/system/Setting.h"
#include "standins/radio/Server/RadioControlProtocol.h"
#include "testing/LiveProgram.h"
#include "testing/RadioAsset.h"

namespace wavekit {
namespace {

using namespace platform;
namespace fs = std::filesystem;

SSID numberedSSID(std::int64_t number) { return copyOf(asBytes(fmt::format("Network {}", number))); }

/// The argument is the number of scan results. Two access points share each name, and every fifth name is known.
void displayedList(benchmark::State& state) {
  std::vector<CachedNetwork> cache;
  std::vector<RdNetworkProfile> profiles;
  for (int index = 0; index < state.range(0); ++index) {
    const auto ssid = numberedSSID(index / 2 * 7919 % 10'007);
    const MACAddress bssid{2, 0, 0, 0, static_cast<std::uint8_t>(index >> 8), static_cast<std::uint8_t>(index)};
    cache.push_back(
        {.network = {
             .ssidData = ssid, .bssid = bssid, .rssi = -40 - index % 50, .securities = {Security::wpa2Personal}}});
    if (index % 10 == 0) profiles.push_back({.ssidData = ssid, .security = Security::wpa2Personal});
  }
  const RdInterface interface;
  for (auto _ : state) {
    const auto networks = networksMatching(cache, {});
    benchmark::DoNotOptimize(
        displayedScanResults({.networks = networks, .profiles = profiles, .interface = interface}, false));
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

/// A temporary machine with 50 networks in range, of which the agent has joined the first. The calling thread works as
/// one of its processes.
class Desk {
 public:
  Desk() {
    Array networks;
    for (int number = 0; number < 50; ++number) {
      networks.emplace_back(Dictionary{{"SSID", asText(numberedSSID(number))}, {"Channel", 36}});
    }
    writeConfigurationFile(configurationDirectory() / "radio.json", {{"Networks", networks}});
    const Dictionary entry{{"Program", (fs::read_symlink("/proc/self/exe").parent_path() / "zevovaze").string()},
                           {"Entitlements", Dictionary{{userAgentEntitlement, true}}}};
    writeConfigurationFile(msgport::entitlementTablePath(), {{"Clients", Array{entry}}});
    Files::current().replace(configurationDirectory() / "sandbox/radiantd.json",
                             Files::current().read(RADIANTD_SANDBOX_PROFILE).value());
    installRadioAsset();
    radio_.emplace("morvaneradio", root_);
    radiantd_.emplace("radiantd", root_);
    agent.emplace("zevovaze", root_);
    isJoined = eventually([&] { return join(0); });
  }
  ~Desk() {
    process_.kill();
    fs::remove_all(root_);
  }

  std::shared_ptr<msgport::Connection> connect(const msgport::Endpoint& endpoint,
                                               msgport::ExportedObject delegate = {}) const {
    auto connection = msgport::Connection::open(endpoint, queue_, std::move(delegate));
    connection->resume();
    return connection;
  }

  /// Returns when the join has ended, with false if it has failed.
  bool join(std::int64_t number) const {
    const auto connection = connect(msgport::Endpoint::ofThisUser(agentServiceName));
    const auto answer = waitForResult<msgport::Answer<Outcome>>([&](auto done) {
      connection->call<&UIProxyRequests::joinScanResult>(
          RdDisplayedScanResult{.profile = RdNetworkProfile{.ssidData = numberedSSID(number)}},
          JoinConfiguration{.noUserInteraction = true}, done);
    });
    connection->invalidate();
    return answer == msgport::Answer<Outcome>{Outcome{}};
  }

 private:
  Process::Identity identity() const {
    fs::create_directory(root_);
    auto identity = Process::current().identity();
    identity.environment["MORVANE_ROOT"] = root_;
    return identity;
  }

  const Path root_ = fs::temp_directory_path() / ("morvane-benchmark-" + std::to_string(getpid()));
  Process process_{Machine::current(), identity()};
  const Process::Scope scope_{process_};
  const SerialQueue queue_{"client"};
  std::optional<LiveProgram> radio_;
  std::optional<LiveProgram> radiantd_;

 public:
  std::optional<LiveProgram> agent;
  bool isJoined = false;
};

struct BarWatcher : UIProxyEvents {
  void didUpdateUIState(UIStateBits state, UIStateBits) override {
    const std::lock_guard lock{mutex};
    bars = state & uiState::anyBars;
    changed.notifyAll();
  }
  bool waitFor(UIStateBits wanted) {
    std::unique_lock lock{mutex};
    return changed.waitUntil(lock, now() + 10s, [&] { return bars == wanted; });
  }

  std::mutex mutex;
  Condition changed;
  UIStateBits bars = 0;
};

/// Measures from the command that changes the signal to the client's new bars. With the argument 1 the client scans
/// meanwhile, and joins follow each other without a pause. Each looks for a network that is out of range, because an
/// association would end the link whose signal is measured.
void radioEventToUIState(benchmark::State& state) {
  using standins::radio::RadioControlProtocol;
  const Desk desk;
  if (!desk.isJoined) return state.SkipWithError("the programs did not start");
  const auto watcher = std::make_shared<BarWatcher>();
  const auto radio = desk.connect({std::string{standins::radio::radioControlServiceName}});
  const auto agent = desk.connect(msgport::Endpoint::ofThisUser(agentServiceName),
                                  msgport::ExportedObject::as<UIProxyEvents>(watcher));
  waitForResult<msgport::Answer<Outcome>>(
      [&](auto done) { agent->call<&UIProxyRequests::startMonitoringEvents>(done); });

  const SerialQueue joiner{"joiner"};
  std::atomic<bool> isBusy = state.range(0) != 0;
  if (isBusy) agent->call<&UIProxyRequests::startScanning>(Reply<>{});
  joiner.async([&] {
    for (std::int64_t absent = 1000; isBusy; ++absent) desk.join(absent);
  });

  bool isWeak = false;
  for (auto _ : state) {
    sleepFor(10ms);
    isWeak = !isWeak;
    const std::vector<std::string> command{"network",
                                           fmt::format(R"({{"SSID": "Network 0", "RSSI": {}}})", isWeak ? -90 : -40)};
    const auto start = now();
    radio->call<&RadioControlProtocol::perform>(command, msgport::Reply<standins::radio::CommandResult>{});
    if (!watcher->waitFor(isWeak ? uiState::oneBar : uiState::fourBars)) {
      state.SkipWithError("the bars did not change");
      break;
    }
    state.SetIterationTime((now() - start).fractionalSeconds());
  }
  isBusy = false;
  joiner.runAndWait([] {});
}

/// No client watches. The count begins when the posting that follows the join's scan is over.
void wakeUpsAtRest(benchmark::State& state) {
  const Desk desk;
  if (!desk.isJoined) return state.SkipWithError("the programs did not start");
  sleepFor(15s);
  const auto before = desk.agent->wakeUps();
  for (auto _ : state) sleepFor(30s);
  state.counters["wakeUps"] = {static_cast<double>(desk.agent->wakeUps() - before), benchmark::Counter::kIsRate};
}

BENCHMARK(displayedList)->Arg(50)->Arg(500)->Unit(benchmark::kMicrosecond);
BENCHMARK(radioEventToUIState)->Arg(0)->Arg(1)->Iterations(1000)->UseManualTime()->Unit(benchmark::kMicrosecond);
BENCHMARK(wakeUpsAtRest)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);

}  // namespace
}  // namespace wavekit
