#include "peerlinkdCore/NANDiscovery/NANSubscribeInstance.h"

#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"

namespace peerlink::NANSubscribe {

Instance::Instance(NANInterface& interface, Configuration configuration)
    : NANDiscoveryInstance{interface, LogCategory::subscribe,
                           fmt::format("NANSubscribe [{}] {}", configuration.instanceID,
                                       configuration.serviceName.string()),
                           configuration},
      configuration_{std::move(configuration)} {}

void Instance::didEnd(hopkit::WiFiAwareTerminationReason reason) {
  agingDiscoveryResultTimer_ = {};
  std::exchange(msgportClientProxy, {}).call<&Delegate::subscribeTerminated>(reason);
}

void Instance::sendMessage(const ByteString& message, const hopkit::WiFiMACAddress& publisherAddress,
                           std::uint8_t publishID, Reply<PeerlinkError> reply) {
  reply(sendClientMessage(message, publisherAddress, publishID));
}

bool Instance::handleServiceEvent(const DriverEvent& event) {
  const auto* result = event.as<NANDiscoveryResultEvent>();
  const auto* followUp = event.as<NANFollowUpReceivedEvent>();
  if (result != nullptr && isActive()) receive(*result);
  if (followUp != nullptr && isActive()) receive(*followUp);
  return result != nullptr || followUp != nullptr;
}

const NANPeer::Service* Instance::service(const NANPeerServiceIdentifier& publisher) const {
  const auto* peer = discoveryInterface_.peers().find(publisher.peerAddress);
  return peer == nullptr ? nullptr : peer->service(publisher.instanceID, serviceID_);
}

void Instance::receive(const NANDiscoveryResultEvent& result) {
  const NANPeerServiceIdentifier publisher{result.publishID, result.publisherAddress};
  const auto* found = service(publisher);
  if (found == nullptr) {
    return logger.logError("Failed to find the service descriptor or service descriptor extension attributes for {}",
                           publisher);
  }
  auto marker = found->infoMarker();
  const auto known = discoveredPeers_.find(publisher);
  const bool isNews = known == discoveredPeers_.end() || marker.differsFrom(known->second.marker);
  // A subscribe that asks for pairing reports only publishers that have authenticated, and none can.
  if (isNews && !configuration_.hasAuthenticationType()) {
    found->needsFollowUpDiscovery() ? requestFurtherServiceDiscovery(publisher, std::move(marker))
                                    : report(publisher, *found, std::move(marker), result.rssi);
  }
  addToBloomFilter(publisher.peerAddress);
  updateAgingTimer();
}

void Instance::receive(const NANFollowUpReceivedEvent& followUp) {
  const auto message = readFollowUp(followUp);
  if (!message) return;
  const NANPeerServiceIdentifier publisher{followUp.peerInstanceID, followUp.peerAddress};
  if (const auto* found = service(publisher); found != nullptr && found->needsFollowUpDiscovery()) {
    if (auto marker = takeFurtherServiceDiscoveryRequest(publisher)) {
      return report(publisher, *found, *std::move(marker), followUp.rssi, message);
    }
  }
  if (!message->blob || message->blob->empty() || !discoveredPeers_.contains(publisher)) return;
  msgportClientProxy.call<&Delegate::subscribeReceivedMessage>(*message->blob, publisher.instanceID,
                                                               publisher.peerAddress.macAddressObject());
}

void Instance::requestFurtherServiceDiscovery(const NANPeerServiceIdentifier& publisher, Service::InfoMarker marker) {
  const auto asked = publishersAuthenticationStatus_.find(publisher);
  if (asked != publishersAuthenticationStatus_.end() && !asked->second.isExpired()) return;
  publishersAuthenticationStatus_.insert_or_assign(publisher,
                                                   Status{Status::FurtherServiceDiscoveryRequested{std::move(marker)}});
  NANGenericServiceProtocol request;
  request.setCustomFlag(NANCustomAttributes::Flag::furtherServiceDiscoveryRequest, true);
  sendFollowUp(request, NANGenericServiceProtocol::AttributeFilter::all, publisher);
}

/// Nothing marks the answer: it is the next follow-up of the publisher that was asked.
auto Instance::takeFurtherServiceDiscoveryRequest(const NANPeerServiceIdentifier& publisher)
    -> std::optional<Service::InfoMarker> {
  const auto status = publishersAuthenticationStatus_.find(publisher);
  if (status == publishersAuthenticationStatus_.end()) return std::nullopt;
  auto* request = std::get_if<Status::FurtherServiceDiscoveryRequested>(&status->second.state);
  if (request == nullptr) return std::nullopt;
  auto marker = std::move(request->marker);
  publishersAuthenticationStatus_.erase(status);
  return marker;
}

void Instance::report(const NANPeerServiceIdentifier& publisher, const Service& service, Service::InfoMarker marker,
                      RSSI rssi, const std::optional<NANGenericServiceProtocol>& extraInfo) {
  // Made first: a client inside the daemon may end this subscribe, and with it the peer's record, while it is told.
  const auto result =
      clientDiscoveryResult(publisher, instanceID(), configuration_.serviceName.string(), service.serviceDescriptor,
                            service.serviceDescriptorExtension, extraInfo, static_cast<std::int32_t>(rssi.value));
  const bool isNew = discoveredPeers_.insert_or_assign(publisher, Discovered{std::move(marker)}).second;
  if (isNew) {
    logger.log("{} received a new discovery result {}, at: {} dBm", *this, publisher, rssi.value);
  } else {
    logger.log("{} received new service specific info for {}, at: {} dBm", *this, publisher, rssi.value);
    if (const auto offload = std::dynamic_pointer_cast<AssistedDiscoveryOffloadDelegate>(msgportClientProxy.local())) {
      return offload->receivedAssistedDiscoveryResult(result.serviceSpecificInfo, publisher);
    }
    reportLost(publisher);
  }
  msgportClientProxy.call<&Delegate::subscribeReceivedDiscoveryResult>(result);
}

void Instance::reportLost(const NANPeerServiceIdentifier& publisher) const {
  msgportClientProxy.call<&Delegate::subscribeLostDiscoveryResult>(publisher.instanceID,
                                                                   publisher.peerAddress.macAddressObject());
}

}  // namespace peerlink::NANSubscribe
