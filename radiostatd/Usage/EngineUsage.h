#pragma once

#include "radiostatd/Usage/ProfileClock.h"
#include "radiostatd/Usage/UsageLedger.h"

namespace radiostatd {

/// The engine's ledger, which also has the figures of the whole process.
class EngineUsage : public UsageLedger {
 public:
  using UsageLedger::UsageLedger;

  /// Brings the uptime, the times of the diagnostic profile and the process's use of resources up to date.
  void refresh();

  ProfileClock profile;
};

}  // namespace radiostatd
