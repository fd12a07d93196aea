#pragma once

#include <map>

#include "platform/agents/NetworkAgentRegistration.h"

namespace peerlink {

class NANDiscoveryEngine;
namespace NANAgent {
class Client;
}

/// Lets ordinary network clients use NAN without speaking the daemon's protocol. A browse becomes a subscribe, an
/// advertisement becomes a publish, and a connection to a service that a browse has found becomes a datapath. The NAN
/// interface owns the agent, which belongs to the NAN queue.
class NANNetworkAgent final : private platform::NetworkAgent {
 public:
  static constexpr std::string_view agentDomain = "morvanesys.peerlinkd";
  static constexpr std::string_view agentType = "NAN";

  /// Gives null when the registry refuses the agent.
  static std::unique_ptr<NANNetworkAgent> make(NANDiscoveryEngine& engine);

 private:
  explicit NANNetworkAgent(NANDiscoveryEngine& engine);

  bool assertAgent(const platform::UUID& clientID) override;
  void unassertAgent(const platform::UUID& clientID) override;
  void terminate(std::shared_ptr<NANAgent::Client> client) const;

  // Each gives null for a path that is malformed, and throws what the engine throws.
  std::shared_ptr<NANAgent::Client> browse(const platform::UUID& clientID, const platform::AgentPath& path);
  std::shared_ptr<NANAgent::Client> advertise(const platform::UUID& clientID, const platform::AgentPath& path);
  std::shared_ptr<NANAgent::Client> connect(const platform::UUID& clientID, const platform::AgentPath& path);

  NANDiscoveryEngine& engine_;
  platform::NetworkAgentRegistration agentRegistration_;
  std::map<platform::UUID, std::shared_ptr<NANAgent::Client>> clients_;
};

}  // namespace peerlink
