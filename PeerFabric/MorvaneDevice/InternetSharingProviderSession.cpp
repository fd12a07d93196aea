#include "PeerFabric/MorvaneDevice/InternetSharingProviderSession.h"

#include "PeerFabric/Logging/LogCategory.h"
#include "platform/net/Stack.h"

namespace peerlink {
namespace {

namespace net = platform::net;
using platform::SharingBroker;

/// Indexed by `State`.
constexpr std::string_view providerStateTexts[] = {"Idle", "Providing", "Bridging Failed", "Terminated"};

std::optional<std::string> firstEthernetInterface() {
  const auto& stack = net::Stack::current();
  for (const auto& entry : stack.addresses()) {
    const auto interface = stack.interface(entry.name);
    if (interface && (interface->media & net::mediaTypeMask) == net::mediaEthernet) return entry.name;
  }
  return std::nullopt;
}

SharingBroker::Service brokerService(bool isBridged, const std::string& external, const std::string& internal) {
  const platform::Dictionary options{{SharingBroker::interfaceNameKey, internal},
                                     {SharingBroker::deviceTypeKey, SharingBroker::peerToPeerDevice}};
  if (isBridged) return {external, SharingBroker::Type::bridge, SharingBroker::Mode::bridged, options};
  return {std::nullopt, SharingBroker::Type::translation, SharingBroker::Mode::dhcpServer, options};
}

std::optional<WiFiAddress> bssidOf(const std::optional<WiFiNetwork>& network) {
  return network ? std::optional{network->bssid} : std::nullopt;
}

}  // namespace

InternetSharingProviderSession::InternetSharingProviderSession(std::string sourceInterface,
                                                               std::string destinationInterface, bool isBridged,
                                                               std::optional<WiFiNetwork> currentNetwork,
                                                               Handler stateUpdatedHandler)
    : sourceInterface_{std::move(sourceInterface)},
      destinationInterface_{std::move(destinationInterface)},
      isBridged_{isBridged},
      stateUpdatedHandler_{std::move(stateUpdatedHandler)},
      currentNetwork_{std::move(currentNetwork)} {}

void InternetSharingProviderSession::start() {
  if (state_ != State::idle) return;
  auto& broker = SharingBroker::current();
  auto client = broker.makeClient(SerialQueue{"peerlinkd.internet-sharing", nanMain()},
                                  weakly(weak_from_this(), &InternetSharingProviderSession::handleBrokerEvent));
  if (!client) return fail("Failed to create SHAREBROKER client");

  sharingLogger.logInfo("Starting in {} mode", isBridged_ ? "bridged" : "internet sharing");
  const auto external = isBridged_ && !currentNetwork_ ? firstEthernetInterface() : sourceInterface_;
  if (!external) return fail("Could not get an external interface to start the WiFi/Ethernet bridging");
  if (!broker.start(client, brokerService(isBridged_, *external, destinationInterface_))) {
    return fail("Failed to start the sharebroker service for " + sourceInterface_);
  }
  sharingLogger.log("Configuring MAC-NAT bridge with internal interface {} external interface {}",
                    destinationInterface_, *external);
  brokerClient_ = std::move(client);
  setState(State::providing);
}

void InternetSharingProviderSession::stop() {
  if (state_ != State::providing) return;
  if (!SharingBroker::current().stop(*brokerClient_))
    sharingLogger.logError("Failed to stop sharebroker client service");
  brokerClient_.reset();
  setState(State::terminated);
}

void InternetSharingProviderSession::abandon() {
  if (state_ != State::providing) return;
  sharingLogger.logError("Internet sharing provider session will automatically terminate because it was released");
  stop();
}

void InternetSharingProviderSession::networkChanged(const std::optional<WiFiNetwork>& network) {
  const bool hasMoved = bssidOf(std::exchange(currentNetwork_, network)) != bssidOf(network);
  if (state_ == State::providing && isBridged_ && hasMoved) fail("Network changed while sharing internet connection");
}

NANInternetSharingStatistics::Provider InternetSharingProviderSession::statistics() const {
  using SharingMode = NANInternetSharingStatistics::Provider::SharingMode;
  return {isBridged_ ? SharingMode::bridged : SharingMode::dhcpServer, !currentNetwork_};
}

void InternetSharingProviderSession::handleBrokerEvent(const platform::Value& event) {
  if (event.isNull()) return fail("Invalid response, will tear down MAC-NAT bridge");
  if (event.get<platform::Dictionary>() == nullptr) return;
  const auto& response = event[SharingBroker::responseKey];
  const auto status = response.integer<std::uint64_t>();
  if (!status) return fail("Failed to get value from SHAREBROKER client");
  if (*status == SharingBroker::failed)
    return fail("Failed to start MAC-NAT bridge with error " + response.description());
  sharingLogger.log("Successfully configured MAC-NAT bridge with status {}({})", response, *status);
}

void InternetSharingProviderSession::fail(const std::string& reason) {
  sharingLogger.logError("Tearing down MAC-NAT bridge because: {}", reason);
  stop();
  setState(State::bridgingFailed, reason);
}

void InternetSharingProviderSession::setState(State state, const std::string& error) {
  sharingLogger.log("Provider state changed: {} -> {}", providerStateTexts[rawValue(state_)],
                    providerStateTexts[rawValue(state)]);
  state_ = state;
  if (state == State::bridgingFailed) {
    sharingLogger.logError("Provider bridging failed from {} to {} because {}", sourceInterface_, destinationInterface_,
                           error);
  }
  stateUpdatedHandler_(*this);
}

}  // namespace peerlink
