#include "peerlinkdCore/NANDatapath/NANDatapathTable.h"

#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "PeerFabric/Errors/TransientError.h"
#include "peerlinkdCore/NANDatapath/NANDatapathInitiatorInstance.h"
#include "peerlinkdCore/NANDatapath/NANDatapathResponderInstance.h"
#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/NANService/ServiceTakeOver.h"

namespace peerlink {

using NANDatapath::InitiatorInstance, NANDatapath::ResponderInstance;

// Creation and termination

std::shared_ptr<InitiatorInstance> NANDatapathTable::join(const Client& client,
                                                          const NANDatapath::Configuration& request) {
  const auto initiators = datapathInitiators_.snapshot();
  const auto found = std::ranges::find_if(initiators, [&](const auto& each) { return each->canServe(request); });
  if (found == initiators.end()) return nullptr;
  const auto& initiator = *found;
  const auto proxy = proxyFor(client);
  if (!proxy) throw WiFiError{PeerlinkError::invalidRequest};
  engineLogger.log("Attached this datapath request to the matching existing {}", *initiator);
  datapathInitiators_.attach(initiator->identifier(), takeOver(client, initiator, "an attached client"));
  initiator->attach(proxy);
  return initiator;
}

std::shared_ptr<InitiatorInstance> NANDatapathTable::createInitiator(const Client& client,
                                                                     NANDatapath::Configuration request) {
  const auto instanceID = datapathInstanceIDPool(request.initiatorDataAddress).allocate();
  if (!instanceID) {
    engineLogger.logError("No more instance IDs were available for the new datapath");
    throw WiFiError{PeerlinkError::noInstanceIDsAvailable};
  }
  request.instanceID = *instanceID;
  auto initiator = std::make_shared<InitiatorInstance>(*this, std::move(request));
  insertAndStart(
      datapathInitiators_, initiator->identifier(), initiator, client, [this] { owner_.datapathCountDidChange(); },
      [this](const InitiatorInstance& unstarted) { terminated(unstarted); });
  owner_.datapathStateDidChange();
  return initiator;
}

std::optional<std::string_view> NANDatapathTable::obstacleToResponder(
    const NANPeerServiceIdentifier& identifier) const {
  const auto isOwn = [&](NDIKind kind) {
    return link_.secondaryInterfaces().ndi(kind).macAddress.get() == identifier.peerAddress;
  };
  if (isOwn(NDIKind::discovery) || isOwn(NDIKind::sharing)) return "its address is our own";
  if (find(identifier)) return "its address belongs to another datapath";
  if (std::max(datapathResponders_.size(), atDriver_.size()) >= mostResponders) return "there are too many datapaths";
  return std::nullopt;
}

void NANDatapathTable::fileResponder(const std::shared_ptr<ResponderInstance>& responder) {
  datapathResponders_.insert(responder->identifier(), responder, {});
  owner_.datapathCountDidChange();
}

void NANDatapathTable::terminated(const NANDatapathInstance& datapath) {
  nanMain().assertCurrent();
  const auto identifier = datapath.identifier();
  if (!datapathInitiators_.erase(identifier, datapath) && !datapathResponders_.erase(identifier, datapath)) {
    return logMissingFromEngine(datapath.description());
  }
  if (isHeldByDriver(identifier)) terminateAbandonedDatapathsLater();
  owner_.datapathCountDidChange();
}

void NANDatapathTable::clear() {
  datapathInitiators_.clear();
  datapathResponders_.clear();
  if (!atDriver_.empty()) terminateAbandonedDatapathsLater();
}

// Events

void NANDatapathTable::handle(const NANDatapathEvent& event) {
  const auto identifier = std::visit(
      [](const auto& typed) { return NANPeerServiceIdentifier{typed.datapathID, typed.initiatorDataAddress}; }, event);
  if (std::holds_alternative<NANDataTerminationEvent>(event)) atDriver_.erase(identifier);
  if (const auto datapath = find(identifier)) {
    datapath->handle(event);
  } else if (const auto* request = std::get_if<NANDataHostAssistRequest>(&event)) {
    return forceTerminateDatapathNegotiation(identifier, request->initiatorManagementAddress,
                                             fmt::format("no datapath with {}", identifier));
  }
  owner_.datapathStateDidChange();
}

void NANDatapathTable::negotiationEnded() {
  turnTimer_ = {0s, nanMain(), [this] {
                  if (!link_.isUsable()) return;  // The monitor takes over after the reset.
                  for (const auto& initiator : datapathInitiators_.snapshot()) initiator->peerMayBeFree();
                }};
}

void NANDatapathTable::unsatisfiablePolicy(const NANPeerServiceIdentifier& datapath, std::string_view reason) {
  nanMain().assertCurrent();
  if (const auto found = find(datapath)) found->unsatisfiablePolicy(reason);
}

// What the driver holds

void NANDatapathTable::requestAtDriver(const NANDatapath::Configuration& datapath) {
  driverHolds(datapath.identifier());  // It may also hold a datapath whose request it answers with an error.
  link_.driver().requestDatapath(datapath);
}

void NANDatapathTable::terminateAtDriver(const NANPeerServiceIdentifier& datapath) {
  link_.driver().terminateDatapath(datapath.instanceID, datapath.peerAddress);
  if (const auto held = atDriver_.find(datapath); held != atDriver_.end()) held->second = DriverState::terminating;
}

void NANDatapathTable::forceTerminateDatapathNegotiation(const NANPeerServiceIdentifier& datapath,
                                                         const WiFiAddress& peerManagementAddress,
                                                         std::string_view reason) {
  const NANPeerServiceIdentifier peer{datapath.instanceID, peerManagementAddress};
  try {
    terminateAtDriver(datapath);
    engineLogger.log("Terminated datapath request from {} because {}", peer, reason);
  } catch (const WiFiError& error) {
    engineLogger.logError("Terminating datapath request from {} because {} failed: {}", peer, reason, error);
  }
}

/// An ID that the driver still holds would bring a new datapath the reports of the old one.
IDPool<std::uint8_t> NANDatapathTable::datapathInstanceIDPool(const WiFiAddress& initiatorDataAddress) const {
  std::set<std::uint8_t> usedIDs{0};
  for (const auto& initiator : datapathInitiators_.snapshot()) usedIDs.insert(initiator->identifier().instanceID);
  for (const auto& [datapath, state] : atDriver_) {
    if (datapath.peerAddress == initiatorDataAddress) usedIDs.insert(datapath.instanceID);
  }
  return IDPool{std::move(usedIDs)};
}

std::vector<NANPeerServiceIdentifier> NANDatapathTable::abandonedDatapaths() const {
  std::vector<NANPeerServiceIdentifier> abandoned;
  for (const auto& [datapath, state] : atDriver_) {
    if (!find(datapath)) abandoned.push_back(datapath);
  }
  return abandoned;
}

void NANDatapathTable::terminateAbandonedDatapathsLater() {
  if (!abandonedTimer_) abandonedTimer_ = {2s, nanMain(), [this] { terminateAbandonedDatapaths(); }};
}

void NANDatapathTable::terminateAbandonedDatapaths() {
  abandonedTimer_ = {};
  if (link_.state() == NANState::disabled) return atDriver_.clear();  // They have ended with NAN.
  for (const auto& datapath : abandonedDatapaths()) {
    if (link_.isWatchdogResetInProgress()) break;
    if (atDriver_.at(datapath) == DriverState::terminating) {  // Its report has been lost.
      atDriver_.erase(datapath);
      continue;
    }
    try {
      terminateAtDriver(datapath);
    } catch (const WiFiError& error) {
      engineLogger.logError("Failed to terminate the abandoned datapath {} because {}", datapath, error);
      if (!isTransient(error)) atDriver_.erase(datapath);
    }
  }
  if (!abandonedDatapaths().empty()) terminateAbandonedDatapathsLater();
}

// Questions about the datapaths

std::shared_ptr<NANDatapathInstance> NANDatapathTable::find(const NANPeerServiceIdentifier& identifier) const {
  if (auto initiator = datapathInitiators_.find(identifier)) return initiator;
  return findResponder(identifier);
}

std::shared_ptr<ResponderInstance> NANDatapathTable::findResponder(const NANPeerServiceIdentifier& identifier) const {
  return datapathResponders_.find(identifier);
}

std::vector<std::shared_ptr<NANDatapathInstance>> NANDatapathTable::snapshot() const {
  std::vector<std::shared_ptr<NANDatapathInstance>> datapaths;
  std::ranges::copy(datapathInitiators_.snapshot(), std::back_inserter(datapaths));
  std::ranges::copy(datapathResponders_.snapshot(), std::back_inserter(datapaths));
  return datapaths;
}

std::size_t NANDatapathTable::count(const std::function<bool(const NANDatapathInstance&)>& holds) const {
  return datapathInitiators_.count(std::cref(holds)) + datapathResponders_.count(std::cref(holds));
}

std::size_t NANDatapathTable::countOfUser(std::uint32_t userID) const {
  return datapathInitiators_.countOfUser(userID);
}

bool NANDatapathTable::isNamedInRequest(std::uint8_t subscribeID) const {
  return datapathInitiators_.count([&](const InitiatorInstance& initiator) {
    return initiator.configuration().initiatorSubscribeID == subscribeID;
  }) > 0;
}

bool NANDatapathTable::isNegotiatingWith(const WiFiAddress& peerManagementAddress) const {
  return count([&](const NANDatapathInstance& datapath) {
           return datapath.isNegotiating() && datapath.peerManagementAddress() == peerManagementAddress;
         }) > 0;
}

}  // namespace peerlink
