#pragma once

#include "PeerFabric/Channels/WiFiNetwork.h"
#include "PeerFabric/NANService/NANInternetSharingStatistics.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "platform/sharing/SharingBroker.h"

namespace peerlink {

/// Has the system's broker share an upstream connection with the peers on one interface. `InternetSharing` owns it,
/// on nan-main. A failure after the start passes through `terminated`.
class InternetSharingProviderSession : public std::enable_shared_from_this<InternetSharingProviderSession> {
 public:
  enum class State { idle, providing, bridgingFailed, terminated };
  using Handler = std::function<void(const InternetSharingProviderSession&)>;

  /// `stateUpdatedHandler` is called after every change of state.
  InternetSharingProviderSession(std::string sourceInterface, std::string destinationInterface, bool isBridged,
                                 std::optional<WiFiNetwork> currentNetwork, Handler stateUpdatedHandler);

  void start();
  void stop();
  /// Stops it for an owner that did not know that it was there.
  void abandon();
  /// A bridge does not survive a change of access point.
  void networkChanged(const std::optional<WiFiNetwork>& network);

  State state() const { return state_; }
  NANInternetSharingStatistics::Provider statistics() const;

 private:
  void handleBrokerEvent(const platform::Value& event);
  void fail(const std::string& reason);
  void setState(State state, const std::string& error = {});

  const std::string sourceInterface_;
  const std::string destinationInterface_;
  const bool isBridged_;
  const Handler stateUpdatedHandler_;
  std::optional<WiFiNetwork> currentNetwork_;
  State state_ = State::idle;
  std::shared_ptr<platform::SharingBroker::Client> brokerClient_;  // while providing
};

}  // namespace peerlink
