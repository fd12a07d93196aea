#include "standins/radio/Server/RadioServer.h"

#include "platform/drvbus/EventQueueLimit.h"
#include "platform/log/DropCounter.h"
#include "platform/msgport/Entitlements.h"
#include "platform/notices/Notices.h"
#include "platform/radioport/RadioProtocol.h"
#include "standins/radio/Base/Log.h"
#include "standins/radio/Server/Commands.h"
#include "standins/radio/Session/ObservingSession.h"

namespace standins::radio {
namespace {

using radioport::RadioObserver;

/// Passes tables and events on to a process. While that process is behind with reading, its events are dropped. That
/// keeps memory flat under a flood, and an answer never waits behind more than a short backlog.
class RemoteObserver final : public RadioObserver {
 public:
  static constexpr std::size_t largestEventBacklog = 512 << 10;

  /// The connection keeps the session alive that owns this object.
  explicit RemoteObserver(msgport::Connection& connection)
      : connection_{connection}, drops_{"events for " + connection.peer().description()} {}

  void interfaces(const radioport::InterfaceTable& table) override {
    connection_.call<&RadioObserver::interfaces>(table);
  }

  void event(Role role, drvbus::Event code, const ByteString& payload) override {
    if (connection_.backlogSize() > drvbus::eventQueueLimit(code, largestEventBacklog)) return drops_.countDrop();
    connection_.call<&RadioObserver::event>(role, code, payload);
  }

 private:
  msgport::Connection& connection_;
  DropCounter drops_;
};

class ControlSession final : public RadioControlProtocol {
 public:
  explicit ControlSession(VirtualRadio& radio) : radio_{radio} {}

  void perform(const std::vector<std::string>& words, msgport::Reply<CommandResult> reply) override {
    reply(performCommand(radio_, words));
  }

 private:
  VirtualRadio& radio_;
};

bool isRootOrOwnUser(const msgport::Peer& peer) {
  return peer.userID == 0 || peer.userID == Process::current().identity().userID;
}

}  // namespace

RadioServer::RadioServer(VirtualRadio& radio)
    : radio_{radio},
      driverListener_{msgport::Listener::named(radioport::radioServiceName, queue_,
                                               std::bind_front(&RadioServer::admitDriverClient, this))},
      controlListener_{msgport::Listener::named(radioControlServiceName, queue_,
                                                std::bind_front(&RadioServer::admitController, this))} {
  driverListener_.resume();
  controlListener_.resume();
  if (const auto status = postNotice(radioport::radioStartedNotice); status != NoticeStatus::success) {
    logger.logError("Programs that wait for the radio will not notice it: {}", notificationStatusDescription(status));
  }
}

bool RadioServer::admitDriverClient(const std::shared_ptr<msgport::Connection>& connection) {
  const auto& peer = connection->peer();
  const bool mayUse = isRootOrOwnUser(peer) || msgport::isEntitled(peer, radioport::radioEntitlement);
  if (!mayUse && !msgport::isEntitled(peer, radioport::radioObservingEntitlement)) {
    logger.logError("Refusing {}: it lacks the entitlement {}, or {} for full control", peer,
                    radioport::radioObservingEntitlement, radioport::radioEntitlement);
    return false;
  }
  auto session = radio_.openSession(std::make_shared<RemoteObserver>(*connection));
  if (!mayUse) session = std::make_unique<ObservingSession>(std::move(session));
  connection->setExportedObject(msgport::ExportedObject::as<radioport::RadioProtocol>(std::move(session)));
  connection->resume();
  return true;
}

bool RadioServer::admitController(const std::shared_ptr<msgport::Connection>& connection) {
  if (!isRootOrOwnUser(connection->peer())) {
    logger.logError("Refusing {}: only root and the radio's user may change its surroundings", connection->peer());
    return false;
  }
  connection->setExportedObject(
      msgport::ExportedObject::as<RadioControlProtocol>(std::make_shared<ControlSession>(radio_)));
  connection->resume();
  return true;
}

}  // namespace standins::radio
