#pragma once

#include "platform/net/Stack.h"

namespace platform::net {

/// Adds and deletes neighbour entries by routing messages. Each message is answered with a copy that holds the outcome.
/// Only one thread may use a socket at a time.
class RoutingSocket {
 public:
  /// Returns 0 or an error: `errors::exists` when adding an entry twice, `errors::noSuchProcess` for a missing one.
  std::int32_t write(const NeighborMessage& message) {
    answer_ = message;
    return answer_->error = stack_.changeNeighbor(message);
  }
  /// Returns the answer to the last message, unless it has been read.
  std::optional<NeighborMessage> read() { return std::exchange(answer_, std::nullopt); }

 private:
  Stack& stack_ = Stack::current();
  std::optional<NeighborMessage> answer_;
};

}  // namespace platform::net
