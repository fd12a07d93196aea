#include <deque>
#include <set>

#include <fmt/ranges.h>

#include "testing/JoinScenario.h"
#include "testing/Seeds.h"

namespace zevovaze {
namespace {

enum class JoinKind { open, givenPassword, askedPassword, stored, shared, enterprise, wps, hidden, weakened, fromList };
constexpr std::size_t joinKindCount = 10;

enum class Interruption { newerJoin, clientDies, presenterDies, sleep, powerOff, radioRestarts, daemonRestarts };
constexpr std::size_t interruptionCount = 7;

enum class JoinPhase { searching, associating, askingUser };
constexpr std::size_t joinPhaseCount = 3;

constexpr std::size_t networksOnAir = 6;

/// Every password of the crowd has this in it, right or wrong.
constexpr std::string_view passwordMark = "sesame";

/// One join request. Each has a network and a password of its own, so that whatever it does can be told from the rest.
struct CrowdJoin {
  Network network;
  JoinKind kind{};
  UIProgram* client = nullptr;  ///< It is null once the client has died.
  bool isDelegated = false;
  UIProgram::Pending<Outcome> answer;
  std::size_t earlierPins = 0;
  std::size_t answeredDialogs = 0;
  bool wasPicked = false;  ///< Its network has been picked from a list.
  std::optional<TimePoint> lastSeenJoinedAt;

  std::string password() const { return fmt::format("{} {}", passwordMark, network.ssid); }
  bool isPending() const { return client != nullptr && !answer->has_value(); }
};

/// Clients of two users join, answer, dismiss and die at random, while the machine also joins by itself, sleeps, and
/// its radio and radio daemon come and go.
class JoinCrowd : public testing::TestWithParam<std::uint64_t>, protected JoinScenario {
 protected:
  JoinCrowd() : JoinScenario{GetParam(), {.files = {{"radiantd.json", {{"AutoJoin", true}}}}}} {
    node.startAgent(otherUser);
    otherPresenter.connect();
    for (auto& client : clients) replace(client);
  }

  void step() {
    auto* pending = pendingJoin();
    const auto dice = randomBelow(100);
    if (pending == nullptr) {
      if (dice < 40) request();
    } else if (dice < 15) {
      interrupt(*pending);
    } else if (dice < 35 && isAskingClient(*pending)) {
      answerAsClient(*pending);
    }
    if (dice >= 80) answerAt(*anyOf(presenters));
    // Most steps follow each other closely, so that they meet messages that are still on their way.
    pass(1ms * randomBelow(std::size_t{1} << randomBelow(10)));
  }

  void pass(TimeInterval interval) {
    if (interval > 0s) {
      simulation.runFor(interval);
    } else {
      simulation.runUntil([tasks = randomBelow(12)]() mutable { return tasks-- == 0; }, 1ms);
    }
    while (!repairs.empty() && repairs.begin()->first <= now()) repairs.extract(repairs.begin()).mapped()();
    const auto joined = node.joinedSSID();
    for (auto& join : joins) {
      // Nothing can take the machine off a network while the radio daemon is dead.
      if (join.network.ssid == joined && now() > daemonIsBackAt + 1s) join.lastSeenJoinedAt = now();
    }
  }

  /// A scan during which the radio went away holds up the later ones for 20 seconds, and that may happen several times.
  static constexpr auto longestWork = 120s;

  void calmDown() {
    // Without a pause, there could be more joins than the log tells the ends of.
    constexpr TimeInterval shortestCalm = LogLimiter::period;
    const auto isAtWork = [&](const CrowdJoin& join) { return join.isPending() && !isAskingUser(join); };
    for (const auto start = now(); now() < start + (std::ranges::any_of(joins, isAtWork) ? longestWork : shortestCalm);)
      pass(500ms);
    EXPECT_EQ(std::ranges::count_if(joins, isAtWork), 0) << "A join waits for nothing";
    EXPECT_LE(std::ranges::count_if(joins, &CrowdJoin::isPending), std::ssize(presenters));
  }

  /// The machine must not stay offline beside a network whose password it has.
  void expectOnline() {
    constexpr auto longestPauseBetweenTries = 5min;
    const auto isJoinable = [&](const CrowdJoin& join) {
      return join.kind != JoinKind::enterprise && join.kind != JoinKind::weakened && known(join.network.ssid);
    };
    const auto mayRest = [&] {
      const auto firstOnAir = joins.end() - std::min(joins.size(), networksOnAir);
      return !node.joinedSSID().empty() || std::none_of(firstOnAir, joins.end(), isJoinable);
    };
    for (const auto start = now(); !mayRest() && now() < start + longestPauseBetweenTries + longestWork;) pass(1s);
    EXPECT_TRUE(mayRest());
  }

  /// The requests of two clients may arrive in either order, so it need not be the latest.
  CrowdJoin* pendingJoin() {
    const auto found = std::find_if(joins.rbegin(), joins.rend(), std::mem_fn(&CrowdJoin::isPending));
    return found == joins.rend() ? nullptr : &*found;
  }

  void request() {
    if (joins.size() >= networksOnAir) node.radio().removeNetwork(joins[joins.size() - networksOnAir].network.bssid);
    auto& client = *anyOf(clients);
    CrowdJoin join{.network = {.ssid = fmt::format("net-{}.", joins.size()), .associationTime = 10ms * randomBelow(60)},
                   .kind = static_cast<JoinKind>(randomBelow(joinKindCount)),
                   .client = &client,
                   .isDelegated = randomBelow(2) == 0,
                   .earlierPins = client.wpsPins.size()};
    JoinConfiguration configuration{.isDelegated = join.isDelegated, .noUserInteraction = randomBelow(8) == 0};
    auto& network = join.network;
    if (join.kind != JoinKind::open) network.password = join.password();
    if (join.kind == JoinKind::givenPassword || join.kind == JoinKind::hidden) configuration.credentials = guess(join);
    if (join.kind == JoinKind::stored) storeUserPassword(network.ssid, network.password);
    if (join.kind == JoinKind::shared) sharePassword(network.ssid, network.password);
    if (join.kind == JoinKind::weakened)
      remember({.ssidData = ssidOf(network.ssid), .security = Security::wpa3Personal});
    if (join.kind == JoinKind::wps)
      network.wps = randomBelow(2) == 0 ? standins::radio::WPSMode::pin : standins::radio::WPSMode::pushButton;
    if (join.kind == JoinKind::enterprise) {
      network.security = RadioSecurity::wpa2Enterprise;
      network.accounts = {{.userName = "ada", .password = join.password()}};
    }
    network.isClosed = join.kind == JoinKind::hidden;
    network = put(network);
    std::optional row = network.isClosed ? rowNaming(network.ssid) : rowOf(network);
    if (join.kind == JoinKind::fromList) {
      row.reset();
      join.isDelegated = false;  // The agent shows the list, and all that follows it.
    }
    join.answer = client.join(row, configuration);
    joins.push_back(std::move(join));
  }

  static Credentials guess(const CrowdJoin& join) {
    return accountOf("ada", randomBelow(3) == 0 ? join.password() + " not" : join.password());
  }

  CrowdJoin& joinNamed(std::string_view name) {
    return joins.at(std::stoul(std::string{name.substr(name.find('-') + 1)}));
  }

  static bool isAskingClient(const CrowdJoin& join) {
    const auto& client = *join.client;
    const auto isMine = [&](const RdDisplayedScanResult& row) { return row.displayName == join.network.ssid; };
    const std::size_t asked = std::ranges::count_if(client.joinPrompts, isMine, &JoinPrompt::scanResult) +
                              std::ranges::count_if(client.securityMismatches, isMine) +
                              (join.kind == JoinKind::wps ? client.wpsPins.size() - join.earlierPins : 0);
    return asked > join.answeredDialogs;
  }

  static bool isAsking(const wavepanes::ScriptedPresenter* presenter) {
    return !presenter->questions.empty() || (presenter->dialog && !presenter->displayed<wavepanes::RdErrorDialog>() &&
                                             !presenter->displayed<wavepanes::RdInfoDialog>());
  }

  bool isAskingUser(const CrowdJoin& join) const {
    return isAskingClient(join) || isAsking(join.client == clients.back().get() ? &otherPresenter : &node.presenter);
  }

  void answerAsClient(CrowdJoin& join) {
    auto& client = *join.client;
    ++join.answeredDialogs;
    snoop.send<&UIProxyRequests::userDidJoin>(JoinConfiguration{}, client.uuid);
    switch (randomBelow(5)) {
      case 0:
        client.send<&UIProxyRequests::userDidDismissJoinUI>(client.uuid);
        break;
      case 1:
        client.send<&UIProxyRequests::userDidConfirmJoin>(randomBelow(3) != 0, client.uuid);
        break;
      default:
        // An impatient user answers twice.
        do {
          client.send<&UIProxyRequests::userDidJoin>(JoinConfiguration{.credentials = guess(join)}, client.uuid);
        } while (randomBelow(4) == 0);
    }
  }

  void answerAt(wavepanes::ScriptedPresenter& presenter) {
    const bool cancels = randomBelow(5) == 0;
    if (!presenter.questions.empty()) {
      const auto& question = std::get<wavepanes::AccountQuestion>(presenter.questions.begin()->second);
      presenter.answer(cancels ? Action{} : accept(guess(joinNamed(question.networkName))));
    } else if (const auto* prompt = presenter.displayed<wavepanes::RdJoinDialog>(); prompt && !cancels) {
      presenter.perform(accept(guess(joinNamed(prompt->scanResult.displayName))));
    } else if (presenter.displayed<wavepanes::RdSecurityMismatchDialog>() && !cancels) {
      presenter.perform(accept());
    } else if (presenter.displayed<wavepanes::RdManualJoinDialog>() && !cancels) {
      // The list may be another user's, the daemon's offer or that of an older request. Nobody judges the café.
      auto& latest = joins.back();
      const bool isWanted = latest.kind == JoinKind::fromList && !std::exchange(latest.wasPicked, true);
      presenter.perform({.kind = Action::Kind::select, .scanResult = rowOf(isWanted ? latest.network : cafe())});
    } else if (presenter.dialog) {
      presenter.perform({});
    }
  }

  void interrupt(CrowdJoin& join) {
    const bool isAsking = isAskingUser(join);
    const auto phase = isDaemonAssociating ? JoinPhase::associating
                       : isAsking          ? JoinPhase::askingUser
                                           : JoinPhase::searching;
    // Further draws favour what has not happened in this phase yet.
    const auto draw = [] { return static_cast<Interruption>(randomBelow(interruptionCount)); };
    auto interruption = draw();
    for (int i = 0; i < 3 && reached.contains({interruption, phase}); ++i) interruption = draw();
    if (repairs.empty()) reached.emplace(interruption, phase);
    const auto repairAt = now() + 1ms * randomBelow(std::size_t{4} << randomBelow(10));
    const auto repair = [&](Task task) { repairs.emplace(repairAt, std::move(task)); };
    switch (interruption) {
      case Interruption::newerJoin:
        return request();
      case Interruption::clientDies:
        return replace(*std::ranges::find(clients, join.client, &std::unique_ptr<UIProgram>::get));
      case Interruption::presenterDies:
        for (auto* presenter : presenters) presenter->disconnect();
        return repair([this] { std::ranges::for_each(presenters, &wavepanes::ScriptedPresenter::connect); });
      case Interruption::sleep:
        node.desktop().sleep();
        return repair([this] { node.desktop().wake(); });
      case Interruption::powerOff:
        node.radio().setPower(false);
        return repair([this] { node.radio().setPower(true); });
      case Interruption::radioRestarts:
        if (randomBelow(3) == 0) return node.radio().reset();
        node.radio().unplug();
        return repair([this] { node.radio().plugIn(); });
      case Interruption::daemonRestarts:
        node.radiantd().kill();
        daemonIsBackAt = std::max(daemonIsBackAt, repairAt + 1s);
        return repair([this] { node.startRadiantd(); });
    }
  }

  void replace(std::unique_ptr<UIProgram>& client) {
    if (client) judge(*client);
    for (auto& join : joins) {
      if (join.client == client.get()) join.client = nullptr;
    }
    client.reset();
    const auto user = &client == &clients.back() ? otherUser : agentUser;
    client =
        std::make_unique<UIProgram>(simulation, node.machine, UIProgramOptions{.userID = user, .userOfAgent = user});
  }

  /// A client hears only of its own delegated joins, and gets each answer from the agent, not from a dropped reply.
  void judge(const UIProgram& client) {
    const auto expectOwn = [&](std::string_view name) {
      const auto& join = joinNamed(name);
      EXPECT_TRUE(join.client == &client && join.isDelegated) << name;
    };
    for (const auto& prompt : client.joinPrompts) {
      expectOwn(prompt.scanResult.displayName);
      if (prompt.previousPassword) expectOwn(asText(prompt.previousPassword->bytes()));
    }
    for (const auto& password : client.sharedPasswords) expectOwn(asText(password.bytes()));
    for (const auto& join : joins) {
      if (join.client != &client || !join.answer->has_value()) continue;
      EXPECT_TRUE(std::holds_alternative<Outcome>(**join.answer)) << join.network.ssid;
    }
  }

  /// Returns the agent's log entries on the end of each join, which also cover the joins of dead clients.
  std::multimap<std::string, LogEntry> loggedEnds() const {
    constexpr std::string_view before = "Join of '", after = "' ended: ";
    std::multimap<std::string, LogEntry> ends;
    for (const auto& entry : log.entries()) {
      const auto& text = entry.message;
      if (const auto end = text.find(after); end != std::string::npos) {
        const auto name = text.find(before) + before.size();
        ends.emplace(text.substr(name, end - name), entry);
      }
    }
    return ends;
  }

  wavepanes::ScriptedPresenter otherPresenter{simulation, node.machine, otherUser};
  const std::array<wavepanes::ScriptedPresenter*, 2> presenters{&node.presenter, &otherPresenter};
  std::array<std::unique_ptr<UIProgram>, 3> clients;  ///< The last one is the other user's.
  UIProgram snoop = node.makeClient({.userID = otherUser});
  std::deque<CrowdJoin> joins;
  std::multimap<TimePoint, Task> repairs;
  TimePoint daemonIsBackAt;
  std::set<std::pair<Interruption, JoinPhase>> reached;
};
INSTANTIATE_TEST_SUITE_P(Seeds, JoinCrowd, seeds(3));

TEST_P(JoinCrowd, EveryJoinIsAnsweredOnceAndACancelledOneNeverJoins) {
  const auto hasReachedAll = [&] { return reached.size() == interruptionCount * joinPhaseCount; };
  for (const auto limit = now() + 60min; !hasReachedAll() && now() < limit && !HasFailure();) {
    for (int i = 0; i < 200; ++i) step();
    calmDown();
    expectOnline();
  }
  EXPECT_TRUE(hasReachedAll()) << "Each interruption must have met a join in each phase";

  // The join of a client that has died goes on unless it was delegated, and `calmDown` cannot see it.
  const auto asking = [&] { return std::ranges::find_if(presenters, isAsking); };
  for (pass(longestWork); asking() != presenters.end() || (pendingJoin() && isAskingClient(*pendingJoin()));
       pass(longestWork)) {
    asking() != presenters.end() ? answerAt(**asking()) : answerAsClient(*pendingJoin());
  }
  calmDown();
  expectOnline();
  EXPECT_EQ(std::ranges::count_if(joins, &CrowdJoin::isPending), 0);
  EXPECT_EQ(node.client.uiState() & uiState::join, 0);
  EXPECT_TRUE(!isDaemonAssociating || asking() != presenters.end()) << "An automatic join waits at most for an account";
  EXPECT_EQ(log.count("Activating WiFi password sharing"), log.count("Invalidating WiFi password sharing"));

  const auto ends = loggedEnds();
  for (const auto& join : joins) {
    const auto& name = join.network.ssid;
    const auto end = ends.find(name);
    EXPECT_TRUE(ends.count(name) == 1 || join.kind == JoinKind::fromList) << name;
    if (end == ends.end()) continue;
    if (end->second.message.find(posixError(errors::cancelled).description) == std::string::npos) continue;
    EXPECT_TRUE(join.lastSeenJoinedAt < end->second.time + 200ms) << name;
    EXPECT_TRUE(!known(name) || join.kind == JoinKind::weakened) << name;
  }
  EXPECT_TRUE(log.contains("' ended: joined"));
  for (const auto* client : {clients[0].get(), clients[1].get(), clients[2].get(), &snoop, &node.client})
    judge(*client);
  EXPECT_FALSE(log.contains(passwordMark));
  for (const auto& digits :
       {hexString(asBytes(passwordMark)), fmt::format("{:02x}", fmt::join(asBytes(passwordMark), ""))}) {
    EXPECT_FALSE(log.contains(digits));
  }
}

}  // namespace
}  // namespace zevovaze
