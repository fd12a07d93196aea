#include <gmock/gmock.h>

#include "WlanCtl/Morvane80211ANQP.h"
#include "WlanCtl/Morvane80211Radiant.h"
#include "WlanCtl/Morvane80211Status.h"
#include "frameworks/wavekit/DaemonMsgport.h"
#include "frameworks/wavekit/Functions.h"
#include "frameworks/wavekit/RdWiFiClient.h"
#include "frameworks/wavekit/UserAgent.h"
#include "platform/desktop/Authorization.h"
#include "platform/desktop/SimulatedDesktop.h"
#include "platform/msgport/Entitlements.h"
#include "platform/msgport/Listener.h"
#include "platform/queue/EdgeFaults.h"
#include "platform/queue/SignalSource.h"
#include "platform/queue/Simulation.h"
#include "platform/radioport/RadioPort.h"
#include "platform/system/ConfigurationFile.h"
#include "platform/system/Directories.h"
#include "platform/system/Users.h"
#include "platform/value/JSON.h"
#include "platform/value/ValueRef.h"
#include "standins/radiantd/Launch.h"
#include "standins/radiantd/Settings.h"
#include "standins/radio/VirtualRadio.h"
#include "testing/LibraryHandle.h"
#include "testing/Seeds.h"

namespace standins::radiantd {
namespace {

using radio::Network;
using testing::Contains, testing::ElementsAre, testing::IsEmpty, testing::IsSupersetOf, testing::Not;
using Kind = radioport::Security;

constexpr std::uint32_t administrator = 1000, guest = 1001;
constexpr auto agentProgram = "/usr/bin/agent";

SSID nameOf(std::string_view text) { return copyOf(asBytes(text)); }
Password secret(std::string_view text) { return Password{asBytes(text)}; }
authentication::Personal withPassword(std::string_view text = "thirteen long") { return {secret(text)}; }
Credentials ada(std::string_view password = "secret") { return {"ada", secret(password)}; }

Network accessPoint(const std::string& ssid, Kind security = Kind::wpa2Personal) {
  Network network{.ssid = ssid, .bssid = {2, static_cast<std::uint8_t>(ssid[0])}, .channel = 36};
  network.password = security == Kind::open || security == Kind::owe ? "" : "thirteen long";
  network.security = security;
  network.accounts = {{.userName = "ada", .password = "secret"}};
  return network;
}

/// Notes the daemon's requests, and keeps the reply to the last one that a test answers.
struct NotingAgent final : UserAgent {
  void note(const std::string& request, const SSID& subject = {}) {
    notes.push_back(request + std::string{asText(subject)});
  }
  void hold(const std::string& request, Reply<> reply, AssociationID needingAccount = {}) {
    note(request);
    held = std::move(reply);
    association = needingAccount;
  }

  void setWiFiPasswordForUserCredstore(Password password, SSID, Reply<>) override {
    note("store ", copyOf(password.bytes()));
  }
  void startUserMode8021XWithSSID(AssociationID id, UserMode8021XRequest request, Reply<> reply) override {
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
  RdWiFiClient wifi = process.run([this] {
    return RdWiFiClient{SerialQueue{"client"}, [this](const Event& event) { events.push_back(event.type); }, agent};
  });

  /// Makes a request as this program.
  auto ask(auto request, auto... argument) {
    return process.run([&] { return (wifi.*request)(std::move(argument)...); });
  }
};

struct Radiantd : testing::Test {
  explicit Radiantd(std::uint64_t seed = 1) : simulation{seed} {
    administer([] {
      addSimulatedUserToGroup(administrator, authorization::administratorGroup);
      const Dictionary rights{{userAgentEntitlement, true}, {locationEntitlement, true}};
      const Dictionary entry{{"Program", agentProgram}, {"Entitlements", rights}};
      writeConfigurationFile(msgport::entitlementTablePath(), {{"Clients", Array{Value{entry}}}});
    });
    startDaemon();
  }

  void administer(const std::function<void()>& work) { Process{machine, {"/usr/bin/administrator"}}.run(work); }
  void configure(const Dictionary& settings, std::uint32_t mode = Files::privateFile) {
    administer([&] { Files::current().replace(Settings::path(), asBytes(jsonText(settings)), mode); });
    simulation.runFor(1s);
  }
  void startDaemon() {
    daemon.emplace(machine, Process::Identity{"/usr/libexec/radiantd"});
    daemon->run([] { SerialQueue{"main"}.async(launch); });
    simulation.settle();
  }

  std::int64_t await(const Codes& codes) {
    EXPECT_TRUE(simulation.runUntil([&] { return !codes.all->empty(); }, 10min));
    simulation.settle();
    return codes.all->at(0);
  }
  /// Makes a request that ends in a completion, and returns its code.
  std::int64_t perform(Program& program, auto request, auto... argument) {
    const Codes codes;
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
    user.ask(&RdWiFiClient::scan, std::move(request), [&](const Outcome&, auto networks) { found = networks; });
    simulation.runUntil([&] { return found.has_value(); });
    return found.value();
  }

  /// Returns the name of the radio's network after some time, which the client's copy must show too.
  std::string joinedAfter(TimeInterval time) {
    simulation.runFor(time);
    auto name = radio.network() ? radio.network()->ssid : "";
    EXPECT_EQ(interface().network.value_or(RdNetwork{}).ssidData, nameOf(name));
    return name;
  }
  std::vector<std::string> notesAfter(TimeInterval time) {
    simulation.runFor(time);
    return std::exchange(user.agent->notes, {});
  }
  const RdInterface& interface() const { return user.wifi.interface(); }

  Simulation simulation;
  Machine machine{simulation, "desk"};
  const Network attic = accessPoint("Attic");
  radio::VirtualRadio& radio = Process{machine, {"/usr/bin/administrator"}}.run([&]() -> auto& {
    return radio::VirtualRadio::start({.networks = {attic}});
  });
  std::optional<Process> daemon;
  Program user{machine, administrator};
};

TEST_F(Radiantd, JoinsAndRemembersEveryKindOfNetwork) {
  const authentication::Enterprise account{ada()}, wrongAccount{ada("guess")};
  const auto wrong = withPassword("thirteen lung");
  const struct {
    Kind kind;
    Security heard, remembered;
    Authentication right;
    std::optional<Authentication> wrong;
  } rows[] = {
      {Kind::open, Security::none, Security::none, {}, account},
      {Kind::owe, Security::owe, Security::owe, {}, account},
      {Kind::wep, Security::wep, Security::wep, withPassword(), wrong},
      {Kind::wpaMixedPersonal, Security::wpa2Personal, Security::wpaPersonalMixed, withPassword(), wrong},
      {Kind::wpa3Transition, Security::wpa3Transition, Security::wpa3Transition, withPassword(), wrong},
      {Kind::wpa3Personal, Security::wpa3Personal, Security::wpa3Personal, withPassword(), wrong},
      {Kind::dynamicWEP, Security::wep, Security::dynamicWEP, account, wrongAccount},
      {Kind::wpa2Enterprise, Security::wpa2Enterprise, Security::wpa2Enterprise, account, Authentication{}},
      {Kind::wpa3Enterprise, Security::wpa3Enterprise, Security::wpa3Enterprise, account, wrongAccount},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(rawValue(row.kind));
    user.ask(&RdWiFiClient::disassociate);
    simulation.runFor(2s);
    radio.putNetwork(accessPoint("Attic", row.kind));
    EXPECT_EQ(scan().at(0).securityType(), row.heard);
    EXPECT_NE(join("Attic", *row.wrong), 0);
    EXPECT_EQ(joinedAfter(0s), "");
    EXPECT_EQ(join("Attic", row.right), 0);
    EXPECT_TRUE(interface().ipv4.isRoutable && !interface().isAuthenticating8021X);
    EXPECT_EQ(user.wifi.allNetworkProfiles().at(0).security, row.remembered);
  }
  EXPECT_EQ(join("Nowhere"), errors::networkUnreachable);
  EXPECT_EQ(joinedAfter(0s), "Attic");
}

TEST_F(Radiantd, JoinsAnotherAccessPointOfTheNetworkOnlyIfTheChosenOneHasGone) {
  auto nearest = attic;
  nearest.bssid[2] = 1;
  nearest.signalStrength = -30;
  radio.putNetwork(nearest);
  auto request = requestFor("Attic");
  request.network.bssid = attic.bssid;
  for (const auto& expected : {attic, nearest}) {
    EXPECT_EQ(perform(user, &RdWiFiClient::associate, request), 0);
    EXPECT_EQ(radio.network()->bssid, expected.bssid);
    radio.removeNetwork(attic.bssid);
    simulation.runFor(30s);
  }
}

TEST_F(Radiantd, GoesFromTheWPA3OfOneBandToTheWPA2OfAnotherUnlessThatMayBeForged) {
  auto guestNetwork = accessPoint("Guests");
  guestNetwork.device = "router";
  radio.putNetwork(guestNetwork);  // It tells of the 6 GHz band.
  const std::pair<std::string, Kind> rows[] = {
      {"Mixed", Kind::wpa2Personal}, {"Both on one band", Kind::wpa3Transition}, {"Pure", Kind::wpa2Personal}};
  for (const auto& [ssid, lowSecurity] : rows) {
    SCOPED_TRACE(ssid);
    auto low = accessPoint(ssid, lowSecurity), high = accessPoint(ssid, Kind::wpa3Personal);
    high.is6GHz = true;
    high.channel = 5;
    high.bssid[2] = 6;
    high.signalStrength = -30;
    low.device = high.device = "router";
    radio.putNetwork(high);
    if (ssid != "Pure") radio.putNetwork(low);
    for (int joins = 0; joins < 2; ++joins) {
      scan();
      ASSERT_EQ(join(ssid), 0);
      ASSERT_EQ(radio.network()->bssid, high.bssid);
      radio.putNetwork(low);
      simulation.runFor(10s);
    }
    low.security = Kind::wpa2Personal;
    radio.putNetwork(low);
    radio.removeNetwork(high.bssid);
    EXPECT_EQ(joinedAfter(1min), ssid != "Pure" ? ssid : "");
    radio.removeNetwork(low.bssid);
  }
}

TEST_F(Radiantd, ScansForHiddenAndColocatedNetworksAndCountsMisses) {
  auto hidden = accessPoint("Hidden"), high = accessPoint("High", Kind::wpa3Personal);
  hidden.isClosed = high.is6GHz = true;
  high.channel = 5;
  high.bssid[2] = 6;
  hidden.device = high.device = "router";
  radio.putNetwork(hidden);
  radio.putNetwork(high);
  EXPECT_EQ(scan().size(), 2U);
  EXPECT_EQ(scan({.ssids = {nameOf("Hidden")}}).size(), 3U);
  EXPECT_THAT(scan({.channel = RdChannel{5, Band::ghz6}}).at(0).colocatedBSSIDs, ElementsAre(hidden.bssid));
  ASSERT_EQ(join("High"), 0);
  EXPECT_TRUE(user.wifi.allNetworkProfiles().at(0).isStandalone6G);

  radio.removeNetwork(attic.bssid);
  for (const auto cached : {3U, 2U}) {
    simulation.runFor(2s);
    EXPECT_EQ(scan().size(), 2U);
    EXPECT_EQ(user.wifi.cachedNetworks({}).size(), cached);
  }
}

TEST_F(Radiantd, TakesTurnsBetweenUsersScansAndMakesNoneForAClientThatHasGone) {
  auto hidden = attic;
  hidden.isClosed = true;
  radio.putNetwork(hidden);
  ASSERT_EQ(join("Attic"), 0);
  radio.leave();
  simulation.runFor(2s);
  std::vector<std::unique_ptr<Program>> crowd;
  for (int client = 0; client < 2; ++client) {
    crowd.push_back(std::make_unique<Program>(machine, guest));
    for (int number = 0; number < 40; ++number) {
      const auto name = nameOf(fmt::format("{} {}", client, number));
      crowd.back()->ask(&RdWiFiClient::scan, ScanRequest{.ssids = {name}}, RdWiFiClient::ScanCompletion{});
    }
  }
  simulation.settle();
  user.ask(&RdWiFiClient::performAutoJoin, 1);
  EXPECT_EQ(joinedAfter(20s), "Attic");

  crowd.clear();
  simulation.runFor(10s);  // The scan that was under way may end.
  radio.recordRequests();
  simulation.runFor(1min);
  EXPECT_EQ(std::ranges::count(radio.requests(), drvbus::Request::scanRequest, &radio::ReceivedRequest::number), 0);
}

TEST_F(Radiantd, LearnsAnOperatorAlsoWhileAnotherProgramAsksForOne) {
  auto cafe = accessPoint("Cafe", Kind::wpa2Enterprise);
  cafe.passpoint = {{.domainNames = {"cafe.example"}}};
  radio.putNetwork(cafe);
  Process{machine, {"/usr/bin/other"}}.run([&] {
    const Dictionary accessPoint{{"BSSID", colonHexString(cafe.bssid)}, {"CHANNEL", cafe.channel}};
    Value query = Dictionary{{"GAS_PROTOCOL", 0}, {"GAS_QUERY", Array{268}}, {"GAS_NETWORKS", Array(9, accessPoint)}};
    EXPECT_EQ(Morvane80211GasRequest(wlanctl::LibraryHandle{"en0"}, borrowedRef(query)), 0);
  });
  const RdNetwork network{.bssid = cafe.bssid, .channel = {cafe.channel, Band::ghz5}};
  EXPECT_EQ(perform(user, &RdWiFiClient::queryANQPElements, network, TimeInterval{}), 0);
  EXPECT_THAT(user.wifi.cachedANQPElements().at(0).domainNames, ElementsAre("cafe.example"));
}

TEST_F(Radiantd, SendsEventsAtOnceAlsoDuringAScanAndIsSilentWhenIdle) {
  using enum EventType;
  EXPECT_EQ(simulation.pendingAlarms(), 0U);
  ASSERT_EQ(join("Attic"), 0);
  EXPECT_THAT(user.events, IsSupersetOf({interfaceAdded, power, scanCacheUpdated, joinDidStart, link, ssid, bssid,
                                         ipStatus, preferences, joinDidComplete}));
  EXPECT_THAT(notesAfter(10s), ElementsAre("add Attic"));
  EXPECT_EQ(simulation.pendingAlarms(), 0U);

  user.ask(&RdWiFiClient::scan, ScanRequest{}, RdWiFiClient::ScanCompletion{});
  simulation.runFor(100ms);
  user.events.clear();
  auto changed = attic;
  changed.signalStrength = -81;
  changed.dhcpMessage = "Welcome";
  radio.putNetwork(changed);
  simulation.settle();
  radio.injectEvent(radioport::Role::fennel, drvbus::Event::fennelRealtimeModeStart);
  radio.injectEvent(radioport::Role::infrastructure, drvbus::Event::unicastMICFailure);
  simulation.settle();
  EXPECT_THAT(user.events, ElementsAre(linkQuality, realTimeModeDidStart));
  EXPECT_EQ(interface().network->rssi, -81);
  user.events.clear();
  radio.removeInterface(radioport::Role::fennel);
  simulation.settle();
  EXPECT_THAT(user.events, ElementsAre(realTimeModeDidEnd, virtualInterfaceState));
  SignalSource::send(Signal::user1, *daemon);
  EXPECT_THAT(notesAfter(2s), ElementsAre("MIC Attic", "dump", "Welcome"));
  radio.removeNetwork(changed.bssid), simulation.runFor(1s), radio.putNetwork(changed);
  EXPECT_EQ(joinedAfter(10s), "Attic");
  EXPECT_THAT(notesAfter(0s), Not(Contains("Welcome")));

  EXPECT_EQ(perform(user, &RdWiFiClient::startIBSSMode, nameOf("Desk"), 11), 0);
  EXPECT_EQ(interface().mode, InterfaceMode::ibss);
  EXPECT_EQ(joinedAfter(1min), "Desk");
}

TEST_F(Radiantd, AnswersAnInterruptedAssociationOnceAndLeavesNoLink) {
  auto slow = attic;
  slow.associationTime = 1s;
  radio.putNetwork(slow);
  const std::function<void(AssociationID)> interruptions[] = {
      [&](AssociationID association) { user.ask(&RdWiFiClient::cancelAssociation, association); },
      [&](AssociationID) { user.ask(&RdWiFiClient::disassociate); },
      [&](AssociationID) { EXPECT_EQ(join("Nowhere"), errors::networkUnreachable); },
      [&](AssociationID) { radio.setPower(false), simulation.settle(), radio.setPower(true); },
      [&](AssociationID) { radio.unplug(), radio.plugIn(); },
      [&](AssociationID) { daemon.reset(), simulation.runFor(5s), startDaemon(); },
      [&](AssociationID) {
        // The daemon cannot see the new link yet.
        radio.refuse({.status = errors::busy, .number = drvbus::Request::power});
        simulation.runFor(1s);
        EXPECT_TRUE(radio.network());
        radio.stopRefusing();
        startDaemon();
      },
  };
  for (const auto& interrupt : interruptions) {
    SCOPED_TRACE(&interrupt - interruptions);
    scan();
    const Codes codes;
    const auto association = user.ask(&RdWiFiClient::associate, requestFor("Attic"), codes.handler());
    simulation.runFor(500ms);
    interrupt(association);
    EXPECT_EQ(joinedAfter(1min), "");
    EXPECT_THAT(*codes.all, ElementsAre(Not(0)));
  }

  Program{machine, guest}.ask(&RdWiFiClient::associate, requestFor("Attic"), Completion{});
  EXPECT_EQ(joinedAfter(1min), "");

  // A cancellation holds at every moment of the join, and after its success.
  for (TimeInterval delay; delay < 2s; delay += 90ms) {
    const auto association = user.ask(&RdWiFiClient::associate, requestFor("Attic"), Completion{});
    simulation.runFor(delay);
    user.ask(&RdWiFiClient::cancelAssociation, association);
    EXPECT_EQ(joinedAfter(1min), "");
  }
  EXPECT_THAT(user.wifi.allNetworkProfiles(), IsEmpty());
  EXPECT_THAT(user.agent->notes, Not(Contains("add Attic")));
}

TEST_F(Radiantd, GoesBackToItsNetworkWheneverAJoinIsCancelled) {
  ASSERT_EQ(join("Attic"), 0);
  radio.putNetwork(accessPoint("Cellar"));
  for (const std::string home : {"Attic", ""}) {
    if (home.empty()) user.ask(&RdWiFiClient::disassociate);
    simulation.runFor(1s);
    for (TimeInterval delay; delay < 200ms; delay += 10ms) {
      SCOPED_TRACE(delay.nanoseconds());
      scan();
      const auto association = user.ask(&RdWiFiClient::associate, requestFor("Cellar"), Completion{});
      simulation.runFor(delay);
      user.ask(&RdWiFiClient::cancelAssociation, association);
      EXPECT_EQ(joinedAfter(1min), home);
    }
  }
}

TEST_F(Radiantd, GoesBackToItsNetworkWhenAJoinFailsThatHasReplacedAComputerToComputerNetwork) {
  ASSERT_EQ(join("Attic"), 0);
  user.ask(&RdWiFiClient::startIBSSMode, nameOf("Desk"), 11, Completion{});
  EXPECT_NE(join("Attic", withPassword("thirteen lung")), 0);
  EXPECT_EQ(joinedAfter(1min), "Attic");
}

TEST_F(Radiantd, GoesBackToItsNetworkWhenAnotherProgramsJoinFails) {
  ASSERT_EQ(join("Attic"), 0);
  radio.putNetwork(accessPoint("Cellar"));
  Process other{machine, {"/usr/bin/wlanctl"}};
  for (const std::string home : {"Attic", ""}) {
    other.run([] {
      const wlanctl::LibraryHandle handle{"en0"};
      Value cellar = Dictionary{{"SSID", nameOf("Cellar")}};
      EXPECT_NE(Morvane80211Associate(handle, borrowedRef(cellar), "thirteen lung"), 0);
    });
    EXPECT_EQ(joinedAfter(1min), home);
    radio.leave();
    simulation.settle();
  }
}

TEST_F(Radiantd, JoinsByItselfOnlyWhenNobodyHasChosenToLeave) {
  ASSERT_EQ(join("Attic"), 0);
  Process other{machine, {"/usr/bin/other"}};
  auto& port = other.run([]() -> auto& { return radioport::RadioPort::current(); });
  auto& desktop = SimulatedDesktop::of(machine);
  const std::function<void()> triggers[] = {
      [&] { user.ask(&RdWiFiClient::performAutoJoin, 1); },
      [&] { radio.setPower(false), radio.setPower(true); },
      [&] { radio.unplug(), simulation.runFor(1s), radio.plugIn(); },
      [&] { desktop.sleep(), simulation.runFor(1s), desktop.wake(); },
      [&] { startDaemon(); },
  };
  for (const auto& trigger : triggers) {
    SCOPED_TRACE(&trigger - triggers);
    radio.leave();
    simulation.settle();
    user.ask(&RdWiFiClient::performAutoJoin, displaySleepTrigger);
    EXPECT_EQ(joinedAfter(10min), "");
    trigger();
    EXPECT_EQ(joinedAfter(2s), "Attic");
  }

  port.holdStationOff(true);
  port.leave();
  user.ask(&RdWiFiClient::performAutoJoin, 1);
  EXPECT_EQ(joinedAfter(10min), "");
  port.holdStationOff(false);
  EXPECT_EQ(joinedAfter(0s), "Attic");

  port.holdStationOff(true);
  port.leave();
  simulation.settle();
  user.ask(&RdWiFiClient::disassociate);
  simulation.settle();
  port.holdStationOff(false);
  EXPECT_EQ(joinedAfter(10min), "");
  user.ask(&RdWiFiClient::performAutoJoin, 1);
  EXPECT_EQ(joinedAfter(2s), "Attic");

  radio.removeNetwork(attic.bssid);
  simulation.settle();
  EXPECT_TRUE(interface().linkDownStatus.isInvoluntary);
  for (const auto weaker : {Kind::open, Kind::wep, Kind::wpaPersonal}) {
    radio.putNetwork(accessPoint("Attic", weaker));
    EXPECT_EQ(joinedAfter(10min), "");
    EXPECT_EQ(join("Attic", authentication::System{}), rawValue(CredentialStatus::itemNotFound));
  }
  user.events.clear();
  simulation.runFor(1h);
  EXPECT_LE(std::ranges::count(user.events, EventType::autoJoinDidStart), 13);
  EXPECT_NE(perform(user, &RdWiFiClient::startIBSSMode, nameOf("Desk"), 200), 0) << "There is no such channel";
  radio.putNetwork(attic);
  EXPECT_EQ(joinedAfter(6min), "Attic");
}

TEST_F(Radiantd, JoinsAfterASleepInWhichTheRadioHasLeftItsNetwork) {
  ASSERT_EQ(join("Attic"), 0);
  auto& desktop = SimulatedDesktop::of(machine);
  desktop.sleep();
  simulation.runFor(1s);
  radio.refuse({.status = errors::busy, .times = 1});
  radio.leave();
  desktop.wake();
  EXPECT_EQ(joinedAfter(5s), "Attic");
}

TEST_F(Radiantd, PrefersTheNetworkThatTheUserHasChosenLast) {
  const auto today = wallClock();
  radio.putNetwork(accessPoint("Den"));
  simulation.setWallClock(today + std::chrono::years{5});
  ASSERT_EQ(join("Attic"), 0);
  simulation.setWallClock(today);
  for (const std::string chosen : {"Den", "Attic", "Den"}) {
    ASSERT_EQ(join(chosen), 0);
    radio.setPower(false), radio.setPower(true);
    EXPECT_EQ(joinedAfter(5s), chosen);
  }
}

TEST_F(Radiantd, PrefersAnAdministratorsNetworkOnceTheUserHasChosenIt) {
  auto office = accessPoint("Office", Kind::wpa2Enterprise);
  office.passpoint = {{.domainNames = {"cafe.example"}}};
  const std::tuple<const char*, const char*, Authentication> rows[] = {
      {"SSID", "Office", authentication::System{}},
      {"Domain", "cafe.example", authentication::Passpoint{"cafe.example"}},
  };
  for (const auto& [key, name, authentication] : rows) {
    SCOPED_TRACE(key);
    office.isClosed = std::string_view{key} == "SSID";
    radio.putNetwork(office);
    configure({{"Accounts", Array{Dictionary{{key, name}, {"User", "ada"}, {"Password", "secret"}}}}});
    ASSERT_EQ(join("Attic"), 0);
    ASSERT_EQ(join("Office", authentication), 0);
    startDaemon();
    radio.setPower(false), radio.setPower(true);
    EXPECT_EQ(joinedAfter(5s), "Office");
  }
}

TEST_F(Radiantd, TellsTheCloudOnlyOfJoinsThatAUserHasWished) {
  ASSERT_EQ(join("Attic"), 0);
  EXPECT_THAT(notesAfter(2s), ElementsAre("add Attic"));
  radio.setPower(false), radio.setPower(true);
  EXPECT_EQ(joinedAfter(5s), "Attic");
  EXPECT_THAT(notesAfter(2s), IsEmpty());
  ASSERT_EQ(join("Attic"), 0);
  EXPECT_THAT(notesAfter(0s), ElementsAre("update Attic"));
}

TEST_F(Radiantd, RemembersAndFindsTheLatestNetworkHoweverManyItKnows) {
  Array profiles;
  for (int number = 0; number < 500; ++number) {
    profiles.emplace_back(
        Dictionary{{"ssidData", fmt::format("Old {}", number)}, {"security", 4}, {"isPossiblyHidden", true}});
  }
  administer([&] {
    const auto list = jsonText(Dictionary{{"profiles", std::move(profiles)}});
    Files::current().replace(stateDirectory() / "radiantd.known-networks.json", asBytes(list));
  });
  startDaemon();
  auto hidden = attic;
  hidden.isClosed = true;
  radio.putNetwork(hidden);
  ASSERT_EQ(join("Attic"), 0);
  EXPECT_EQ(user.wifi.allNetworkProfiles().size(), 500U);
  radio.setPower(false), simulation.runFor(1s), radio.setPower(true);
  EXPECT_EQ(joinedAfter(5s), "Attic");
}

TEST_F(Radiantd, ForgetsNoNetworkOfAUserForThoseOfWhoeverJoinsMore) {
  Array profiles{Dictionary{{"ssidData", "Attic"}, {"security", 4}, {"userID", administrator}}};
  while (profiles.size() < 500) {
    profiles.emplace_back(Dictionary{{"ssidData", fmt::format("Trap {}", profiles.size())},
                                     {"security", 4},
                                     {"joinedByUserAt", profiles.size()},
                                     {"userID", guest}});
  }
  administer([&] {
    const auto list = jsonText(Dictionary{{"profiles", std::move(profiles)}});
    Files::current().replace(stateDirectory() / "radiantd.known-networks.json", asBytes(list));
  });
  startDaemon();
  Program visitor{machine, guest};
  radio.putNetwork(accessPoint("Last trap"));
  ASSERT_EQ(join("Last trap", withPassword(), &visitor), 0);
  const auto& known = user.wifi.allNetworkProfiles();
  EXPECT_EQ(RdFindNetworkProfile(known, nameOf("Trap 1")), nullptr);
  EXPECT_NE(RdFindNetworkProfile(known, nameOf("Attic")), nullptr);
  EXPECT_EQ(known.back().userID, guest);
}

TEST_F(Radiantd, FindsAHiddenAccessPointAlsoAfterAVisibleOneOfItsName) {
  auto hidden = attic;
  hidden.isClosed = true;
  hidden.bssid[2] = 1;
  radio.removeNetwork(attic.bssid);
  radio.putNetwork(hidden);
  ASSERT_EQ(join("Attic"), 0);
  for (const auto& [gone, present] : {std::pair{hidden, attic}, {attic, hidden}}) {
    radio.removeNetwork(gone.bssid);
    radio.putNetwork(present);
    EXPECT_EQ(joinedAfter(10min), "Attic");
  }
  hidden.isClosed = false;
  radio.putNetwork(hidden);
  ASSERT_EQ(join("Attic"), 0);
  EXPECT_FALSE(user.wifi.allNetworkProfiles().at(0).mayBeHidden());
}

TEST_F(Radiantd, BacksOffFromAnAccessPointThatKeepsDroppingTheLink) {
  ASSERT_EQ(join("Attic"), 0);
  int links = 0;
  for (const auto end = now() + 10min; now() < end; simulation.runFor(2s)) {
    if (!radio.network()) continue;
    ++links;
    radio.removeNetwork(attic.bssid);
    radio.putNetwork(attic);
  }
  EXPECT_LE(links, 10);
  EXPECT_EQ(joinedAfter(7min), "Attic");
  auto& desktop = SimulatedDesktop::of(machine);
  for (int day = 0; day < 5; ++day) {
    radio.removeNetwork(attic.bssid);
    radio.putNetwork(attic);
    EXPECT_EQ(joinedAfter(3s), "Attic") << "after " << day << " days";
    simulation.runFor(20s);
    desktop.sleep(), radio.leave(), simulation.runFor(1s), desktop.wake();
    EXPECT_EQ(joinedAfter(5s), "Attic");
  }
  simulation.runFor(20s);
  for (int lostAtTheEdgeOfItsRange = 0; lostAtTheEdgeOfItsRange < 5; ++lostAtTheEdgeOfItsRange) {
    radio.removeNetwork(attic.bssid);
    radio.putNetwork(attic);
    EXPECT_EQ(joinedAfter(3s), "Attic");
    simulation.runFor(20s);
  }
}

TEST_F(Radiantd, GoesToAnotherAccessPointOfTheNetworkIfOneDropsItSoon) {
  auto steady = attic;
  steady.bssid[2] = 1;
  steady.signalStrength -= 10;
  radio.putNetwork(steady);
  radio.putNetwork(accessPoint("Den"));
  ASSERT_EQ(join("Den"), 0);
  ASSERT_EQ(join("Attic"), 0);
  for (const auto& expected : {steady, attic}) {
    const auto lost = radio.network().value();
    radio.removeNetwork(lost.bssid);
    radio.putNetwork(lost);
    EXPECT_EQ(joinedAfter(20s), "Attic");
    EXPECT_EQ(radio.network()->bssid, expected.bssid);
  }
}

TEST_F(Radiantd, JoinsByItselfHoweverOftenAProgramTriesToJoinInVain) {
  ASSERT_EQ(join("Attic"), 0);
  radio.removeNetwork(attic.bssid);
  simulation.runFor(1min);
  radio.putNetwork(attic);
  const auto end = now() + 1min;
  while (now() < end && !radio.network()) {
    EXPECT_NE(join("Nowhere"), 0);
    user.ask(&RdWiFiClient::userAgentDidEndJoin);
    simulation.runFor(3s);
  }
  EXPECT_EQ(joinedAfter(0s), "Attic");
}

TEST_F(Radiantd, TriesANewPasswordSoonAlsoIfItComesWhileTheOldOneIsTried) {
  ASSERT_EQ(join("Attic"), 0);
  auto changed = attic;
  changed.password = "a new password";
  radio.putNetwork(changed);
  simulation.runFor(1h);
  user.events.clear();
  ASSERT_TRUE(simulation.runUntil([&] { return std::ranges::count(user.events, EventType::joinDidStart) > 0; }, 10min));
  user.ask(&RdWiFiClient::setWiFiPasswordInSystemCredstore, nameOf("Attic"), secret("a new password"), Completion{});
  EXPECT_EQ(joinedAfter(1min), "Attic");
}

TEST_F(Radiantd, AnswersTheLibrarysCommandsAsUnknown) {
  Value command = "anything";
  MorvaneValueRef reply = nullptr;
  EXPECT_EQ(user.process.run([&] { return radiantd_send_command(borrowedRef(command), nullptr, &reply); }), 0);
  EXPECT_EQ(adoptRef(reply), Value{posixError(errors::notSupported)});
}

TEST_F(Radiantd, OutlastsADriverThatRefusesRequests) {
  ASSERT_EQ(join("Attic"), 0);
  radio.unplug();
  radio.refuse({.status = errors::inputOutput});
  radio.plugIn();
  simulation.runFor(10s);
  radio.stopRefusing();
  EXPECT_EQ(joinedAfter(5s), "Attic");

  radio.refuse({.status = errors::busy});
  radio.removeNetwork(attic.bssid);
  simulation.runFor(10s);
  radio.stopRefusing();
  radio.putNetwork(attic);
  radio.reset();
  EXPECT_EQ(joinedAfter(1min), "Attic");

  radio.removeNetwork(attic.bssid);
  simulation.runFor(1h);
  simulation.runUntil([&] { return interface().isAutoJoinBusy; }, 10min);
  simulation.runFor(1s);  // The next search is five minutes away.
  radio.refuse({.status = errors::inputOutput, .number = drvbus::Request::scanRequest, .times = 1});
  radio.putNetwork(attic);
  EXPECT_EQ(joinedAfter(6min), "Attic");
}

TEST_F(Radiantd, KeepsTheLinkOfAProgramThatJoinsAnotherNetworkMeanwhile) {
  radio.putNetwork(accessPoint("Cafe", Kind::open));
  radio.recordRequests();
  const Codes codes;
  user.ask(&RdWiFiClient::associate, requestFor("Attic"), codes.handler());
  ASSERT_TRUE(simulation.runUntil([&] {
    const auto requests = radio.requests();
    return std::ranges::count(requests, drvbus::Request::associate, &radio::ReceivedRequest::number) > 0;
  }));
  Process{machine, {"/usr/bin/wlanctl"}}.run([] {
    const wlanctl::LibraryHandle handle{"en0"};
    Value cafe = Dictionary{{"SSID", nameOf("Cafe")}};
    EXPECT_EQ(Morvane80211Associate(handle, borrowedRef(cafe), nullptr), 0);
  });
  EXPECT_EQ(await(codes), errors::notConnected);
  EXPECT_EQ(joinedAfter(1min), "Cafe");
}

TEST_F(Radiantd, LeavesANetworkAlsoIfTheDriverIsBusyForAMoment) {
  ASSERT_EQ(join("Attic"), 0);
  radio.refuse({.status = errors::busy, .number = drvbus::Request::disassociate, .times = 6});
  user.ask(&RdWiFiClient::disassociate);
  EXPECT_EQ(joinedAfter(1s), "");

  // A new daemon must first open the driver.
  ASSERT_EQ(join("Attic"), 0);
  startDaemon();
  radio.refuse({.status = errors::busy});
  user.ask(&RdWiFiClient::disassociate);
  simulation.runFor(500ms);
  radio.stopRefusing();
  EXPECT_EQ(joinedAfter(2s), "");
}

TEST_F(Radiantd, KnowsWhatTheRadioCanDoWhicheverQuestionIsRefused) {
  for (std::size_t question = 1; question <= 4; ++question) {
    radio.refuse({.number = drvbus::Request::cardCapabilities, .every = question, .times = 1});
    startDaemon();
    simulation.runFor(1s);
    EXPECT_TRUE(interface().has(Capability::wpa3)) << question;
  }
}

TEST_F(Radiantd, KeepsKnownNetworksAndTheLinkAcrossARestart) {
  ASSERT_EQ(join("Attic"), 0);
  const auto profiles = user.wifi.allNetworkProfiles();
  daemon.reset();
  EXPECT_EQ(join("Attic"), errors::notConnected);
  EXPECT_EQ(interface(), RdInterface{});
  EXPECT_EQ(std::ranges::count(user.events, EventType::connectionLost), 1);
  startDaemon();
  EXPECT_EQ(joinedAfter(0s), "Attic");
  EXPECT_EQ(user.wifi.allNetworkProfiles(), profiles);

  EXPECT_EQ(perform(user, &RdWiFiClient::forgetWiFiProfile, nameOf("Attic"), ProfileEvent::user), 0);
  EXPECT_EQ(perform(user, &RdWiFiClient::rememberWiFiProfile, profiles.at(0), ProfileEvent::addedInCloud), 0);
  EXPECT_EQ(join("Attic", authentication::System{}), rawValue(CredentialStatus::itemNotFound));
  EXPECT_THAT(notesAfter(2s), IsEmpty());

  const RdNetworkProfile odd{.ssidData = {0xFF, 0}, .naiRealms = {"realm"}, .addedAt = 0.1, .payloadIdentifier = "id"};
  EXPECT_EQ(perform(user, &RdWiFiClient::rememberWiFiProfile, odd, ProfileEvent::addedInCloud), 0);
  startDaemon();
  EXPECT_EQ(user.wifi.allNetworkProfiles().at(1), odd);

  const auto restartWith = [&](std::string_view text) {
    administer([&] { Files::current().replace(stateDirectory() / "radiantd.known-networks.json", asBytes(text)); });
    startDaemon();
  };
  restartWith(R"({"profiles": [{"ssidData": "Old", "security": 4, "retired": true}, {"ssidData": "No security"}]})");
  EXPECT_THAT(user.wifi.allNetworkProfiles(), ElementsAre(RdNetworkProfile{nameOf("Old"), Security::wpa2Personal}));
  restartWith("damaged");
  EXPECT_THAT(user.wifi.allNetworkProfiles(), IsEmpty());
  EXPECT_EQ(join("Attic"), 0);
}

TEST_F(Radiantd, RunsWithAListThatItCanNeitherReadNorSetAsideAndNeverReplacesIt) {
  administer([&] {
    const auto list = stateDirectory() / "radiantd.known-networks.json";
    Files::current().replace(list, asBytes("damaged"));
    EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 1);
    startDaemon();
    EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 0);
    EXPECT_EQ(join("Attic"), 0);
    EXPECT_EQ(join("Attic", authentication::System{}), 0);
    EXPECT_EQ(Files::current().read(list), copyOf(asBytes("damaged")));
  });
}

TEST_F(Radiantd, AsksForAPasswordWhoseKeyIsLostAndStoresItAgain) {
  ASSERT_EQ(join("Attic"), 0);
  administer([] { Files::current().remove(stateDirectory() / "keys/0/credentials"); });
  radio.setPower(false), radio.setPower(true);
  EXPECT_THAT(notesAfter(5s), Contains("join Attic"));
  EXPECT_EQ(join("Attic"), 0);
  EXPECT_EQ(join("Attic", authentication::System{}), 0);
}

TEST_F(Radiantd, CountsAsGoneIfItHangs) {
  daemon.emplace(machine, Process::Identity{"/usr/libexec/radiantd"});
  daemon->run([&] {
    daemon->keep(std::make_shared<msgport::Listener>(
        msgport::Listener::named(daemonServiceName, SerialQueue{"never resumed"}, [](const auto&) { return true; })));
  });
  simulation.settle();
  const auto began = now();
  EXPECT_EQ(join("Attic"), errors::notConnected);
  EXPECT_LT(now() - began, TimeInterval{30s});
  startDaemon();
  EXPECT_EQ(join("Attic"), 0);
}

TEST_F(Radiantd, LetsAClientInAsSoonAsThereIsRoom) {
  Process crowd{machine, {"/usr/bin/crowd", guest, guest}};
  crowd.run([] {
    const SerialQueue queue{"crowd"};
    for (std::size_t count = 0; count < msgport::Listener::mostConnections; ++count) {
      Process::current().keep(msgport::Connection::open({std::string{daemonServiceName}}, queue));
    }
  });
  simulation.settle();
  Program visitor{machine, guest};
  simulation.runFor(1min);
  EXPECT_FALSE(visitor.wifi.interface().isDeviceAttached);
  crowd.kill();
  simulation.runFor(2s);
  EXPECT_TRUE(visitor.wifi.interface().isDeviceAttached);
}

TEST_F(Radiantd, LosesTheConnectionOfAClientThatIsDestroyed) {
  Program menu{machine, guest};
  for (std::size_t count = 0; count < msgport::Listener::mostConnections; ++count) {
    const auto wifi = menu.process.run([] { return RdWiFiClient{SerialQueue{"menu"}, {}}; });
    simulation.settle();
  }
  const Program visitor{machine, guest};
  simulation.settle();
  EXPECT_TRUE(visitor.wifi.interface().isDeviceAttached);
}

TEST_F(Radiantd, SendsNothingMoreToAClientThatItsOwnHandlerHasDestroyed) {
  int events = 0;
  std::unique_ptr<RdWiFiClient> wifi;
  Process menu{machine, {"/usr/bin/menu"}};
  menu.run([&] {
    wifi = std::make_unique<RdWiFiClient>(SerialQueue{"menu"}, [&](const Event&) {
      ++events;
      wifi.reset();
    });
  });
  simulation.settle();
  EXPECT_EQ(events, 1);
}

TEST_F(Radiantd, IsFoundAgainByAClientThatCannotAwaitItsStart) {
  const auto notices = runtimeDirectory() / "notices";
  Files::current().remove(notices);
  Files::current().replace(notices, {});
  Program late{machine, guest};
  simulation.settle();
  EXPECT_TRUE(late.wifi.interface().isDeviceAttached);
  daemon->kill();
  simulation.runFor(1min);
  EXPECT_FALSE(late.wifi.interface().isDeviceAttached);
  startDaemon();
  simulation.runFor(2s);
  EXPECT_TRUE(late.wifi.interface().isDeviceAttached);
}

TEST_F(Radiantd, CanDoWithoutAWatchOfItsSettings) {
  administer([] {
    Files::current().remove(configurationDirectory());
    Files::current().replace(configurationDirectory(), {});
    EXPECT_EQ(Settings::watch(SerialQueue{"daemon"}, [] {}), nullptr);
  });
}

TEST_F(Radiantd, ChecksRightsItself) {
  using authorization::denied;
  Program visitor{machine, guest};
  simulation.settle();
  Program impostor{machine, guest, "/usr/bin/impostor"};
  ASSERT_EQ(join("Attic", withPassword(), &visitor), 0);
  std::vector<RdNetwork> shown{*impostor.wifi.interface().network, *impostor.wifi.interface().lastJoinedNetwork,
                               impostor.wifi.cachedNetworks({}).at(0)};
  impostor.ask(&RdWiFiClient::scan, ScanRequest{}, [&](const Outcome&, auto found) { shown.push_back(found.at(0)); });
  ASSERT_TRUE(simulation.runUntil([&] { return shown.size() == 4; }));
  EXPECT_THAT(shown, testing::Each(testing::Field(&RdNetwork::bssid, std::nullopt)));

  EXPECT_EQ(perform(impostor, &RdWiFiClient::queryANQPElements, RdNetwork{.bssid = attic.bssid}, TimeInterval{}),
            errors::notPermitted);

  const auto profile = user.wifi.allNetworkProfiles().at(0);
  EXPECT_EQ(perform(visitor, &RdWiFiClient::rememberWiFiProfile, profile, ProfileEvent::user), denied);
  EXPECT_EQ(perform(visitor, &RdWiFiClient::forgetWiFiProfile, profile.ssidData, ProfileEvent::user), denied);
  EXPECT_EQ(perform(visitor, &RdWiFiClient::setWiFiPasswordInSystemCredstore, profile.ssidData, secret("x")), denied);
  EXPECT_EQ(perform(user, &RdWiFiClient::rememberWiFiProfile, RdNetworkProfile{}, ProfileEvent::user),
            errors::invalidArgument);

  configure({{"RequireAdministratorForAssociation", true}});
  configure({{"RequireAdministratorForAssociation", "a mistake"}});
  EXPECT_TRUE(interface().requiresAdministrator());
  EXPECT_EQ(join("Attic", withPassword(), &visitor), denied);
  EXPECT_EQ(perform(visitor, &RdWiFiClient::startIBSSMode, nameOf("Desk"), 11), denied);
  EXPECT_EQ(perform(visitor, &RdWiFiClient::receivedAutoHotspotNotificationResponse, AutoHotspotResponse{}), denied);
  visitor.ask(&RdWiFiClient::disassociate);
  EXPECT_EQ(joinedAfter(2s), "Attic");

  // The daemon's own request for a join permits that network, once.
  auto changed = attic;
  changed.password = "a new password";
  radio.putNetwork(changed);
  radio.putNetwork(accessPoint("Cellar"));
  SimulatedDesktop::of(machine).activeUser = guest;
  simulation.runFor(10min);
  EXPECT_THAT(visitor.agent->notes, ElementsAre("add Attic", "join Attic"));
  EXPECT_THAT(impostor.agent->notes, IsEmpty());
  EXPECT_EQ(join("Cellar", withPassword(), &visitor), denied);
  EXPECT_EQ(join("Attic", withPassword("a new password"), &visitor), 0);
  visitor.agent->held(std::nullopt);
  simulation.settle();
  EXPECT_EQ(join("Attic", withPassword("a new password"), &visitor), denied);
  EXPECT_EQ(join("Attic", authentication::System{}), 0);
}

TEST_F(Radiantd, ReplacesAPasswordOnlyByThatOfTheUserAtTheMachineOrOfAnAdministrator) {
  const struct {
    std::optional<std::uint32_t> activeUser;
    bool isGuestAsked, isReplaced;
  } cases[] = {
      {std::nullopt, true, false}, {guest + 1, true, false}, {administrator, false, false}, {guest, true, true}};
  for (const auto& [activeUser, isGuestAsked, isReplaced] : cases) {
    SCOPED_TRACE(activeUser.value_or(0));
    SimulatedDesktop::of(machine).activeUser = activeUser;
    startDaemon();  // A daemon asks only once for each network.
    radio.putNetwork(attic);
    ASSERT_EQ(join("Attic"), 0);
    Program visitor{machine, guest};

    auto evilTwin = attic;
    evilTwin.password = "another password";
    radio.putNetwork(evilTwin);
    simulation.runFor(10min);
    EXPECT_EQ(visitor.agent->notes == std::vector<std::string>{"join Attic"}, isGuestAsked);
    configure({{"RequireAdministratorForAssociation", true}});
    EXPECT_EQ(join("Attic", withPassword("a guess"), &visitor) == authorization::denied, !isReplaced);
    configure({});
    EXPECT_EQ(join("Attic", withPassword("another password"), &visitor), 0);
    radio.putNetwork(attic);
    EXPECT_EQ(join("Attic", authentication::System{}) != 0, isReplaced);
  }
}

TEST_F(Radiantd, AsksForAPasswordUntilTheUserHasDeclined) {
  ASSERT_EQ(join("Attic"), 0);
  auto changed = attic;
  changed.password = "a new password";
  changed.associationTime = 1s;
  radio.putNetwork(changed);
  for (const auto failure : {errors::networkUnreachable, errors::cancelled}) {
    EXPECT_THAT(notesAfter(6min), Contains("join Attic").Times(1));
    simulation.runFor(1h);
    user.events.clear();  // The answer comes just as the old password is tried again.
    simulation.runUntil([&] { return std::ranges::count(user.events, EventType::joinDidStart) > 0; }, 10min);
    user.agent->held(posixError(failure));
  }
  EXPECT_THAT(notesAfter(5s), ElementsAre("browse")) << "However late a refusal is, the machine goes on at once";
  EXPECT_THAT(notesAfter(10min), Not(Contains("join Attic")));
}

TEST_F(Radiantd, AsksTheNextUserAtTheMachineWhateverTheOneBeforeHasDone) {
  ASSERT_EQ(join("Attic"), 0);
  auto changed = attic;
  changed.password = "a new password";
  radio.putNetwork(changed);
  for (const bool isDismissed : {false, true}) {
    SCOPED_TRACE(isDismissed);
    startDaemon();
    SimulatedDesktop::of(machine).activeUser = administrator;
    EXPECT_THAT(notesAfter(1min), Contains("join Attic"));
    if (isDismissed) user.agent->held(posixError(errors::cancelled));
    Program visitor{machine, guest};
    simulation.runFor(1min);
    SimulatedDesktop::of(machine).activeUser = guest;
    simulation.runFor(10min);
    EXPECT_THAT(visitor.agent->notes, Contains("join Attic").Times(1));
    SimulatedDesktop::of(machine).activeUser = administrator;
    EXPECT_THAT(notesAfter(10min), Not(Contains("join Attic")));
  }
}

TEST_F(Radiantd, KeepsAKnownNetworkFromAGuestsNamesake) {
  ASSERT_EQ(join("Attic"), 0);
  Program visitor{machine, guest};
  const auto replaceBy = [&](const Network& network) {
    user.ask(&RdWiFiClient::disassociate);
    simulation.runFor(30s);
    radio.putNetwork(network);
  };
  for (const auto kind : {Kind::open, Kind::wep, Kind::wpa2Personal, Kind::wpa3Personal}) {
    SCOPED_TRACE(rawValue(kind));
    auto namesake = accessPoint("Attic", kind);
    if (kind != Kind::open) namesake.password = "thirteen lung";
    replaceBy(namesake);
    EXPECT_EQ(join("Attic", withPassword("thirteen lung"), &visitor), 0);
    replaceBy(attic);
    EXPECT_EQ(join("Attic", authentication::System{}), 0);
  }
}

TEST_F(Radiantd, UsesAWPA3PasswordOnlyUnderWPA3) {
  auto network = accessPoint("Attic", Kind::wpa3Personal);
  radio.putNetwork(network);
  ASSERT_EQ(join("Attic"), 0);

  // A station prefers WPA2 where an access point announces the first WPA too.
  const ByteString wpaElement{0xDD, 22, 0, 0x50, 0xF2, 1, 1, 0, 0, 0x50, 0xF2, 2,
                              1,    0,  0, 0x50, 0xF2, 2, 1, 0, 0, 0x50, 0xF2, 2};
  network.security = Kind::wpa3Transition;
  for (const auto& element : {wpaElement, ByteString{}}) {
    user.ask(&RdWiFiClient::disassociate);
    network.furtherElements = element;
    radio.putNetwork(network);
    simulation.runFor(30s);
    EXPECT_EQ(join("Attic", authentication::System{}) == 0, element.empty());
  }
}

TEST_F(Radiantd, UsesTheMachinesAccountsOnlyFromAPrivateFileAndOnlyForTheirNetworks) {
  radio.putNetwork(accessPoint("Office", Kind::wpa2Enterprise));
  const auto account = [](const char* key, const char* name) {
    return Dictionary{{key, name}, {"User", "ada"}, {"Password", "secret"}};
  };
  const Dictionary settings{{"AutoJoin", false},
                            {"Accounts", Array{account("SSID", "Office"), account("Domain", "cafe.example")}}};
  configure(settings, 0640);
  EXPECT_EQ(join("Office", authentication::System{}), rawValue(CredentialStatus::itemNotFound));
  configure(settings, 0400);
  EXPECT_EQ(join("Office", authentication::System{}), 0);
  EXPECT_EQ(join("Office", authentication::Passpoint{"cafe.example"}), kM11ParamErr);
}

TEST_F(Radiantd, Uses8021XAccountsOfTheMachineOrElseOfTheUser) {
  auto office = accessPoint("Office", Kind::wpa2Enterprise);
  office.passpoint = {{.domainNames = {"cafe.example"}}};
  radio.putNetwork(office);
  Program visitor{machine, guest, "/usr/bin/other"};
  const std::pair<Dictionary, std::string> rows[] = {
      {{{"SSID", "Office"}, {"User", "ada"}, {"Password", "secret"}}, ""},
      {{{"Domain", "cafe.example"}, {"User", "ada"}, {"Password", "secret"}}, ""},
      {{{"SSID", "Office"}}, "802.1X"},
      {{{"Domain", "cafe.example"}}, "802.1X cafe.example"},
      {{{"SSID", "Office"}, {"ProfileID", "office"}}, "802.1X profile"},
  };
  for (const auto& [account, request] : rows) {
    SCOPED_TRACE(account.description());
    user.ask(&RdWiFiClient::disassociate);
    configure({{"Accounts", Array{Value{account}}}});
    user.ask(&RdWiFiClient::performAutoJoin, 1);
    simulation.runFor(3s);
    if (!request.empty()) {
      EXPECT_THAT(notesAfter(0s), Contains(request));
      const AssociationID former{rawValue(user.agent->association) - 1};
      EXPECT_EQ(perform(user, &RdWiFiClient::startEAPOL, former, ada()), errors::notConnected);
      EXPECT_EQ(perform(visitor, &RdWiFiClient::startEAPOL, user.agent->association, ada()), errors::notConnected);
      EXPECT_EQ(perform(user, &RdWiFiClient::startEAPOL, user.agent->association, ada("guess")), errors::accessDenied);
      EXPECT_TRUE(interface().isAuthenticating8021X);
      EXPECT_EQ(perform(user, &RdWiFiClient::startEAPOL, user.agent->association, ada()), 0);
    }
    EXPECT_TRUE(interface().ipv4.hasAddresses && !interface().isAutoJoinBusy);
  }

  startDaemon();
  radio.leave();
  simulation.settle();
  user.ask(&RdWiFiClient::performAutoJoin, 1);
  EXPECT_EQ(joinedAfter(3s), "Office");
  user.agent->held(posixError(errors::cancelled));
  EXPECT_EQ(joinedAfter(1min), "");
}

TEST_F(Radiantd, UsesTheUsersStoredAccountIfTheMachinesHasExpired) {
  radio.putNetwork(accessPoint("Office", Kind::wpa2Enterprise));
  configure({{"Accounts", Array{Dictionary{{"SSID", "Office"}, {"User", "ada"}, {"Password", "expired"}}}}});
  EXPECT_THAT(notesAfter(2s), Contains("stored 802.1X"));
}

TEST_F(Radiantd, TriesTheAccountOfAUserWhoLogsInAfterAnotherNetworkHasBeenPreferred) {
  radio.putNetwork(accessPoint("Office", Kind::wpa2Enterprise));
  ASSERT_EQ(join("Attic"), 0);
  ASSERT_EQ(join("Office", authentication::Enterprise{ada()}), 0);
  user.process.kill();
  for (TimeInterval login = 700ms; login < 1s; login += 20ms) {
    radio.setPower(false), radio.setPower(true);
    simulation.runFor(login);
    const Program newUser{machine, administrator};
    simulation.runFor(10s);
    EXPECT_THAT(newUser.agent->notes, Contains("stored 802.1X").Times(1)) << login.nanoseconds();
    EXPECT_EQ(radio.network()->ssid, "Attic") << "This user has no account";
  }
}

TEST_F(Radiantd, AsksForAnAccountUntilTheUserHasAnswered) {
  const auto office = accessPoint("Office", Kind::wpa2Enterprise);
  auto full = office;
  full.bssid[2] = 1;
  full.signalStrength = office.signalStrength + 10;
  full.deniesAssociation = true;
  const std::function<void()> silences[] = {
      [&] { radio.putNetwork(full), radio.putNetwork(office); },
      [&] { radio.removeNetwork(office.bssid), simulation.runFor(1s), radio.putNetwork(office); },
      [&] { user.agent->held = {}; },
      [&] { simulation.runFor(3min); },
  };
  configure({{"Accounts", Array{Dictionary{{"SSID", "Office"}}}}});
  for (const auto& silence : silences) {
    SCOPED_TRACE(&silence - silences);
    silence();
    EXPECT_THAT(notesAfter(1min), Contains("802.1X"));
  }
  user.agent->held(posixError(errors::cancelled));
  EXPECT_THAT(notesAfter(1h), Not(Contains("802.1X")));
}

TEST_F(Radiantd, AsksForNoOtherNetworksAccountWhileALostOneMayOnlyBlink) {
  ASSERT_EQ(join("Attic"), 0);
  const auto office = accessPoint("Office", Kind::wpa2Enterprise);
  radio.putNetwork(office);
  configure({{"Accounts", Array{Dictionary{{"SSID", "Office"}}}}});
  notesAfter(1min);
  radio.removeNetwork(attic.bssid);
  simulation.runFor(2s);
  radio.putNetwork(attic);
  EXPECT_THAT(notesAfter(10s), Not(Contains("802.1X")));
  EXPECT_EQ(joinedAfter(0s), "Attic");

  radio.removeNetwork(attic.bssid);
  EXPECT_THAT(notesAfter(10s), Contains("802.1X"));
  EXPECT_EQ(perform(user, &RdWiFiClient::startEAPOL, user.agent->association, ada()), 0);
  auto nextRoom = office;
  nextRoom.bssid[2] = 1;
  radio.putNetwork(nextRoom);
  notesAfter(1min);
  radio.removeNetwork(office.bssid);
  EXPECT_THAT(notesAfter(2s), Contains("802.1X")) << "The account may have expired";
}

TEST_F(Radiantd, TriesAnAccountAndAsksForItAtOneAccessPointOfTheNetworkOnly) {
  ASSERT_EQ(join("Attic"), 0);
  auto office = accessPoint("Office", Kind::wpa2Enterprise);
  for (auto& number = office.bssid[2]; number < 3; ++number) radio.putNetwork(office);
  configure({{"Accounts", Array{Dictionary{{"SSID", "Office"}}}}});
  notesAfter(1min);
  radio.removeNetwork(attic.bssid);
  EXPECT_THAT(notesAfter(3s), Contains("stored 802.1X").Times(1));
  EXPECT_THAT(notesAfter(7s), Contains("802.1X"));
  radio.putNetwork(attic);
  EXPECT_EQ(joinedAfter(200s), "Attic") << "Nobody has answered";
}

TEST_F(Radiantd, WaitsForTheWPSPinAndHandsThePasswordToTheUser) {
  auto router = attic;
  router.wps = radio::WPSMode::pin;
  radio.putNetwork(router);
  EXPECT_TRUE(scan().at(0).requiresWPSPin);
  EXPECT_EQ(join("Attic", authentication::WPS{"12345670"}), kM11TimeoutErr);
  EXPECT_EQ(joinedAfter(0s), "");

  const Codes codes;
  user.ask(&RdWiFiClient::associate, requestFor("Attic", authentication::WPS{"12345670"}), codes.handler());
  simulation.runFor(30s);
  router.wpsPIN = "12345670";
  radio.putNetwork(router);
  EXPECT_EQ(await(codes), 0);
  EXPECT_THAT(notesAfter(2s), ElementsAre("store thirteen long", "add Attic"));
}

TEST_F(Radiantd, OffersAPhoneWhenNoKnownNetworkIsInRange) {
  ASSERT_EQ(join("Attic"), 0);
  notesAfter(2s);
  radio.removeNetwork(attic.bssid);
  EXPECT_THAT(notesAfter(10min), ElementsAre("browse", "list"));

  RdTetherDevice phone{.deviceIdentifier = "Phone", .batteryLife = 80};
  const auto report = [&] { user.ask(&RdWiFiClient::foundTetherDevices, std::vector{phone}); };
  const auto accept = [&] {
    perform(user, &RdWiFiClient::receivedAutoHotspotNotificationResponse, AutoHotspotResponse{true, {}, phone});
  };
  report();
  EXPECT_THAT(notesAfter(1s), ElementsAre("offer"));
  radio.putNetwork(accessPoint("Phone", Kind::open));
  accept();
  EXPECT_THAT(notesAfter(5s), ElementsAre("retry"));
  radio.putNetwork(accessPoint("Phone"));
  accept();
  EXPECT_EQ(joinedAfter(5s), "Phone");
  EXPECT_TRUE(interface().isLastJoinedPocketshare);

  const RdTetherDevice remotePhone{.deviceIdentifier = "Remote phone"};
  EXPECT_EQ(perform(user, &RdWiFiClient::connectToTetherDevice, remotePhone, false), errors::networkUnreachable);
  startDaemon();
  EXPECT_TRUE(interface().isLastJoinedPocketshare);
  phone.batteryLife = 10;
  report(), report();
  EXPECT_THAT(notesAfter(1s), ElementsAre("browse", "battery"));

  radio.setPower(false), radio.setPower(true);
  EXPECT_THAT(notesAfter(2s), ElementsAre("stop", "browse"));
  report();
  EXPECT_EQ(joinedAfter(5s), "") << "Nobody has accepted yet";
  EXPECT_THAT(notesAfter(0s), Contains("offer"));

  auto changed = attic;
  changed.password = "fourteen long";
  radio.putNetwork(changed);
  EXPECT_THAT(notesAfter(1min), Contains("join Attic"));
  user.agent->held(posixError(errors::cancelled));
  // The agent may have held an offer back, or lost its banner.
  EXPECT_THAT(notesAfter(10min), IsSupersetOf({"offer", "offer"}));
  radio.removeNetwork(changed.bssid);
  perform(user, &RdWiFiClient::receivedAutoHotspotNotificationResponse, AutoHotspotResponse{false, {}, phone});
  EXPECT_THAT(notesAfter(1h), ElementsAre("stop"));
  const Program newAgent{machine, administrator};
  simulation.runFor(10min);
  EXPECT_THAT(newAgent.agent->notes, IsEmpty());
}

TEST_F(Radiantd, OffersPhonesAndWarnsOfTheirBatteriesWhoeverIsAtTheMachine) {
  ASSERT_EQ(join("Attic"), 0);
  SimulatedDesktop::of(machine).activeUser = guest;
  Program visitor{machine, guest};
  configure({{"RequireAdministratorForAssociation", true}});
  notesAfter(0s);
  radio.removeNetwork(attic.bssid);
  EXPECT_THAT(notesAfter(1min), IsEmpty());
  SimulatedDesktop::of(machine).activeUser = administrator;
  EXPECT_THAT(notesAfter(10min), ElementsAre("browse", "list"));
  SimulatedDesktop::of(machine).activeUser = guest;
  EXPECT_THAT(notesAfter(10min), ElementsAre("stop"));
  EXPECT_THAT(visitor.agent->notes, IsEmpty());  // The guest could accept nothing.
  configure({});
  simulation.runFor(10min);
  EXPECT_THAT(std::exchange(visitor.agent->notes, {}), ElementsAre("browse", "list"));

  const RdTetherDevice phone{.deviceIdentifier = "Phone", .batteryLife = 10};
  const auto reportTo = [&](Program& agent) {
    agent.ask(&RdWiFiClient::foundTetherDevices, std::vector{phone});
    simulation.runFor(1s);
  };
  radio.putNetwork(accessPoint("Phone"));
  perform(visitor, &RdWiFiClient::receivedAutoHotspotNotificationResponse, AutoHotspotResponse{true, {}, phone});
  ASSERT_EQ(joinedAfter(5s), "Phone");
  reportTo(visitor);
  SimulatedDesktop::of(machine).activeUser = administrator;
  reportTo(visitor);
  EXPECT_THAT(visitor.agent->notes, ElementsAre("battery", "stop"));
  reportTo(user);
  EXPECT_THAT(notesAfter(1s), ElementsAre("browse", "battery"));
}

TEST_F(Radiantd, ShowsTheListOfNetworksOnceInEachSessionUnlessTheNetworkOnlyBlinks) {
  auto distant = accessPoint("Barn");
  radio.putNetwork(distant);
  ASSERT_EQ(join("Barn"), 0);
  distant.deniesAssociation = true;
  distant.associationTime = 6s;
  radio.putNetwork(distant);
  ASSERT_EQ(join("Attic"), 0);
  notesAfter(1min);
  radio.removeNetwork(attic.bssid);
  simulation.runFor(3s);
  radio.putNetwork(attic);
  EXPECT_THAT(notesAfter(1min), IsEmpty()) << "The first search has ended late";
  radio.removeNetwork(distant.bssid);
  radio.removeNetwork(attic.bssid);
  const Program visitor{machine, guest};
  const auto comeBack = [&] {
    for (const auto active : {guest, administrator}) {
      SimulatedDesktop::of(machine).activeUser = active;
      simulation.runFor(10min);
    }
  };
  comeBack();
  EXPECT_THAT(notesAfter(0s), Contains("list").Times(1));
  comeBack();
  EXPECT_THAT(notesAfter(0s), Not(Contains("list")));
  const Program nextSession{machine, administrator};
  comeBack();
  EXPECT_THAT(nextSession.agent->notes, Contains("list").Times(1));
}

TEST_F(Radiantd, LetsAnAgentThatHasMissedTheDaemonBrowseForPhonesAgain) {
  ASSERT_EQ(join("Attic"), 0);
  radio.removeNetwork(attic.bssid);
  EXPECT_THAT(notesAfter(1min), Contains("browse"));
  auto& faults = EdgeFaults::current();
  faults.setRate(EdgeFault::connectionIsDropped, 1);
  user.ask(&RdWiFiClient::performAutoJoin, 1);
  ASSERT_TRUE(simulation.runUntil([&] { return faults.count(EdgeFault::connectionIsDropped) > 0; }));
  faults.setRate(EdgeFault::connectionIsDropped, 0);
  EXPECT_THAT(notesAfter(1s), Contains("browse"));
}

TEST_F(Radiantd, OffersNoPhoneOnceTheLinkStands) {
  ASSERT_EQ(join("Attic"), 0);
  radio.removeNetwork(attic.bssid);
  simulation.runFor(1min);
  radio.putNetwork(attic);
  ASSERT_TRUE(simulation.runUntil([&] { return interface().ipv4.hasAddresses; }, 10min));
  const RdTetherDevice phone{.deviceIdentifier = "Phone"};
  user.ask(&RdWiFiClient::foundTetherDevices, std::vector{phone});
  EXPECT_THAT(notesAfter(1min), Not(Contains("offer")));
  perform(user, &RdWiFiClient::receivedAutoHotspotNotificationResponse, AutoHotspotResponse{true, {}, phone});
  EXPECT_THAT(notesAfter(1min), Not(Contains("retry")));
}

struct RadiantdUnderFaults : Radiantd, testing::WithParamInterface<std::uint64_t> {
  RadiantdUnderFaults() : Radiantd{GetParam()} {}

  static void setFaultRate(std::uint32_t opportunities) {
    using enum EdgeFault;
    for (const auto fault : {fileWriteFails, driverRequestIsRefused, driverRequestIsLate, connectionIsDropped}) {
      EdgeFaults::current().setRate(fault, opportunities);
    }
  }
};

TEST_P(RadiantdUnderFaults, AnswersEachAssociationOnceAndComesToRest) {
  const Network networks[] = {attic, accessPoint("Cellar", Kind::open), accessPoint("Office", Kind::wpa2Enterprise)};
  const Authentication authentications[] = {withPassword(), withPassword("thirteen lung"), authentication::System{},
                                            authentication::Enterprise{ada()}, authentication::WPS{}};
  std::vector<Codes> answers;
  AssociationID last{};
  const auto associate = [&] {
    last = user.ask(&RdWiFiClient::associate, requestFor(anyOf(networks).ssid, anyOf(authentications)),
                    answers.emplace_back().handler());
  };
  const std::function<void()> steps[] = {
      associate,
      associate,
      associate,
      [&] { user.ask(&RdWiFiClient::cancelAssociation, last); },
      [&] { user.ask(&RdWiFiClient::disassociate); },
      [&] { user.ask(&RdWiFiClient::performAutoJoin, 1); },
      [&] { radio.putNetwork(anyOf(networks)); },
      [&] { radio.removeNetwork(anyOf(networks).bssid); },
      [&] { radio.setPower(randomBelow(4) != 0); },
      [&] { radio.unplug(), radio.plugIn(); },
      [&] { radio.reset(); },
      [&] { startDaemon(); },
  };
  for (const auto& network : networks) radio.putNetwork(network);
  ASSERT_EQ(join("Cellar"), 0);
  setFaultRate(60);
  for (int step = 0; step < 100; ++step) {
    anyOf(steps)();
    simulation.runFor(1ms * randomBelow(randomBelow(2) == 0 ? 100 : 3000));
  }
  setFaultRate(0);

  for (const auto& network : networks) radio.putNetwork(network);
  simulation.runFor(1min);
  radio.setPower(true);
  user.ask(&RdWiFiClient::performAutoJoin, 1);
  EXPECT_NE(joinedAfter(10min), "");
  EXPECT_TRUE(interface().ipv4.hasAddresses && !interface().isAutoJoinBusy);
  EXPECT_EQ(simulation.pendingAlarms(), 0U);
  for (const auto& codes : answers) EXPECT_EQ(codes.all->size(), 1U);
}

INSTANTIATE_TEST_SUITE_P(Seeds, RadiantdUnderFaults, seeds(4));

}  // namespace
}  // namespace standins::radiantd
