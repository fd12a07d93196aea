#pragma once

#include "PeerFabric/NANService/NANGenericServiceProtocol.h"
#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/NANService/NANServiceInstance.h"

namespace peerlink {

class LongTermPairingKeys;
class NANDiscoveryEngine;
class NANServiceName;
struct NANFollowUpReceivedEvent;

/// The life cycle that publishes and subscribes share. An active instance is given to the driver again after each
/// reset of the chip, and after an end that nobody asked for. However it ends, its client is told once.
class NANDiscoveryInstance : public NANServiceInstance, public std::enable_shared_from_this<NANDiscoveryInstance> {
 public:
  ~NANDiscoveryInstance() override;

  /// Throws `WiFiError` when the instance cannot start.
  void start();
  void stop() final;
  /// Ends an instance that has started, or whose start has failed: the driver may have taken it all the same.
  void requestCancellation();
  void release(hopkit::WiFiAwareTerminationReason reason) final;
  void watchdogResetCompleted() final;
  virtual void handle(const NANFollowUpReceivedEvent& followUp) = 0;
  std::string description() const final { return description_; }

  std::uint8_t instanceID() const { return instanceID_; }
  bool isActive() const { return state_ == State::active || state_ == State::restoring; }
  /// Tells whether the driver has yet to take the active instance again after a reset.
  bool isRestoring() const { return state_ == State::restoring; }

  virtual bool wantsFastDiscovery() const = 0;
  /// The driver learns of this change with the next update of the configuration.
  virtual void disableFastDiscovery() = 0;

  /// Sends a message of the daemon's own to a service of a peer.
  void sendFollowUp(const NANGenericServiceProtocol& message, NANGenericServiceProtocol::AttributeFilter filter,
                    const NANPeerServiceIdentifier& peer);
  /// The address of our NAN management interface (NMI).
  WiFiAddress ownAddress() const { return discoveryInterface_.macAddress.get(); }
  /// Makes an identity for a service that has none. Throws `invalidSecurityParameters` when the key store fails.
  LongTermPairingKeys loadPairingKeys(const NANServiceName& service) const;

  std::function<void()> endHandler;  ///< It is called once, after the client has been told of the end.

 protected:
  NANDiscoveryInstance(NANDiscoveryEngine& engine, LogCategory category, std::string description,
                       std::uint8_t instanceID);

  /// Completes the configuration, once NAN is on and the addresses are final.
  virtual void prepare() {}
  // These three call the driver, the first two with the whole configuration.
  virtual void program() = 0;
  virtual void reprogram() = 0;
  virtual void cancelAtDriver() = 0;
  /// Ends what is of no use without this service. There is no need for it when all services end together.
  virtual void endDependents() {}

  virtual void didStart() = 0;
  /// Tells the client, unless it has been told, and drops the timers.
  virtual void didEnd(hopkit::WiFiAwareTerminationReason reason) = 0;

  void terminatedByDriver(hopkit::WiFiAwareTerminationReason reason);

  /// Lets `change` alter `configuration` and gives the result to the driver. A failure restores the configuration.
  PeerlinkError update(auto& configuration, std::invocable auto change) {
    if (!isActive()) return PeerlinkError::invalidHandle;
    if (!discoveryInterface_.isUsable()) return PeerlinkError::unavailable;
    auto previous = configuration;
    try {
      change();
      reprogram();
      return PeerlinkError::success;
    } catch (const WiFiError& error) {
      logger.logError("{} failed to update its configuration because of error {}", description_, error);
      configuration = std::move(previous);
      return clientErrorCode(error);
    }
  }

  PeerlinkError sendClientMessage(const ByteString& message, const hopkit::WiFiMACAddress& peer,
                                  std::uint8_t peerInstanceID);
  /// Decodes the message and logs its arrival.
  std::optional<NANGenericServiceProtocol> readFollowUp(const NANFollowUpReceivedEvent& followUp) const;

  NANDiscoveryEngine& engine_;
  NANLink& discoveryInterface_;
  const LogHandle logger;

 private:
  enum class State {
    created,    ///< The instance is filed, but the driver does not know it yet.
    active,     ///< The driver runs the instance, or will when the chip is back from a reset.
    restoring,  ///< The chip is back, but the driver was too busy to take the instance again and will be asked again.
    stopping,   ///< The driver has been asked to cancel the instance and has not confirmed it yet.
    ended,      ///< The client has been told of the end.
  };

  void enter(State next);
  bool restart(hopkit::WiFiAwareTerminationReason reason);
  void end(hopkit::WiFiAwareTerminationReason reason);
  void finish(hopkit::WiFiAwareTerminationReason reason);

  const std::string description_;
  const std::uint8_t instanceID_;
  State state_ = State::created;
  P2PTimer stateTimer_;
  std::optional<TimePoint> lastRetriedAt_;
};

}  // namespace peerlink
