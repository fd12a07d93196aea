#include "peerlinkdCore/Msgport/MsgportSession.h"

#include "PeerFabric/Logging/LogCategory.h"
#include "platform/msgport/Entitlements.h"

namespace peerlink {
namespace {

using platform::msgport::Connection;

constexpr auto sessionLogger = loggerFor(LogCategory::msgport);

}  // namespace

MsgportSession::MsgportSession(std::shared_ptr<Connection> connection, SerialQueue queue, std::string name,
                               std::uint32_t userID)
    : connection_{std::move(connection)}, queue_{std::move(queue)}, name_{std::move(name)}, userID_{userID} {}

std::shared_ptr<MsgportSession> MsgportSession::accept(std::shared_ptr<Connection> connection,
                                                       std::optional<std::string> processName) {
  auto name = std::move(processName).value_or(std::to_string(connection->peer().processID));
  std::shared_ptr<MsgportSession> session{
      new MsgportSession{connection, connection->queue(), std::move(name), connection->peer().userID}};
  session->removeInvalidationHandler();  // Even the empty handler lets the connection keep its session alive.
  return session;
}

std::shared_ptr<MsgportSession> MsgportSession::internal(std::string_view name, SerialQueue queue,
                                                         std::uint32_t userID) {
  return std::shared_ptr<MsgportSession>{
      new MsgportSession{nullptr, std::move(queue), fmt::format("peerlinkd.{}", name), userID}};
}

MsgportSession::~MsgportSession() { sessionLogger.log("{} was destroyed", *this); }

bool MsgportSession::isEntitled(std::string_view entitlement) const {
  return connection_ && platform::msgport::isEntitled(connection_->peer(), entitlement);
}

void MsgportSession::resume() {
  if (connection_) connection_->resume();
}

void MsgportSession::clearExportedObject() {
  if (connection_) connection_->setExportedObject({});
}

void MsgportSession::setInvalidationHandler(platform::Task handler) {
  if (!connection_) return;
  connection_->setInvalidationHandler(
      [self = shared_from_this(), handler = std::move(handler)](platform::msgport::Failure) {
        if (!handler) return;
        self->queue_.assertCurrent();
        sessionLogger.log("{} was invalidated", *self);  // Every client's ordinary exit ends here, so it is no error.
        handler();
      });
}

}  // namespace peerlink
