#pragma once

#include <memory>
#include <vector>

#include "platform/agents/AgentPath.h"
#include "platform/msgport/Peer.h"
#include "platform/queue/SerialQueue.h"
#include "platform/value/UUID.h"

namespace platform {

/// Lets ordinary network clients use a link that needs help to find and reach its peers. The registry asserts the agent
/// for each client that wants the link, and unasserts it when the client has gone.
class NetworkAgent {
 public:
  /// Gives whether the agent serves the client. The same client may be asserted again, with another path.
  virtual bool assertAgent(const UUID& clientID) = 0;
  virtual void unassertAgent(const UUID& clientID) = 0;

 protected:
  ~NetworkAgent() = default;
};

/// Stands in for the system's registry of network agents and for its evaluation of network paths. Sockets are not
/// redirected: a client asks for an agent itself, through `AgentProtocol`, and needs no entitlement for it. The
/// registration belongs to its queue, where it also calls the agent.
class NetworkAgentRegistration {
 public:
  explicit NetworkAgentRegistration(SerialQueue queue) : queue_{std::move(queue)} {}
  NetworkAgentRegistration(const NetworkAgentRegistration&) = delete;

  /// Fails when the machine already has an agent of that domain and type. `agent` must outlive the registration.
  bool registerNetworkAgent(NetworkAgent& agent, std::string_view agentDomain, std::string_view agentType);
  /// Clients are served from here on, also while the interface is away. Fails when no agent is registered.
  bool addNetworkAgentToInterface(std::string_view interfaceName);
  /// Closes the connections of all clients, without a call to the agent. Destroying the registration does the same.
  void unregisterNetworkAgent() { registered_.reset(); }

  /// Gives none for an unknown client.
  std::optional<AgentPath> pathForClient(const UUID& clientID) const;
  /// The client must exist.
  const msgport::Peer& processOfClient(const UUID& clientID) const;
  /// Both give false for an unknown client.
  bool assignDiscoveredEndpoints(const std::vector<SonarServiceEndpoint>& endpoints, const UUID& clientID) const;
  bool assignResolvedEndpoints(const std::vector<HostEndpoint>& endpoints, const UUID& clientID) const;

 private:
  struct Client;
  struct Registered;

  const Client* find(const UUID& clientID) const;

  const SerialQueue queue_;
  std::shared_ptr<Registered> registered_;
};

}  // namespace platform
