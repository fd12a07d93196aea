// A client's request to the real radiostatd while a study samples, against the same request to an idle daemon.

#include <benchmark/benchmark.h>

#include "frameworks/radiostat/Client.h"
#include "frameworks/radiostat/Templates.h"
#include "frameworks/sigbase/SgbInterface.h"
#include "platform/msgport/Entitlements.h"
#include "platform/queue/Process.h"
#include "platform/queue/WaitForResult.h"
#include "platform/system/Setting.h"
#include "radiostatd/Base/Base.h"
#include "testing/LiveProgram.h"

namespace radiostatd {
namespace {

// Has to run inside the process whose environment names the root, and before the programs that use
// these files start.
void configureMachine(std::int64_t millisecondsBetweenSamples) {
  // The link leads to this benchmark's own executable, which is thus the client that gets the
  // entitlement.
  const Dictionary entry{{"Program", std::filesystem::read_symlink("/proc/self/exe").string()},
                         {"Entitlements", Dictionary{{entitlements::base, true}}}};
  writeConfigurationFile(msgport::entitlementTablePath(), {{"Clients", Array{entry}}});
  Files::current().replace(configurationDirectory() / "sandbox/morvanesys.radiostatd.json",
                           Files::current().read(SANDBOX_PROFILE).value());
  writeConfigurationFile(configurationDirectory() / "radio.json",
                         {{"Networks", Array{Dictionary{{"SSID", "Attic"}, {"Channel", 36}}}}});
  // So many samples outlast the measurement: even with a pause of 10 ms, 100,000 of them take at
  // least 1000 seconds.
  writeConfigurationFile(
      stateDirectory() / "morvanesys.radiostatd.json",
      {{"dps_duration_between_samples", millisecondsBetweenSamples}, {"dps_interrogation_sample_count", 100'000}});
}

/// The request is the one that competes with a study for the populator and the driver.
void measureQueries(benchmark::State& state, const Path& root) {
  configureMachine(state.range(0));
  const LiveProgram radio{"morvaneradio", root};
  // Joins the network that the configuration has set up, under the same name, and before the
  // daemon starts. The attempts also cover the time that the radio needs to start.
  const bool isJoined =
      eventually([] { return sigbase::SgbInterface{}.associate({.ssid = "Attic"}, std::nullopt) == 0; });
  const LiveProgram daemon{"radiostatd", root};

  const Client client{SerialQueue{"client"}};
  // Blocks until the reply is there, so requests follow one another and each iteration is one
  // round trip.
  const auto query = [&] {
    return !waitForResult<Response<Message>>([&](auto done) { client.queryNetworkActivity(done); }).error;
  };
  // Registers again on each attempt, since an earlier one may have come before the daemon was
  // ready.
  const auto isServed = [&] {
    client.registerMessageGroup(GroupType::networkActivity);
    return query();
  };
  if (!isJoined || !eventually(isServed)) return state.SkipWithError("the radio or the daemon did not start");
  if (state.range(0) != 0) {
    client.triggerDatapathDiagnostics(makeMessage("DPSN"), ReplyStyle::atOnce);
    // The log tells when the study has begun; without this wait the first requests could be timed
    // against an idle daemon.
    if (!eventually([&] { return daemon.log().find("Study: Instance") != std::string::npos; })) {
      return state.SkipWithError("the study did not start");
    }
  }
  for (auto _ : state) {
    if (query()) continue;
    state.SkipWithError("a request failed");
    break;
  }
}

/// The argument is the study's pause between samples in milliseconds, of which 1000 is the default. With 0 there is no
/// study.
void networkActivityQuery(benchmark::State& state) {
  const auto root = std::filesystem::temp_directory_path() / ("morvane-benchmark-" + std::to_string(getpid()));
  std::filesystem::create_directory(root);
  {
    // A copy of this process's identity, so the changed root applies only to the client made from
    // it.
    auto identity = Process::current().identity();
    identity.environment["MORVANE_ROOT"] = root;
    Process{Machine::current(), identity}.run([&] { measureQueries(state, root); });
  }
  // By now `measureQueries` has returned and its two programs are gone, so the next argument
  // starts from an empty directory.
  std::filesystem::remove_all(root);
}

// Three seconds leave room for about three samples at a pause of 1000 ms. Real time is used
// because much of the work happens in other processes, which this one's CPU time would miss.
BENCHMARK(networkActivityQuery)->Arg(0)->Arg(1000)->Arg(10)->MinTime(3)->UseRealTime()->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace radiostatd
