#include "frameworks/wavekit/DaemonMsgport.h"
#include "platform/base/Fatal.h"
#include "testing/AgentNode.h"
#include "testing/Arbitrary.h"

namespace zevovaze {
namespace {

using wavepanes::Action;

/// With this limit an input takes far less time than the fuzzer allows.
constexpr int mostSteps = 40;

enum Step { request, joinRequest, action, daemonRequest, agentReport, wait, stepCount };

AgentSetup surroundings() {
  const Dictionary hotspot{{"SSID", "Attic"}, {"Password", atticPassword}, {"Channel", 36}};
  const Dictionary phone{{"Identifier", "phone"}, {"Name", "Phone"}, {"Hotspot", hotspot}};
  AgentSetup setup{.files = {{"nearby.json", {{"Phones", Array{phone}}}}}};
  setup.networks.push_back({.ssid = "Office",
                            .bssid = {2, 0, 0, 0, 0, 0xE1},
                            .channel = 11,
                            .security = radioport::Security::wpa2Enterprise,
                            .accounts = {{"phone", atticPassword}}});
  return setup;
}

void suggestWhatIsKnown(Arbitrary& input, AgentNode& node) {
  node.client.find("Office");
  const auto rows = node.client.cachedScanResults();
  std::vector<RdNetwork> networks;
  std::vector<SSID> names;
  for (const auto& row : rows) {
    if (row.network) names.push_back(networks.emplace_back(*row.network).ssidData);
  }
  input.suggest(rows);
  input.suggest(networks);
  input.suggest(names);
  input.suggest<Password>({passwordOf(atticPassword)});
  input.suggest<std::string>({"phone"});
}

/// The input is a series of calls that clients make to the agent and the radio daemon, and of a presenter's actions.
/// Whatever they hold, both programs must go on serving.
void fuzz(Arbitrary input) {
  Simulation simulation;
  AgentNode node{simulation, surroundings()};
  suggestWhatIsKnown(input, node);

  // It runs the agent's program, which the radio daemon demands of those who report to it.
  Process rogue{node.machine, {AgentNode::agentProgram}};
  const auto connect = [&](std::string_view service) {
    auto connection = rogue.run([&] { return msgport::Connection::open({std::string{service}}, SerialQueue{""}); });
    connection->resume();
    return connection;
  };
  const auto asClient = connect(daemonServiceName), asAgent = connect(daemonAgentServiceName);

  for (int step = 0; step < mostSteps && !input.atEnd(); ++step) {
    input.suggest<UUID>({node.client.uuid});
    switch (input.choose(stepCount)) {
      case request:
        input.call<UIProxyRequests>(*node.client.connection);
        break;
      case joinRequest:
        input.call<&UIProxyRequests::joinScanResult>(*node.client.connection);
        break;
      case action:
        if (node.presenter.questions.empty()) {
          node.presenter.perform(input.make<Action>());
        } else {
          node.presenter.answer(input.make<Action>());
        }
        break;
      case daemonRequest:
        input.call<DaemonRequests>(*asClient);
        break;
      case agentReport:
        input.call<AgentReports>(*asAgent);
        break;
      default:
        simulation.runFor(5s);
    }
    simulation.runFor(input.make<bool>() ? 1s : 0s);
  }
  simulation.runFor(10s);
  node.client.uiState();
  if (node.radiantd().hasEnded() || !node.terminateAgent()) fatal("A program has ended too early, or does not end");
}

}  // namespace
}  // namespace zevovaze

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  zevovaze::fuzz(platform::Arbitrary{{data, size}});
  return 0;
}
