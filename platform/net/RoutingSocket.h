#pragma once

#include <deque>

#include "platform/net/Stack.h"

namespace platform::net {

/// Adds and deletes neighbour entries by routing messages. Each message is answered with a copy that holds the outcome,
/// and `read` never blocks. Only one thread may use a socket at a time.
class RoutingSocket {
 public:
  /// Returns 0 or an error: `errors::exists` when adding an entry twice, `errors::noSuchProcess` for a missing one.
  std::int32_t write(const NeighborMessage& message);
  /// Returns the oldest unread answer, if there is one.
  std::optional<NeighborMessage> read();

 private:
  Stack& stack_ = Stack::current();
  std::deque<NeighborMessage> answers_;
};

}  // namespace platform::net
