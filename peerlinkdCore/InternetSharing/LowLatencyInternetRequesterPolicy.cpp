#include "peerlinkdCore/InternetSharing/LowLatencyInternetRequesterPolicy.h"

#include <ranges>

#include "frameworks/hopkit/WiFiAwareConfiguration.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/Infrastructure/InfrastructureWiFiInterface.h"
#include "peerlinkdCore/InternetSharing/ChannelRules.h"
#include "peerlinkdCore/NANDatapath/NANDatapathInitiatorInstance.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANDiscovery/NANSubscribeInstance.h"
#include "platform/queue/Random.h"

namespace peerlink {
namespace {

/// The policy waits this long before it replaces a subscribe that the driver has ended.
constexpr TimeInterval resubscribeDelay = 5s;

/// A datapath that ends sooner than this has most likely brought no internet. The provider has given it up, or has
/// assigned no address for 15 s.
constexpr TimeInterval shortLifetime = 20s;
constexpr TimeInterval shortestPause = 5s, longestPause = 10min;
/// A machine without a network of its own loses nothing when it asks in vain.
constexpr TimeInterval longestPauseWithoutNetwork = 30s;
/// Each pause is longer by a random time. Two machines that ask each other would otherwise fail together for ever,
/// because a device cannot provide and request at once.
constexpr int mostExtraMilliseconds = 2000;

/// When there is a choice of providers, the others have this long to answer after the first.
constexpr TimeInterval choiceTime = 500ms;

}  // namespace

struct LowLatencyInternetRequesterPolicy::SubscribeClient final : hopkit::WiFiAwareSubscriberMsgportDelegate {
  explicit SubscribeClient(LowLatencyInternetRequesterPolicy& policy) : policy{policy} {}

  void subscribeReceivedDiscoveryResult(const hopkit::WiFiAwareDiscoveryResult& result) override {
    const auto publisher = WiFiAddress::fromMacAddress(result.publisherAddress);
    found.insert_or_assign({result.publishID, publisher}, result);
    if (!policy.providers_.contains(publisher)) return;  // It may become a provider while the subscribe runs.
    policy.reevaluateAfter(policy.providers_.size() > 1 ? choiceTime : 0s);
  }
  void subscribeLostDiscoveryResult(std::uint8_t publishID, const hopkit::WiFiMACAddress& publisher) override {
    found.erase({publishID, WiFiAddress::fromMacAddress(publisher)});
  }
  void subscribeTerminated(hopkit::WiFiAwareTerminationReason) override { policy.subscribeTerminated(); }

  LowLatencyInternetRequesterPolicy& policy;
  std::weak_ptr<NANSubscribe::Instance> instance;
  std::map<NANPeerServiceIdentifier, hopkit::WiFiAwareDiscoveryResult> found;
};

struct LowLatencyInternetRequesterPolicy::DatapathClient final : hopkit::WiFiAwareDatapathMsgportDelegate {
  DatapathClient(LowLatencyInternetRequesterPolicy& policy, const WiFiAddress& provider)
      : policy{policy}, provider{provider} {}

  void datapathConfirmed(const hopkit::WiFiMACAddress&,
                         const std::optional<hopkit::WiFiAwarePublishDatapathServiceSpecificInfo>&) override {
    policy.stopSubscribing();
  }
  void datapathTerminated(hopkit::WiFiAwareTerminationReason) override {
    policy.datapathTerminated(provider, now() - openedAt);
  }

  LowLatencyInternetRequesterPolicy& policy;
  const WiFiAddress provider;
  std::weak_ptr<NANDatapath::InitiatorInstance> instance;
  const TimePoint openedAt = now();
};

// The decision

void LowLatencyInternetRequesterPolicy::addProvider(const WiFiAddress& provider, const std::optional<NANPMK>& pmk,
                                                    const NANPeerServiceIdentifier& parentDatapath) {
  sharingLogger.log("Added provider {}", provider);
  providers_[provider].addParent(parentDatapath, pmk);
  reevaluatePolicy();
}

void LowLatencyInternetRequesterPolicy::removedProvider(const WiFiAddress& provider,
                                                        const NANPeerServiceIdentifier& parentDatapath) {
  const auto found = providers_.find(provider);
  if (found == providers_.end() || !found->second.removeParent(parentDatapath)) return;
  sharingLogger.log("Removed {}", provider);
  providers_.erase(found);
  // The engine may be in the middle of ending all its services, and must not be given a new subscribe in this task.
  providers_.empty() ? reevaluatePolicy() : reevaluateAfter(0s);
}

void LowLatencyInternetRequesterPolicy::reevaluatePolicy() {
  nanMain().assertCurrent();
  reevaluationTimer_ = {};
  if (providers_.empty()) {
    infraInterface_.removeNetworkMonitor(std::exchange(networkMonitoringToken_, std::nullopt));
    return stopRequesting();
  }
  if (!networkMonitoringToken_) {
    networkMonitoringToken_ = infraInterface_.addNetworkMonitor([self = weak_from_this()](const auto&) {
      nanMain().async(weakly(self, &LowLatencyInternetRequesterPolicy::reevaluatePolicy));
    });
  }
  if (datapath_) return;
  const auto nextAttempt =
      std::ranges::min(providers_ | std::views::values | std::views::transform(&Provider::nextAttempt));
  if (!subscriber_ && now() < nextAttempt) return reevaluateAfter(nextAttempt - now());
  const auto reason = reasonToRequest();
  if (!reason) return stopRequesting();  // The user may have joined a network since the subscribe was started.
  subscriber_ ? openDatapath(*reason) : startRequesting();
}

void LowLatencyInternetRequesterPolicy::reevaluateAfter(TimeInterval delay) {
  reevaluationTimer_ = {delay, nanMain(), [this] { reevaluatePolicy(); }};
}

std::optional<InternetSharingPolicyChannelState> LowLatencyInternetRequesterPolicy::reasonToRequest() const {
  using enum PreferenceDefaults::InternetSharingOptions;
  const auto& link = engine_.discoveryInterface();
  const auto option = link.components->preferences.internetSharingOptions.get();
  if (option == off) return std::nullopt;
  if (option == debug) return InternetSharingPolicyChannelState::differentChannel;

  const auto network = infraInterface_.currentNetwork();
  const RequesterRadio own{network ? network->channelInfo : ChannelInformation::none,
                           infraInterface_.driver().capabilities().supportsSimultaneousDualBand()};
  const auto preferredChannelCount = engine_.preferredChannels().size();
  for (const auto& [address, provider] : providers_) {
    const auto providerChannel = infraChannelOfPeer(link, address);
    sharingLogger.log("Evaluating policy for requester infra channel {} with provider infra channel {} [PCL count: {}]",
                      own.infraChannel.channel(), providerChannel.channel(), preferredChannelCount);
    if (const auto reason = reasonToRequestInternet(own, providerChannel, preferredChannelCount)) return reason;
  }
  return std::nullopt;
}

void LowLatencyInternetRequesterPolicy::reportUnsatisfiable(std::string_view reason) {
  const auto providers = providers_;
  for (const auto& [address, provider] : providers) provider.reportUnsatisfiable(engine_, reason);
}

// The request

void LowLatencyInternetRequesterPolicy::startRequesting() {
  sharingLogger.log("Starting internet sharing requester based on policy update");
  const auto client = std::make_shared<SubscribeClient>(*this);
  try {
    client->instance = engine_.createSubscribe(client, {.serviceName = internetServiceName});
    subscriber_ = client;
  } catch (const WiFiError&) {
    reportUnsatisfiable("failed to start internet service");
  }
}

void LowLatencyInternetRequesterPolicy::stopRequesting() {
  if (!subscriber_ && !datapath_) return;
  sharingLogger.log("Stopping internet sharing requester based on policy update");
  const auto datapath = datapath_ ? std::exchange(datapath_, nullptr)->instance.lock() : nullptr;
  stopSubscribing();
  if (datapath) datapath->stop();
}

void LowLatencyInternetRequesterPolicy::stopSubscribing() {
  const auto subscribe = subscriber_ ? std::exchange(subscriber_, nullptr)->instance.lock() : nullptr;
  if (subscribe) subscribe->stop();
}

void LowLatencyInternetRequesterPolicy::subscribeTerminated() {
  subscriber_.reset();
  if (!datapath_) reevaluateAfter(resubscribeDelay);
}

/// When sharing ends the machine rejoins its own network, and that change makes this policy ask again. Without a pause,
/// a provider that accepts each datapath and then fails would take the machine off its network many times a second.
void LowLatencyInternetRequesterPolicy::datapathTerminated(const WiFiAddress& provider, TimeInterval lifetime) {
  if (const auto entry = providers_.find(provider); entry != providers_.end()) {
    auto& asked = entry->second;
    if (subscriber_) ++asked.keyNumber;  // The datapath was never confirmed.
    if (lifetime >= shortLifetime) asked.pause = {};
    const auto extra = 1ms * (platform::randomInFullRange<std::uint16_t>() % mostExtraMilliseconds);
    asked.nextAttempt = now() + asked.pause + extra;
    const auto longest = infraInterface_.homeNetwork() ? longestPause : longestPauseWithoutNetwork;
    asked.pause = std::clamp(asked.pause + asked.pause, shortestPause, longest);
  }
  datapath_.reset();
  stopSubscribing();
  reevaluateAfter(0s);
}

/// Asks the provider that has been left alone for longest, so that one that cannot share is no obstacle to the others.
void LowLatencyInternetRequesterPolicy::openDatapath(InternetSharingPolicyChannelState reason) {
  Provider* provider = nullptr;
  hopkit::WiFiAwareDatapathConfiguration request{
      .internetSharingConfiguration = hopkit::WiFiAwareInternetSharingConfiguration::requestInternetFromResponder()};
  for (const auto& [publish, result] : subscriber_->found) {
    const auto known = providers_.find(publish.peerAddress);
    if (known == providers_.end() || (provider && provider->nextAttempt <= known->second.nextAttempt)) continue;
    provider = &known->second;
    request.discoveryResult = result;
  }
  if (!provider) return;
  if (now() < provider->nextAttempt) return reevaluateAfter(provider->nextAttempt - now());
  provider->nextAttempt = now();
  if (const auto pmk = provider->pmk(provider->keyNumber)) request.pmk.emplace(pmk->data.bytes());
  const auto client =
      std::make_shared<DatapathClient>(*this, WiFiAddress::fromMacAddress(request.discoveryResult.publisherAddress));
  try {
    const auto initiator = engine_.createDatapath(client, request);
    initiator->internetSharingPolicyReason = reason;
    client->instance = initiator;
    datapath_ = client;
  } catch (const WiFiError&) {
    reportUnsatisfiable("failed to start internet sharing datapath");
  }
}

bool LowLatencyInternetRequesterPolicy::isInternetDatapathEstablished() const {
  const auto datapath = datapath_ ? datapath_->instance.lock() : nullptr;
  return datapath && datapath->isEstablished();
}

}  // namespace peerlink
