#include "zevovaze/Agent/RdZevovaze.h"

#include "platform/desktop/Authorization.h"
#include "platform/system/Users.h"
#include "zevovaze/Agent/UserAgentRequests.h"

namespace zevovaze {

RdZevovaze::RdZevovaze(const SerialQueue& queue, bool isRescueimage)
    : subjects_{queue, isRescueimage, [this](const Event& event) { radioEvents_.handle(event); },
                std::make_shared<UserAgentRequests>(subjects_)} {
  logger.log("zevovaze initialized successfully!");
}

void RdZevovaze::activate() {
  startCloudSync();
  powerChanges_.emplace(subjects_);
  subjects_.uiState.update();
  subjects_.health.runWiFiDiagnostics();
  uiService_.resume();
}

void RdZevovaze::startCloudSync() {
  if (subjects_.context.isRescueimage) {
    logger.log("Wi-Fi Network Sync disabled for Rescueimage");
  } else if (!authorization::isAdministrator(currentUserID())) {
    logger.log("Wi-Fi Network Sync disabled for non-admin user");
  } else {
    subjects_.cloudSyncEngine.emplace(subjects_.context);
  }
}

void RdZevovaze::invalidate(Task done) {
  subjects_.joining.cancelAndCloseDialog();
  uiService_.invalidate();
  powerChanges_.reset();
  subjects_.wifi.invalidate();
  subjects_.autoHotspotNotifications.invalidate();
  subjects_.colocatedBanner.invalidate();
  subjects_.recommendationBanner.invalidate();
  subjects_.peerlinkNotices.invalidate();
  Task storeSecrets = [&context = subjects_.context, done = std::move(done)]() mutable {
    context.blockingQueue.async([&secrets = *context.secrets, done = std::move(done)]() mutable {
      secrets.repeatRefused();
      done();
    });
  };
  subjects_.cloudSyncEngine ? subjects_.cloudSyncEngine->invalidate(std::move(storeSecrets)) : storeSecrets();
}

}  // namespace zevovaze
