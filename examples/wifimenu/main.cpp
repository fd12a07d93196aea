// The Wi-Fi menu as a terminal program: a client of the user's agent, and the presenter of its dialogs. Without
// arguments it prints its commands.
//
// The agent's events arrive on one queue. The terminal has another, which blocks while the user thinks.

#include "examples/wifimenu/Agent.h"
#include "examples/wifimenu/Screen.h"
#include "examples/wifimenu/Views.h"
#include "frameworks/wavekit/RdWiFiClient.h"
#include "frameworks/wavepanes/Presenter.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Process.h"
#include "platform/queue/Timer.h"

namespace wifimenu {
namespace {

using namespace platform;
using namespace wavekit;
using Requests = Agent::Requests;

constexpr TimeInterval scanStep = 1500ms;  // One scan of all channels fits into it.
constexpr int scanSteps = 3;
constexpr int usageStatus = 2;

class Menu {
 public:
  /// Starts the command on the terminal's queue.
  void run(void (Menu::*command)(), std::optional<std::string> name) {
    name_ = std::move(name);
    terminal_.async([this, command] {
      agent_ = Agent::connect(events_, terminal_);
      (this->*command)();
    });
  }

  void list() {
    const auto rows = scanUntil([](const auto& found) { return !found.empty(); });
    if (rows.empty()) expectRadio();
    sayJoinedNetwork(queryState());
    printNetworks(rows);
    succeed();
  }

  void status() {
    const auto state = queryState();
    sayJoinedNetwork(state);
    say("kMenuLine", describe(state));
    succeed();
  }

  void watch() { agent_->watch(); }

  void health() {
    const auto items = agent_->ask<&Requests::queryDiagnostics, RecommendationItems>();
    if (items.empty()) {
      expectRadio();
      say("kMenuHealthy");
    }
    for (const auto& item : items) printRecommendation(item);
    succeed();
  }

  void present() {
    startPresenting();
    say("kMenuPresenting");
  }

  /// Even a delegated join needs a presenter: the agent itself asks for an 802.1X account, and offers other bands.
  void join() {
    startPresenting();
    const auto row = name_ ? std::optional{rowNamed(*name_)} : std::nullopt;
    std::string_view news = name_ ? "kMenuJoinedNetwork" : "kMenuJoined";
    TimeInterval timeForOffer = 0ms;
    if (row && row->network) {
      const auto& network = *row->network;
      // For a new device the agent may open the application that sets it up, and join nothing.
      if (network.isUnconfiguredBaseStation || network.isUnconfiguredAccessory) news = "kMenuNewDevice";
      // The offer of other bands follows the join of a network on 6 GHz.
      if (network.channel.band == Band::ghz6) timeForOffer = 500ms;
    }
    agent_->join(row, [=, this](Outcome outcome) {
      terminal_.async([=, this] {
        if (outcome) {
          expectRadio();
          failWith(*outcome);
        }
        say(news, name_.value_or(""));
        Timer::scheduleOneShot(timeForOffer, terminal_, succeed);
      });
    });
  }

 private:
  [[noreturn]] static void succeed() { Process::current().exit(EXIT_SUCCESS); }

  [[noreturn]] static void failWith(const ErrorObject& error) {
    if (error.domain == posixErrorDomain && error.code == errors::cancelled) fail("kMenuCancelled");
    if (error.domain == posixErrorDomain && error.code == errors::notPermitted) fail("kMenuNotEntitled");
    fail("kMenuJoinError", error.description);
  }

  /// The agent finds nothing and cancels joins while the radio is off or away. Ends the program with that reason.
  void expectRadio() {
    constexpr auto unusable = uiState::noHardware | uiState::noConfiguration | uiState::off;
    const auto state = queryState();
    if ((state & unusable) != 0) fail("kMenuLine", describe(state));
  }

  /// The agent's state has no names, so the one of the joined network comes from the radio daemon.
  void sayJoinedNetwork(UIStateBits state) {
    if ((state & uiState::anyBars) == 0) return;
    const auto name = waitForResult<std::string>(1s, [&](auto done) {
      events_.async([this, done] {
        radio_.emplace(events_, [this, done](const Event&) {
          const auto& interface = radio_->interface();
          done(interface.isJoined() ? displayName(interface.network->ssidData) : "");
        });
      });
    });
    if (name && !name->empty()) say("kMenuJoinedNetwork", *name);
  }

  UIStateBits queryState() { return agent_->ask<&Requests::queryWiFiUIState, UIStateBits>(); }

  DisplayedScanResults cachedRows() { return agent_->ask<&Requests::queryCachedScanResults, DisplayedScanResults>(); }

  DisplayedScanResults scanUntil(const std::function<bool(const DisplayedScanResults&)>& isEnough) {
    agent_->ask<&Requests::startScanning>();
    DisplayedScanResults rows;
    for (int step = 0; step < scanSteps; ++step) {
      sleepFor(scanStep);
      rows = cachedRows();
      if (isEnough(rows)) break;
    }
    agent_->ask<&Requests::stopScanning>();
    return rows;
  }

  RdDisplayedScanResult rowNamed(const std::string& name) {
    const auto hasName = [&](const auto& rows) { return findRow(rows, name) != nullptr; };
    auto rows = cachedRows();
    if (!hasName(rows)) rows = scanUntil(hasName);
    if (hasName(rows)) return *findRow(rows, name);
    expectRadio();
    return hiddenRow(name);
  }

  /// Returns when the agent has made this program its presenter.
  void startPresenting() {
    const auto screen = std::make_shared<Screen>(
        terminal_, [this](auto pane, auto action) { presenter_->perform(pane, std::move(action)); });
    const auto started = waitForResult<bool>(Agent::patience, [&](auto done) {
      presenter_.emplace(events_, screen,
                         wavepanes::Presenter::Handlers{.started = [done] { done(true); },
                                                        .ended = [](auto) { fail("kMenuNoAgent"); }});
    });
    if (!started) fail("kMenuNoAgent");
  }

  const SerialQueue events_{"events"};
  const SerialQueue terminal_{"terminal"};
  std::optional<std::string> name_;
  std::shared_ptr<Agent> agent_;
  std::optional<wavepanes::Presenter> presenter_;
  std::optional<RdWiFiClient> radio_;  ///< It belongs to the queue of the events.
};

struct Command {
  std::string_view verb;
  void (Menu::*run)();
  bool takesName = false;
};

constexpr Command commands[] = {
    {"list", &Menu::list},     {"status", &Menu::status},   {"watch", &Menu::watch},
    {"health", &Menu::health}, {"present", &Menu::present}, {"join", &Menu::join, true},
};

}  // namespace
}  // namespace wifimenu

int main(int argc, char** argv) {
  if (argc == 2 && argv[1] == std::string_view{"--help"}) {
    wifimenu::say("kMenuUsage");
    return EXIT_SUCCESS;
  }
  for (const auto& command : wifimenu::commands) {
    const bool hasName = command.takesName && argc == 3;
    if ((argc != 2 && !hasName) || argv[1] != command.verb) continue;
    wifimenu::Menu menu;
    menu.run(command.run, hasName ? std::optional<std::string>{argv[2]} : std::nullopt);
    platform::Process::serve();
  }
  wifimenu::fail("kMenuUsage", {}, wifimenu::usageStatus);
}
