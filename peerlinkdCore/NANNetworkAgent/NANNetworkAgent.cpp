/*
 * Serves the paths that network clients ask for and keeps one entry in clients_ for each client
 * that has been served. A path is first turned into a new client object, and only when that has
 * worked does it take the place of the client's earlier entry. Entries depend on each other in two
 * ways: a connection looks up its target in the entry of a browse, and connections can share one
 * datapath. An entry therefore has to leave the map before it is terminated, since the search for
 * other users of its datapath goes through the map.
 */
#include "peerlinkdCore/NANNetworkAgent/NANNetworkAgent.h"

#include <charconv>

#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "frameworks/hopkit/WiFiAwareConfiguration.h"
#include "peerlinkdCore/NANDatapath/NANDatapathInitiatorInstance.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANDiscovery/NANPublishInstance.h"
#include "peerlinkdCore/NANDiscovery/NANSubscribeInstance.h"
#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/NANNetworkAgent/NANAgentClients.h"

namespace peerlink {
namespace {

using NANAgent::agentLogger;
using platform::AgentPath, platform::UUID;

// Accepts a decimal number only if it fills the whole text and fits in 16 bits. "80 " stops one
// character before the end, "65536" is out of range and an empty text has no digits, so all three
// give nullopt.
std::optional<std::uint16_t> portFromText(std::string_view text) {
  std::uint16_t port = 0;
  const auto* last = text.data() + text.size();
  const auto [end, error] = std::from_chars(text.data(), last, port);
  return error == std::errc{} && end == last ? std::optional{port} : std::nullopt;
}

}  // namespace

// The registration gets the NAN queue, on which assertAgent and unassertAgent check that they run.
NANNetworkAgent::NANNetworkAgent(NANDiscoveryEngine& engine) : engine_{engine}, agentRegistration_{nanMain()} {}

std::unique_ptr<NANNetworkAgent> NANNetworkAgent::make(NANDiscoveryEngine& engine) {
  std::unique_ptr<NANNetworkAgent> agent{new NANNetworkAgent{engine}};
  auto& registration = agent->agentRegistration_;
  if (!registration.registerNetworkAgent(*agent, agentDomain, agentType)) return nullptr;
  if (registration.addNetworkAgentToInterface(engine.discoveryInterface().interfaceName)) return agent;
  // The agent is already registered here, so the registration is taken back before the caller gets
  // null.
  registration.unregisterNetworkAgent();
  return nullptr;
}

// False refuses the path. The client's earlier entry then stays as it was, because clients_
// changes only after the new client exists.
bool NANNetworkAgent::assertAgent(const UUID& clientID) {
  nanMain().assertCurrent();
  const auto path = agentRegistration_.pathForClient(clientID);
  if (!path) return false;
  try {
    // A browse descriptor wins over an advertise descriptor if a path has both. A path with
    // neither goes to connect, which refuses it unless it names a service endpoint.
    const auto client = path->browseDescriptor      ? browse(clientID, *path)
                        : path->advertiseDescriptor ? advertise(clientID, *path)
                                                    : connect(clientID, *path);
    if (!client) return false;
    // The service of an earlier path ends only now, because the new one may be a connection to what it has found.
    if (auto earlier = std::exchange(clients_[clientID], client)) terminate(std::move(earlier));
    return true;
  } catch (const WiFiError&) {
    return false;  // The engine has logged the cause.
  }
}

void NANNetworkAgent::unassertAgent(const UUID& clientID) {
  nanMain().assertCurrent();
  agentLogger.log("Terminating client {}", clientID);
  // Extracting the entry first keeps terminate from counting this client among the users of its
  // datapath. An unknown client is ignored.
  if (auto entry = clients_.extract(clientID)) terminate(std::move(entry.mapped()));
}

// The client must already be out of clients_.
void NANNetworkAgent::terminate(std::shared_ptr<NANAgent::Client> client) const {
  client->terminate();
  const auto datapath = client->datapath.lock();
  client.reset();  // The network client may have a new datapath by now, and is not to hear of the end of this one.
  // If two connections share a datapath, ending the first still finds the second here and leaves
  // the datapath up, and ending the second stops it. A client without a datapath locks to null,
  // which cannot match one that is set.
  const auto sharesIt = [&](const auto& other) { return other.second->datapath.lock() == datapath; };
  if (datapath && std::ranges::none_of(clients_, sharesIt)) datapath->stop();
}

std::shared_ptr<NANAgent::Client> NANNetworkAgent::browse(const UUID& clientID, const AgentPath& path) {
  const auto& type = path.browseDescriptor->sonarServiceType;
  const auto client = std::make_shared<NANAgent::SubscriberClient>(agentRegistration_, clientID, type);
  const auto userID = agentRegistration_.processOfClient(clientID).userID;
  // The client owns the service and the service owns this lambda, so a strong pointer to the
  // client would form a cycle that keeps both alive.
  client->service =
      std::make_shared<NANLastingService>([&engine = engine_, type, self = std::weak_ptr{client}, userID] {
        return engine.createSubscribe(self.lock(), {.serviceName = type}, userID);
      });
  client->service->request();
  agentLogger.log("Subscribing for client {}", clientID);
  return client;
}

std::shared_ptr<NANAgent::Client> NANNetworkAgent::advertise(const UUID& clientID, const AgentPath& path) {
  const auto port = path.effectiveLocalEndpoint ? portFromText(path.effectiveLocalEndpoint->port) : std::nullopt;
  // A publish without a port would give its finders nothing to connect to, so the path is refused
  // before anything is created.
  if (!port) return nullptr;
  hopkit::WiFiAwarePublishConfiguration request{.serviceName = path.advertiseDescriptor->sonarServiceType};
  request.serviceSpecificInfo.emplace().instanceName = path.advertiseDescriptor->sonarServiceName;
  request.datapathConfiguration = hopkit::WiFiAwarePublishDatapathConfiguration{
      .serviceSpecificInfo = {{.protocolType = hopkit::WiFiAwareProtocolType::tcp, .servicePort = *port}}};
  const auto client = std::make_shared<NANAgent::Client>(agentRegistration_, clientID);
  const auto userID = agentRegistration_.processOfClient(clientID).userID;
  // The lambda copies the request and the user ID because the service may publish again long after
  // this path is gone.
  client->service = std::make_shared<NANLastingService>([&engine = engine_, request, userID] {
    const std::shared_ptr<NANPublish::Instance::Delegate> nobody;
    return engine.createPublish(nobody, request, userID);
  });
  client->service->request();
  agentLogger.log("Publishing for client {}", clientID);
  return client;
}

std::shared_ptr<NANAgent::Client> NANNetworkAgent::connect(const UUID& clientID, const AgentPath& path) {
  const auto* endpoint = path.endpoint ? std::get_if<platform::SonarServiceEndpoint>(&*path.endpoint) : nullptr;
  if (endpoint == nullptr) return nullptr;
  const auto browserID = UUID::parse(endpoint->domain);
  const auto resultID = UUID::parse(endpoint->name);
  // The contains check matters because at would throw an exception that assertAgent does not
  // catch.
  if (!browserID || !resultID || !clients_.contains(*browserID)) return nullptr;
  // The UUID may belong to a client that advertises or connects. The cast then gives null and the
  // path is refused.
  const auto browser = std::dynamic_pointer_cast<NANAgent::SubscriberClient>(clients_.at(*browserID));
  // This is a copy, so the connection does not depend on the browse staying alive.
  const auto result = browser ? browser->discoveryResult(*resultID) : std::nullopt;
  if (!result) return nullptr;
  const auto client = std::make_shared<NANAgent::DataSessionClient>(agentRegistration_, clientID,
                                                                    engine_.discoveryInterface().driver());
  // The client keeps only a weak pointer, so an entry in clients_ does not prolong a datapath that
  // has ended.
  client->datapath = engine_.createDatapath(client, {.discoveryResult = *result});
  agentLogger.log("Data session for client {}", clientID);
  return client;
}

}  // namespace peerlink
