#pragma once

#include <deque>

#include "platform/net/Stack.h"

namespace platform::net {

/// Adds and deletes neighbour entries by routing messages, each of which is answered with a copy that holds the
/// outcome. It never blocks. Its owner keeps other threads away from it.
class RoutingSocket {
 public:
  /// 0, or why not: `errors::exists` for an entry that is there, `errors::noSuchProcess` for one that is not.
  std::int32_t write(const NeighborMessage& message);
  /// The oldest answer, while there is one.
  std::optional<NeighborMessage> read();

 private:
  Stack& stack_ = Stack::current();
  std::deque<NeighborMessage> answers_;
};

}  // namespace platform::net
