#pragma once

#include <map>

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"
#include "platform/agents/NetworkAgentRegistration.h"

namespace peerlink {

class FennelLink;
class MsgportSession;

/// Registers traffic for ordinary network clients that connect to a Fennel peer, so that they need not speak the
/// daemon's protocol. The account of a client's path names the service, and its endpoint the peer. A client is never
/// told what became of its registration. The agent belongs to the Fennel queue.
class FennelNetworkAgent final : private platform::NetworkAgent {
 public:
  static constexpr std::string_view agentDomain = "morvanesys.peerlinkd";
  static constexpr std::string_view agentType = "Fennel";

  /// Gives null when the registry refuses the agent.
  static std::unique_ptr<FennelNetworkAgent> make(const FennelLink& link);

 private:
  using Registration = hopkit::FennelTrafficRegistrationConfiguration;

  explicit FennelNetworkAgent(const FennelLink& link);

  bool assertAgent(const platform::UUID& clientID) override;
  void unassertAgent(const platform::UUID& clientID) override;

  /// Both log why there is none.
  std::optional<Registration> registrationFor(const platform::UUID& clientID) const;
  std::optional<WiFiAddress> peerAt(const platform::HostEndpoint& endpoint) const;

  void tellCoordinator(const platform::UUID& clientID, const Registration& registration, bool isStart) const;
  bool isHeld(const Registration& registration) const;

  const FennelLink& link_;
  platform::NetworkAgentRegistration agentRegistration_;
  /// The coordinator knows the agent as one client, which holds each registration once.
  const std::shared_ptr<MsgportSession> session_;
  std::map<platform::UUID, Registration> clients_;
};

}  // namespace peerlink
