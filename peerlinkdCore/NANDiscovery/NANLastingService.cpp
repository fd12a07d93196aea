#include "peerlinkdCore/NANDiscovery/NANLastingService.h"

#include "peerlinkdCore/NANDiscovery/NANDiscoveryInstance.h"

namespace peerlink {

void NANLastingService::request() {
  const auto instance = request_();
  instance_ = instance;
  instance->endHandler = weakly(weak_from_this(), &NANLastingService::startLater);
}

void NANLastingService::start() {
  retryTimer_ = {};
  try {
    request();
    retryDelay_ = firstRetryDelay;
  } catch (const WiFiError&) {  // The engine has logged the cause.
    startLater();
  }
}

void NANLastingService::stop() {
  isWanted_ = false;
  retryTimer_ = {};
  if (const auto instance = instance_.lock()) instance->stop();
}

void NANLastingService::startLater() {
  if (!isWanted_) return;
  retryTimer_ = {retryDelay_, nanMain(), weakly(weak_from_this(), &NANLastingService::start)};
  retryDelay_ = std::min(retryDelay_ + retryDelay_, longestRetryDelay);
}

}  // namespace peerlink
