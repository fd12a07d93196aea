#include "peerlinkdCore/NANDiscovery/NANPublishDataSessions.h"

#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/NANDatapath/NANDatapathTable.h"
#include "peerlinkdCore/NANDiscovery/NANPublishInstance.h"

namespace peerlink::NANPublish {
namespace {

using NANDatapath::ResponderInstance, NANDatapath::SecurityConfiguration, NANDatapath::Status;

constexpr auto dataSessionLogger = loggerFor(LogCategory::publish);

std::string describeInitiator(const NANDataRequestReceivedEvent& request) {
  if (request.initiatorManagementAddress == request.initiatorDataAddress) return textOf(request.initiatorDataAddress);
  return fmt::format("{}[NDI: {}]", request.initiatorManagementAddress, request.initiatorDataAddress);
}

/// Gives null for a request without the attribute.
const NANAttribute::Datapath* datapathAttributeOf(const NANDataRequestReceivedEvent& request) {
  const auto* extension = NANAttribute::first<NANAttribute::DatapathExtension>(request.attributes);
  return extension != nullptr ? extension : NANAttribute::first<NANAttribute::Datapath>(request.attributes);
}

}  // namespace

DataSessions::DataSessions(Instance& publish, NANDatapathTable& datapaths)
    : publish_{publish}, datapaths_{datapaths}, sharingSession_{datapaths.discoveryInterface()} {}

// Requests from subscribers

/// An initiator repeats its service information, which holds its key, and its successor has other.
bool DataSessions::isRepetition(const NANDataRequestReceivedEvent& request) const {
  const auto found = datapathResponders_.find({request.datapathID, request.initiatorDataAddress});
  if (found == datapathResponders_.end()) return false;
  const auto& known = found->second->configuration();
  const auto* attribute = datapathAttributeOf(request);
  return known.initiatorManagementAddress == request.initiatorManagementAddress &&
         (attribute == nullptr || known.initiatorServiceInfo == attribute->serviceInfo);
}

void DataSessions::handle(const NANDataRequestReceivedEvent& request) {
  const NANPeerServiceIdentifier driversIdentifier{request.datapathID, request.initiatorDataAddress};
  const auto refuse = [&](std::string_view reason) {
    datapaths_.forceTerminateDatapathNegotiation(driversIdentifier, request.initiatorManagementAddress, reason);
  };
  // A driver without the publish would answer without its service information, and the peer would never learn the port.
  if (publish_.isRestoring()) publish_.watchdogResetCompleted();
  if (!publish_.isActive()) return refuse(publish_.description() + " is inactive");
  if (publish_.isRestoring()) return refuse(publish_.description() + " is not back after a reset");
  dataSessionLogger.log("Received a new datapath request from peer: {}", describeInitiator(request));

  const auto* attribute = datapathAttributeOf(request);
  if (attribute == nullptr) return refuse("no datapath attribute found in datapath request");
  if (attribute->initiatorDatapathInterfaceAddress != request.initiatorDataAddress) {
    dataSessionLogger.logError("{} bad initiator data address in the event {} compared to attributes {}", publish_,
                               request.initiatorDataAddress, attribute->initiatorDatapathInterfaceAddress);
  }

  // The peer writes the attribute, so the address in it must never lead to another datapath or rename this one.
  auto responder = isRepetition(request) ? datapathResponders_.at(driversIdentifier) : nullptr;
  const auto dataAddress = responder ? request.initiatorDataAddress : attribute->initiatorDatapathInterfaceAddress;
  const auto obstacle = responder ? std::nullopt : datapaths_.obstacleToResponder({request.datapathID, dataAddress});
  if (obstacle) return refuse(*obstacle);

  auto [status, security] = judge(request.initiatorManagementAddress, *attribute);
  dataSessionLogger.log("Configuring datapath responder for peer: {}, with status: {}", describeInitiator(request),
                        status);
  if (!security && attribute->control.contains(NANAttribute::Datapath::Control::securityPresent)) {
    security = SecurityConfiguration{NANCipherSuite::skCCM128, NANPMK::zero()};
  }
  const auto& configuration = publish_.configuration();
  NANDatapath::ResponseConfiguration answer{
      .instanceID = request.datapathID,
      .publishID = request.publishID,
      .initiatorManagementAddress = request.initiatorManagementAddress,
      .initiatorDataAddress = dataAddress,
      .initiatorServiceInfo = attribute->serviceInfo,
      .responderManagementAddress = datapaths_.discoveryInterface().macAddress.get(),
      .responderDataAddress = configuration.responderAddress,
      .serviceName = configuration.serviceName,
      .serviceType = configuration.datapathConfiguration.serviceType,
      .dialogToken = attribute->dialogToken,
      .status = status,
      .securityConfiguration = std::move(security),
      .internetSharingConfiguration = configuration.internetSharingConfiguration};
  if (!responder) responder = createDatapathResponder(answer);
  const auto* extension = NANAttribute::first<NANAttribute::DatapathExtension>(request.attributes);
  responder->takeRequest(std::move(answer), extension != nullptr ? extension->interfaceIdentifier : std::nullopt);
}

/// Only the first of the publish's keys counts. The zero key stands for a key that is agreed with each subscriber.
auto DataSessions::judge(const WiFiAddress& initiator, const NANAttribute::Datapath& attribute) const -> Verdict {
  const auto& link = datapaths_.discoveryInterface();
  const auto& configuration = publish_.configuration();
  const auto& offered = configuration.datapathConfiguration.securityConfiguration;
  const auto provider = std::dynamic_pointer_cast<InternetProviderClient>(publish_.msgportClientProxy.local());
  if (provider && providesInternet(configuration.internetSharingConfiguration)) {
    const auto pmk = provider->providerPolicy().pmkForRequester(initiator);
    const auto suite = preferredSharedKeySuite(link.nanCapabilities.supportedCipherSuites);
    if (pmk && suite) return {Status::accepted, SecurityConfiguration{*suite, *pmk}};
  } else if (!offered.empty()) {
    const auto& first = offered.front();
    if (!configuration.hasAuthenticationType() && first.key != NANPMK::zero()) {
      return {Status::accepted, SecurityConfiguration{first.cipherSuite, first.key, first.pmkID}};
    }
    const auto pmk = publish_.pmk(initiator, attribute.serviceInfo);
    return {pmk ? Status::accepted : Status::rejected,
            SecurityConfiguration{first.cipherSuite, pmk.value_or(NANPMK::zero())}};
  }
  const bool mustBeSecure =
      link.components->preferences.automaticallyUseEncryption.get() || configuration.hasAuthenticationType();
  return {mustBeSecure ? Status::rejected : Status::accepted, std::nullopt};
}

std::shared_ptr<ResponderInstance> DataSessions::createDatapathResponder(NANDatapath::ResponseConfiguration answer) {
  auto publish = std::static_pointer_cast<Instance>(publish_.shared_from_this());
  auto responder = std::make_shared<ResponderInstance>(datapaths_, std::move(answer), std::move(publish));
  datapaths_.fileResponder(responder);
  datapathResponders_.emplace(responder->identifier(), responder);
  startProvidingInternet();
  return responder;
}

std::vector<std::shared_ptr<ResponderInstance>> DataSessions::responders() const {
  std::vector<std::shared_ptr<ResponderInstance>> responders;
  for (const auto& [identifier, responder] : datapathResponders_) responders.push_back(responder);
  return responders;
}

std::shared_ptr<ResponderInstance> DataSessions::find(const hopkit::WiFiAwarePublisherDataSessionHandle& handle) const {
  nanMain().assertCurrent();
  const auto found = datapathResponders_.find(NANDatapath::identifierFromClient(handle));
  return found == datapathResponders_.end() ? nullptr : found->second;
}

void DataSessions::stopAll() {
  for (const auto& responder : responders()) responder->stop();
}

void DataSessions::remove(const NANPeerServiceIdentifier& responder) {
  datapathResponders_.erase(responder);
  if (datapathResponders_.empty()) stopProvidingInternet();
}

void DataSessions::forgetAll() {
  datapathResponders_.clear();
  stopProvidingInternet();
}

// Internet sharing

void DataSessions::startProvidingInternet() {
  const auto& sharing = publish_.configuration().internetSharingConfiguration;
  if (!providesInternet(sharing) || sharingSession_.isStarted()) return;
  const auto& upstream = std::get<InternetProvider>(*sharing).interfaceName;
  const auto route = fmt::format("from {} to {}", upstream, sharingSession_.sharingInterfaceName());
  dataSessionLogger.log("{} is attempting to start sharing internet {}", publish_, route);
  sharingSession_.startProviding(upstream, [this, route](const WiFiError& error) {
    const auto publish = publish_.shared_from_this();  // Its client may end the publish when a responder ends.
    dataSessionLogger.logError("{} internet sharing {} failed because {}", publish_, route, error);
    stopAll();
    if (error.is(PeerlinkError::unavailable)) publish->stop();
  });
}

void DataSessions::stopProvidingInternet() {
  if (!sharingSession_.isStarted()) return;
  dataSessionLogger.log("{} is attempting to stop sharing internet", publish_);
  sharingSession_.stop();
}

}  // namespace peerlink::NANPublish
