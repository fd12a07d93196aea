#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "platform/agents/AgentPath.h"
#include "platform/queue/SerialQueue.h"

namespace platform {

namespace msgport {
class Connection;
}

/// A network client's use of an agent, which lasts for as long as this object exists. The handlers run on the given
/// queue, and each may be left out. Once the object is destroyed on that queue, none is called again.
class NetworkAgentClient {
 public:
  struct Handlers {
    /// These two give the whole list, which replaces the one before it. A peer that cannot be reached has no address.
    std::function<void(const std::vector<SonarServiceEndpoint>&)> discovered;
    std::function<void(const std::vector<HostEndpoint>&)> resolved;
    /// The agent has refused the path, does not exist or has gone away.
    std::function<void(std::string_view reason)> failed;
  };

  NetworkAgentClient(std::string_view agentDomain, std::string_view agentType, const SerialQueue& queue,
                     Handlers handlers);
  NetworkAgentClient(const NetworkAgentClient&) = delete;
  ~NetworkAgentClient();

  /// Asks the agent to serve `path`, in place of any path before it.
  void assertPath(const AgentPath& path) const;

 private:
  struct Receiver;

  const std::shared_ptr<const Handlers> handlers_;
  const std::shared_ptr<msgport::Connection> connection_;
};

}  // namespace platform
