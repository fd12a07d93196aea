#pragma once

#include <map>

#include "PeerFabric/Logging/LogCategory.h"
#include "frameworks/hopkit/WiFiAwareMsgport.h"
#include "peerlinkdCore/NANDiscovery/NANLastingService.h"
#include "platform/agents/NetworkAgentRegistration.h"
#include "platform/system/ActivityTransaction.h"

namespace peerlink {
class NANServiceInstance;
class WiFiDriver;
}  // namespace peerlink

/// The clients of the NAN network agent. A subscriber and a data session pass on to the registry what their network
/// client needs to know of its service in the engine.
namespace peerlink::NANAgent {

inline constexpr auto agentLogger = loggerFor(LogCategory::networkAgent);

class Client {
 public:
  Client(const platform::NetworkAgentRegistration& registration, const platform::UUID& clientID)
      : registration_{registration}, clientID_{clientID}, transaction_{clientID.description()} {}
  virtual ~Client() = default;

  virtual void terminate() {
    if (service) service->stop();
  }

  std::shared_ptr<NANLastingService> service;  ///< The client's publish or subscribe. A data session has none.
  /// Clients that connect to the same service share their datapath, so the agent ends it with the last of them.
  std::weak_ptr<NANServiceInstance> datapath;

 protected:
  void logAssignment(bool isAssigned, std::string_view endpoints) const;

  const platform::NetworkAgentRegistration& registration_;
  const platform::UUID clientID_;

 private:
  const platform::ActivityTransaction transaction_;
};

/// Each discovery result becomes an endpoint whose name is a new UUID and whose domain is the UUID of this client. A
/// connection to the endpoint thus leads back to the result.
class SubscriberClient final : public Client, public hopkit::WiFiAwareSubscriberMsgportDelegate {
 public:
  /// Anybody in range can make up publishers, and each change sends the whole list. A result beyond this many takes the
  /// place of an arbitrary one.
  static constexpr std::size_t mostEndpoints = 256;

  SubscriberClient(const platform::NetworkAgentRegistration& registration, const platform::UUID& clientID,
                   std::string serviceType)
      : Client{registration, clientID}, serviceType_{std::move(serviceType)} {}

  std::optional<hopkit::WiFiAwareDiscoveryResult> discoveryResult(const platform::UUID& name) const;
  void terminate() override;

  /// The results lead nowhere without the subscribe that has found them.
  void subscribeTerminated(hopkit::WiFiAwareTerminationReason) override { removeAllResults(); }
  void subscribeReceivedDiscoveryResult(const hopkit::WiFiAwareDiscoveryResult& result) override;
  void subscribeLostDiscoveryResult(std::uint8_t publishID, const hopkit::WiFiMACAddress& publisher) override;

 private:
  void removeAllResults();
  void reportDiscoveredEndpoints() const;

  const std::string serviceType_;
  std::map<platform::UUID, hopkit::WiFiAwareDiscoveryResult> discoveryResults_;
};

/// A confirmed datapath resolves to the peer's link-local address, scoped to the local interface, and its port.
class DataSessionClient final : public Client, public hopkit::WiFiAwareDatapathMsgportDelegate {
 public:
  DataSessionClient(const platform::NetworkAgentRegistration& registration, const platform::UUID& clientID,
                    const WiFiDriver& driver)
      : Client{registration, clientID}, driver_{driver} {}

  void datapathStarted(std::uint8_t, const hopkit::WiFiMACAddress&, std::uint32_t localInterfaceIndex) override;
  void datapathConfirmed(const hopkit::WiFiMACAddress& peerDataAddress,
                         const std::optional<hopkit::WiFiAwarePublishDatapathServiceSpecificInfo>& info) override;
  /// Without this, the client would go on waiting for a peer that cannot be reached, or sending to one that has gone.
  void datapathTerminated(hopkit::WiFiAwareTerminationReason) override { reportResolvedEndpoints({}); }

 private:
  void reportResolvedEndpoints(const std::vector<platform::HostEndpoint>& endpoints) const;

  const WiFiDriver& driver_;
  std::optional<std::string> responderInterface_;  // This is the local interface on which the responder is reached.
  std::optional<platform::HostEndpoint> resolvedEndpoint_;
};

}  // namespace peerlink::NANAgent
