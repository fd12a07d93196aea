/*
 * Guards one optional address with a mutex and fills it through a lookup on the queue, which runs
 * without the lock so that address() need not wait for it.
 */
#include "radiostatd/Probes/CaptiveServer.h"

#include "radiostatd/Probes/TracewiseTests.h"

namespace radiostatd {

std::optional<std::string> CaptiveServer::address() const {
  const std::lock_guard lock{mutex_};
  return address_;
}

void CaptiveServer::restore(std::optional<std::string> address) {
  const std::lock_guard lock{mutex_};
  address_ = std::move(address);
}

void CaptiveServer::resolveIfUnknown() {
  {
    const std::lock_guard lock{mutex_};
    // Test and mark share one lock, so two callers cannot both start a lookup.
    if (address_ || std::exchange(isResolving_, true)) return;
  }
  queue_.async([this] {
    auto resolved = resolveMorvaneCaptiveServer();
    const std::lock_guard lock{mutex_};
    address_ = std::move(resolved);
    isResolving_ = false;
  });
}

}  // namespace radiostatd
