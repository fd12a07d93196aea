#pragma once

#include "frameworks/wavekit/DaemonMsgport.h"
#include "platform/msgport/Listener.h"
#include "platform/notices/Notices.h"
#include "testing/AgentNode.h"

namespace zevovaze {

/// Takes the place of a node's radio daemon, to report states and make requests at the moment that a test chooses. It
/// answers none of the agent's requests.
class ScriptedDaemon {
 public:
  /// Returns a working interface that has joined nothing.
  static RdInterface idle() {
    return {.name = "en0",
            .isDeviceAttached = true,
            .isServiceActive = true,
            .isPowerOn = true,
            .mode = InterfaceMode::station,
            .configuration = RdConfiguration{}};
  }
  /// Returns an interface with a working link of three bars.
  static RdInterface joined() {
    auto interface = idle();
    interface.network = RdNetwork{.ssidData = ssidOf("Attic"), .bssid = attic().bssid, .rssi = -65};
    interface.ipv4 = {.hasAddresses = true, .isRoutable = true};
    interface.hasDNS = true;
    return interface;
  }

  ScriptedDaemon(Simulation& simulation, AgentNode& node)
      : process{node.machine, {"/usr/libexec/radiantd"}}, simulation_{simulation} {
    node.radiantd().kill();
    simulation.settle();
    process.run([this] {
      listen(daemonServiceName, observer_);
      listen(daemonAgentServiceName, agent);
      postNotice(daemonStartedNotice);
    });
    simulation.runUntil([&] { return observer_ && agent; });
    report(idle());
  }
  ~ScriptedDaemon() { process.kill(); }

  void send(StateUpdate update) {
    observer_->call<&DaemonObserver::update>(std::move(update));
    simulation_.settle();
  }
  void report(RdInterface interface) { send({.interface = std::move(interface)}); }

  /// Makes a request of `UserAgent`, and runs the simulation until it is answered.
  template <auto request, class Result = msgport::detail::ResultOf<request>>
  Result ask(auto... argument) {
    std::optional<msgport::Answer<Result>> answer;
    agent->call<request>(std::move(argument)..., [&](msgport::Answer<Result> given) { answer = std::move(given); });
    simulation_.runUntil([&] { return answer.has_value(); }, 10min);
    return std::get<Result>(answer.value());
  }

  Process process;
  std::shared_ptr<msgport::Connection> agent;  ///< It takes the calls of `UserAgent`.

 private:
  void listen(std::string_view service, std::shared_ptr<msgport::Connection>& accepted) {
    const auto accept = [&accepted](const auto& connection) {
      accepted = connection;
      connection->resume();
      return true;
    };
    listeners_.emplace_back(msgport::Listener::named(service, queue_, accept)).resume();
  }

  Simulation& simulation_;
  const SerialQueue queue_ = process.run([] { return SerialQueue{"daemon"}; });
  std::vector<msgport::Listener> listeners_;
  std::shared_ptr<msgport::Connection> observer_;
};

}  // namespace zevovaze
