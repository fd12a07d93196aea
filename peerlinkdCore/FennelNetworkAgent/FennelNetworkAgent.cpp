#include "peerlinkdCore/FennelNetworkAgent/FennelNetworkAgent.h"

#include "PeerFabric/ClientBridging/ServiceClassification.h"
#include "PeerFabric/Errors/TransientError.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "frameworks/hopkit/LinkLocalAddress.h"
#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"
#include "peerlinkdCore/Components/ActivityCoordinatorControls.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/FennelLink/FennelLink.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"
#include "peerlinkdCore/SonarOffload/SonarClient.h"
#include "platform/msgport/Entitlements.h"

namespace peerlink {
namespace {

using hopkit::WiFiMACAddress, platform::UUID;

constexpr auto agentLogger = loggerFor(LogCategory::networkAgent);

/// Each attempt during a conflict is logged and counted as a rejection.
constexpr TimeInterval conflictRetryDelay = 10s;

/// Peers often come and go together, and each client's search goes through all of them.
constexpr TimeInterval updateDelay = 100ms;

constexpr std::string_view accountPrefix = "morvanesys.";
constexpr std::string_view localSuffix = ".local";

/// The zero address names no peer: clearing a registration with it would clear those of other clients.
std::optional<WiFiMACAddress> peerWithAddress(const platform::AddressEndpoint& endpoint) {
  if (endpoint.address.size() != sizeof(WiFiMACAddress::IPv6Bytes)) return std::nullopt;
  const auto peer = hopkit::macAddressOfLinkLocal(*platform::loadPrefix<WiFiMACAddress::IPv6Bytes>(endpoint.address));
  return peer && peer->data != WiFiMACAddress::zeroAddress.data ? peer : std::nullopt;
}

void logFailure(std::string_view verb, const UUID& clientID,
                const ActivityCoordinatorControls::Registration& registration, const platform::ErrorObject& error) {
  agentLogger.logError("{} failed to {} {} to {} because {}", clientID, verb, registration.uniqueIdentifier,
                       registration.peerAddress, error);
}

}  // namespace

FennelNetworkAgent::FennelNetworkAgent(const FennelLink& link) : link_{link}, agentRegistration_{fennelMain()} {}

std::shared_ptr<FennelNetworkAgent> FennelNetworkAgent::make(const FennelLink& link) {
  std::shared_ptr<FennelNetworkAgent> agent{new FennelNetworkAgent{link}};
  auto& registration = agent->agentRegistration_;
  if (!registration.registerNetworkAgent(*agent, agentDomain, agentType)) return nullptr;
  return registration.addNetworkAgentToInterface(link.interfaceName) ? std::move(agent) : nullptr;
}

bool FennelNetworkAgent::assertAgent(const UUID& clientID) {
  fennelMain().assertCurrent();
  serve(clientID, clients_[clientID], /*isAsserted=*/true);
  return true;
}

void FennelNetworkAgent::unassertAgent(const UUID& clientID) {
  fennelMain().assertCurrent();
  const auto entry = clients_.extract(clientID);
  if (!entry) return agentLogger.logInfo("No client previously asserted for {}", clientID);
  if (const auto& hold = entry.mapped().hold) giveBack(clientID, *hold);
}

void FennelNetworkAgent::peersUpdated() {
  if (!updateTimer_) updateTimer_ = {updateDelay, fennelMain(), [this] { serveAgain(); }};
}

void FennelNetworkAgent::serveAgain() {
  updateTimer_ = {};
  for (auto& [clientID, client] : clients_) {
    const bool isReached = client.state != Client::State::unserved &&
                           link_.peers().find(WiFiAddress::fromMacAddress(client.hold->registration.peerAddress));
    if (!isReached) serve(clientID, client, /*isAsserted=*/false);
  }
}

void FennelNetworkAgent::serve(const UUID& clientID, Client& client, bool isAsserted) {
  if (client.state == Client::State::asking) return;
  const auto registration = registrationFor(clientID);
  client.state = registration ? Client::State::answered : Client::State::unserved;
  const bool isRepeated = client.hold && client.hold->registration == registration;
  if (!registration || (isRepeated && !isAsserted)) return;

  // An earlier registration that differs goes first, because it may conflict with the new one. An equal one goes last,
  // so that the traffic is not interrupted.
  const auto user = agentRegistration_.processOfClient(clientID).userID;
  const auto earlier =
      std::exchange(client.hold, Hold{*registration, MsgportSession::internal("Fennel Network Agent", user)});
  if (earlier && !isRepeated) giveBack(clientID, *earlier);
  take(clientID, client);
  if (isRepeated) giveBack(clientID, *earlier);
}

auto FennelNetworkAgent::registrationFor(const UUID& clientID) const -> std::optional<Registration> {
  const auto path = agentRegistration_.pathForClient(clientID);
  if (!path) {
    agentLogger.logError("Failed to assert because no UUID or path found");
    return std::nullopt;
  }
  if (!path->account || !ActivityCoordinatorControls::isServiceName(*path->account)) {
    agentLogger.logInfo("Ignoring assertion from {} because {}", clientID,
                        path->account ? "its account names no service" : "no account");
    return std::nullopt;
  }

  const auto* host = path->endpoint ? std::get_if<platform::HostEndpoint>(&*path->endpoint) : nullptr;
  const auto* address = path->endpoint ? std::get_if<platform::AddressEndpoint>(&*path->endpoint) : nullptr;
  const auto peer = host != nullptr ? peerAt(*host) : address != nullptr ? peerWithAddress(*address) : std::nullopt;
  if (!peer) {
    if (host == nullptr) agentLogger.logInfo("Unknown endpoint information in assertion {}", textOf(path->endpoint));
    return std::nullopt;
  }
  const auto& account = *path->account;
  const auto service = account.substr(account.starts_with(accountPrefix) ? accountPrefix.size() : 0);
  // The low-latency services keep each other away, so they are for programs that may register them without the agent.
  if (serviceTypeForTrafficRegistration(service) == NANDatapath::ServiceType::lowLatency &&
      !isEntitled(agentRegistration_.processOfClient(clientID), hopkit::peerlinkEntitlement)) {
    agentLogger.logError("Ignoring assertion from {} because its program may not register {}", clientID, service);
    return std::nullopt;
  }
  return Registration{.uniqueIdentifier = service, .peerAddress = *peer};
}

std::optional<WiFiMACAddress> FennelNetworkAgent::peerAt(const platform::HostEndpoint& endpoint) const {
  std::string_view hostname = endpoint.hostName;
  if (!hostname.ends_with(localSuffix)) {
    agentLogger.logError("No local suffix on hostname {}", endpoint.hostName);
    return std::nullopt;
  }
  hostname.remove_suffix(localSuffix.size());
  // A host that has changed its address is also known by the former one until that ages out.
  const FennelPeer* newest = nullptr;
  for (const auto& [address, peer] : link_.peers().all()) {
    const bool isNamedByAddress = hostname == SonarClient::hostNameFor(address.ipv6LinkLocalAddress());
    const auto isMeant = [&](const auto& service) {
      const auto& srv = service.datapathInfo;
      return (isNamedByAddress || srv.hostname == hostname) && std::to_string(srv.portNumber) == endpoint.port;
    };
    const bool isNewer = newest == nullptr || peer.lastUpdated > newest->lastUpdated;
    if (isNewer && std::ranges::any_of(peer.advertisedServices, isMeant)) newest = &peer;
  }
  if (newest != nullptr) return newest->macAddress.macAddressObject();
  agentLogger.logError("No peer with specified hostname {}", endpoint.hostName);
  return std::nullopt;
}

void FennelNetworkAgent::take(const UUID& clientID, Client& client) {
  client.state = Client::State::asking;
  client.retryTimer = {};
  const auto& hold = *client.hold;
  agentLogger.logInfo("{} starting traffic registration for {} to {}", clientID, hold.registration.uniqueIdentifier,
                      hold.registration.peerAddress);
  const auto answer = [=, self = weak_from_this()](const std::optional<platform::ErrorObject>& error) {
    fennelMain().async(weakly(self, [=](auto& agent) { agent.answered(clientID, hold, error); }));
  };
  p2pMain().async([coordinator = link_.components->activityCoordinator, hold, answer] {
    coordinator->joinTrafficRegistration(hold.registration, hold.session, answer);
  });
}

void FennelNetworkAgent::answered(const UUID& clientID, const Hold& hold,
                                  const std::optional<platform::ErrorObject>& error) {
  if (error) logFailure("start", clientID, hold.registration, *error);
  const auto found = clients_.find(clientID);
  if (found == clients_.end() || !found->second.hold || found->second.hold->session != hold.session) return;
  auto& client = found->second;
  client.state = Client::State::answered;
  if (error) {
    const auto delay = error->domain == hopkit::conflictErrorDomain ? conflictRetryDelay : busyDriverRetryDelay;
    client.retryTimer = {delay, fennelMain(), [this, clientID] { take(clientID, clients_.at(clientID)); }};
  }
  serve(clientID, client, /*isAsserted=*/false);
}

void FennelNetworkAgent::giveBack(const UUID& clientID, const Hold& hold) const {
  agentLogger.logInfo("{} stopping traffic registration for {} to {}", clientID, hold.registration.uniqueIdentifier,
                      hold.registration.peerAddress);
  p2pMain().async([coordinator = link_.components->activityCoordinator, clientID, hold] {
    coordinator->clearTrafficRegistration(hold.registration, hold.session, [=](const auto& error) {
      if (error) logFailure("clear", clientID, hold.registration, *error);
    });
  });
}

}  // namespace peerlink
