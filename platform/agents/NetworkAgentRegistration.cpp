/*
 * Serves one agent to network clients, each with a connection and a Client of its own. Registering
 * claims the service name, and addNetworkAgentToInterface must follow to resume the listener. A
 * client's path is stored and the agent is then asked by client ID; its results go back over that
 * client's connection. Registered owns the listener and the clients, so dropping it ends the
 * service.
 */
#include "platform/agents/NetworkAgentRegistration.h"

#include <map>
#include <system_error>

#include "platform/agents/AgentProtocol.h"
#include "platform/msgport/Listener.h"
#include "platform/msgport/Proxy.h"

namespace platform {

using msgport::Connection;

/// The registry chooses the UUID of a client, so that no client can act under that of another.
struct NetworkAgentRegistration::Client final : AgentProtocol {
  void assertPath(const AgentPath& wanted, msgport::Reply<bool> reply) override {
    // The path is stored before the agent is asked, because the agent gets only an ID and has to
    // look the path up with pathForClient. It stays after a refusal, so the agent is still told
    // when that client goes.
    path = wanted;
    reply(assertAgent());
  }

  const UUID clientID = UUID::random();
  std::optional<AgentPath> path;
  std::weak_ptr<Connection> connection;
  msgport::Peer process;
  std::function<bool()> assertAgent;
};

struct NetworkAgentRegistration::Registered : std::enable_shared_from_this<Registered> {
  explicit Registered(NetworkAgent& agent) : agent{agent} {}

  ~Registered() {
    // The invalidation handlers hold this object weakly, and it has already expired here. So they
    // do not call remove, which would change the map during the loop and call the agent.
    for (const auto& [clientID, client] : clients) {
      if (const auto connection = client->connection.lock()) connection->invalidate();
    }
  }

  bool accept(const std::shared_ptr<Connection>& connection) {
    const auto client = std::make_shared<Client>();
    const auto clientID = client->clientID;
    client->connection = connection;
    client->process = connection->peer();
    // The client that stores this closure belongs to this object, so a strong pointer would form a
    // cycle and the destructor would never run.
    client->assertAgent = [weak = weak_from_this(), clientID] {
      const auto self = weak.lock();
      return self && self->agent.assertAgent(clientID);
    };
    // The client is in the table before its connection resumes, so its first assertPath can
    // already be looked up by ID.
    clients.emplace(clientID, client);
    connection->setExportedObject(msgport::ExportedObject::as<AgentProtocol>(client));
    connection->setInvalidationHandler(
        weakly(weak_from_this(), [clientID](Registered& self, msgport::Failure) { self.remove(clientID); }));
    connection->resume();
    return true;
  }

  void remove(const UUID& clientID) {
    // A client that never sent a path was never asserted. The entry is erased last, so the agent
    // can still look the client up during unassertAgent.
    if (clients.at(clientID)->path) agent.unassertAgent(clientID);
    clients.erase(clientID);
  }

  NetworkAgent& agent;
  std::optional<msgport::Listener> listener;
  std::map<UUID, std::shared_ptr<Client>> clients;
};

bool NetworkAgentRegistration::registerNetworkAgent(NetworkAgent& agent, std::string_view agentDomain,
                                                    std::string_view agentType) {
  const auto registered = std::make_shared<Registered>(agent);
  const auto accept = [weak = std::weak_ptr{registered}](const std::shared_ptr<Connection>& connection) {
    const auto held = weak.lock();
    return held && held->accept(connection);
  };
  try {
    registered->listener.emplace(msgport::Listener::named(agentServiceName(agentDomain, agentType), queue_, accept));
  } catch (const std::system_error&) {
    return false;
  }
  // An earlier registration is replaced only now, so it survives if the name cannot be claimed.
  registered_ = registered;
  return true;
}

bool NetworkAgentRegistration::addNetworkAgentToInterface(std::string_view /*interfaceName*/) {
  if (!registered_) return false;
  registered_->listener->resume();
  return true;
}

auto NetworkAgentRegistration::find(const UUID& clientID) const -> const Client* {
  // The table has no lock; it is kept consistent by being used on this queue alone.
  queue_.assertCurrent();
  if (!registered_) return nullptr;
  const auto found = registered_->clients.find(clientID);
  return found != registered_->clients.end() ? found->second.get() : nullptr;
}

std::optional<AgentPath> NetworkAgentRegistration::pathForClient(const UUID& clientID) const {
  const auto* client = find(clientID);
  // A client that has connected but not yet sent a path gives none as well.
  return client != nullptr ? client->path : std::nullopt;
}

const msgport::Peer& NetworkAgentRegistration::processOfClient(const UUID& clientID) const {
  return find(clientID)->process;
}

bool NetworkAgentRegistration::assignDiscoveredEndpoints(const std::vector<SonarServiceEndpoint>& endpoints,
                                                         const UUID& clientID) const {
  const auto* client = find(clientID);
  if (client == nullptr) return false;
  msgport::Proxy<AgentClientProtocol>{client->connection.lock()}.call<&AgentClientProtocol::discoveredEndpoints>(
      endpoints);
  // True means that the client is known, not that the list has arrived.
  return true;
}

bool NetworkAgentRegistration::assignResolvedEndpoints(const std::vector<HostEndpoint>& endpoints,
                                                       const UUID& clientID) const {
  const auto* client = find(clientID);
  if (client == nullptr) return false;
  msgport::Proxy<AgentClientProtocol>{client->connection.lock()}.call<&AgentClientProtocol::resolvedEndpoints>(
      endpoints);
  return true;
}

}  // namespace platform
