#pragma once

#include "peerlinkdCore/Activities/P2PActivityCoordinator.h"
#include "peerlinkdCore/Msgport/MsgportResponder.h"

namespace peerlink {

/// The base of the responders through which a client holds activities. It gives them all back when the client has gone.
class ActivityResponder : public MsgportResponder {
 public:
  ActivityResponder(std::shared_ptr<MsgportSession> session, P2PActivityCoordinator& coordinator)
      : MsgportResponder{std::move(session)}, coordinator_{coordinator} {}

 protected:
  void clientHasGone() override { coordinator_.releaseAll(session()); }

  P2PActivityCoordinator& coordinator_;
};

}  // namespace peerlink
