// Two whole machines and their clients under faults that the seed decides. For a long run:
//
//     MORVANE_SEEDS=10000 GTEST_TOTAL_SHARDS=4 GTEST_SHARD_INDEX=0 scenarios_test --gtest_brief=1

#include <deque>
#include <list>
#include <sstream>

#include <gmock/gmock.h>

#include "peerlinkdCore/Activities/P2PActivityCoordinator.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "platform/log/Log.h"
#include "platform/queue/EdgeFaults.h"
#include "platform/value/JSON.h"
#include "scenarios/WholeMachine.h"
#include "testing/AwaitResult.h"
#include "testing/Seeds.h"

namespace scenarios {
namespace {

namespace uiState = wavekit::uiState;
using peerlink::DataLink, peerlink::P2PMain, peerlink::Publication, peerlink::Subscription, peerlink::WiFiAddress;
using radiostat::GroupType;
using testing::IsEmpty;
using wavekit::UIProxyRequests;
using Registration = hopkit::FennelTrafficRegistrationConfiguration;
/// A datapath is named by its initiator's address and its number.
using Datapaths = std::set<std::pair<WiFiAddress, int>>;
/// Tells how often each kind of fault has happened.
using Tally = std::map<std::string, std::size_t>;

/// The client programs of one machine. They count the answers to each of their requests, and keep what they are told.
class Clients {
 public:
  Clients(WholeMachine& machine, WholeMachine& peer) : machine_{machine}, peer_{peer} {}
  // The body runs before the members are destroyed, so the handles go when their three processes
  // have already been killed.
  ~Clients() {
    for (auto* process : {&links_.process, &metrics_.process, &menu.process}) process->kill();
  }

  // Of twelve draws four open a datapath, two toggle the traffic registration and one cancels a
  // datapath, so datapaths tend to pile up. Nothing waits for an answer here, and requests overlap
  // as the simulation goes on.
  void makeRequest(const std::vector<wavekit::RdDisplayedScanResult>& networks) {
    switch (randomBelow(12)) {
      case 0:
        return join(anyOf(networks));
      case 1:
        return ask<&UIProxyRequests::startScanning>();
      case 2:
        return ask<&UIProxyRequests::stopScanning>();
      case 3:
        return submitMetric();
      case 4:
        metrics_.client.registerMessageGroup(GroupType::networkActivity, expectAnswer());
        return metrics_.client.queryNetworkActivity(expectAnswer());
      case 5:
      case 6:
        return registration ? clearRegistration() : setRegistration();
      case 7:
        if (!datapaths.empty()) anyOf(datapaths).datapath.cancel();
        return;
      default:
        return openDatapath();
    }
  }

  void reportStall() {
    metrics_.client.triggerDatapathDiagnostics(stallNotice(), radiostat::ReplyStyle::atOnce, expectAnswer());
  }

  /// Starts again what has ended, as a client would.
  void resume() {
    if (offer->ending) offer.emplace(chatOffer(), links_.queue);
    if (search->ending) search.emplace(hopkit::WiFiAwareSubscribeConfiguration{"chat"}, links_.queue);
    // Clears the flag as it is read, so one lost connection is answered by one reconnect. The old
    // agent's states go first, since the last of them would otherwise pass for what the new agent
    // shows.
    if (!std::exchange(hasLostAgent, false)) return;
    menu.uiStates.clear();
    menu.connect();
  }

  void openDatapath() {
    resume();
    // `found` also keeps publishes that have since been lost, so the newest one may be gone
    // already. The link is kept either way, and has to be up or ended in the final comparison.
    if (!search->found.empty())
      datapaths.emplace_back(hopkit::WiFiAwareDatapathConfiguration{search->found.back()}, links_.queue);
  }

  /// Whether the menu's connection is still there shows only when it is used.
  void pingAgent() { ask<&UIProxyRequests::stopScanning>(); }

 private:
  // Each call adds a slot of its own and returns the step that counts it up. A deque leaves
  // references to its elements valid when it grows at the end, which the captured `count` relies
  // on.
  std::function<void()> counter() {
    return [&count = answers.emplace_back(0)] { ++count; };
  }
  struct AnyAnswer {
    void operator()(const auto& /*answer*/) const { count(); }
    std::function<void()> count;
  };
  AnyAnswer expectAnswer() { return {counter()}; }

  template <auto request>
  void ask(auto... argument) {
    // The connection is renewed first if an earlier call lost it. A failure of this call is merely
    // noted, and the next `ask` or `openDatapath` acts on it.
    resume();
    menu.connection->call<request>(argument..., [this, count = counter()](msgport::Answer<wavekit::Outcome> answer) {
      count();
      hasLostAgent |= std::holds_alternative<msgport::Failure>(answer);
    });
  }

  void join(const wavekit::RdDisplayedScanResult& network) {
    wavekit::JoinConfiguration configuration{.noUserInteraction = true};
    if (network.displayName == machine_.home.ssid) {
      configuration.credentials.password = zevovaze::passwordOf(machine_.home.password);
    }
    ask<&UIProxyRequests::joinScanResult>(std::optional{network}, configuration);
  }

  void submitMetric() {
    radiostat::RSMessage metric{"morvanesys.wifi.roam", radiostat::RSMessage::sendAsEvent};
    metric.add("durationMS", 120);
    metrics_.client.registerMessageGroup(GroupType::radiostat, expectAnswer());
    metrics_.client.submitRadiostatMessage(metric, expectAnswer());
    metrics_.client.ingestMessage(radiostat::makeMessage("MWFS"), expectAnswer());
  }

  // At most one registration is in flight. The address is tested first, since a return on that
  // ground after `isRegistering_` was set would leave the flag set with no answer to clear it.
  void setRegistration() {
    // A radio that is unplugged has no address.
    if (peer_.links.fennelAddress() == WiFiAddress::zero || std::exchange(isRegistering_, true)) return;
    presence_.emplace(links_.queue);  // The daemon may have been restarted.
    const auto wish = peer_.trafficOf(randomBelow(2) == 0 ? hopkit::services::tandem : hopkit::services::deskspan);
    // The wish becomes `registration` only once it has been accepted without an error. Until then
    // the next draw comes here again and is turned away by the flag.
    traffic_.setTrafficRegistration(wish, [this, wish, count = counter()](const auto& error) {
      count();
      isRegistering_ = false;
      if (!error) registration = wish;
    });
  }

  // Needs a registration, which `makeRequest` has checked. It is emptied before the answer comes,
  // so a second clear cannot go out for the same one.
  void clearRegistration() { traffic_.clearTrafficRegistration(*std::exchange(registration, {}), expectAnswer()); }

  WholeMachine& machine_;
  WholeMachine& peer_;
  peerlink::Node::Client links_{machine_.links};
  radiostatd::AnalyticsNode::Program metrics_{machine_.analytics};
  std::optional<FennelPresence> presence_{links_.queue};
  hopkit::FennelServiceDiscoveryManager traffic_{links_.queue,
                                                 {.invalidated = [this](const auto&) { registration.reset(); },
                                                  .lost = [this](const auto&) { registration.reset(); }}};
  bool isRegistering_ = false;

 public:
  // Holds one entry per request, 1 when all is well: 0 is a request without an answer, 2 one that
  // was answered twice.
  std::deque<int> answers;
  bool hasLostAgent = false;
  std::optional<Registration> registration;
  zevovaze::UIProgram menu = machine_.desk.makeClient();
  std::optional<Publication> offer{std::in_place, chatOffer(), links_.queue};
  std::optional<Subscription> search{std::in_place, hopkit::WiFiAwareSubscribeConfiguration{"chat"}, links_.queue};
  std::list<DataLink> datapaths;
};

// Reaches one program of a machine by name. `process` is a function, so that the process is looked
// up at each use and not held across a restart.
struct Daemon {
  const char* name;
  Process& (*process)(WholeMachine&);
  void (*start)(WholeMachine&);
};

// Each entry is killed at random by `strike`, watched by `restartFailedDaemons` and started again
// for the check of the files, so a daemon added here takes part in all three.
const Daemon daemons[] = {
    {"peerlinkd", [](WholeMachine& m) -> Process& { return m.links.daemon(); },
     [](WholeMachine& m) { m.links.startDaemon(); }},
    {"radiostatd", [](WholeMachine& m) -> Process& { return m.analytics.daemon(); },
     [](WholeMachine& m) { m.analytics.startDaemon(); }},
    {"radiantd", [](WholeMachine& m) -> Process& { return m.desk.radiantd(); },
     [](WholeMachine& m) { m.desk.startRadiantd(); }},
    {"zevovaze", [](WholeMachine& m) -> Process& { return m.desk.agent(); },
     [](WholeMachine& m) { m.desk.startAgent(); }},
};

/// One run of the scenario.
class FaultyWorld {
 public:
  // The whole run happens in the constructor, and its order matters: the clients' beliefs are
  // compared while they live, the services are then tried without them, the leftovers are counted
  // after that, and the files are read last because this starts every daemon again.
  explicit FaultyWorld(std::uint64_t seed) : simulation_{seed} {
    for (auto& side : sides_) {
      EXPECT_EQ(side.machine.desk.join(side.machine.home), std::nullopt);
      side.networks = side.machine.desk.client.cachedScanResults();
      startClients(side);
    }
    simulation_.runFor(2s);

    causeTrouble();
    calmDown();
    expectClientsKnowTheTruth();
    expectEveryServiceWorks();
    expectNothingLeftOver();
    for (auto& side : sides_) expectReadableFilesAfterRestart(side.machine);
    for (auto& side : sides_) EXPECT_FALSE(log_.contains(side.machine.home.password));
  }

  std::vector<LogEntry> log() const { return log_.entries(); }

  Tally faults;

 private:
  struct Side {
    WholeMachine machine;
    std::vector<wavekit::RdDisplayedScanResult> networks;
    std::optional<Clients> clients;
  };

  Side& otherThan(const Side& side) { return &side == &alice_ ? bob_ : alice_; }
  void startClients(Side& side) { side.clients.emplace(side.machine, otherThan(side).machine); }
  // Steps are keyed by simulated time. Those due at the same instant keep the order in which they
  // were added, and a step leaves the agenda before it runs.
  void later(TimeInterval delay, std::function<void()> step) { agenda_.emplace(now() + delay, std::move(step)); }

  // The trouble

  /// Each run has its own mix, since frequent faults of one kind would hide what follows from those of another.
  void causeTrouble() {
    // The drawn factor multiplies the number beside each fault: a late driver request gets rate 0,
    // 50, 200 or 800. With 0 that kind stays out of the run.
    constexpr std::uint32_t rates[] = {0, 1, 4, 16};
    const std::pair<EdgeFault, std::uint32_t> highestRates[] = {
        {EdgeFault::fileWriteFails, 1},          {EdgeFault::fileWriteIsCut, 1},
        {EdgeFault::driverRequestIsRefused, 10}, {EdgeFault::driverRequestIsLate, 50},
        {EdgeFault::driverAnswerIsLost, 10},     {EdgeFault::connectionIsDropped, 15}};
    auto& edges = EdgeFaults::current();
    for (const auto& [fault, rate] : highestRates) edges.setRate(fault, rate * anyOf(rates));

    // For 20 simulated seconds requests and blows are drawn. After that the loop only lets time
    // pass until the agenda is empty, so that each planned return of a radio or a daemon has taken
    // place.
    for (const auto calm = now() + 20s; now() < calm || !agenda_.empty();) {
      if (auto& side = anyOf(sides_); now() < calm) {
        randomBelow(6) == 0 ? strike(side) : side.clients->makeRequest(side.networks);
      }
      if (randomBelow(3) > 0) simulation_.runFor(1ms * randomBelow(500));  // The other steps cross each other.
      while (!agenda_.empty() && agenda_.begin()->first <= now()) agenda_.extract(agenda_.begin()).mapped()();
      restartFailedDaemons();
    }
    for (const auto& [fault, rate] : highestRates) {
      edges.setRate(fault, 0);
      faults[std::string{textOf(fault)}] = edges.count(fault);
    }
  }

  void strike(Side& side) {
    auto& machine = side.machine;
    // Unplugging the radio and killing a daemon plan their own undoing with `later`. The clock is
    // set back by a power of two, from 1 second to 2^25 seconds, which is about 388 days.
    std::map<std::string, std::function<void()>> blows{
        {"clientsAreKilled", [&] { startClients(side); }},
        {"chipIsReset", [&] { machine.radio().reset(); }},
        {"radioIsUnplugged",
         [&] {
           machine.radio().unplug();
           later(1ms * randomBelow(3000), [&machine] { machine.radio().plugIn(); });
         }},
        {"linkStalls",
         [&] {
           machine.stall();
           // Looks `clients` up when the step runs, seven seconds later: they may have been killed
           // and replaced by then.
           later(7s, [&side] { side.clients->reportStall(); });
         }},
        {"clockIsSetBack", [&] { simulation_.setWallClock(wallClock() - 1s * (1 << randomBelow(26))); }},
    };
    for (const auto& daemon : daemons) {
      blows[fmt::format("{}IsKilled", daemon.name)] = [&] {
        // The exit status marks this as the scenario's doing, so `restartFailedDaemons` leaves the
        // restart to the step planned below.
        daemon.process(machine).kill(killed);
        later(1ms * randomBelow(2000), [&daemon, &machine] { daemon.start(machine); });
      };
    }
    // Enters every kind of blow with a count of zero, so that one that was never drawn shows up in
    // `expectEveryKindIn`.
    for (const auto& [name, blow] : blows) faults.try_emplace(name);
    const auto& [name, blow] = anyOf(blows);
    logger.log("{}: {}", machine.links.machine.name, name);
    ++faults[name];
    blow();
  }

  /// Only `peerlinkd` may end by itself: it gives up when the driver fails it at its start, and systemd tries again.
  void restartFailedDaemons() {
    for (auto& side : sides_) {
      for (const auto& daemon : daemons) {
        const auto status = daemon.process(side.machine).exitStatus();
        // A running daemon has no exit status, and one with `killed` has its restart on the
        // agenda.
        if (!status || status == killed) continue;
        EXPECT_EQ(status, EXIT_FAILURE) << daemon.name;
        // Both machines and all daemons share the count: the third exit passes only if the log has
        // at least three such lines.
        EXPECT_LE(++failedStarts_, log_.count("P2PMain initialization failed")) << daemon.name;
        daemon.start(side.machine);
      }
    }
  }

  void calmDown() {
    logger.log("The faults are over");
    simulation_.runFor(5s);  // A late driver request may still be under way.
    restartFailedDaemons();
    for (auto& side : sides_) {
      side.machine.radio().setFault(side.machine.home.ssid, {});
      // The ping does two things: it starts an ended publish or search again, and it finds out
      // whether the menu's agent is gone, which the comparison of states needs to know.
      side.clients->pingAgent();
    }
    // A daemon may wait half a minute for an interface, and neighbours forget an ended publish as late.
    simulation_.runFor(75s);
  }

  // The oracle

  void expectClientsKnowTheTruth() {
    logger.log("Comparing what the clients believe");
    // `initiated` and `answered` are gathered from the daemons, the other two from the clients,
    // each over both machines. They are compared after the loop, as a datapath has its initiator
    // on one machine and its responder on the other.
    Datapaths initiated, answered, believedUp, believedAnswered;
    for (auto& [machine, networks, clients] : sides_) {
      SCOPED_TRACE(machine.links.machine.name);
      for (const auto& daemon : daemons) ASSERT_FALSE(daemon.process(machine).hasEnded()) << daemon.name;
      EXPECT_THAT(clients->answers, testing::Each(1));

      collectDatapaths(machine, initiated, answered);
      for (const auto& link : clients->datapaths) {
        EXPECT_TRUE(link.isUp() || link.ending) << "A datapath is neither up nor ended";
        if (link.isUp()) believedUp.emplace(WiFiAddress::fromMacAddress(*link.ownAddress), link.instanceID);
      }
      for (const auto& handle : clients->offer->dataSessions) {
        if (clients->offer->ending) break;
        believedAnswered.emplace(WiFiAddress::fromMacAddress(handle.initiatorDataAddress), handle.datapathID);
      }

      const auto registrations = machine.links.daemon().run(peerlink::p2pMain).runAndWait([] {
        return P2PMain::current()->controller().activityCoordinator().activeTrafficRegistrations().size();
      });
      // Zero matters as much as one: a registration left behind by a client that was killed or has
      // cleared it would show as one too many.
      EXPECT_EQ(registrations, clients->registration ? 1 : 0);
      if (clients->registration) {
        EXPECT_GT(machine.links.registrationCount(), 0);
        EXPECT_TRUE(machine.links.isFennelEnabled());
      }

      machine.desk.client.connect();
      expectAgentShowsTheRadio(machine);
      if (!clients->hasLostAgent && !clients->menu.uiStates.empty()) {
        EXPECT_EQ(clients->menu.uiStates.back() & ~passingBits, machine.desk.client.uiState() & ~passingBits);
      }
    }
    EXPECT_EQ(initiated, answered);
    EXPECT_EQ(believedUp, initiated);
    EXPECT_THAT(believedAnswered, testing::IsSubsetOf(answered));  // A datapath outlives its publish.
    for (auto& side : sides_) {
      if (const auto& search = *side.clients->search; !search.ending) {
        // The difference is what the search still counts as present. Found three times and lost
        // twice gives 1, which is right while the other side's publish runs.
        EXPECT_EQ(search.found.size() - search.lost.size(), otherThan(side).clients->offer->isRunning() ? 1 : 0)
            << "The publishes that " << side.machine.links.machine.name << " knows";
      }
    }
  }

  static void collectDatapaths(WholeMachine& machine, Datapaths& initiated, Datapaths& answered) {
    machine.links.daemon().run(peerlink::nanMain).runAndWait([&] {
      auto* nan = P2PMain::current()->controller().nanInterface();
      ASSERT_NE(nan, nullptr);
      const auto& table = nan->discoveryEngine().datapaths();
      // A datapath for which the table finds a responder was answered here, any other was
      // initiated here. Its identifier has to be the same on both machines, or the two sets could
      // not match.
      for (const auto& datapath : table.snapshot()) {
        EXPECT_TRUE(datapath->isEstablished()) << datapath->description();
        const auto identifier = datapath->identifier();
        (table.findResponder(identifier) ? answered : initiated).emplace(identifier.peerAddress, identifier.instanceID);
      }
    });
  }

  static void expectAgentShowsTheRadio(WholeMachine& machine) {
    const auto state = machine.desk.client.uiState() & ~passingBits;
    // Bars of any strength count alike. The remaining bits then have to match exactly, so a stray
    // bit fails too, and comparing descriptions instead of numbers makes that failure readable.
    EXPECT_EQ((state & uiState::anyBars) != 0, machine.links.isOnNetwork()) << wavekit::debugDescription(state);
    EXPECT_EQ(wavekit::debugDescription(state & ~uiState::anyBars),
              wavekit::debugDescription(machine.links.isOnNetwork() ? 0U : uiState::notAssociated));
  }

  void expectEveryServiceWorks() {
    // Also returns when an earlier world of the same test has failed, as `HasFailure` covers the
    // whole test.
    if (testing::Test::HasFailure()) return;
    logger.log("Trying every service");
    for (auto& side : sides_) side.clients.reset();
    // A responder keeps the session of a lost peer for three minutes, and takes a new one for its continuation.
    simulation_.runFor(20s);
    if (alice_.machine.links.registrationCount() + bob_.machine.links.registrationCount() > 0) simulation_.runFor(180s);
    // Both presences last until the function returns and are gone when `expectNothingLeftOver`
    // demands that Fennel is off.
    const FennelPresence here{alice_.machine.links.client.queue}, there{bob_.machine.links.client.queue};
    simulation_.runFor(3s);
    for (auto& side : sides_) {
      auto& machine = side.machine;
      SCOPED_TRACE(machine.links.machine.name);
      ASSERT_THAT(machine.links.infrastructureHolds(), IsEmpty());
      ASSERT_EQ(machine.desk.join(zevovaze::cafe()), std::nullopt);
      ASSERT_EQ(machine.desk.join(machine.home), std::nullopt);
      EXPECT_TRUE(machine.isAtHome());
      expectAgentShowsTheRadio(machine);

      auto& metrics = machine.analytics.program;
      EXPECT_FALSE(metrics.ask(&radiostat::Client::registerMessageGroup, GroupType::networkActivity));
      const auto activity = metrics.ask(&radiostat::Client::queryNetworkActivity);
      ASSERT_FALSE(activity.error) << activity.error->description;
      EXPECT_EQ(activity.result->sub("NWA_controllerStats").u32("NWACS_channel"), machine.home.channel);
    }
    auto& initiator = anyOf(sides_);
    // A failed `ASSERT` leaves only the helper that contains it, so this macro is needed to stop
    // here before retro mode is tried.
    ASSERT_NO_FATAL_FAILURE(expectFreshDatapath(initiator.machine, otherThan(initiator).machine));
    expectFreshRetroMode(initiator.machine, otherThan(initiator).machine);
  }

  void expectFreshDatapath(WholeMachine& initiator, WholeMachine& responder) {
    const Publication offer{chatOffer(), responder.links.client.queue};
    const Subscription search{{.serviceName = "chat"}, initiator.links.client.queue};
    ASSERT_TRUE(simulation_.runUntil([&] { return !search.found.empty(); }, 10s));
    const DataLink link{{search.found.back()}, initiator.links.client.queue};
    ASSERT_TRUE(simulation_.runUntil([&] { return link.isUp() && offer.dataSessions.size() == 1; }, 10s));
    EXPECT_EQ(initiator.links.neighborCount(), 1);
    EXPECT_EQ(responder.links.neighborCount(), 1);
  }

  /// Retro mode takes a registration, both daemons, an agent and a `radiantd`.
  void expectFreshRetroMode(WholeMachine& initiator, WholeMachine& responder) {
    initiator.desk.desktop().loseBanners();
    hopkit::FennelServiceDiscoveryManager traffic{initiator.links.client.queue};
    const auto tandem = responder.trafficOf(hopkit::services::tandem);
    const auto error = awaitResult<std::optional<ErrorObject>>(
        simulation_, [&](auto done) { traffic.setTrafficRegistration(tandem, done); });
    ASSERT_FALSE(error) << error->description;
    // The responder leaving its network is the sign that retro mode has begun. Once the
    // registration is cleared it must come home again.
    ASSERT_TRUE(simulation_.runUntil([&] { return !responder.links.isOnNetwork(); }, 10s));
    EXPECT_TRUE(simulation_.runUntil([&] { return initiator.showsRetroModeBanner(); }, 10s));
    traffic.clearTrafficRegistration(tandem);
    EXPECT_TRUE(simulation_.runUntil([&] { return responder.isAtHome(); }, 10s));
  }

  void expectNothingLeftOver() {
    if (testing::Test::HasFailure()) return;
    logger.log("Looking for what is left over");
    simulation_.runFor(30s);
    for (auto& [machine, networks, clients] : sides_) {
      SCOPED_TRACE(machine.links.machine.name);
      for (const auto& daemon : daemons) ASSERT_FALSE(daemon.process(machine).hasEnded()) << daemon.name;
      EXPECT_EQ(machine.links.census(), peerlink::NANCensus{});
      EXPECT_EQ(machine.links.neighborCount(), 0);
      EXPECT_FALSE(machine.links.isFennelEnabled());
      EXPECT_THAT(machine.links.infrastructureHolds(), IsEmpty());
      EXPECT_THAT(machine.links.kernelInterface("fennel0").neighbors, IsEmpty());
      expectNoQuestionIsOpen(machine.desk.presenter);
      // `pendingAlarms` covers the whole simulation, so the agent's share is the drop that its
      // kill causes.
      const auto alarms = simulation_.pendingAlarms();
      machine.desk.agent().kill();
      // The agent's only timer takes the networks that the last join has heard off the lists after five minutes.
      EXPECT_EQ(alarms - simulation_.pendingAlarms(), 1);
      // These two sample the link for as long as there is one.
      machine.desk.radiantd().kill();
      machine.analytics.daemon().kill();
    }
    // `peerlinkd` is the one daemon that has not been killed here, and without clients it has to
    // end up with no pending alarm.
    simulation_.settle();
    EXPECT_EQ(simulation_.pendingAlarms(), 0);
  }

  /// An error or a piece of information waits until the user has read it. A question goes with its join.
  static void expectNoQuestionIsOpen(const wavepanes::ScriptedPresenter& presenter) {
    EXPECT_TRUE(presenter.questions.empty());
    if (const auto& dialog = presenter.dialog) {
      EXPECT_TRUE(std::holds_alternative<wavepanes::RdErrorDialog>(*dialog) ||
                  std::holds_alternative<wavepanes::RdInfoDialog>(*dialog))
          << "A dialog of kind " << dialog->index() << " is open";
    }
  }

  /// A daemon sets a file that it cannot read aside as damaged.
  void expectReadableFilesAfterRestart(WholeMachine& machine) {
    // The restart lets each daemon load its files, so damage would come to light as a `.damaged`
    // file.
    for (const auto& daemon : daemons) daemon.start(machine);
    machine.desk.administer([&] { expectReadableFiles("/", machine.home.password); });
  }

  void expectReadableFiles(const Path& path, const std::string& password) {
    auto& files = Files::current();
    for (const auto& name : files.list(path)) expectReadableFiles(path / name, password);
    if (files.status(path).value_or(FileStatus{.isDirectory = true}).isDirectory) return;
    SCOPED_TRACE(path);
    const std::string text{asText(files.read(path).value())};
    EXPECT_NE(path.extension(), ".damaged");
    EXPECT_EQ(text.find(password), std::string::npos);
    if (path.extension() == ".json") {
      EXPECT_TRUE(parseJSON(text));
    } else if (path.extension() == ".jsonl") {
      // A write that was cut costs its own record and no other.
      std::istringstream lines{text};
      // The count runs on over the files of both machines, and so does the count of cuts. Five bad
      // lines need at least five cuts, and empty lines do not count as torn.
      for (std::string line; std::getline(lines, line);) tornRecords_ += line.empty() || parseJSON(line) ? 0 : 1;
      EXPECT_LE(tornRecords_, EdgeFaults::current().count(EdgeFault::fileWriteIsCut));
    }
  }

  static constexpr LogHandle logger{"morvanesys.test", "scenario"};
  // 128 plus 9, the number of SIGKILL, as a shell would report it.
  static constexpr int killed = 137;
  /// The agent shows a scan and a search for known networks whenever they happen to run.
  static constexpr wavekit::UIStateBits passingBits = uiState::scan | uiState::autoJoin;

  Simulation simulation_;
  const LogCapture log_;
  Side sides_[2]{{{simulation_, "alice", zevovaze::attic()}}, {{simulation_, "bob", cellar()}}};
  Side& alice_ = sides_[0];
  Side& bob_ = sides_[1];
  std::multimap<TimePoint, std::function<void()>> agenda_;
  std::size_t failedStarts_ = 0;
  std::size_t tornRecords_ = 0;
};

void addTo(Tally& sum, const Tally& faults) {
  for (const auto& [name, count] : faults) sum[name] += count;
}

void expectEveryKindIn(const Tally& faults) {
  fmt::print("Faults reached: {}\n", testing::PrintToString(faults));
  for (const auto& [name, count] : faults) EXPECT_GT(count, 0) << name;
}

// The tallies are static and so add up over the seeds of one process, and are judged once at its
// end. Fewer than 20 runs, such as the four by default, may miss a kind by chance and are not
// judged. With shards each process judges its own runs.
class Faults : public testing::TestWithParam<std::uint64_t> {
 public:
  static void TearDownTestSuite() {
    constexpr std::size_t longRun = 20;
    if (runs >= longRun) expectEveryKindIn(reached);
  }

 protected:
  static inline Tally reached;
  static inline std::size_t runs = 0;
};
INSTANTIATE_TEST_SUITE_P(Seeds, Faults, seeds(4));

TEST_P(Faults, LeaveEveryProgramWorkingAndEveryClientInformed) {
  addTo(reached, FaultyWorld{GetParam()}.faults);
  ++runs;
}

TEST(FaultSeeds, GiveTheSameLogEachTimeAndReachEveryKindOfFault) {
  Tally reached;
  // The three fixed seeds together have to reach every kind. A change to what is drawn at random,
  // or in which order, can alter their runs so that other seeds are needed.
  for (const std::uint64_t seed : {5, 8, 11}) {
    const auto first = FaultyWorld{seed}.log();
    const FaultyWorld again{seed};
    const auto second = again.log();
    // Finds the first entry that differs, so a failure prints two messages and not two logs. A log
    // that ends early stands as an empty message, and the full comparison below catches entries
    // that differ in something other than the text.
    const auto [one, other] = std::ranges::mismatch(first, second);
    ASSERT_EQ(one == first.end() ? "" : one->message, other == second.end() ? "" : other->message);
    ASSERT_TRUE(first == second);
    addTo(reached, again.faults);
  }
  expectEveryKindIn(reached);
}

}  // namespace
}  // namespace scenarios
