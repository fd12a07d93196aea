#pragma once

#include <boost/mp11/algorithm.hpp>

#include "frameworks/radiostat/Client.h"
#include "platform/queue/SignalSource.h"
#include "platform/queue/Simulation.h"
#include "platform/sinks/EventSink.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"
#include "radiostatd/Base/Base.h"
#include "radiostatd/Engine/Launch.h"
#include "standins/radio/VirtualRadio.h"
#include "testing/Entitlements.h"

namespace radiostatd {

/// A simulated machine with its radio and the real analytics daemon, which its clients reach through the message
/// service. The network "Attic" is in range, and all analytics events are collected.
///
///     AnalyticsNode node{simulation};
///     node.radio().join("Attic");
///     node.program.ask(&Client::registerMessageGroup, GroupType::networkActivity);
///     const auto [activity, error] = node.program.ask(&Client::queryNetworkActivity);
class AnalyticsNode {
  const std::unique_ptr<Machine> ownMachine_;

 public:
  /// A program on the machine with its client of the daemon. Destroying it kills it.
  class Program {
   public:
    static constexpr auto privileged = "/usr/bin/privileged";  ///< It has all entitlements.
    static constexpr auto ordinary = "/usr/bin/ordinary";      ///< It has only the one that every client needs.

    explicit Program(AnalyticsNode& node, std::string path = privileged, Client::Options options = {})
        : process{node.machine, {std::move(path), 1000, 1000}}, client{queue, std::move(options)}, node_{node} {}

    /// Makes a request of `Client`, runs the simulation until it is answered, and gives what its handler gets.
    template <class... Parameter>
    auto ask(void (Client::*request)(Parameter...) const, auto... argument) {
      return answerOf(boost::mp11::mp_back<boost::mp11::mp_list<Parameter...>>{},
                      [&](auto handler) { (client.*request)(std::move(argument)..., handler); });
    }

    Process process;
    const SerialQueue queue = process.run([] { return SerialQueue{"client"}; });
    const Client client;

   private:
    template <class Answer>
    Answer answerOf(const std::function<void(Answer)>& /*handlerType*/, const auto& start) {
      const auto answer = std::make_shared<std::optional<Answer>>();
      start([answer](Answer given) { answer->emplace(std::move(given)); });
      node_.simulation_.runUntil([&] { return answer->has_value(); }, 10min);
      return std::move(*answer).value();
    }

    AnalyticsNode& node_;
  };

  /// Does `work` at once as a process of the machine, which sees its files, spools and notices.
  auto administer(auto work) { return Process{machine, {"/usr/bin/administrator"}}.run(work); }

  /// `userDefaults` holds the daemon's tunables, such as "dps_report_sent_after".
  explicit AnalyticsNode(Simulation& simulation, const Dictionary& userDefaults = {})
      : AnalyticsNode{simulation, nullptr, userDefaults} {}
  /// Moves in with the programs of another node, whose radio, networks and entitlements stay. It must go before that
  /// node.
  AnalyticsNode(Simulation& simulation, Machine& shared) : AnalyticsNode{simulation, &shared, {}} {}

  /// Kills the daemon if there is one, and lets a new one come as far as it can without time passing.
  void startDaemon() {
    daemon_.emplace(machine, Process::Identity{"/usr/libexec/radiostatd"});
    daemon_->run([] { SerialQueue{"main"}.async(launch); });
    simulation_.settle();
  }

  /// Sends SIGTERM. Gives the daemon's exit status, or none if it does not end.
  std::optional<int> terminateDaemon() {
    SignalSource::send(Signal::terminate, *daemon_);
    simulation_.runUntil([&] { return daemon_->hasEnded(); });
    simulation_.settle();
    return daemon_->exitStatus();
  }

  /// The payloads of the daemon's analytics events of that name, oldest first.
  std::vector<Dictionary> events(std::string_view name) {
    std::vector<Dictionary> payloads;
    for (auto& event : administer([] { return eventSink::storedEvents("radiostatd"); })) {
      if (event.name == name) payloads.push_back(std::move(event.payload));
    }
    return payloads;
  }

  Process& daemon() { return *daemon_; }
  standins::radio::VirtualRadio& radio() { return *radio_; }

  Machine& machine;
  Program program{*this};

 private:
  AnalyticsNode(Simulation& simulation, Machine* shared, const Dictionary& userDefaults)
      : ownMachine_{shared != nullptr ? nullptr : std::make_unique<Machine>(simulation, "analysed")},
        machine{shared != nullptr ? *shared : *ownMachine_},
        simulation_{simulation} {
    administer([&] {
      radio_ = &standins::radio::VirtualRadio::start(
          {.networks = {{.ssid = "Attic", .bssid = {0x02, 0, 0, 0, 0, 0xA1}, .channel = 36}}});
      const Dictionary base{{entitlements::base, true}};
      auto all = base;
      for (const auto name : {entitlements::test, entitlements::firmwareTrap, entitlements::performanceStudy}) {
        all.set(name, true);
      }
      grantEntitlements(Program::privileged, all);
      grantEntitlements(Program::ordinary, base);
      writeConfigurationFile(stateDirectory() / fmt::format("{}.json", daemonIdentifier), userDefaults);
      eventSink::collect();
    });
    startDaemon();
  }

  Simulation& simulation_;
  standins::radio::VirtualRadio* radio_ = nullptr;
  std::optional<Process> daemon_;
};

}  // namespace radiostatd
