/*
 * Runs the radio daemon on a simulated desk machine, with a virtual radio on one side and client
 * programs on the other. A request is made inside a client's process, and the simulation then runs
 * until the completion has stored a code. Requests that the daemon makes of the user go to an
 * agent that writes them down as short texts and may hold the reply for the test to give. The
 * radio and the first client are built before the daemon, which starts only after the entitlements
 * have been written.
 */
#pragma once

#include <gmock/gmock.h>

#include "frameworks/wavekit/DaemonMsgport.h"
#include "frameworks/wavekit/Functions.h"
#include "frameworks/wavekit/RdWiFiClient.h"
#include "platform/desktop/Authorization.h"
#include "platform/msgport/Entitlements.h"
#include "platform/queue/Simulation.h"
#include "platform/system/Setting.h"
#include "platform/system/Users.h"
#include "platform/value/JSON.h"
#include "standins/radiantd/Launch.h"
#include "standins/radiantd/Settings.h"
#include "standins/radio/VirtualRadio.h"

namespace standins::radiantd {

using radio::Network;
using testing::Contains, testing::ElementsAre, testing::IsEmpty, testing::IsSupersetOf, testing::Not;
using Kind = radioport::Security;

inline constexpr std::uint32_t administrator = 1000, guest = 1001;
inline constexpr auto agentProgram = "/usr/bin/agent";

inline SSID nameOf(std::string_view text) { return copyOf(asBytes(text)); }
inline Password secret(std::string_view text) { return Password{asBytes(text)}; }
inline authentication::Personal withPassword(std::string_view text = "thirteen long") { return {secret(text)}; }
inline Credentials ada(std::string_view password = "secret") { return {"ada", secret(password)}; }

inline Network accessPoint(const std::string& ssid, Kind security = Kind::wpa2Personal) {
  // The second byte is the first character of the name: "Attic" gives 2, 65. Networks whose names
  // start with the same letter therefore share an address, unless the test changes it.
  Network network{.ssid = ssid, .bssid = {2, static_cast<std::uint8_t>(ssid[0])}, .channel = 36};
  network.password = security == Kind::open || security == Kind::owe ? "" : "thirteen long";
  network.security = security;
  // The account is filled in for every kind of security and matches the default of `ada`, just as
  // the password matches that of `withPassword`.
  network.accounts = {{.userName = "ada", .password = "secret"}};
  return network;
}

/// Notes the daemon's requests, and keeps the reply to the last one that a test answers.
struct NotingAgent final : UserAgent {
  void note(const std::string& request, const SSID& subject = {}) {
    // The subject follows directly, so a request that takes one ends in a space: "add " and
    // "Attic" are noted as "add Attic".
    notes.push_back(request + std::string{asText(subject)});
  }
  void hold(const std::string& request, Reply<> reply, AssociationID needingAccount = {}) {
    note(request);
    // Only one reply is kept, so a second held request replaces the first. The association is
    // overwritten too, and goes back to its default when the request passes none.
    held = std::move(reply);
    association = needingAccount;
  }

  void setWiFiPasswordForUserCredstore(Password password, SSID, Reply<>) override {
    // The password travels as the subject so that its text appears in the note, as in "store
    // thirteen long".
    note("store ", copyOf(password.bytes()));
  }
  void startUserMode8021XWithSSID(AssociationID id, UserMode8021XRequest request, Reply<> reply) override {
    // A request that may not involve the user is answered at once, as if no stored credentials
    // were found. `held` and `association` keep their earlier values.
    if (request.disableUserInteraction) {
      note("stored 802.1X");
      return reply(statusError(rawValue(CredentialStatus::itemNotFound)));
    }
    hold("802.1X", std::move(reply), id);
  }
  void startUserMode8021XWithPasspointDomainName(AssociationID id, std::string domain, std::string,
                                                 Reply<> reply) override {
    hold("802.1X " + domain, std::move(reply), id);
  }
  void startUserMode8021XWithProfile(AssociationID id, ByteString, std::string, Reply<> reply) override {
    hold("802.1X profile", std::move(reply), id);
  }
  void stopUserMode8021X() override { note("no 802.1X"); }
  void showAvailableWiFiNetworks() override { note("list"); }
  void showMICError(SSID network) override { note("MIC ", network); }
  void showDHCPMessage(std::string message, SSID) override { note(message); }
  void joinWiFiNetworkWithUserAgent(RdNetwork network, double, Reply<> reply) override {
    hold("join " + *network.ssid(), std::move(reply));
  }
  void startBrowsingForTetherDevices(Reply<>) override { note("browse"); }
  void stopBrowsingForTetherDevices(Reply<>) override { note("stop"); }
  void enableTetherDevice(RdTetherDevice phone, Reply<std::optional<HotspotInfo>> reply) override {
    // Answers immediately with the password that `accessPoint` gives to secured networks, and
    // leaves no note.
    reply({std::nullopt, HotspotInfo{phone.deviceIdentifier, secret("thirteen long")}});
  }
  void showAutoHotspotNotification(RdTetherDevice, bool isRetry, std::string) override {
    note(isRetry ? "retry" : "offer");
  }
  void showLowBatteryNotification(RdTetherDevice, std::string) override { note("battery"); }
  void dumpWiFiLogs(Reply<>) override { note("dump"); }
  void addCloudProfile(RdNetworkProfile profile) override { note("add ", profile.ssidData); }
  void updateCloudProfile(RdNetworkProfile profile) override { note("update ", profile.ssidData); }

  std::vector<std::string> notes;
  Reply<> held;
  AssociationID association{};
};

/// The outcomes of one request: 0 for success, or the error's code.
struct Codes {
  Completion handler() const {
    // The lambda copies the shared pointer, so a completion that arrives after the `Codes` object
    // is gone still has a vector to write to.
    return [all = all](const Outcome& outcome) { all->push_back(outcome ? outcome->code : 0); };
  }
  std::shared_ptr<std::vector<std::int64_t>> all = std::make_shared<std::vector<std::int64_t>>();
};

struct Program {
  Program(Machine& machine, std::uint32_t userID, std::string path = agentProgram)
      : process{machine, {std::move(path), userID, userID}} {}

  std::vector<EventType> events;
  Process process;
  const std::shared_ptr<NotingAgent> agent = std::make_shared<NotingAgent>();
  // Built inside the process and after `events` and `agent`, because its callback fills the one
  // and it is handed the other.
  RdWiFiClient wifi = process.run([this] {
    return RdWiFiClient{SerialQueue{"client"}, [this](const Event& event) { events.push_back(event.type); }, agent};
  });

  /// Makes a request as this program.
  auto ask(auto request, auto... argument) {
    // `request` is a pointer to a member of `RdWiFiClient`. The arguments are captured by
    // reference and moved from inside `run`, which hands back the result of the call.
    return process.run([&] { return (wifi.*request)(std::move(argument)...); });
  }
};

/// A machine with the radio daemon, one access point in range, and the agent of an administrator.
struct Radiantd : testing::Test {
  explicit Radiantd(std::uint64_t seed = 1) : simulation{seed} {
    administer([] {
      addSimulatedUserToGroup(administrator, authorization::administratorGroup);
      const Dictionary rights{{userAgentEntitlement, true}, {locationEntitlement, true}};
      // The rights go with the program's path and not with the user, so a `Program` of `guest`
      // that keeps the default path matches this entry too.
      const Dictionary entry{{"Program", agentProgram}, {"Entitlements", rights}};
      writeConfigurationFile(msgport::entitlementTablePath(), {{"Clients", Array{Value{entry}}}});
    });
    // The daemon comes last so that it finds the group and the entitlement table in place.
    startDaemon();
  }

  void administer(const std::function<void()>& work) { Process{machine, {"/usr/bin/administrator"}}.run(work); }
  void configure(const Dictionary& settings, std::uint32_t mode = Files::privateFile) {
    // The file is replaced as a whole, so settings from an earlier call must be passed again to
    // stay in force.
    administer([&] { Files::current().replace(Settings::path(), asBytes(jsonText(settings)), mode); });
    // Gives a running daemon a simulated second to react to the new file.
    simulation.runFor(1s);
  }
  void startDaemon() {
    // If a daemon is already there, `emplace` destroys it first, so a second call acts as a
    // restart.
    daemon.emplace(machine, Process::Identity{"/usr/libexec/radiantd"});
    daemon->run([] { SerialQueue{"main"}.async(launch); });
    simulation.settle();
  }

  std::int64_t await(const Codes& codes) {
    // The limit is simulated time. If no code comes, the expectation fails and `at(0)` below then
    // throws, which ends the test.
    EXPECT_TRUE(simulation.runUntil([&] { return !codes.all->empty(); }, 10min));
    simulation.settle();
    // This is the first code ever stored, so each request needs a fresh `Codes`; a reused one
    // would return the old result at once.
    return codes.all->at(0);
  }
  /// Makes a request that ends in a completion, and returns its code.
  std::int64_t perform(Program& program, auto request, auto... argument) {
    const Codes codes;
    // The completion goes in as the last argument, so `request` must name a method that takes its
    // completion there.
    program.ask(request, std::move(argument)..., codes.handler());
    return await(codes);
  }
  static AssociationRequest requestFor(const std::string& ssid, Authentication authentication = withPassword()) {
    return {.network = {.ssidData = nameOf(ssid)}, .authentication = std::move(authentication), .remember = true};
  }
  std::int64_t join(const std::string& ssid, Authentication authentication = withPassword(), Program* by = nullptr) {
    return perform(by != nullptr ? *by : user, &RdWiFiClient::associate, requestFor(ssid, std::move(authentication)));
  }
  std::vector<RdNetwork> scan(ScanRequest request = {}) {
    std::optional<std::vector<RdNetwork>> found;
    // The outcome is ignored, so a failed scan returns whatever list came with it. If no answer
    // comes at all, `value()` below throws.
    user.ask(&RdWiFiClient::scan, std::move(request), [&](const Outcome&, auto networks) { found = networks; });
    simulation.runUntil([&] { return found.has_value(); });
    return found.value();
  }

  /// Returns the name of the radio's network after some time, which the client's copy must show too.
  std::string joinedAfter(TimeInterval time) {
    simulation.runFor(time);
    auto name = radio.network() ? radio.network()->ssid : "";
    // When the client has no network, a default `RdNetwork` takes its place, so the comparison
    // also covers being disconnected.
    EXPECT_EQ(interface().network.value_or(RdNetwork{}).ssidData, nameOf(name));
    return name;
  }
  std::vector<std::string> notesAfter(TimeInterval time) {
    simulation.runFor(time);
    // Taking the notes empties the list, so each call returns just what was noted since the
    // previous one. A held reply stays.
    return std::exchange(user.agent->notes, {});
  }
  const RdInterface& interface() const { return user.wifi.interface(); }

  Simulation simulation;
  Machine machine{simulation, "desk"};
  const Network attic = accessPoint("Attic");
  // Started from a short-lived process after `attic`, which it puts on the air. The reference
  // stays in use after that process is gone, and across daemon restarts.
  radio::VirtualRadio& radio = Process{machine, {"/usr/bin/administrator"}}.run(
      [&]() -> auto& { return radio::VirtualRadio::start({.networks = {attic}}); });
  std::optional<Process> daemon;
  Program user{machine, administrator};
};

}  // namespace standins::radiantd
