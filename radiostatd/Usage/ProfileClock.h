#pragma once

#include "platform/queue/Time.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// Measures how long the process has run with and without the diagnostic profile, which switches the metric stream on.
class ProfileClock {
 public:
  void setInstalled(bool isInstalled);

  std::uint64_t secondsInstalled() const { return secondsIn(true); }
  std::uint64_t secondsUninstalled() const { return secondsIn(false); }

 private:
  std::uint64_t secondsIn(bool isInstalled) const;

  bool isInstalled_ = false;
  TimePoint lastChange_ = now();
  /// The times up to the last change.
  TimeInterval installed_, uninstalled_;
};

}  // namespace radiostatd
