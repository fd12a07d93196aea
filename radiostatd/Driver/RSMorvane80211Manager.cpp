#include "radiostatd/Driver/RSMorvane80211Manager.h"

#include "platform/queue/Process.h"
#include "radiostatd/Driver/RSMorvane80211.h"

namespace radiostatd {

RSMorvane80211Manager& RSMorvane80211Manager::sharedObject() { return Process::current().the<RSMorvane80211Manager>(); }

std::shared_ptr<RSMorvane80211> RSMorvane80211Manager::getInfraMorvane80211() {
  std::unique_lock lock{mutex_};
  if (infrastructure_) return infrastructure_;
  lock.unlock();

  const auto found = RSMorvane80211::byFindingInterfaceName();
  if (!found) {
    logger.logError("RSMorvane80211 initByFindingInterfaceName failed");
    logger.logError("Failed to create RSMorvane80211");
    logger.logError("invalid morvane80211API");
  }

  lock.lock();
  if (!infrastructure_) infrastructure_ = found;
  return infrastructure_;
}

}  // namespace radiostatd
