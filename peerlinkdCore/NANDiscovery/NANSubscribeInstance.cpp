#include "peerlinkdCore/NANDiscovery/NANSubscribeInstance.h"

#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"
#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANDiscovery/NANSubscribeAuthenticator.h"
#include "peerlinkdCore/SonarOffload/AssistedDiscoveryOffloadDelegate.h"

namespace peerlink::NANSubscribe {
namespace {

/// A message of the peer's client has nothing but a blob, and so has the information of some publishers.
bool mayBeMessage(const NANGenericServiceProtocol& followUp) { return !followUp.instanceName && !followUp.textInfo; }

}  // namespace

Instance::Instance(NANDiscoveryEngine& engine, Configuration configuration)
    : NANDiscoveryInstance{engine, LogCategory::subscribe,
                           fmt::format("NANSubscribe [{}] {}", configuration.instanceID,
                                       configuration.serviceName.string()),
                           configuration.instanceID},
      configuration_{std::move(configuration)} {
  if (configuration_.hasAuthenticationType())
    authenticator_ = std::make_unique<Authenticator>(*this, configuration_, publishers_);
}

Instance::~Instance() = default;

void Instance::program() { discoveryInterface_.driver().subscribe(configuration_); }
void Instance::reprogram() { discoveryInterface_.driver().updateSubscribe(configuration_); }
void Instance::cancelAtDriver() { discoveryInterface_.driver().cancelSubscribe(instanceID()); }
void Instance::didStart() { msgportClientProxy.call<&Delegate::subscribeStarted>(instanceID()); }

void Instance::didEnd(hopkit::WiFiAwareTerminationReason reason) {
  publishers_.stopAging();
  authenticator_.reset();
  std::exchange(msgportClientProxy, {}).call<&Delegate::subscribeTerminated>(reason);
}

void Instance::sendMessage(const ByteString& message, const hopkit::WiFiMACAddress& publisherAddress,
                           std::uint8_t publishID, Reply<PeerlinkError> reply) {
  reply(sendClientMessage(message, publisherAddress, publishID));
}

void Instance::handle(const NANDiscoveryResultEvent& result) {
  if (!isActive()) return;
  const NANPeerServiceIdentifier publisher{result.publishID, result.publisherAddress};
  const auto* found = publishers_.service(publisher);
  if (found == nullptr) {
    return logger.logError("Failed to find the service descriptor or service descriptor extension attributes for {}",
                           publisher);
  }
  const bool isAnswer = found->serviceDescriptor.requestorInstanceID == instanceID();
  auto marker = found->infoMarker();
  const bool isNews = publishers_.isNews(publisher, marker);
  if (authenticator_) {
    authenticator_->handleAuthentication(publisher, *found);
    if (isNews && publishers_.isDiscovered(publisher)) requireReauthentication(publisher);
  } else if (isNews && found->needsFollowUpDiscovery()) {
    requestFurtherServiceDiscovery(publisher, std::move(marker));
  } else if (isNews) {
    publishers_.publishersAuthenticationStatus.erase(publisher);  // Nobody answers a request for former information.
    report(publisher, *found, std::move(marker), result.rssi);
  }
  publishers_.heard(publisher.peerAddress, isAnswer);
}

void Instance::handle(const NANFollowUpReceivedEvent& followUp) {
  if (!isActive()) return;
  const auto message = readFollowUp(followUp);
  if (!message) return;
  const NANPeerServiceIdentifier publisher{followUp.peerInstanceID, followUp.peerAddress};
  const auto* found = publishers_.service(publisher);
  if (found != nullptr && authenticator_) {
    if (auto verified = authenticator_->handleResponse(*message, publisher)) {
      report(publisher, *found, std::move(verified->marker), followUp.rssi, verified->info);
    }
  } else if (found != nullptr && found->needsFollowUpDiscovery()) {
    if (takeAnswer(publisher, *found, *message, followUp.rssi)) return;
  }
  if (mayBeMessage(*message)) reportMessage(publisher, message->blob);
}

/// A datapath may have failed because the publisher has started again with a new key, and we have missed that.
void Instance::datapathWasTried(const WiFiAddress& publisher, bool isEstablished) {
  isEstablished ? disableFastDiscovery() : publishers_.letThroughFilter(publisher);
}

void Instance::requestFurtherServiceDiscovery(const NANPeerServiceIdentifier& publisher, Service::InfoMarker marker) {
  auto& statuses = publishers_.publishersAuthenticationStatus;
  using Requested = Status::FurtherServiceDiscoveryRequested;
  const auto asked = statuses.find(publisher);
  const bool isWaiting =
      asked != statuses.end() && !asked->second.isExpired() && !std::get<Requested>(asked->second.state).answer;
  if (isWaiting) return;
  statuses.insert_or_assign(publisher, Status{Requested{}, std::move(marker)});
  NANGenericServiceProtocol request;
  request.setCustomFlag(NANCustomAttributes::Flag::furtherServiceDiscoveryRequest, true);
  sendFollowUp(request, NANGenericServiceProtocol::AttributeFilter::all, publisher);
}

/// Reports the long information that we have asked for, and gives false if the follow-up is something else. An answer
/// carries no mark. A follow-up with only a blob may be an answer or a message of the publisher's client, and counts as
/// a message in two cases:
///  - An answer has been taken before.
///  - Our request has yet to arrive, and the publisher's client may know ours, because we have reported the publisher.
/// If it counts as the answer and a later follow-up has more than a blob, that one is the answer and the first was a
/// message after all.
bool Instance::takeAnswer(const NANPeerServiceIdentifier& publisher, const Service& service,
                          const NANGenericServiceProtocol& followUp, RSSI rssi) {
  auto& statuses = publishers_.publishersAuthenticationStatus;
  const auto status = statuses.find(publisher);
  if (status == statuses.end()) return false;
  auto& taken = std::get<Status::FurtherServiceDiscoveryRequested>(status->second.state).answer;
  if (taken == followUp) return true;  // Our request was repeated, and so is the answer.
  if (mayBeMessage(followUp)) {
    const bool isUnderWay = engine_.followUpTransmitter().isRequestUnderWay(publisher, instanceID());
    if (taken || (isUnderWay && publishers_.isDiscovered(publisher))) return false;
  }
  if (taken && mayBeMessage(*taken)) reportMessage(publisher, taken->blob);
  taken = followUp;
  report(publisher, service, status->second.marker, rssi, followUp);
  return true;
}

void Instance::reportMessage(const NANPeerServiceIdentifier& publisher, const std::optional<ByteString>& message) {
  if (!message || message->empty() || !publishers_.isDiscovered(publisher)) return;
  msgportClientProxy.call<&Delegate::subscribeReceivedMessage>(*message, publisher.instanceID,
                                                               publisher.peerAddress.macAddressObject());
}

void Instance::report(const NANPeerServiceIdentifier& publisher, const Service& service, Service::InfoMarker marker,
                      RSSI rssi, const std::optional<NANGenericServiceProtocol>& extraInfo) {
  // The result is made first, because a client inside the daemon may end this subscribe while it is called. The peer's
  // record would then be gone.
  const auto result =
      clientDiscoveryResult(publisher, instanceID(), configuration_.serviceName.string(), service.serviceDescriptor,
                            service.serviceDescriptorExtension, extraInfo, static_cast<std::int32_t>(rssi.value));
  const auto former = publishers_.discover(publisher, std::move(marker));
  if (!former) {
    logger.log("{} received a new discovery result {}, at: {} dBm", *this, publisher, rssi.value);
  } else {
    logger.log("{} received new service specific info for {}, at: {} dBm", *this, publisher, rssi.value);
    const auto offload = std::dynamic_pointer_cast<AssistedDiscoveryOffloadDelegate>(msgportClientProxy.local());
    if (offload && former->publicKey() == service.infoMarker().publicKey()) {
      return offload->receivedAssistedDiscoveryResult(result);
    }
    if (!offload) reportLost(publisher);
  }
  msgportClientProxy.call<&Delegate::subscribeReceivedDiscoveryResult>(result);
}

/// The new information of a paired publisher comes sealed in its next response. Until then the publisher counts as
/// lost.
void Instance::requireReauthentication(const NANPeerServiceIdentifier& publisher) {
  logger.log("{} aging out discovery result {} because re-authentication is required", *this, publisher);
  publishers_.undiscover(publisher);
  reportLost(publisher);
}

void Instance::setBloomFilter(const std::optional<NANBloomFilter>& filter) {
  update(configuration_, [&] { configuration_.bloomFilter = filter; });
}

void Instance::publishersWereLost(const std::vector<NANPeerServiceIdentifier>& publishers) {
  const auto self = shared_from_this();  // A client inside the daemon may end this subscribe while it is called.
  for (const auto& publisher : publishers) {
    logger.log("{} aging out discovery result {}", *this, publisher);
    reportLost(publisher);
  }
}

void Instance::reportLost(const NANPeerServiceIdentifier& publisher) const {
  msgportClientProxy.call<&Delegate::subscribeLostDiscoveryResult>(publisher.instanceID,
                                                                   publisher.peerAddress.macAddressObject());
}

}  // namespace peerlink::NANSubscribe
