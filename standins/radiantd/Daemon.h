#pragma once

#include "platform/desktop/PowerEvents.h"
#include "platform/msgport/Listener.h"
#include "platform/queue/SignalSource.h"
#include "standins/radiantd/ClientSession.h"

namespace standins::radiantd {

/// Owns the daemon's parts, and tells each of them what happens to the radio, the machine and the clients.
class Daemon {
 public:
  /// Call this on `queue`. It throws if another daemon runs.
  explicit Daemon(const SerialQueue& queue);

 private:
  void openForClients();
  bool acceptClient(const std::shared_ptr<msgport::Connection>& connection);
  bool acceptAgent(const std::shared_ptr<msgport::Connection>& connection);
  static bool acceptCommands(const std::shared_ptr<msgport::Connection>& connection);
  std::shared_ptr<ClientSession> makeSession(const msgport::Connection& connection);

  void readSettings();
  void knownNetworksChanged();
  void linkChanged(const Link& before);
  void describeLink(RdInterface& interface, const Link& before) const;
  void showDHCPMessage();
  void showMICError() const;
  void powerChanged(PowerCapabilities capabilities);

  const SerialQueue queue_;
  // The listeners come first, so that a second daemon fails before it has started anything.
  msgport::Listener clientListener_;
  msgport::Listener agentListener_;
  msgport::Listener commandListener_;
  std::uint64_t sessionCount_ = 0;

  Settings settings_;
  PublishedState published_;
  UserAgents agents_;
  KnownNetworks known_;
  Files::Token settingsWatch_;
  LinkMonitor monitor_;
  Scanner scanner_{queue_, published_};
  ANQPCache anqp_{queue_, published_};
  JoinRecorder recorder_{queue_, known_, scanner_.cache(), agents_};
  Joiner joiner_;
  HotspotOffers offers_{settings_, monitor_.link(), known_, scanner_.cache(), agents_, joiner_};
  AutoJoin autoJoin_{queue_,
                     {settings_, published_, monitor_.link(), known_, scanner_, anqp_, agents_, joiner_, offers_}};
  Worker metrics_{"metrics", queue_};

  PowerEvents powerEvents_;
  bool isAsleep_ = false;
  SignalSource dumpSignal_;
  Timer dhcpMessageDelay_;
  std::tuple<std::optional<std::uint32_t>, SSID, std::string> shownDHCPMessage_;  ///< With its reader and network.
};

}  // namespace standins::radiantd
