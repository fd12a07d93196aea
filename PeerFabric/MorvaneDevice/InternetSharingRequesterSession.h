#pragma once

#include "PeerFabric/MorvaneDevice/NetworkConnectivityMonitor.h"
#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

/// Configures one interface to get its addresses from the peer that shares its connection, and watches whether that
/// works. `InternetSharing` owns the session, on nan-main. A session that loses a satisfied path reports `terminated`
/// and then `dhcpFailed`.
class InternetSharingRequesterSession : public std::enable_shared_from_this<InternetSharingRequesterSession> {
 public:
  enum class State { configuring, unsatisfied, satisfied, dhcpFailed, terminated };

  /// `stateUpdatedHandler` is called after every change of state.
  InternetSharingRequesterSession(std::string interfaceName, std::function<void(State)> stateUpdatedHandler)
      : interfaceName_{std::move(interfaceName)}, stateUpdatedHandler_{std::move(stateUpdatedHandler)} {}

  /// Both wait for the lock of the network configuration.
  void start();
  void stop();

 private:
  std::optional<std::string> startDHCP() const;
  void stopDHCP() const;
  void pathStatusChanged(bool isSatisfied);
  void pathTimedOut();
  void setState(State state, const std::string& error = {});

  const std::string interfaceName_;
  const std::function<void(State)> stateUpdatedHandler_;
  const std::shared_ptr<NetworkConnectivityMonitor> monitor_ = std::make_shared<NetworkConnectivityMonitor>();
  State state_ = State::configuring;
  P2PTimer pathTimer_;
};

}  // namespace peerlink
