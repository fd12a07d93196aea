#include "radiostatd/Usage/ProfileClock.h"

namespace radiostatd {

void ProfileClock::setInstalled(bool isInstalled) {
  logger.log("Deepwatch Profile state change: currentEnabledSeconds {} currentDisabledSeconds {}", secondsInstalled(),
             secondsUninstalled());
  if (isInstalled == installation_.has_value()) return;
  if (isInstalled) {
    logger.log("Deepwatch Profile Installed - was disabled for {} seconds", secondsUninstalled());
    installation_ = now();
  } else {
    logger.log("Deepwatch Profile Removed - was enabled for {} seconds", secondsInstalled());
    earlier_ = timeInstalled();
    installation_.reset();
  }
}

}  // namespace radiostatd
