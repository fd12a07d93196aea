/*
 * Links a network client to an agent over one msgport connection. The constructor opens the
 * connection to the agent's service name, exports a Receiver for the agent's calls and resumes it;
 * assertPath then sends the wanted path. Endpoint lists, a refusal and the loss of the connection
 * all reach the client through tellClient, which holds the handlers weakly.
 */
#include "platform/agents/NetworkAgentClient.h"

#include "platform/agents/AgentProtocol.h"
#include "platform/base/TextForm.h"
#include "platform/msgport/Connection.h"

namespace platform {
namespace {

using AgentHandlers = std::weak_ptr<const NetworkAgentClient::Handlers>;

// The lock keeps the handlers alive during the call, even if the handler destroys the
// NetworkAgentClient. Nothing happens once they are gone or if this one was left empty.
void tellClient(const AgentHandlers& weak, auto handler, const auto& argument) {
  const auto handlers = weak.lock();
  if (handlers && *handlers.*handler) (*handlers.*handler)(argument);
}

}  // namespace

struct NetworkAgentClient::Receiver final : AgentClientProtocol {
  explicit Receiver(AgentHandlers handlers) : handlers{std::move(handlers)} {}

  void discoveredEndpoints(const std::vector<SonarServiceEndpoint>& endpoints) override {
    tellClient(handlers, &Handlers::discovered, endpoints);
  }
  void resolvedEndpoints(const std::vector<HostEndpoint>& endpoints) override {
    tellClient(handlers, &Handlers::resolved, endpoints);
  }

  const AgentHandlers handlers;
};

NetworkAgentClient::NetworkAgentClient(std::string_view agentDomain, std::string_view agentType,
                                       const SerialQueue& queue, Handlers handlers)
    : handlers_{std::make_shared<const Handlers>(std::move(handlers))},
      connection_{msgport::Connection::open(
          {agentServiceName(agentDomain, agentType)}, queue,
          msgport::ExportedObject::as<AgentClientProtocol>(std::make_shared<Receiver>(handlers_)))} {
  connection_->setInvalidationHandler([handlers = AgentHandlers{handlers_}](msgport::Failure failure) {
    tellClient(handlers, &Handlers::failed, textOf(failure));
  });
  connection_->resume();
}

NetworkAgentClient::~NetworkAgentClient() { connection_->invalidate(); }

void NetworkAgentClient::assertPath(const AgentPath& path) const {
  // A failure of the connection is reported by the invalidation handler.
  connection_->call<&AgentProtocol::assertPath>(path,
                                                [handlers = AgentHandlers{handlers_}](msgport::Answer<bool> answer) {
                                                  // Only an explicit false is a refusal. An answer of
                                                  // true passes in silence, so a client learns of
                                                  // success only by the endpoints it receives.
                                                  if (answer == msgport::Answer<bool>{false})
                                                    tellClient(handlers, &Handlers::failed, "pathRefused");
                                                });
}

}  // namespace platform
