#include "peerlinkdCore/NANDiscovery/NANPublishInstance.h"

#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"

namespace peerlink::NANPublish {
namespace {

using AttributeFilter = NANGenericServiceProtocol::AttributeFilter;

/// Longer information is not announced: subscribers ask for it.
constexpr std::size_t longestAnnouncedInfo = 99;
constexpr TimeInterval leastRetryDelay = 1s;

}  // namespace

Instance::Instance(NANInterface& interface, Configuration configuration)
    : NANDiscoveryInstance{interface, LogCategory::publish,
                           fmt::format("NANPublish [{}] {}", configuration.instanceID, configuration.serviceName),
                           configuration},
      configuration_{std::move(configuration)} {}

void Instance::prepare() {
  for (auto& security : configuration_.datapathConfiguration.securityConfiguration) {
    const auto passphrase = std::exchange(security.passphrase, std::nullopt);
    if (!passphrase) continue;
    security.key =
        passphrase->pmk(security.cipherSuite, configuration_.serviceName, discoveryInterface_.macAddress.get());
  }
  updateFurtherServiceDiscoveryFunction();
  startUnsolicitedWindow();
}

void Instance::program() {
  configuration_.managementAddress = discoveryInterface_.macAddress.get();
  configuration_.responderAddress = datapathInterface().macAddress.get();
  discoveryInterface_.driver().publish(configuration_);
}

const WiFiInterface& Instance::datapathInterface() const {
  const WiFiInterface* interface = nullptr;
  if (needsDataLink()) {
    interface = discoveryInterface_.dataInterface();
  } else if (configuration_.datapathConfiguration.serviceType == NANDatapath::ServiceType::lowLatency) {
    interface = discoveryInterface_.companionLowLatencyInterface();
  }
  return interface != nullptr ? *interface : discoveryInterface_;
}

void Instance::didEnd(hopkit::WiFiAwareTerminationReason reason) {
  unsolicitedPublishTimer_ = {};
  std::exchange(msgportClientProxy, {}).call<&Delegate::publishTerminated>(reason);
}

void Instance::updateFurtherServiceDiscoveryFunction() {
  const auto& info = configuration_.serviceSpecificInfo();
  const auto encoded = info.encodedAttributes(AttributeFilter::all);
  const bool isAskedFor = !configuration_.hasAuthenticationType() && encoded &&
                          encoded->size() > longestAnnouncedInfo && info.encodedAttributes(AttributeFilter::standard);
  configuration_.furtherServiceDiscoveryFunction =
      isAskedFor ? std::optional{FurtherServiceDiscoveryFunction::followUp} : std::nullopt;
}

/// Sends nothing: the type goes to the driver with the change that calls for the window.
void Instance::startUnsolicitedWindow(TimeInterval atLeast) {
  const auto& preferences = discoveryInterface_.components->preferences;
  if (!preferences.unsolicitedPublishOnUpdate.get()) return;
  configuration_.type = PublishType::unsolicited;
  const TimeInterval length = std::chrono::seconds{preferences.unsolicitedPublishSeconds.get()};
  unsolicitedPublishTimer_ = {std::max(length, atLeast), nanMain(), [this] { endUnsolicitedWindow(); }};
}

void Instance::endUnsolicitedWindow() {
  if (!isActive()) return;
  const auto result = update(configuration_, [this] { configuration_.type = PublishType::solicited; });
  if (result != PeerlinkError::success) startUnsolicitedWindow(leastRetryDelay);
}

void Instance::sendMessage(const ByteString& message, const hopkit::WiFiMACAddress& subscriberAddress,
                           std::uint8_t subscriberID, Reply<PeerlinkError> reply) {
  reply(sendClientMessage(message, subscriberAddress, subscriberID));
}

void Instance::updateServiceSpecificInfo(const std::optional<hopkit::WiFiAwarePublishServiceSpecificInfo>& info,
                                         Reply<PeerlinkError> reply) {
  nanMain().assertCurrent();
  const auto given = info.value_or(hopkit::WiFiAwarePublishServiceSpecificInfo{});
  reply(update(configuration_, [&] {
    configuration_.modifyServiceSpecificInfo([&](NANGenericServiceProtocol& attributes) {
      attributes.instanceName = given.instanceName;
      attributes.textInfo = given.txtRecordData;
      attributes.blob = given.blob;
      if (!fitsIntoOneRequest(attributes)) throw WiFiError{PeerlinkError::invalidRequest};
    });
    updateFurtherServiceDiscoveryFunction();
    startUnsolicitedWindow();
  }));
}

void Instance::updateDatapathServiceSpecificInfo(
    const std::optional<hopkit::WiFiAwarePublishDatapathServiceSpecificInfo>& info, Reply<PeerlinkError> reply) {
  nanMain().assertCurrent();
  reply(update(configuration_, [&] {
    configuration_.datapathConfiguration.serviceSpecificInfo =
        info ? attributesFromClient(*info) : NANGenericServiceProtocol{};
    startUnsolicitedWindow();
  }));
}

void Instance::generateStatisticsReport(const Handle& handle,
                                        Reply<hopkit::CodeAnd<hopkit::WiFiAwareDataSessionStatisticsReport>> reply) {
  logger.logError(
      "Unable to generate data session statistics for {} because the publish or datapath responder referenced doesn't "
      "exist",
      NANDatapath::identifierFromClient(handle));
  reply({PeerlinkError::invalidHandle, std::nullopt});
}

bool Instance::handleServiceEvent(const DriverEvent& event) {
  if (const auto* followUp = event.as<NANFollowUpReceivedEvent>()) {
    receive(*followUp);
  } else if (const auto* request = event.as<NANDataRequestReceivedEvent>()) {
    receive(*request);
  } else {
    return event.as<NANPublishRepliedEvent>() != nullptr;
  }
  return true;
}

void Instance::receive(const NANFollowUpReceivedEvent& followUp) {
  const auto message = readFollowUp(followUp);
  // A publish that asks for pairing listens only to subscribers that have authenticated, and none can.
  if (!message || configuration_.hasAuthenticationType()) return;
  if (message->hasCustomFlag(NANCustomAttributes::Flag::furtherServiceDiscoveryRequest) &&
      configuration_.furtherServiceDiscoveryFunction == FurtherServiceDiscoveryFunction::followUp) {
    sendFollowUp(configuration_.serviceSpecificInfo(), AttributeFilter::standard,
                 {followUp.peerInstanceID, followUp.peerAddress});
  } else if (message->blob && !message->blob->empty()) {
    msgportClientProxy.call<&Delegate::publishReceivedMessage>(*message->blob, followUp.peerInstanceID,
                                                               followUp.peerAddress.macAddressObject());
  }
}

void Instance::receive(const NANDataRequestReceivedEvent& request) {
  discoveryInterface_.discoveryEngine().forceTerminateDatapathNegotiation(
      {request.datapathID, request.initiatorDataAddress}, request.initiatorManagementAddress,
      isActive() ? "datapaths are unavailable" : description() + " is inactive");
}

}  // namespace peerlink::NANPublish
