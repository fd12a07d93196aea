/*
 * Lets user interface programs connect and keeps a shared client record for each one while its
 * connection lasts. Construction creates the listener, and resume() starts it. For each newcomer,
 * accept() finds a process name, registers the client and ties its requests and its end to the
 * agent. When a connection becomes invalid, remove() takes the client out of the list and tells
 * joining and scanning.
 */
#include "zevovaze/Agent/UIService.h"

#include "platform/system/Users.h"
#include "platform/text/Unicode.h"
#include "zevovaze/Agent/Subjects.h"
#include "zevovaze/Agent/UIRequests.h"

namespace zevovaze {
namespace {

/// An ordinary user cannot see which program root runs, so root needs no name.
std::optional<std::string> processNameOf(const msgport::Peer& peer) {
  // An executable at "/usr/bin/login" gives "login". A path that is not UTF-8 falls through to the
  // root test, and without a name accept() refuses the connection.
  if (!peer.executable.empty() && isValidUTF8(peer.executable)) return Path{peer.executable}.filename();
  if (peer.userID == rootUserID) return "root";
  return std::nullopt;
}

void logConnection(std::string_view change, const UIClient& client) {
  const auto& peer = client.connection->peer();
  logger.log("{} Msgport CONNECTION {} [pid={}, euid={}, egid={}]", change, client.processName, peer.processID,
             peer.userID, peer.groupID);
}

}  // namespace

UIService::UIService(Subjects& subjects)
    : subjects_{subjects},
      listener_{msgport::Listener::ofThisUser(agentServiceName, subjects.context.queue,
                                              [this](const auto& connection) { return accept(connection); })} {
  logger.log("zevovaze MsgportListener initialized.");
}

void UIService::resume() {
  listener_->resume();
  logger.log("zevovaze MsgportListener started.");
}

void UIService::invalidate() {
  listener_.reset();
  // The loop runs over a copy of the list, since invalidating a connection may lead to remove(),
  // which erases from the list itself.
  for (const auto& client : std::vector{subjects_.clients.all()}) client->connection->invalidate();
}

bool UIService::accept(const std::shared_ptr<msgport::Connection>& connection) {
  const auto& peer = connection->peer();
  const auto processName = processNameOf(peer);
  if (!processName) {
    logger.log(
        "FAILED to create RdWiFiUIProxyMsgportConnection object for pid={}, will not accept new Msgport connection",
        peer.processID);
    return false;
  }

  const auto client = std::make_shared<UIClient>(UIClient{.connection = connection, .processName = *processName});
  subjects_.clients.add(client);
  connection->setExportedObject(
      msgport::ExportedObject::as<UIProxyRequests>(std::make_shared<UIRequests>(subjects_, client)));
  // remove() goes on using its reference after the list has dropped the client, so the handler
  // holds a pointer of its own.
  connection->setInvalidationHandler([this, client](msgport::Failure) { remove(*client); });
  logConnection("ADDED", *client);
  // This comes last, so that the exported object and the handler are in place before messages
  // flow.
  connection->resume();
  return true;
}

void UIService::remove(const UIClient& client) {
  logConnection("INVALIDATED", client);
  // The list loses the client first, so whatever the next two calls read from it no longer
  // includes this one.
  subjects_.clients.remove(client);
  subjects_.joining.clientDidLeave(client);
  subjects_.scanning.update();
}

}  // namespace zevovaze
