#include "frameworks/hopkit/ResponderConnection.h"

#include "frameworks/hopkit/ClientSession.h"

namespace hopkit {

using platform::msgport::Answer, platform::msgport::Failure;

ResponderConnection::~ResponderConnection() {
  if (attempt_) attempt_->connection.invalidate();
}

ResponderConnection::Attempt ResponderConnection::currentAttempt() {
  const std::lock_guard lock{mutex_};
  if (!attempt_ || attempt_->fate->isOver) attempt_ = connect();
  return *attempt_;
}

ResponderConnection::Attempt ResponderConnection::connect() const {
  const auto fate = std::make_shared<Fate>();
  const PeerlinkMsgportConnection connection{
      PeerlinkEndpointType::peerToPeer, queue_, {}, [fate](Failure) { fate->isOver = true; }};
  connection.call<&PeerlinkMsgportProtocol::createMsgportResponder>(
      type_, [connection, fate](const Answer<PeerlinkError>& answer) {
        fate->refusal = ClientSession::errorIn(answer);
        if (!fate->refusal) return;
        fate->isOver = true;
        connection.invalidate();
      });
  return {connection, fate};
}

}  // namespace hopkit
