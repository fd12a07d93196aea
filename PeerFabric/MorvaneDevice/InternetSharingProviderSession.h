#pragma once

#include "PeerFabric/Channels/WiFiNetwork.h"
#include "PeerFabric/NANService/NANInternetSharingStatistics.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "platform/sharing/SharingBroker.h"

namespace peerlink {

/// Asks the system's broker to share an upstream connection with the peers on one interface. `InternetSharing` owns the
/// session, on nan-main. A session that fails after its start reports `terminated` and then `bridgingFailed`.
class InternetSharingProviderSession : public std::enable_shared_from_this<InternetSharingProviderSession> {
 public:
  enum class State { idle, providing, bridgingFailed, terminated };
  using Handler = std::function<void(const InternetSharingProviderSession&)>;

  /// `stateUpdatedHandler` is called after every change of state.
  InternetSharingProviderSession(std::string sourceInterface, std::string destinationInterface, bool isBridged,
                                 std::optional<WiFiNetwork> currentNetwork, Handler stateUpdatedHandler);

  void start();
  void stop();
  /// Stops the session and logs an error, because the caller believed that it was stopping a requester.
  void abandon();
  /// A bridged session fails when the access point changes.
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
  std::shared_ptr<platform::SharingBroker::Client> brokerClient_;  // Set only while providing.
};

}  // namespace peerlink
