/*
 * Hands messages about IPv6 neighbours to the stack and queues a copy of each, with its outcome,
 * for a later `read`.
 */
#include "platform/net/RoutingSocket.h"

#include "platform/errors/ErrorNumber.h"

namespace platform::net {

std::int32_t RoutingSocket::write(const NeighborMessage& message) {
  constexpr std::size_t mostUnreadAnswers = 64;
  if (message.length != sizeof message || message.destination.family != Family::ipv6) return errors::invalidArgument;

  auto answer = message;
  answer.error = stack_.changeNeighbor(message);
  // With 64 answers unread, further ones are dropped, and only the return value tells the outcome.
  if (answers_.size() < mostUnreadAnswers) answers_.push_back(answer);
  return answer.error;
}

std::optional<NeighborMessage> RoutingSocket::read() {
  if (answers_.empty()) return std::nullopt;
  const auto answer = answers_.front();
  answers_.pop_front();
  return answer;
}

}  // namespace platform::net
