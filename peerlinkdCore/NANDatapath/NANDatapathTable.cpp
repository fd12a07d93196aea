#include "peerlinkdCore/NANDatapath/NANDatapathTable.h"

#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"
#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/NANService/NANEngineLog.h"

namespace peerlink {

std::shared_ptr<NANDatapathInstance> NANDatapathTable::find(const NANPeerServiceIdentifier& identifier) const {
  auto initiator = datapathInitiators_.find(identifier);
  return initiator ? initiator : datapathResponders_.find(identifier);
}

std::vector<std::shared_ptr<NANDatapathInstance>> NANDatapathTable::snapshot() const {
  auto datapaths = datapathInitiators_.snapshot();
  std::ranges::copy(datapathResponders_.snapshot(), std::back_inserter(datapaths));
  return datapaths;
}

bool NANDatapathTable::hasResponder(const NANPeerServiceIdentifier& identifier) const {
  return datapathResponders_.find(identifier) != nullptr;
}

bool NANDatapathTable::hasDatapath(const WiFiAddress& peerManagementAddress) const {
  return count([&](const NANDatapathInstance& datapath) {
           return datapath.isNegotiating() && datapath.peerManagementAddress() == peerManagementAddress;
         }) > 0;
}

bool NANDatapathTable::file(Side side, std::shared_ptr<NANDatapathInstance> datapath) {
  nanMain().assertCurrent();
  auto& table = side == Side::initiator ? datapathInitiators_ : datapathResponders_;
  const auto identifier = datapath->identifier();
  if (!table.insert(identifier, std::move(datapath), {})) return false;
  owner_.datapathCountDidChange();
  return true;
}

void NANDatapathTable::terminated(const NANDatapathInstance& datapath) {
  nanMain().assertCurrent();
  const auto identifier = datapath.identifier();
  if (!datapathInitiators_.erase(identifier, datapath) && !datapathResponders_.erase(identifier, datapath)) {
    return logMissingFromEngine(datapath.description());
  }
  owner_.datapathCountDidChange();
}

void NANDatapathTable::clear() {
  datapathInitiators_.clear();
  datapathResponders_.clear();
}

void NANDatapathTable::handle(const NANDatapathEvent& event) {
  const auto identifier = std::visit(
      [](const auto& typed) {
        return NANPeerServiceIdentifier{typed.datapathID, typed.initiatorDataAddress};
      },
      event);
  const bool isRequest = std::holds_alternative<NANDataRequestReceivedEvent>(event);
  if (const auto datapath = isRequest ? datapathResponders_.find(identifier) : find(identifier)) {
    datapath->handle(event);
  } else if (const auto* request = std::get_if<NANDataHostAssistRequest>(&event)) {
    return forceTerminateDatapathNegotiation(identifier, request->initiatorManagementAddress,
                                             fmt::format("no datapath with {}", identifier));
  }
  owner_.datapathStateDidChange();
}

void NANDatapathTable::forceTerminateDatapathNegotiation(const NANPeerServiceIdentifier& datapath,
                                                         const WiFiAddress& peerManagementAddress,
                                                         std::string_view reason) {
  const NANPeerServiceIdentifier peer{datapath.instanceID, peerManagementAddress};
  try {
    link_.driver().terminateDatapath(datapath.instanceID, datapath.peerAddress);
    engineLogger.log("Terminated datapath request from {} because {}", peer, reason);
  } catch (const WiFiError& error) {
    engineLogger.logError("Terminating datapath request from {} because {} failed: {}", peer, reason, error);
  }
}

void NANDatapathTable::unsatisfiablePolicy(const NANPeerServiceIdentifier& datapath, std::string_view reason) {
  nanMain().assertCurrent();
  for (const auto* table : {&datapathInitiators_, &datapathResponders_}) {
    if (const auto found = table->find(datapath)) found->unsatisfiablePolicy(reason);
  }
}

}  // namespace peerlink
