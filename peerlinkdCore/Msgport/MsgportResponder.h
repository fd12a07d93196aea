#pragma once

#include "peerlinkdCore/Msgport/MsgportSession.h"

namespace peerlink {

/// The base of the objects that a client asks for with `createMsgportResponder`. Nothing but its session's connection
/// holds one, so it lives until the client has gone.
class MsgportResponder {
 public:
  virtual ~MsgportResponder() = default;

  /// Makes a `Responder` of the session and the arguments, which from now on takes the client's calls in `P`.
  template <platform::msgport::Protocol P, std::derived_from<MsgportResponder> Responder, class... Argument>
  static std::shared_ptr<Responder> takeOver(const std::shared_ptr<MsgportSession>& session, Argument&&... argument) {
    auto responder = std::make_shared<Responder>(session, std::forward<Argument>(argument)...);
    session->setInvalidationHandler([base = std::shared_ptr<MsgportResponder>{responder}] { base->clientHasGone(); });
    session->setExportedObject<P>(responder);
    return responder;
  }

 protected:
  explicit MsgportResponder(std::shared_ptr<MsgportSession> session) : session_{std::move(session)} {}

  const std::shared_ptr<MsgportSession>& session() const { return session_; }

 private:
  /// Gives back what the client held. This runs on the session's queue, whereas the destructor may run on any.
  virtual void clientHasGone() {}

  const std::shared_ptr<MsgportSession> session_;
};

}  // namespace peerlink
