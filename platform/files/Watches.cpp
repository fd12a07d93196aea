/*
 * Passes each change on to the queues of matching watches, holding handlers weakly so that
 * dropping a token ends its watch.
 */
#include "platform/files/Watches.h"

namespace platform {

Files::Token Watches::add(const Path& path, const SerialQueue& queue, Task handler) {
  auto token = std::make_shared<Task>(std::move(handler));
  const std::lock_guard lock{mutex_};
  // Entries whose token is gone stay until the next `add`.
  std::erase_if(watches_, [](const Watch& watch) { return watch.handler.expired(); });
  watches_.push_back({path, queue, token});
  return token;
}

void Watches::announceChange(const std::optional<Path>& path) {
  const std::lock_guard lock{mutex_};
  for (const auto& watch : watches_) {
    if (!path || watch.path == path) watch.queue.async(weakly(watch.handler, &Task::operator()));
  }
}

}  // namespace platform
