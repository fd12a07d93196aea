#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"

#include "peerlinkdCore/NANDiscovery/NANDiscoveryInstance.h"

namespace peerlink {
namespace {

constexpr auto logger = loggerFor(LogCategory::discoveryEngine);

template <class Event>
concept NamesDatapath = requires(Event event) {
  event.datapathID, event.initiatorDataAddress;
};

NANPeerServiceIdentifier datapathOf(const NamesDatapath auto& event) {
  return {event.datapathID, event.initiatorDataAddress};
}

void send(const std::shared_ptr<NANServiceInstance>& service, const DriverEvent& event) {
  if (service) return service->handle(event);
  logger.logError("Did not find a service to handle {}", event);
}

void logUnhandled(const DriverEvent& event) {
  logger.logError("NANDiscoveryEngine unable to handle event: {}", event.name());
}

void logUnfiled(const NANServiceInstance& service) {
  logger.logError("Unable to find {} in the engine NANDiscoveryEngine when it was terminated", service);
}

}  // namespace

NANDiscoveryEngine::NANDiscoveryEngine(NANInterface& interface)
    : discoveryInterface_{interface}, stateMachine_{interface}, followUpTransmitter_{interface} {}

std::shared_ptr<NANDiscoveryInstance> NANDiscoveryEngine::findService(std::uint8_t instanceID) const {
  auto subscribe = subscribes_.find(instanceID);
  return subscribe ? subscribe : publishes_.find(instanceID);
}

std::shared_ptr<NANDatapathInstance> NANDiscoveryEngine::findDatapath(
    const NANPeerServiceIdentifier& identifier) const {
  auto initiator = datapathInitiators_.find(identifier);
  return initiator ? initiator : datapathResponders_.find(identifier);
}

NANDiscoveryEngine::Services NANDiscoveryEngine::allServices() const {
  Services services;
  for (const auto* table : {&subscribes_, &publishes_})
    std::ranges::copy(table->snapshot(), std::back_inserter(services));
  for (const auto* table : {&datapathInitiators_, &datapathResponders_}) {
    std::ranges::copy(table->snapshot(), std::back_inserter(services));
  }
  return services;
}

bool NANDiscoveryEngine::hasActiveService(std::uint8_t instanceID) const {
  const auto service = findService(instanceID);
  return service && service->isActive();
}

bool NANDiscoveryEngine::hasDatapath(const WiFiAddress& peerManagementAddress) const {
  return countDatapaths([&](const NANDatapathInstance& datapath) {
           return datapath.isNegotiating() && datapath.peerManagementAddress() == peerManagementAddress;
         }) > 0;
}

bool NANDiscoveryEngine::anyFastDiscoveryRequested() const {
  constexpr auto wantsIt = &NANDiscoveryInstance::wantsFastDiscovery;
  return subscribes_.count(wantsIt) + publishes_.count(wantsIt) > 0;
}

void NANDiscoveryEngine::disableFastDiscovery() {
  for (const auto* table : {&subscribes_, &publishes_}) {
    for (const auto& service : table->snapshot()) service->disableFastDiscovery();
  }
}

NANCensus NANDiscoveryEngine::census() const {
  return {.subscribes = subscribes_.size(),
          .publishes = publishes_.size(),
          .datapaths = activeDatapathCount(),
          .instanceIDs = serviceInstanceIDPool_.usedIDs().size(),
          .followUps = followUpTransmitter_.size(),
          .timers = std::size_t{stateMachine_.hasTimer()} + std::size_t{followUpTransmitter_.hasTimer()}};
}

bool NANDiscoveryEngine::fileDatapath(DatapathSide side, std::shared_ptr<NANDatapathInstance> datapath,
                                      std::vector<std::shared_ptr<MsgportSession>> sessions) {
  nanMain().assertCurrent();
  auto& table = side == DatapathSide::initiator ? datapathInitiators_ : datapathResponders_;
  const auto identifier = datapath->identifier();
  if (!table.insert(identifier, std::move(datapath), std::move(sessions))) return false;
  tablesDidChange();
  return true;
}

void NANDiscoveryEngine::terminated(const NANDiscoveryInstance& service) {
  nanMain().assertCurrent();
  const auto instanceID = service.instanceID();
  if (!subscribes_.erase(instanceID, service) && !publishes_.erase(instanceID, service)) return logUnfiled(service);
  serviceInstanceIDPool_.release(instanceID);
  followUpTransmitter_.forget(instanceID);
  tablesDidChange();
}

void NANDiscoveryEngine::terminated(const NANDatapathInstance& datapath) {
  nanMain().assertCurrent();
  const auto identifier = datapath.identifier();
  if (!datapathInitiators_.erase(identifier, datapath) && !datapathResponders_.erase(identifier, datapath)) {
    return logUnfiled(datapath);
  }
  tablesDidChange();
  followUpTransmitter_.transmitQueuedFollowUps();
}

void NANDiscoveryEngine::reset(hopkit::WiFiAwareTerminationReason reason) {
  const auto services = allServices();
  subscribes_.clear();
  publishes_.clear();
  datapathInitiators_.clear();
  datapathResponders_.clear();
  serviceInstanceIDPool_.releaseAll();
  preferredChannels_.clear();
  followUpTransmitter_.reset();
  stateMachine_.reset();
  updateDataCluster();
  for (const auto& service : services) service->release(reason);
}

void NANDiscoveryEngine::unsatisfiablePolicy(const NANPeerServiceIdentifier& datapath, std::string_view reason) {
  nanMain().assertCurrent();
  for (const auto* table : {&datapathInitiators_, &datapathResponders_}) {
    if (const auto found = table->find(datapath)) found->unsatisfiablePolicy(reason);
  }
}

void NANDiscoveryEngine::tablesDidChange() {
  discoveryInterface_.setState(serviceCount() > 0 ? NANState::enabled : NANState::disabled);
  servicesDidChange();
}

void NANDiscoveryEngine::servicesDidChange() {
  constexpr auto needsIt = &NANServiceInstance::needsDataLink;
  discoveryInterface_.setWantsDataLink(publishes_.count(needsIt) + countDatapaths(needsIt) > 0);
  stateMachine_.update();
  updateDataCluster();
}

/// One slot in each discovery period. It lies later, and on the second map if there is one, when the radio or the peer
/// of a low-latency datapath can be on only one band at a time.
void NANDiscoveryEngine::updateDataCluster() {
  auto cluster = NANAttribute::DataCluster::defaultValue();
  if (publishes_.size() + activeDatapathCount() > 0) {
    const bool isConstrained = countDatapaths([this](const NANDatapathInstance& datapath) {
                                 const auto* peer = discoveryInterface_.peers().find(datapath.peerManagementAddress());
                                 return datapath.serviceType() == NANDatapath::ServiceType::lowLatency &&
                                        !(peer != nullptr && peer->supportsSimultaneousDualBand);
                               }) > 0;
    const bool isDualBand = discoveryInterface_.hasDriverCapabilityFlag08();
    const auto control =
        NANBitmap::Time::Control::of(NANIntervalDuration::sixteen, NANTimeUnit::SchedulePeriod::period512);
    const auto slots = isDualBand && !isConstrained ? ByteString{0x02} : ByteString{0x00, 0x02};
    cluster.scheduleEntries = {{isDualBand && isConstrained ? NANMapID::map1 : NANMapID::map0, {control, slots}}};
  }
  discoveryInterface_.dataCluster.set(std::move(cluster));
}

void NANDiscoveryEngine::handleEvent(const DriverEvent& event) {
  nanMain().assertCurrent();
  if (const auto* nan = event.as<NANEvent>()) return route(*nan, event);
  if (event == WatchdogResetStatus::complete) return watchdogResetCompleted(event);
  logUnhandled(event);
}

void NANDiscoveryEngine::route(const NANEvent& nan, const DriverEvent& event) {
  const auto ended = [&](const DiscoveryTable& table, std::uint8_t instanceID) {
    send(table.find(instanceID), event);
    followUpTransmitter_.forget(instanceID);
  };
  std::visit(Overloaded{
                 [&](const NANDiscoveryResultEvent& result) { send(subscribes_.find(result.subscribeID), event); },
                 [&](const NANPublishRepliedEvent& replied) { send(publishes_.find(replied.publishID), event); },
                 [&](const NANSubscribeTerminatedEvent& end) { ended(subscribes_, end.subscribeID); },
                 [&](const NANPublishTerminatedEvent& end) { ended(publishes_, end.publishID); },
                 [&](const NANFollowUpReceivedEvent& followUp) {
                   if (const auto service = findService(followUp.localInstanceID)) service->handle(event);
                 },
                 [&](const NANFollowUpTransferCompleteEvent& report) { followUpTransmitter_.handle(report); },
                 [&](const NANDataRequestReceivedEvent& request) { routeDatapathRequest(request, event); },
                 [&](const NANDataHostAssistRequest& request) { routeHostAssistRequest(request, event); },
                 [&](const NANDiscoveryWindowStartEvent&) { stateMachine_.updateBeaconSchedule(); },
                 [&](const NANPreferredChannelsEvent& preferred) {
                   preferredChannels_ = preferred.channels;
                   for (const auto& responder : datapathResponders_.snapshot()) responder->handle(event);
                 },
                 [](const NANOOBActionFrameReceivedEvent&) {},  // keep-alives, of which no datapath here is in need
                 [&]<class Event>(const Event& other) {
                   if constexpr (NamesDatapath<Event>) {
                     routeDatapathEvent(datapathOf(other), event);
                   } else {
                     logUnhandled(event);
                   }
                 },
             },
             nan);
}

void NANDiscoveryEngine::routeDatapathRequest(const NANDataRequestReceivedEvent& request, const DriverEvent& event) {
  if (const auto responder = datapathResponders_.find(datapathOf(request))) {
    responder->handle(event);
  } else if (const auto publish = publishes_.find(request.publishID)) {
    publish->handle(event);
  } else {
    forceTerminateDatapathNegotiation(datapathOf(request), request.initiatorManagementAddress,
                                      fmt::format("no publish with {}", request.publishID));
  }
  servicesDidChange();
}

void NANDiscoveryEngine::routeHostAssistRequest(const NANDataHostAssistRequest& request, const DriverEvent& event) {
  const auto identifier = datapathOf(request);
  if (findDatapath(identifier)) return routeDatapathEvent(identifier, event);
  forceTerminateDatapathNegotiation(identifier, request.initiatorManagementAddress,
                                    fmt::format("no datapath with {}", identifier));
}

void NANDiscoveryEngine::routeDatapathEvent(const NANPeerServiceIdentifier& identifier, const DriverEvent& event) {
  if (const auto datapath = findDatapath(identifier)) {
    datapath->handle(event);
    if (!datapath->isNegotiating()) followUpTransmitter_.transmitQueuedFollowUps();
  }
  servicesDidChange();
}

void NANDiscoveryEngine::forceTerminateDatapathNegotiation(const NANPeerServiceIdentifier& datapath,
                                                           const WiFiAddress& peerManagementAddress,
                                                           std::string_view reason) {
  const NANPeerServiceIdentifier peer{datapath.instanceID, peerManagementAddress};
  try {
    discoveryInterface_.driver().terminateDatapath(datapath.instanceID, datapath.peerAddress);
    logger.log("Terminated datapath request from {} because {}", peer, reason);
  } catch (const WiFiError& error) {
    logger.logError("Terminating datapath request from {} because {} failed: {}", peer, reason, error);
  }
}

void NANDiscoveryEngine::watchdogResetCompleted(const DriverEvent& event) {
  followUpTransmitter_.reset();
  for (const auto& service : allServices()) service->handle(event);
  servicesDidChange();
  stateMachine_.updateBeaconSchedule();  // the chip has refused any change while it was away
}

}  // namespace peerlink
