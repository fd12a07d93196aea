#include "radiostatd/Usage/ProfileClock.h"

namespace radiostatd {

void ProfileClock::setInstalled(bool isInstalled) {
  logger.log("Deepwatch Profile state change: currentEnabledSeconds {} currentDisabledSeconds {}", secondsInstalled(),
             secondsUninstalled());
  if (isInstalled == isInstalled_) return;
  if (isInstalled) {
    logger.log("Deepwatch Profile Installed - was disabled for {} seconds", secondsUninstalled());
  } else {
    logger.log("Deepwatch Profile Removed - was enabled for {} seconds", secondsInstalled());
  }
  const auto change = now();
  (isInstalled_ ? installed_ : uninstalled_) += change - lastChange_;
  lastChange_ = change;
  isInstalled_ = isInstalled;
}

std::uint64_t ProfileClock::secondsIn(bool isInstalled) const {
  auto time = isInstalled ? installed_ : uninstalled_;
  if (isInstalled == isInstalled_) time += now() - lastChange_;
  return time.seconds();
}

}  // namespace radiostatd
