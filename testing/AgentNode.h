#pragma once

#include "platform/desktop/Authorization.h"
#include "platform/desktop/SimulatedDesktop.h"
#include "platform/queue/SignalSource.h"
#include "platform/settings/UserDefaults.h"
#include "platform/sinks/EventSink.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"
#include "platform/system/Users.h"
#include "standins/radiantd/Launch.h"
#include "standins/radio/VirtualRadio.h"
#include "testing/Entitlements.h"
#include "testing/RadioAsset.h"
#include "testing/ScriptedPresenter.h"
#include "testing/UIProgram.h"
#include "zevovaze/Agent/Launch.h"

namespace zevovaze {

using standins::radio::Network;

inline constexpr auto atticPassword = "open sesame";
inline Network attic() {
  return {.ssid = "Attic", .bssid = {2, 0, 0, 0, 0, 0xA1}, .channel = 36, .password = atticPassword};
}
/// An open network.
inline Network cafe() { return {.ssid = "Cafe", .bssid = {2, 0, 0, 0, 0, 0xC1}, .channel = 6}; }

struct AgentSetup {
  std::vector<Network> networks{attic(), cafe()};
  /// The content of files by their names in the configuration directory, such as "nearby.json" and "system.json".
  /// Unless "radiantd.json" is among them, the radio daemon never joins or asks by itself.
  std::map<std::string, Dictionary> files;
  Dictionary userDefaults;
  bool isAdministrator = true;         ///< This is said of `agentUser`; `otherUser` is none.
  std::vector<std::string> arguments;  ///< This and the next are the agent's.
  decltype(Process::Identity::environment) environment;
};

/// A simulated machine with its radio, the radio daemon and the real agent of `agentUser`, who runs a monitoring UI
/// client and a presenter. All analytics events are collected.
///
///     AgentNode node{simulation};
///     const auto join = node.client.join(node.client.find("Attic"));
///     node.presenter.awaitDialog<wavepanes::RdJoinDialog>();
///     node.presenter.perform({.kind = Action::Kind::accept, .credentials = {.password = passwordOf(atticPassword)}});
///     EXPECT_EQ(node.client.await(join), std::nullopt);
class AgentNode {
  Simulation& simulation_;
  const std::unique_ptr<Machine> ownMachine_;

 public:
  static constexpr auto agentProgram = "/usr/libexec/zevovaze";

  explicit AgentNode(Simulation& simulation, const AgentSetup& setup = {}) : AgentNode{simulation, nullptr, setup} {}
  /// Moves in with the programs of another node, whose radio and entitlements stay. It must go before that node.
  AgentNode(Simulation& simulation, Machine& shared, const AgentSetup& setup = {})
      : AgentNode{simulation, &shared, setup} {}

  /// Does `work` at once as a process of root, which sees the machine's files, spools and notices.
  auto administer(auto work) { return Process{machine, {"/usr/bin/administrator"}}.run(work); }
  /// Does `work` at once as a process of the user, which sees the agent's settings, credentials and spools.
  auto asUser(auto work, std::uint32_t userID = agentUser) {
    return Process{machine, {"/usr/bin/shell", userID, userID}}.run([&] {
      useUserDirectories();
      return work();
    });
  }

  /// Replaces a file of the configuration directory, and lets the programs that watch it notice.
  void configure(const std::string& file, const Dictionary& content) {
    administer([&] { writeConfigurationFile(configurationDirectory() / file, content); });
    simulation_.settle();
  }
  void setUserDefault(std::string_view key, Value value) {
    asUser([&] { UserDefaults{std::string{agentServiceName}}.set(key, value); });
    simulation_.settle();
  }
  Value userDefault(std::string_view key) {
    return asUser([&] { return UserDefaults{std::string{agentServiceName}}.get(key); });
  }

  /// Lets `change` use a `wifiCredstore::Writer` of the user's.
  auto changeSecrets(auto change) {
    return asUser([&] {
      wifiCredstore::Writer secrets{SerialQueue{"secrets"}};
      return change(secrets);
    });
  }

  /// Starts one more UI client.
  UIProgram makeClient(UIProgramOptions options = {}) { return UIProgram{simulation_, machine, std::move(options)}; }

  /// Joins and remembers a network as the user would, and lets a second pass.
  Outcome join(const Network& network) {
    JoinConfiguration configuration{.noUserInteraction = true};
    if (!network.password.empty()) configuration.credentials.password = passwordOf(network.password);
    auto outcome = client.await(client.join(client.find(network.ssid), configuration));
    simulation_.runFor(1s);
    return outcome;
  }
  /// Returns the name of the network that the radio itself has joined, or "".
  std::string joinedSSID() { return radio().network() ? radio().network()->ssid : ""; }

  // Each of these two kills the program if it runs, and lets a new one come as far as it can without time passing.
  void startRadiantd() {
    radiantd_.emplace(machine, Process::Identity{"/usr/libexec/radiantd"});
    radiantd_->run([] { SerialQueue{"main"}.async(standins::radiantd::launch); });
    simulation_.settle();
  }
  /// `client` and `presenter` connect to the new agent of `agentUser`.
  void startAgent(std::uint32_t userID = agentUser) {
    agents_.erase(userID);
    agents_.try_emplace(userID, machine, Process::Identity{agentProgram, userID, userID, 0, setup_.environment});
    agent(userID).run([this] { SerialQueue{"main"}.async([arguments = setup_.arguments] { launch(arguments); }); });
    simulation_.settle();
    if (userID != agentUser) return;
    client.connect();
    presenter.connect();
  }

  /// Sends SIGTERM. Gives the agent's exit status, or none if it does not end.
  std::optional<int> terminateAgent() {
    SignalSource::send(Signal::terminate, agent());
    simulation_.runUntil([&] { return agent().hasEnded(); });
    simulation_.settle();
    return agent().exitStatus();
  }

  Process& agent(std::uint32_t userID = agentUser) { return agents_.at(userID); }
  Process& radiantd() { return *radiantd_; }
  standins::radio::VirtualRadio& radio() { return *radio_; }
  SimulatedDesktop& desktop() { return SimulatedDesktop::of(machine); }

  Machine& machine;
  UIProgram client{simulation_, machine};
  wavepanes::ScriptedPresenter presenter{simulation_, machine, agentUser};

 private:
  AgentNode(Simulation& simulation, Machine* shared, const AgentSetup& setup)
      : simulation_{simulation},
        ownMachine_{shared != nullptr ? nullptr : std::make_unique<Machine>(simulation, "desk")},
        machine{shared != nullptr ? *shared : *ownMachine_},
        setup_{setup} {
    administer([&] {
      radio_ = &standins::radio::VirtualRadio::current();
      for (const auto& network : setup.networks) radio_->putNetwork(network);
      addEntitlements();
      if (setup.isAdministrator) addSimulatedUserToGroup(agentUser, authorization::administratorGroup);
      installRadioAsset();
      eventSink::collect();
    });
    configure("radiantd.json", {{"AutoJoin", false}});
    for (const auto& [file, content] : setup.files) configure(file, content);
    for (const auto& [key, value] : setup.userDefaults) setUserDefault(*key.text(), value);
    startRadiantd();
    startAgent();
  }

  static void addEntitlements() {
    const std::pair<const char*, Dictionary> rights[] = {
        {agentProgram,
         {{"morvanesys.wifi.agent", true},
          {"morvanesys.radio.observe", true},
          {"morvanesys.wifi.bypass-location-services", true}}},
        {menuProgram,
         {{"morvanesys.private.wifi-ui.join-delegate", true}, {"morvanesys.wifi.bypass-location-services", true}}},
        {passwordsProgram, {{"credstore-access-groups", Array{"morvane"}}}},
    };
    for (const auto& [program, granted] : rights) grantEntitlements(program, granted);
  }

  const AgentSetup setup_;
  standins::radio::VirtualRadio* radio_ = nullptr;
  std::optional<Process> radiantd_;
  std::map<std::uint32_t, Process> agents_;
};

}  // namespace zevovaze
