#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"

#include "PeerFabric/Driver/DriverEvent.h"
#include "frameworks/hopkit/WiFiAwareConfiguration.h"
#include "peerlinkdCore/NANDatapath/NANDatapathInitiatorInstance.h"
#include "peerlinkdCore/NANDiscovery/NANDatapathRequest.h"
#include "peerlinkdCore/NANDiscovery/NANPublishInstance.h"
#include "peerlinkdCore/NANDiscovery/NANServiceRequests.h"
#include "peerlinkdCore/NANDiscovery/NANSubscribeInstance.h"
#include "peerlinkdCore/NANLink/NANDriverSettings.h"
#include "peerlinkdCore/NANService/ServiceTakeOver.h"

namespace peerlink {
namespace {

void deliver(const auto& service, const auto& event) {
  if (service) return service->handle(event);
  engineLogger.logError("Did not find a service to handle {}", DriverEvent{event});
}

/// The last quarter of the places is for users who hold less than a quarter, and for the daemon itself.
bool hasPlace(const auto& services, std::size_t running, std::size_t limit, std::optional<std::uint32_t> userID) {
  const auto quarter = limit / 4;
  const bool isModest = !userID || services.countOfUser(*userID) < quarter;
  return running < (isModest ? limit : limit - quarter);
}

NANServiceName admitService(std::string_view kind, std::string_view text, const auto& services, std::size_t limit,
                            std::optional<std::uint32_t> userID) {
  nanMain().assertCurrent();
  auto name = serviceNameFromClient(text);
  const auto running = services.size();
  if (!hasPlace(services, running, limit, userID)) {
    engineLogger.logError("Cannot create new {} {} because exceeded maximum active count {}", kind, name, running);
    throw WiFiError{PeerlinkError::insufficientResources};
  }
  engineLogger.log("New client requesting a {} with service name {}", kind, name);
  return name;
}

}  // namespace

NANDiscoveryEngine::NANDiscoveryEngine(NANLink& link) : discoveryInterface_{link} {}

// Creation and termination

/// Peers remember a service for some time after it has ended, and what they then send to it must not reach another
/// service. An ID is therefore kept for the service that had it, for as long as there are others. The ID of a subscribe
/// also names the key of its datapaths to a paired publisher, so it stays taken until those have ended.
std::optional<std::uint8_t> NANDiscoveryEngine::chooseInstanceID(std::string_view kind, const NANServiceName& name) {
  const auto choose = [&, service = std::pair{kind, name}]() -> std::optional<std::uint8_t> {
    for (int id = 1; id <= UINT8_MAX; ++id) {
      if (findService(id) || datapaths_.isNamedInRequest(id)) continue;
      if (instanceIDOwners_.try_emplace(id, service).first->second == service) return id;
    }
    return std::nullopt;
  };
  if (const auto id = choose()) return id;
  instanceIDOwners_.clear();  // All have been used, so the next round begins.
  return choose();
}

template <class Instance>
std::shared_ptr<Instance> NANDiscoveryEngine::create(Table<Instance>& table,
                                                     const ClientReference<typename Instance::Delegate>& client,
                                                     auto configuration) {
  const auto instanceID = chooseInstanceID(Instance::kind, configuration.serviceName);
  if (!instanceID) {
    engineLogger.logError("No more instance IDs were available for the new {}", Instance::kind);
    throw WiFiError{PeerlinkError::noInstanceIDsAvailable};
  }
  configuration.instanceID = *instanceID;
  auto service = std::make_shared<Instance>(*this, std::move(configuration));
  insertAndStart(
      table, *instanceID, service, client, [this] { tablesDidChange(); },
      [](Instance& unstarted) { unstarted.requestCancellation(); });
  return service;
}

std::shared_ptr<NANSubscribe::Instance> NANDiscoveryEngine::createSubscribe(
    const ClientReference<hopkit::WiFiAwareSubscriberMsgportDelegate>& client,
    const hopkit::WiFiAwareSubscribeConfiguration& request, std::optional<std::uint32_t> userID) {
  auto name = admitService(NANSubscribe::Instance::kind, request.serviceName, subscribes_,
                           discoveryInterface_.nanCapabilities.maximumSubscriberCount, userID);
  auto configuration = configurationFromClient(request, std::move(name), discoveryInterface_);
  configuration.userID = userID;
  return create(subscribes_, client, std::move(configuration));
}

std::shared_ptr<NANPublish::Instance> NANDiscoveryEngine::createPublish(
    const ClientReference<hopkit::WiFiAwarePublisherMsgportDelegate>& client,
    const hopkit::WiFiAwarePublishConfiguration& request, std::optional<std::uint32_t> userID,
    const std::shared_ptr<InternetSharingAutomaticRequesterPolicy>& policy) {
  auto name = admitService(NANPublish::Instance::kind, request.serviceName, publishes_,
                           discoveryInterface_.nanCapabilities.maximumPublisherCount, userID);
  auto configuration = configurationFromClient(request, std::move(name), discoveryInterface_, policy);
  configuration.userID = userID;
  discoveryInterface_.secondaryInterfaces().ensureNDI(NANPublish::ndiKindOf(configuration));
  return create(publishes_, client, std::move(configuration));
}

std::shared_ptr<NANDatapath::InitiatorInstance> NANDiscoveryEngine::createDatapath(
    const NANDatapathTable::Client& client, const hopkit::WiFiAwareDatapathConfiguration& request,
    std::optional<std::uint32_t> userID, const std::shared_ptr<InternetSharingAutomaticProviderPolicy>& policy) {
  nanMain().assertCurrent();
  const auto& result = request.discoveryResult;
  const auto name = serviceNameFromClient(result.serviceName);
  const auto route =
      fmt::format("{}[{}] to {}[{}]", name, result.subscribeID, result.publisherAddress, result.publishID);
  engineLogger.log("New client requesting a datapath for the service {}", route);
  const auto subscribe = subscribes_.find(result.subscribeID);
  if (!subscribe || !subscribe->isActive()) {
    engineLogger.logError("Unable to find a matching subscribe with instance ID {}", result.subscribeID);
    throw WiFiError{PeerlinkError::invalidHandle};
  }

  auto configuration = configurationFromClient(request, name, *subscribe, discoveryInterface_, policy);
  configuration.userID = userID;
  if (auto joined = datapaths_.join(client, configuration)) return joined;
  const auto running = datapaths_.activeDatapathCount();
  if (!hasPlace(datapaths_, running, discoveryInterface_.nanCapabilities.maximumDatapathSessionCount, userID)) {
    engineLogger.logError("Cannot create new datapath {} because already exceeded maximum active count {}", route,
                          running);
    throw WiFiError{PeerlinkError::insufficientResources};
  }
  auto initiator = datapaths_.createInitiator(client, std::move(configuration));
  initiator->tellSubscribe = weakly(std::weak_ptr{subscribe},
                                    [publisher = initiator->peerManagementAddress()](auto& found, bool isEstablished) {
                                      found.datapathWasTried(publisher, isEstablished);
                                    });
  return initiator;
}

void NANDiscoveryEngine::terminated(const NANDiscoveryInstance& service) {
  nanMain().assertCurrent();
  const auto instanceID = service.instanceID();
  if (!subscribes_.erase(instanceID, service) && !publishes_.erase(instanceID, service)) {
    return logMissingFromEngine(service.description());
  }
  followUpTransmitter_.forget(instanceID);
  tablesDidChange();
}

void NANDiscoveryEngine::reset(hopkit::WiFiAwareTerminationReason reason) {
  const auto services = allServices();
  subscribes_.clear();
  publishes_.clear();
  datapaths_.clear();
  instanceIDOwners_.clear();  // With the next start of NAN, this device has another address.
  preferredChannels_.clear();
  followUpTransmitter_.reset();
  stateMachine_.reset();
  supervisor_.updateDatapathMonitor();
  updateDataCluster();
  for (const auto& service : services) service->release(reason);
}

// Events

void NANDiscoveryEngine::handle(const NANDiscoveryResultEvent& result) {
  deliver(subscribes_.find(result.subscribeID), result);
}

void NANDiscoveryEngine::handle(const NANPublishRepliedEvent& replied) {
  deliver(publishes_.find(replied.publishID), replied);
}

void NANDiscoveryEngine::handle(const NANSubscribeTerminatedEvent& end) {
  deliver(subscribes_.find(end.subscribeID), end);
  followUpTransmitter_.forget(end.subscribeID);
}

void NANDiscoveryEngine::handle(const NANPublishTerminatedEvent& end) {
  deliver(publishes_.find(end.publishID), end);
  followUpTransmitter_.forget(end.publishID);
}

void NANDiscoveryEngine::handle(const NANFollowUpReceivedEvent& followUp) {
  if (const auto service = findService(followUp.localInstanceID)) service->handle(followUp);
}

void NANDiscoveryEngine::handle(const NANPreferredChannelsEvent& preferred) {
  preferredChannels_ = preferred.channels;
  for (const auto& datapath : datapaths_.snapshot()) datapath->preferredChannelsDidChange();
}

void NANDiscoveryEngine::handle(const NANOOBActionFrameReceivedEvent& received) {
  keepAlives_.handle(received);
  datapathStateDidChange();
}

void NANDiscoveryEngine::handle(const NANDataRequestReceivedEvent& request) {
  const NANPeerServiceIdentifier identifier{request.datapathID, request.initiatorDataAddress};
  const auto publish = publishes_.find(request.publishID);
  const auto responder = datapaths_.findResponder(identifier);
  if (responder && !(publish && publish->dataSessions().isRepetition(request))) responder->supersede();
  if (publish) {
    publish->dataSessions().handle(request);
  } else {
    datapaths_.forceTerminateDatapathNegotiation(identifier, request.initiatorManagementAddress,
                                                 fmt::format("no publish with {}", request.publishID));
  }
  servicesDidChange();
}

void NANDiscoveryEngine::watchdogResetCompleted() {
  datapaths_.terminateAbandonedDatapaths();
  keepAlives_.watchdogResetCompleted();
  for (const auto& service : allServices()) service->watchdogResetCompleted();
  servicesDidChange();
  stateMachine_.updateBeaconSchedule();  // The chip refused every change of the schedule during the reset.
  followUpTransmitter_.watchdogResetCompleted();
}

// Questions about the services

std::shared_ptr<NANDiscoveryInstance> NANDiscoveryEngine::findService(std::uint8_t instanceID) const {
  if (auto subscribe = subscribes_.find(instanceID)) return subscribe;
  return publishes_.find(instanceID);
}

std::vector<std::shared_ptr<NANServiceInstance>> NANDiscoveryEngine::allServices() const {
  std::vector<std::shared_ptr<NANServiceInstance>> services;
  std::ranges::copy(subscribes_.snapshot(), std::back_inserter(services));
  std::ranges::copy(publishes_.snapshot(), std::back_inserter(services));
  std::ranges::copy(datapaths_.snapshot(), std::back_inserter(services));
  return services;
}

bool NANDiscoveryEngine::hasActiveService(std::uint8_t instanceID) const {
  const auto service = findService(instanceID);
  return service && service->isActive();
}

NANPeerNeeds NANDiscoveryEngine::neededPeers() const {
  NANPeerNeeds needs;
  followUpTransmitter_.addNeededPeers(needs);
  for (const auto& subscribe : subscribes_.snapshot()) subscribe->publishers().addNeededPeers(needs);
  for (const auto& datapath : datapaths_.snapshot()) needs[datapath->peerManagementAddress()] = NANPeerNeed::datapath;
  return needs;
}

NANCensus NANDiscoveryEngine::census() const {
  return {.subscribes = subscribes_.size(),
          .publishes = publishes_.size(),
          .datapaths = datapaths_.activeDatapathCount(),
          .instanceIDs = subscribes_.size() + publishes_.size() + datapaths_.instanceIDCount(),
          .followUps = followUpTransmitter_.size(),
          .timers = std::size_t{stateMachine_.hasTimer()} + std::size_t{supervisor_.hasTimer()} +
                    std::size_t{followUpTransmitter_.hasTimer()}};
}

// The radio policy that follows from the services

bool NANDiscoveryEngine::anyFastDiscoveryRequested() const {
  constexpr auto wantsIt = &NANDiscoveryInstance::wantsFastDiscovery;
  return subscribes_.count(wantsIt) + publishes_.count(wantsIt) > 0;
}

void NANDiscoveryEngine::disableFastDiscovery() {
  for (const auto& subscribe : subscribes_.snapshot()) subscribe->disableFastDiscovery();
  for (const auto& publish : publishes_.snapshot()) publish->disableFastDiscovery();
}

// Follow-ups wait while a datapath with their peer negotiates, so each change of a datapath may let some go.
void NANDiscoveryEngine::datapathCountDidChange() {
  tablesDidChange();
  followUpTransmitter_.transmitQueuedFollowUps();
}

void NANDiscoveryEngine::datapathStateDidChange() {
  keepAlives_.sendFirstKeepAlives();
  followUpTransmitter_.transmitQueuedFollowUps();
  servicesDidChange();
}

void NANDiscoveryEngine::tablesDidChange() {
  discoveryInterface_.setState(serviceCount() > 0 ? NANState::enabled : NANState::disabled);
  servicesDidChange();
}

void NANDiscoveryEngine::servicesDidChange() {
  constexpr auto needsIt = &NANServiceInstance::needsDataLink;
  discoveryInterface_.secondaryInterfaces().setWantsDataLink(publishes_.count(needsIt) + datapaths_.count(needsIt) > 0);
  stateMachine_.update();
  supervisor_.updateDatapathMonitor();
  updateDataCluster();
}

/// The NAN data cluster (NDC) meets for one slot of 16 TU in each discovery period. The slot lies later, and on the
/// second map if there is one, when this radio or the peer of a low-latency datapath can be on only one band at a time.
void NANDiscoveryEngine::updateDataCluster() {
  auto cluster = NANAttribute::DataCluster::defaultValue();
  if (publishes_.size() + datapaths_.activeDatapathCount() > 0) {
    const bool isConstrained = datapaths_.count([this](const NANDatapathInstance& datapath) {
      const auto* peer = discoveryInterface_.peers().find(datapath.peerManagementAddress());
      return datapath.serviceType() == NANDatapath::ServiceType::lowLatency &&
             !(peer != nullptr && peer->supportsSimultaneousDualBand);
    }) > 0;
    const bool isDualBand = discoveryInterface_.supportsSimultaneousDualBand();
    const auto control =
        NANBitmap::Time::Control::of(NANIntervalDuration::sixteen, NANTimeUnit::SchedulePeriod::period512);
    const ByteString secondSlot{0x02}, tenthSlot{0x00, 0x02};
    cluster.scheduleEntries = {{isDualBand && isConstrained ? NANMapID::map1 : NANMapID::map0,
                                {control, isDualBand && !isConstrained ? secondSlot : tenthSlot}}};
  }
  discoveryInterface_.settings().dataCluster.set(std::move(cluster));
}

}  // namespace peerlink
