#include "frameworks/hopkit/ResponderConnection.h"

#include "frameworks/hopkit/ClientSession.h"

namespace hopkit {

using platform::msgport::Answer, platform::msgport::Failure;

ResponderConnection::~ResponderConnection() {
  if (!attempt_) return;
  attempt_->fate->isOver = true;
  attempt_->connection.invalidate();
}

ResponderConnection::Attempt ResponderConnection::currentAttempt() {
  const std::lock_guard lock{mutex_};
  if (!attempt_ || attempt_->fate->isOver) attempt_ = connect();
  return *attempt_;
}

ResponderConnection::Attempt ResponderConnection::connect() const {
  const auto fate = std::make_shared<Fate>();
  const auto ended = [fate, lost = lost_](Failure failure) {
    if (!fate->isOver.exchange(true) && fate->wasAccepted && lost) lost(Error{failure});
  };
  const PeerlinkMsgportConnection connection{PeerlinkEndpointType::peerToPeer, queue_, delegate_, ended};
  connection.call<&PeerlinkMsgportProtocol::createMsgportResponder>(
      type_, [connection, fate](const Answer<PeerlinkError>& answer) {
        fate->refusal = ClientSession::errorIn(answer);
        fate->wasAccepted = !fate->refusal;
        if (fate->wasAccepted) return;
        fate->isOver = true;
        connection.invalidate();
      });
  return {connection, fate};
}

}  // namespace hopkit
