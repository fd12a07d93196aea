/*
 * Runs one client's publish at the driver, from the keys it needs before it starts to the farewell
 * to its client. prepare() completes the configuration, program() adds the addresses and hands it
 * to the driver, and later changes go through update() with a lambda that edits configuration_.
 * Each such change from the client also opens the unsolicited window, whose timer later makes the
 * publish solicited again. Follow-ups from subscribers pass the authenticator first, if there is
 * one, and then either get the service information as an answer or go to the client. Requests
 * about a data session are looked up by handle in dataSessions_.
 */
#include "peerlinkdCore/NANDiscovery/NANPublishInstance.h"

#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"
#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANDiscovery/NANPublishAuthenticator.h"
#include "peerlinkdCore/NANDiscovery/NANServiceRequests.h"

namespace peerlink::NANPublish {
namespace {

using AttributeFilter = NANGenericServiceProtocol::AttributeFilter;

/// Service information above this many bytes is not announced. Subscribers ask for it in a follow-up.
constexpr std::size_t longestAnnouncedInfo = 99;
// Floor for the delay before the next attempt to close a window. With a preference of 0 seconds, a
// driver that keeps refusing would otherwise be asked again without any pause.
constexpr TimeInterval leastRetryDelay = 1s;

}  // namespace

NDIKind ndiKindOf(const Configuration& configuration) {
  return ndiKindFor(providesInternet(configuration.internetSharingConfiguration),
                    configuration.datapathConfiguration.serviceType);
}

// The base is initialised first, so it reads the ID and the name before the parameter is moved
// into configuration_. From then on only the member may be used, which is why the authenticator is
// made from configuration_ in the body.
Instance::Instance(NANDiscoveryEngine& engine, Configuration configuration)
    : NANDiscoveryInstance{engine, LogCategory::publish,
                           fmt::format("NANPublish [{}] {}", configuration.instanceID, configuration.serviceName),
                           configuration.instanceID},
      configuration_{std::move(configuration)},
      dataSessions_{*this, engine.datapaths()} {
  if (configuration_.hasAuthenticationType()) authenticator_ = std::make_unique<Authenticator>(*this, configuration_);
}

Instance::~Instance() = default;

// Completes the configuration before the driver sees it. Passphrases can become keys only here,
// since the derivation takes in the address of the discovery interface.
void Instance::prepare() {
  for (auto& security : configuration_.datapathConfiguration.securityConfiguration) {
    // The exchange takes the passphrase out of the configuration, so that only the derived key
    // stays in it. Entries that came with a ready key have no passphrase and are left as they are.
    const auto passphrase = std::exchange(security.passphrase, std::nullopt);
    if (!passphrase) continue;
    security.key =
        passphrase->pmk(security.cipherSuite, configuration_.serviceName, discoveryInterface_.macAddress.get());
  }
  if (authenticator_) {
    // The token travels among the custom attributes of the service information, so subscribers
    // receive it with the publish itself.
    configuration_.modifyServiceSpecificInfo([this](NANGenericServiceProtocol& info) {
      info.modifyCustomAttributes().publisherAuthenticationToken = authenticator_->authenticationToken();
    });
  }
  updateFurtherServiceDiscoveryFunction();
  startUnsolicitedWindow();
}

// The addresses are read anew each time the publish is programmed. reprogram() does not do this
// and sends the ones stored here.
void Instance::program() {
  configuration_.managementAddress = discoveryInterface_.macAddress.get();
  configuration_.responderAddress =
      discoveryInterface_.secondaryInterfaces().ensureNDI(ndiKindOf(configuration_)).macAddress.get();
  discoveryInterface_.driver().publish(configuration_);
}

void Instance::reprogram() { discoveryInterface_.driver().updatePublish(configuration_); }
void Instance::cancelAtDriver() { discoveryInterface_.driver().cancelPublish(instanceID()); }

/// A guest stays off its own Wi-Fi for as long as its datapath to our internet lasts.
void Instance::endDependents() {
  // Without internet sharing the datapaths are left running, and didEnd() merely forgets them.
  if (providesInternet(configuration_.internetSharingConfiguration)) dataSessions_.stopAll();
}

void Instance::didStart() { msgportClientProxy.call<&Delegate::publishStarted>(instanceID()); }

// Drops what could still act for the ended publish: first the timer, then the pairing keys. Once
// the authenticator is gone, pmk() rejects every request to a publish that uses pairing.
void Instance::didEnd(hopkit::WiFiAwareTerminationReason reason) {
  unsolicitedPublishTimer_ = {};
  authenticator_.reset();
  // The member is emptied before the client is called, so the client hears of the end once, even
  // if that call leads back here.
  std::exchange(msgportClientProxy, {}).call<&Delegate::publishTerminated>(reason);
  dataSessions_.forgetAll();
}

void Instance::updateFurtherServiceDiscoveryFunction() {
  const auto& info = configuration_.serviceSpecificInfo();
  const auto encoded = info.encodedAttributes(AttributeFilter::all);
  // Subscribers have to ask only if there is something to answer with, and handle() answers with
  // the standard attributes alone. So information of 99 encoded bytes is announced and 100 bytes
  // are asked for, unless the standard filter leaves nothing. A publish with pairing never uses
  // this mode.
  const bool isAskedFor = !configuration_.hasAuthenticationType() && encoded &&
                          encoded->size() > longestAnnouncedInfo && info.encodedAttributes(AttributeFilter::standard);
  configuration_.furtherServiceDiscoveryFunction =
      isAskedFor ? std::optional{FurtherServiceDiscoveryFunction::followUp} : std::nullopt;
}

/// This sends nothing. The publish type reaches the driver together with the change for which the window is opened.
void Instance::startUnsolicitedWindow(TimeInterval atLeast) {
  const auto& preferences = discoveryInterface_.components->preferences;
  // With the preference off, the type stays as it is and no timer runs.
  if (!preferences.unsolicitedPublishOnUpdate.get()) return;
  configuration_.type = PublishType::unsolicited;
  const TimeInterval length = std::chrono::seconds{preferences.unsolicitedPublishSeconds.get()};
  // A new timer takes the place of the running one, so a change made 3 s into a window of 4 s
  // keeps the publish unsolicited until 7 s. A preference of 0 s with a retry delay of 1 s gives 1
  // s.
  unsolicitedPublishTimer_ = {std::max(length, atLeast), nanMain(), [this] { endUnsolicitedWindow(); }};
}

void Instance::endUnsolicitedWindow() {
  if (!isActive()) return;
  const auto result = update(configuration_, [this] { configuration_.type = PublishType::solicited; });
  // The driver still has the unsolicited publish, so the window is opened again and its timer
  // makes the next attempt.
  if (result != PeerlinkError::success) startUnsolicitedWindow(leastRetryDelay);
}

void Instance::sendMessage(const ByteString& message, const hopkit::WiFiMACAddress& subscriberAddress,
                           std::uint8_t subscriberID, Reply<PeerlinkError> reply) {
  reply(sendClientMessage(message, subscriberAddress, subscriberID));
}

// Missing information clears all three fields that belong to the client. Custom attributes such as
// the public key are not touched.
void Instance::updateServiceSpecificInfo(const std::optional<hopkit::WiFiAwarePublishServiceSpecificInfo>& info,
                                         Reply<PeerlinkError> reply) {
  nanMain().assertCurrent();
  const auto given = info.value_or(hopkit::WiFiAwarePublishServiceSpecificInfo{});
  const auto result = update(configuration_, [&] {
    configuration_.modifyServiceSpecificInfo([&](NANGenericServiceProtocol& attributes) {
      attributes.instanceName = given.instanceName;
      attributes.textInfo = given.txtRecordData;
      attributes.blob = given.blob;
      // Checked on the merged attributes, because the custom ones take up room in the request too.
      // The exception leaves the lambda before the driver is asked, and the client gets its code
      // as the result.
      if (!fitsIntoOneRequest(attributes, discoveryInterface_, configuration_.hasAuthenticationType())) {
        throw WiFiError{PeerlinkError::invalidRequest};
      }
    });
    // Has to follow the edit, as the new length may lie on the other side of the limit.
    updateFurtherServiceDiscoveryFunction();
    startUnsolicitedWindow();
  });
  // Subscribers that have to ask replace the former information by the present. The others no longer want it.
  const bool isAskedFor = configuration_.furtherServiceDiscoveryFunction.has_value();
  if (result == PeerlinkError::success && !isAskedFor) {
    engine_.followUpTransmitter().forget(instanceID(), NANFollowUpTransmitter::Author::daemon);
  }
  reply(result);
}

// The service information itself does not change here. The empty modification below is made for
// its side effect, a new update indicator, and only while there are responders.
void Instance::updateDatapathServiceSpecificInfo(
    const std::optional<hopkit::WiFiAwarePublishDatapathServiceSpecificInfo>& info, Reply<PeerlinkError> reply) {
  nanMain().assertCurrent();
  reply(update(configuration_, [&] {
    configuration_.datapathConfiguration.serviceSpecificInfo =
        info ? attributesFromClient(*info) : NANGenericServiceProtocol{};
    // Peers learn the port from a datapath. The update indicator keeps a peer's further clients from joining a datapath
    // that has told the former one.
    if (!dataSessions_.responders().empty()) configuration_.modifyServiceSpecificInfo([](auto&) {});
    startUnsolicitedWindow();
  }));
}

void Instance::terminateDataSession(const Handle& handle, Reply<PeerlinkError> reply) {
  const auto responder = dataSessions_.find(handle);
  // Each path answers exactly once: here for an unknown handle or an inactive publish, otherwise
  // through the responder, which takes over the reply.
  if (!responder || !isActive()) return reply(PeerlinkError::invalidHandle);
  responder->terminate(std::move(reply));
}

void Instance::reportIssue(const hopkit::WiFiAwareDataSessionIssueReport& report, const Handle& handle) {
  const auto responder = dataSessions_.find(handle);
  if (!responder || !isActive()) return;
  logger.logError("{} got an issue report {}", *responder, report);
  discoveryInterface_.triggerLogsnare(
      fmt::format("{}: Glitch {}", responder->identifier(),
                  report.rtpSequenceNumber ? std::to_string(*report.rtpSequenceNumber) : ""));
}

void Instance::updateLinkStatus(hopkit::WiFiAwareDataSessionLinkStatus status, const Handle& handle) {
  if (const auto responder = dataSessions_.find(handle)) responder->setLinkStatus(status);
}

void Instance::generateStatisticsReport(const Handle& handle,
                                        Reply<hopkit::CodeAnd<hopkit::WiFiAwareDataSessionStatisticsReport>> reply) {
  if (const auto responder = dataSessions_.find(handle)) {
    return reply(responder->statisticsReport(responder->identifier().peerAddress));
  }
  logger.logError(
      "Unable to generate data session statistics for {} because the publish or datapath responder referenced doesn't "
      "exist",
      NANDatapath::identifierFromClient(handle));
  reply({PeerlinkError::invalidHandle, std::nullopt});
}

// Turns a follow-up into an answer, a message for the client or nothing.
void Instance::handle(const NANFollowUpReceivedEvent& followUp) {
  const auto message = readFollowUp(followUp);
  if (!message) return;
  const NANPeerServiceIdentifier subscriber{followUp.peerInstanceID, followUp.peerAddress};
  if (authenticator_) {
    authenticator_->handle(*message, subscriber);
    // Until the subscriber has a key, its follow-ups serve pairing only: it gets no information
    // and the client hears nothing from it.
    if (!authenticator_->pmk(subscriber)) return;
  }
  // The flag alone is not enough. If the information is short enough to be announced, a request
  // that also carries the text "hello" goes on to the next branch, and the client receives the
  // text.
  if (message->hasCustomFlag(NANCustomAttributes::Flag::furtherServiceDiscoveryRequest) &&
      configuration_.furtherServiceDiscoveryFunction == FurtherServiceDiscoveryFunction::followUp) {
    sendFollowUp(configuration_.serviceSpecificInfo(), AttributeFilter::standard, subscriber);
  } else if (message->blob && !message->blob->empty()) {
    msgportClientProxy.call<&Delegate::publishReceivedMessage>(*message->blob, followUp.peerInstanceID,
                                                               followUp.peerAddress.macAddressObject());
  }
}

// A publish with pairing takes the key agreed with this subscriber, and any other derives one from
// the public keys of both sides. The two ways do not stand in for each other. The keys in
// securityConfiguration play no part here.
std::optional<NANPMK> Instance::pmk(const WiFiAddress& initiator,
                                    const std::optional<NANServiceInfo>& serviceInfo) const {
  const auto reject = [&](std::string_view reason) {
    logger.logError("Rejecting datapath request from {} because {}", initiator, reason);
    return std::nullopt;
  };
  const auto info = serviceInfo ? serviceInfo->genericServiceProtocol() : std::nullopt;
  // The subscribe ID is demanded even without pairing. With pairing it is half of the lookup,
  // since one address may have several subscribes.
  if (!info || !info->customAttributes().datapathSubscribeID) {
    return reject("invalid service specific info was provided in the datapath request");
  }
  if (configuration_.hasAuthenticationType()) {
    const NANPeerServiceIdentifier subscriber{*info->customAttributes().datapathSubscribeID, initiator};
    if (auto key = authenticator_ ? authenticator_->pmk(subscriber) : std::nullopt) return key;
    return reject("no authenticated PMK was found for the subscribe but authentication is required");
  }
  const auto& publicKey = info->customAttributes().publicKey;
  if (!publicKey) return reject("no OWE public key was found in the service specific info");
  if (auto key = configuration_.oweKeys().pmk(*publicKey, OWEKeys::Role::publisher)) return key;
  return reject("of a failure to generate the PMK using the OWE keys");
}

}  // namespace peerlink::NANPublish
