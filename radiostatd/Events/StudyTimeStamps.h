#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

namespace radiostatd {

/// When things happened during a stall study, for its analytics event. The dates are those of `wallClock()`.
struct StudyTimeStamps {
  using Moment = std::optional<std::chrono::system_clock::time_point>;

  Moment start;             ///< Of the first stall notification.
  Moment end;               ///< Of the latest counter sample that a stall notification caused after the series.
  Moment userToggle;        ///< When the user first switched Wi-Fi off.
  Moment decisionInstance;  ///< Of the recovery decision.
  Moment snapshotInstance;  ///< When the coexistence snapshot was added to the report.
  Moment ipConfigured;      ///< When the interface first got an address after the decision.
  std::uint32_t ipAddressTypeOnInterface = 0;

  bool userToggleBeforeDecision = false;
  bool userToggleAfterDecision = false;
  bool linkUpBeforeDecision = false;
  bool linkUpAfterDecision = false;
};

}  // namespace radiostatd
