#include "frameworks/hopkit/ClientSession.h"

namespace hopkit {

using platform::msgport::Failure;

void ClientSession::connect(PeerlinkEndpointType type, const platform::SerialQueue& queue,
                            platform::msgport::ExportedObject delegate) {
  const std::lock_guard lock{mutex_};
  connection_.emplace(
      type, queue, std::move(delegate),
      platform::weakly(weak_from_this(), [](ClientSession& self, Failure failure) { self.end({failure}); }));
}

void ClientSession::created(const std::optional<Error>& error) {
  if (error) end(*error);
}

void ClientSession::end(const Error& error) {
  if (hasEnded_.exchange(true)) return;
  {
    const std::lock_guard lock{mutex_};
    connection_->invalidate();
  }
  if (ended_) ended_(error);
}

void ClientSession::abandon() {
  isAbandoned_ = true;
  hasEnded_ = true;
  connection_->invalidate();
}

std::optional<Error> ClientSession::errorIn(const Answer<PeerlinkError>& answer) {
  if (answer == Answer<PeerlinkError>{PeerlinkError::success}) return std::nullopt;
  return std::visit([](auto cause) { return Error{cause}; }, answer);
}

}  // namespace hopkit
