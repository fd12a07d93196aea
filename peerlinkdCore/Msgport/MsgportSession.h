#pragma once

#include "PeerFabric/Queues/MainQueues.h"
#include "platform/msgport/Proxy.h"

namespace peerlink {

using platform::msgport::Proxy, platform::msgport::Reply;

/// One client's connection to an endpoint. It serves one request; what that creates takes the session over by
/// replacing its exported object and its invalidation handler. It lasts at least until the client has gone, and is
/// used on its endpoint's queue only.
class MsgportSession : public std::enable_shared_from_this<MsgportSession> {
 public:
  /// The new session exports nothing yet, and its connection stays suspended.
  static std::shared_ptr<MsgportSession> accept(std::shared_ptr<platform::msgport::Connection> connection,
                                                std::optional<std::string> processName);
  /// Makes a session without a connection, in which the daemon itself holds activities on behalf of a user.
  static std::shared_ptr<MsgportSession> internal(std::string_view name, std::uint32_t userID = 0);

  ~MsgportSession();

  const SerialQueue& queue() const { return connection_->queue(); }
  std::string description() const { return "MsgportSession[" + name_ + "]"; }
  std::uint32_t userID() const { return userID_; }
  bool isEntitled(std::string_view entitlement) const;

  /// Starts to deliver the client's calls.
  void resume() { connection_->resume(); }

  /// `object` takes the client's calls, and is kept alive until it is replaced or the client has gone.
  template <platform::msgport::Protocol P>
  void setExportedObject(std::shared_ptr<std::type_identity_t<P>> object) {
    connection_->setExportedObject(platform::msgport::ExportedObject::as<P>(std::move(object)));
  }
  void clearExportedObject() { connection_->setExportedObject({}); }

  /// Gives the client's delegate, or an empty proxy when the client has no delegate of this protocol.
  template <platform::msgport::Protocol P>
  Proxy<P> remoteObjectProxy() const {
    return connection_ && connection_->peerAnswersTo<P>() ? Proxy<P>{connection_} : Proxy<P>{};
  }

  /// The handler runs once, when the client has gone, and is then released, so it may hold the session and the object
  /// that has taken the session over. The handler that it replaces is dropped uncalled.
  void setInvalidationHandler(platform::Task handler);
  void removeInvalidationHandler() { setInvalidationHandler({}); }

 private:
  MsgportSession(std::shared_ptr<platform::msgport::Connection> connection, std::string name, std::uint32_t userID);

  const std::shared_ptr<platform::msgport::Connection> connection_;
  const std::string name_;
  const std::uint32_t userID_;
};

}  // namespace peerlink
