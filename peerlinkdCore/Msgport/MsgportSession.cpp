#include "peerlinkdCore/Msgport/MsgportSession.h"

#include "PeerFabric/Logging/LogCategory.h"
#include "platform/msgport/Entitlements.h"

namespace peerlink {
namespace {

using platform::msgport::Connection;

constexpr auto sessionLogger = loggerFor(LogCategory::msgport);

}  // namespace

MsgportSession::MsgportSession(std::shared_ptr<Connection> connection, std::string name, std::uint32_t userID)
    : connection_{std::move(connection)}, name_{std::move(name)}, userID_{userID} {}

std::shared_ptr<MsgportSession> MsgportSession::accept(std::shared_ptr<Connection> connection,
                                                       std::optional<std::string> processName) {
  auto name = std::move(processName).value_or(std::to_string(connection->peer().processID));
  std::shared_ptr<MsgportSession> session{new MsgportSession{connection, std::move(name), connection->peer().userID}};
  session->removeInvalidationHandler();  // Even the empty handler lets the connection keep its session alive.
  return session;
}

std::shared_ptr<MsgportSession> MsgportSession::internal(std::string_view name, std::uint32_t userID) {
  return std::shared_ptr<MsgportSession>{new MsgportSession{nullptr, fmt::format("peerlinkd.{}", name), userID}};
}

MsgportSession::~MsgportSession() { sessionLogger.log("{} was destroyed", *this); }

bool MsgportSession::isEntitled(std::string_view entitlement) const {
  return platform::msgport::isEntitled(connection_->peer(), entitlement);
}

void MsgportSession::setInvalidationHandler(platform::Task handler) {
  connection_->setInvalidationHandler(
      [self = shared_from_this(), handler = std::move(handler)](platform::msgport::Failure) {
        if (!handler) return;
        self->queue().assertCurrent();
        sessionLogger.log("{} was invalidated", *self);  // Every client's ordinary exit ends here, so it is no error.
        handler();
      });
}

}  // namespace peerlink
