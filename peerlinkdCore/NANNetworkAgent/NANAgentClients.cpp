/*
 * Turns what a subscribe or a datapath reports into endpoint lists for the network agent registry.
 * A subscriber keeps its results in a map and sends the whole list when the map changes. A data
 * session learns its local interface first and the peer's address and port later, and needs both
 * to form an endpoint. The registry's answer to either list is only logged.
 */
#include "peerlinkdCore/NANNetworkAgent/NANAgentClients.h"

#include "PeerFabric/Driver/WiFiDriver.h"

namespace peerlink::NANAgent {

void Client::logAssignment(bool isAssigned, std::string_view endpoints) const {
  if (isAssigned) return agentLogger.logInfo("Assigned {} to client {}", endpoints, clientID_);
  agentLogger.logError("Failed to assign {} to client {}", endpoints, clientID_);
}

// Browsing

std::optional<hopkit::WiFiAwareDiscoveryResult> SubscriberClient::discoveryResult(const platform::UUID& name) const {
  const auto found = discoveryResults_.find(name);
  return found != discoveryResults_.end() ? std::optional{found->second} : std::nullopt;
}

// Clearing the results first sends the registry an empty list before the subscribe is asked to
// stop.
void SubscriberClient::terminate() {
  removeAllResults();
  Client::terminate();
}

void SubscriberClient::removeAllResults() {
  discoveryResults_.clear();
  reportDiscoveredEndpoints();
}

void SubscriberClient::subscribeReceivedDiscoveryResult(const hopkit::WiFiAwareDiscoveryResult& result) {
  // At 256 entries the one with the smallest UUID goes, which leaves room for one. Erasing before
  // the insertion keeps the new result from being the one dropped.
  if (discoveryResults_.size() >= mostEndpoints) discoveryResults_.erase(discoveryResults_.begin());
  discoveryResults_.emplace(platform::UUID::random(), result);
  reportDiscoveredEndpoints();
}

void SubscriberClient::subscribeLostDiscoveryResult(std::uint8_t publishID, const hopkit::WiFiMACAddress& publisher) {
  // A publisher received twice has two entries, as each result gets a fresh UUID, so one loss can
  // remove several. A result that was pushed out earlier matches nothing, and then no list is
  // sent.
  const auto lostCount = std::erase_if(discoveryResults_, [&](const auto& entry) {
    return entry.second.publishID == publishID && entry.second.publisherAddress == publisher;
  });
  if (lostCount > 0) reportDiscoveredEndpoints();
}

void SubscriberClient::reportDiscoveredEndpoints() const {
  std::vector<platform::SonarServiceEndpoint> endpoints;
  for (const auto& [name, result] : discoveryResults_) {
    endpoints.push_back({.name = name.description(), .type = serviceType_, .domain = clientID_.description()});
  }
  logAssignment(registration_.assignDiscoveredEndpoints(endpoints, clientID_), textOf(endpoints));
}

// Connecting

void DataSessionClient::datapathStarted(std::uint8_t, const hopkit::WiFiMACAddress&,
                                        std::uint32_t localInterfaceIndex) {
  responderInterface_ = driver_.interfaceNameForIndex(localInterfaceIndex);
}

void DataSessionClient::datapathConfirmed(
    const hopkit::WiFiMACAddress& peerDataAddress,
    const std::optional<hopkit::WiFiAwarePublishDatapathServiceSpecificInfo>& info) {
  // Without the info there is no port, and without the interface name the link-local address has
  // no scope.
  if (!info || !responderInterface_) return;
  const platform::HostEndpoint endpoint{
      .hostName = fmt::format("{}%{}", WiFiAddress::linkLocalAddressText(peerDataAddress), *responderInterface_),
      .port = std::to_string(info->servicePort)};
  if (std::exchange(resolvedEndpoint_, endpoint) != endpoint) reportResolvedEndpoints({endpoint});
}

void DataSessionClient::reportResolvedEndpoints(const std::vector<platform::HostEndpoint>& endpoints) const {
  logAssignment(registration_.assignResolvedEndpoints(endpoints, clientID_), textOf(endpoints));
}

}  // namespace peerlink::NANAgent
