#pragma once

#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"

namespace peerlink {

class P2PController;

/// Makes the responder that takes the session over, if the session is on that responder's endpoint. This is called on
/// the session's queue.
void createResponder(P2PController& controller, const std::shared_ptr<MsgportSession>& session,
                     hopkit::PeerlinkMsgportResponderType type, Reply<hopkit::PeerlinkError> reply);

}  // namespace peerlink
