#pragma once

#include <vector>

#include "platform/agents/AgentPath.h"
#include "platform/msgport/Reply.h"

/// The calls between a network client and the registration of an agent. One connection is one client, and its end
/// withdraws the client's assertion.
namespace platform {

/// For example "morvanesys.peerlinkd.agent.NAN".
inline std::string agentServiceName(std::string_view agentDomain, std::string_view agentType) {
  return std::string{agentDomain} + ".agent." + std::string{agentType};
}

struct AgentProtocol {
  static constexpr std::string_view protocolName = "AgentProtocol";
  virtual ~AgentProtocol() = default;

  /// The reply tells whether the agent serves the path. A second call replaces the first.
  virtual void assertPath(const AgentPath& path, msgport::Reply<bool> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(AgentProtocol, (), (assertPath))

/// Each call gives the whole list, which replaces the one before it.
struct AgentClientProtocol {
  static constexpr std::string_view protocolName = "AgentClientProtocol";
  virtual ~AgentClientProtocol() = default;

  virtual void discoveredEndpoints(const std::vector<SonarServiceEndpoint>& endpoints) = 0;
  virtual void resolvedEndpoints(const std::vector<HostEndpoint>& endpoints) = 0;
};
BOOST_DESCRIBE_STRUCT(AgentClientProtocol, (), (discoveredEndpoints, resolvedEndpoints))

}  // namespace platform
