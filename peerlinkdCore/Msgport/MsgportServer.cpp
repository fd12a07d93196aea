#include "peerlinkdCore/Msgport/MsgportServer.h"

#include "PeerFabric/Logging/LogCategory.h"
#include "frameworks/hopkit/PeerlinkUIAgentMsgportDelegate.h"
#include "platform/msgport/Entitlements.h"
#include "platform/notices/Notices.h"

namespace peerlink {
namespace {

using hopkit::PeerlinkEndpointType;
using platform::msgport::Endpoint;

constexpr auto logger = loggerFor(LogCategory::msgport);

}  // namespace

/// Answers one client of the named service.
class MsgportServer::EndpointService final : public hopkit::PeerlinkMsgportListenerProtocol {
 public:
  EndpointService(MsgportServer& server, Connection& connection) : server_{server}, connection_{connection} {}

  void endpointForType(PeerlinkEndpointType type, const std::string& processName, Reply<Endpoint> reply) override {
    // The name goes into many log entries, so it is cut to the longest name that a file can have.
    constexpr std::size_t longestName = 255;
    const auto endpoint = server_.endpointFor(type, {connection_.peer().processID, processName.substr(0, longestName)});
    if (endpoint) return reply(*endpoint);
    logger.logError("Closing the connection to {}: there is no endpoint of type {}", connection_.peer(),
                    rawValue(type));
    connection_.invalidate();
  }

 private:
  MsgportServer& server_;
  Connection& connection_;  // The connection owns this object.
};

MsgportServer::MsgportServer(SessionHandler newSessionHandler)
    : newSessionHandler_{std::move(newSessionHandler)},
      listener_{Listener::named(hopkit::peerlinkServiceName, SerialQueue{"morvanesys.peerlinkd.endpoint_listener"},
                                admitting(&MsgportServer::acceptAtService))},
      p2pListener_{Listener::anonymous(p2pMain(), admitting(&MsgportServer::acceptAtEndpoint))},
      fennelListener_{Listener::anonymous(fennelMain(), admitting(&MsgportServer::acceptAtEndpoint))},
      nanListener_{Listener::anonymous(nanMain(), admitting(&MsgportServer::acceptAtEndpoint))} {}

void MsgportServer::start() {
  for (auto* listener : {&listener_, &p2pListener_, &fennelListener_, &nanListener_}) listener->resume();
  platform::postNotice(hopkit::peerToPeerAvailableNotification);
  logger.logInfo("Successfully started Msgport server; listening for new incoming client connections");
}

MsgportServer::Listener::Delegate MsgportServer::admitting(
    void (MsgportServer::*accept)(const std::shared_ptr<Connection>&)) {
  return [this, accept](const std::shared_ptr<Connection>& connection) {
    const auto& peer = connection->peer();
    if (peer.executable.empty()) {
      logger.logError("Rejecting Msgport connection from {}: its program could not be looked up", peer);
      return false;
    }
    if (!isEntitled(peer, hopkit::peerlinkEntitlement) && !isEntitled(peer, hopkit::uiAgentEntitlement)) {
      logger.logError("Rejecting Msgport connection from unentitled process with PID {} ({}, user {})", peer.processID,
                      peer.executable, peer.userID);
      return false;
    }
    (this->*accept)(connection);
    return true;
  };
}

void MsgportServer::acceptAtService(const std::shared_ptr<Connection>& connection) {
  connection->setExportedObject(platform::msgport::ExportedObject::as<hopkit::PeerlinkMsgportListenerProtocol>(
      std::make_shared<EndpointService>(*this, *connection)));
  connection->resume();
}

void MsgportServer::acceptAtEndpoint(const std::shared_ptr<Connection>& connection) {
  const auto session = MsgportSession::accept(connection, nameOfProcess(connection->peer().processID));
  logger.log("Received new incoming {}", *session);
  newSessionHandler_(session);
}

std::optional<Endpoint> MsgportServer::endpointFor(PeerlinkEndpointType type, Process asker) {
  const std::lock_guard lock{lastProcessLock_};
  lastProcess_ = std::move(asker);
  switch (type) {
    case PeerlinkEndpointType::peerToPeer:
      return p2pListener_.endpoint();
    case PeerlinkEndpointType::nan:
      return nanListener_.endpoint();
    case PeerlinkEndpointType::fennel:
      return fennelListener_.endpoint();
  }
  return std::nullopt;
}

std::optional<std::string> MsgportServer::nameOfProcess(int processID) {
  const std::lock_guard lock{lastProcessLock_};
  return lastProcess_ && lastProcess_->processID == processID ? std::optional{lastProcess_->name} : std::nullopt;
}

}  // namespace peerlink
