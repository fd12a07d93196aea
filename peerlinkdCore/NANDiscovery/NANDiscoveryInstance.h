#pragma once

#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/NANService/NANGenericServiceProtocol.h"
#include "peerlinkdCore/NANDiscovery/NANServiceInstance.h"
#include "peerlinkdCore/NANInterface/NANInterface.h"

namespace peerlink {

/// Whether the driver can be given the name, text and blob of a client in one piece. What is longer would be taken and
/// never sent.
bool fitsIntoOneRequest(const NANGenericServiceProtocol& info);

/// The life cycle that publishes and subscribes share. An instance is active from its start until it is stopped or
/// ends; meanwhile it is given to the driver again after each reset of the chip, and after an end that nobody asked
/// for. However it ends, its client is told once.
class NANDiscoveryInstance : public NANServiceInstance, public std::enable_shared_from_this<NANDiscoveryInstance> {
 public:
  ~NANDiscoveryInstance() override;

  void start() final;
  void stop() final;
  void release(hopkit::WiFiAwareTerminationReason reason) final;
  void handle(const DriverEvent& event) final;
  std::string description() const final { return description_; }

  std::uint8_t instanceID() const { return instanceID_; }
  bool isActive() const { return isActive_; }

  virtual bool wantsFastDiscovery() const = 0;
  /// The driver learns of it with the next update.
  virtual void disableFastDiscovery() = 0;

 protected:
  /// Throws `invalidSecurityParameters` when the configuration asks for pairing and there are no keys.
  NANDiscoveryInstance(NANInterface& interface, LogCategory category, std::string description,
                       const auto& configuration)
      : discoveryInterface_{interface},
        logger{loggerFor(category)},
        description_{std::move(description)},
        instanceID_{configuration.instanceID} {
    if (configuration.hasAuthenticationType()) loadPairingKeys(configuration.serviceName);
    logger.logInfo("Created {}", description_);
  }

  /// Completes the configuration, once NAN is on and the addresses are final.
  virtual void prepare() {}
  // These three call the driver, the first two with the whole configuration.
  virtual void program() = 0;
  virtual void reprogram() = 0;
  virtual void cancelAtDriver() = 0;

  virtual void didStart() = 0;
  /// Tells the client and drops the timers.
  virtual void didEnd(hopkit::WiFiAwareTerminationReason reason) = 0;
  /// False for an event that is not expected.
  virtual bool handleServiceEvent(const DriverEvent& event) = 0;

  /// Lets `change` alter `configuration` and gives that to the driver. After a failure it is as it was before.
  PeerlinkError update(auto& configuration, std::invocable auto change) {
    if (!isActive_) return PeerlinkError::invalidHandle;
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
  /// False when there is no room for it.
  bool sendFollowUp(const NANGenericServiceProtocol& message, NANGenericServiceProtocol::AttributeFilter filter,
                    const NANPeerServiceIdentifier& peer);
  /// Logs the arrival.
  std::optional<NANGenericServiceProtocol> readFollowUp(const NANFollowUpReceivedEvent& followUp) const;

  NANInterface& discoveryInterface_;
  const LogHandle logger;

 private:
  void loadPairingKeys(const NANServiceName& service);
  void restoreAfterWatchdogReset();
  void terminatedByDriver(hopkit::WiFiAwareTerminationReason reason);
  bool restart(hopkit::WiFiAwareTerminationReason reason);
  void end(hopkit::WiFiAwareTerminationReason reason);
  void finish(hopkit::WiFiAwareTerminationReason reason);

  const std::string description_;
  const std::uint8_t instanceID_;
  bool isActive_ = false;
  std::optional<TimePoint> lastRetriedAt_;
  P2PTimer waitingForTerminationTimer_;
  std::shared_ptr<LongTermPairingKeys> longTermPairingKeys_;
};

}  // namespace peerlink
