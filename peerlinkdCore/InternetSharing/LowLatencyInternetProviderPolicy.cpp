/*
 * Publishes an internet service while at least one requester needs it, and ends the parent
 * datapaths of requesters that cannot be served. addRequester and removedRequester keep
 * requesters_ up to date and start or stop the publish to match. PublishClient carries the events
 * of the publish back to the policy, where the end of an internet datapath decides whether the
 * parent may go on without it. publisher_ is set only while a publish is in use, and an empty one
 * means that the next requester in need starts a new one.
 */
#include "peerlinkdCore/InternetSharing/LowLatencyInternetProviderPolicy.h"

#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/Infrastructure/InfrastructureWiFiInterface.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANDiscovery/NANPublishInstance.h"
#include "peerlinkdCore/NANLink/NANPeerTable.h"

namespace peerlink {

/// Passes the calls of one publish on to the policy, with each data session named by its requester.
struct LowLatencyInternetProviderPolicy::PublishClient final : hopkit::WiFiAwarePublisherMsgportDelegate,
                                                               NANPublish::InternetProviderClient {
  using Handle = hopkit::WiFiAwarePublisherDataSessionHandle;
  using Reason = hopkit::WiFiAwareTerminationReason;
  using DatapathInfo = hopkit::WiFiAwarePublishDatapathServiceSpecificInfo;

  explicit PublishClient(LowLatencyInternetProviderPolicy& policy) : policy{policy} {}

  const InternetSharingAutomaticProviderPolicy& providerPolicy() const override { return policy; }
  void publishTerminated(Reason reason) override { policy.publishTerminated(reason); }

  void publishDataConfirmed(const Handle& handle, std::uint32_t, const std::optional<DatapathInfo>&) override {
    if (const auto requester = requesterAddress(handle)) policy.internetDatapathConfirmed(*requester);
  }
  void publishDataTerminated(const Handle& handle, Reason reason) override {
    if (const auto requester = requesterAddress(handle)) policy.internetDatapathTerminated(*requester, reason);
  }

  // Gives nothing if the publish has gone or does not know the session, and the event is then
  // dropped after the log entry.
  std::optional<WiFiAddress> requesterAddress(const Handle& handle) const {
    const auto publish = instance.lock();
    if (const auto responder = publish ? publish->dataSessions().find(handle) : nullptr) {
      return responder->peerManagementAddress();
    }
    sharingLogger.logError("Unknown requester address for {}", NANDatapath::identifierFromClient(handle));
    return std::nullopt;
  }

  /// A responder is still among these while it reports its end.
  std::vector<std::shared_ptr<NANDatapath::ResponderInstance>> responders() const {
    if (const auto publish = instance.lock()) return publish->dataSessions().responders();
    return {};
  }

  // Not owned, so the policy must outlive the calls that come through this client.
  LowLatencyInternetProviderPolicy& policy;
  // Weak, so that holding the client in publisher_ does not keep a finished publish alive. It is
  // empty until createPublish has returned.
  std::weak_ptr<NANPublish::Instance> instance;
};

// The requesters

bool LowLatencyInternetProviderPolicy::addRequester(const WiFiAddress& requester, const std::optional<NANPMK>& pmk,
                                                    const NANPeerServiceIdentifier& parentDatapath) {
  const auto& link = engine_.discoveryInterface();
  // Internet is required only if this machine's radio can serve two bands at once and the
  // preference is not off. The caller gets this answer back.
  const bool requiresInternet =
      link.supportsSimultaneousDualBand() &&
      link.components->preferences.internetSharingOptions.get() != PreferenceDefaults::InternetSharingOptions::off;
  // The first parent creates the entry, and further parents of the same requester are added to it.
  // The requirement set below is the latest one and replaces that of earlier parents.
  auto& entry = requesters_[requester];
  entry.addParent(parentDatapath, pmk);
  entry.requesterRequiresInternet = requiresInternet;
  // The entry must be complete by now: if the publish fails, startProviding reports to the
  // requesters that require internet, and the new one has to be among them.
  if (requiresInternet && !publisher_) startProviding();
  // Matters when the requirement has just changed to false, for instance because the preference
  // was switched off between two parents of the same requester.
  stopProvidingIfUnneeded();
  sharingLogger.log("Added requester {} {} require internet", requester, requiresInternet ? "does" : "does not");
  return requiresInternet;
}

void LowLatencyInternetProviderPolicy::removedRequester(const WiFiAddress& requester,
                                                        const NANPeerServiceIdentifier& parentDatapath) {
  const auto found = requesters_.find(requester);
  // The entry stays, and sharing with it, until removeParent says that it is no longer needed.
  // Unknown requesters are ignored.
  if (found == requesters_.end() || !found->second.removeParent(parentDatapath)) return;
  sharingLogger.log("Removed requester {}", requester);
  // Erased first, as the next call looks at the requesters that remain.
  requesters_.erase(found);
  stopProvidingIfUnneeded();
}

// An unknown requester and one without a key give the same empty result.
std::optional<NANPMK> LowLatencyInternetProviderPolicy::pmkForRequester(const WiFiAddress& requester) const {
  const auto found = requesters_.find(requester);
  return found != requesters_.end() ? found->second.pmk() : std::nullopt;
}

std::size_t LowLatencyInternetProviderPolicy::satisfiedRequesterCount() const {
  return std::ranges::count_if(requesters_, [this](const auto& entry) { return isSatisfied(entry.first); });
}

// Being listed is not enough: the requester must have an established internet datapath on the
// current publish. Without a publish nobody is satisfied.
bool LowLatencyInternetProviderPolicy::isSatisfied(const WiFiAddress& requester) const {
  return publisher_ && std::ranges::any_of(publisher_->responders(), [&](const auto& responder) {
           return responder->isEstablished() && responder->peerManagementAddress() == requester;
         });
}

bool LowLatencyInternetProviderPolicy::isInternetRequired() const {
  return std::ranges::any_of(requesters_, [](const auto& entry) { return entry.second.requesterRequiresInternet; });
}

RequesterRadio LowLatencyInternetProviderPolicy::radioOf(const WiFiAddress& requester) const {
  const auto& link = engine_.discoveryInterface();
  // A peer that is not in the table counts as one without simultaneous dual band.
  const auto* peer = link.peers().find(requester);
  return {infraChannelOfPeer(link, requester), peer != nullptr && peer->supportsSimultaneousDualBand};
}

InternetSharingPolicyChannelState LowLatencyInternetProviderPolicy::policyFor(const WiFiAddress& requester) const {
  const auto radio = radioOf(requester);
  sharingLogger.log("Policy for requester {}, channel {}, preferredChannels {}, supports SDB {}", requester,
                    radio.infraChannel.channel(), textOf(engine_.preferredChannels()),
                    radio.supportsSimultaneousDualBand);
  return channelStateOfRequester(radio, engine_.preferredChannels());
}

void LowLatencyInternetProviderPolicy::reportUnsatisfiable(std::string_view reason) {
  // Works on a copy, because a report can end a parent, and removedRequester would then erase from
  // requesters_ in the middle of the loop.
  const auto requesters = requesters_;
  for (const auto& [address, requester] : requesters) {
    if (requester.requesterRequiresInternet) requester.reportUnsatisfiable(engine_, reason);
  }
}

// The publish

void LowLatencyInternetProviderPolicy::startProviding() {
  sharingLogger.log("Starting internet sharing provider based on policy update");
  // The client has to exist before the publish that calls it, so its instance is filled in
  // afterwards.
  const auto client = std::make_shared<PublishClient>(*this);
  try {
    client->instance = engine_.createPublish(
        client,
        {.serviceName = internetServiceName,
         .internetSharingConfiguration = hopkit::WiFiAwareInternetSharingConfiguration::provideInternetToInitiators(
             infraInterface_.interfaceName)});
    // Reached only if the publish was created. After a failure publisher_ stays empty, and the
    // next requester that needs internet causes another attempt.
    publisher_ = client;
  } catch (const WiFiError&) {
    reportUnsatisfiable("failed to start internet sharing provider");
  }
}

/// The datapaths of a publish would outlive it, so they are stopped first. The end of the last one stops the publish.
void LowLatencyInternetProviderPolicy::stopProvidingIfUnneeded() {
  if (!publisher_ || isInternetRequired()) return;
  sharingLogger.log("Stopping internet sharing provider based on policy update");
  const auto responders = publisher_->responders();
  // Without a datapath there is no last end to wait for, so the publish is stopped here. Otherwise
  // internetDatapathTerminated stops it.
  if (responders.empty()) stopPublishing();
  for (const auto& responder : responders) responder->stop();
}

void LowLatencyInternetProviderPolicy::stopPublishing() {
  // publisher_ is emptied before the stop, so whatever the stop calls back finds no publish in
  // use. It must be set when this is called.
  if (const auto publish = std::exchange(publisher_, nullptr)->instance.lock()) publish->stop();
}

void LowLatencyInternetProviderPolicy::publishTerminated(hopkit::WiFiAwareTerminationReason reason) {
  publisher_.reset();
  // When the daemon itself is ending, no parent is reported as unsatisfiable.
  if (reason == hopkit::WiFiAwareTerminationReason::daemonTerminated) return;
  reportUnsatisfiable(fmt::format("publish terminated because {}", reason));
}

void LowLatencyInternetProviderPolicy::internetDatapathConfirmed(const WiFiAddress& requester) {
  const auto found = requesters_.find(requester);
  // Remembers the network at the time of confirmation, which internetDatapathTerminated later
  // compares with the current one to recognize a roam.
  if (found != requesters_.end()) found->second.network = infraInterface_.currentNetwork();
}

void LowLatencyInternetProviderPolicy::internetDatapathTerminated(const WiFiAddress& requester,
                                                                  hopkit::WiFiAwareTerminationReason reason) {
  const auto found = requesters_.find(requester);
  const auto radio = radioOf(requester);
  // The bridge ends whenever this machine roams, and the requester then asks for internet from the new access point.
  const auto former = found != requesters_.end() ? std::exchange(found->second.network, {}) : std::nullopt;
  const auto current = infraInterface_.currentNetwork();
  // Both networks must be known. If Bob was on one access point at the confirmation and is now on
  // another, the parent stays; if he has lost his network altogether, this is no roam.
  const bool hasRoamed = former && current && former->bssid != current->bssid;
  if (hasRoamed || parentCanRunWithoutSharing(radio, engine_.preferredChannels())) {
    sharingLogger.log(
        "Requester {} on channel {} terminated IR datapath, preferred channels {}, skipping termination of parent "
        "datapath",
        requester, radio.infraChannel.channel(), textOf(engine_.preferredChannels()));
  } else if (found != requesters_.end()) {
    // Reports through a copy, since ending the parent can erase the entry that found points to.
    Requester{found->second}.reportUnsatisfiable(engine_,
                                                 fmt::format("datapath responder terminated because {}", reason));
  }
  // The responder that is reporting its end is still counted, so a size of one means that it was
  // the last.
  if (publisher_ && !isInternetRequired() && publisher_->responders().size() == 1) stopPublishing();
}

}  // namespace peerlink
