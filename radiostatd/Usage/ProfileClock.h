#pragma once

#include "platform/queue/Time.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// Measures how long the process has run with and without the diagnostic profile, which switches the metric stream on.
class ProfileClock {
 public:
  void setInstalled(bool isInstalled);

  std::uint64_t secondsInstalled() const { return timeInstalled().seconds(); }
  std::uint64_t secondsUninstalled() const { return (now() - start_ - timeInstalled()).seconds(); }

 private:
  TimeInterval timeInstalled() const { return earlier_ + (installation_ ? now() - *installation_ : TimeInterval{}); }

  TimePoint start_ = now();
  std::optional<TimePoint> installation_;  ///< None while the profile is not installed.
  TimeInterval earlier_;                   ///< The time with former installations.
};

}  // namespace radiostatd
