#pragma once

#include "frameworks/radiostat/Message.h"
#include "radiostatd/Recovery/StampBook.h"

namespace radiostatd {

/// What the samples of a whole study say about a datapath stall (DPS).
struct SlowRecommendation {
  enum class Verdict {
    disabled,     ///< The tunable "disable_dps_wd" is set.
    notStalled,   ///< No access category is stuck.
    channelBusy,  ///< The load of the channel explains the stall.
    fullCapture,  ///< The driver's logs are to be captured.
    trapWatchdog,
    noWatchdogBudget,  ///< A trap is due, but the last one is too recent.
  };

  Verdict verdict;
  /// For a capture or a trap: "Data Path Stuck~Low CCA" or "Data Path Stuck~Med CCA".
  std::string_view classification;

  bool operator==(const SlowRecommendation&) const = default;
};

/// Decides on the slow recovery from a stall: first a capture of the driver's logs, later a trap of the firmware, which
/// resets the chip as a watchdog (WD) would. Traps are rationed, and captures are not.
class RecommendationEngine {
 public:
  /// `samples` are the study's "DPSCS" so far. Gives none unless their number is one of the two at which the tunables
  /// want a decision, or the slow recovery is disabled.
  std::optional<SlowRecommendation> recommendActionFromData(std::span<const Message> samples);
  /// Gives back the budget of the last trap, which could not be made.
  void refund();

  StampBook budget;  ///< When the last capture and trap were recommended, and how often each was due and suppressed.

 private:
  SlowRecommendation recommendCapture(float cca);
  SlowRecommendation recommendTrap(float cca);
  bool canWDforDPS() const;
};

}  // namespace radiostatd
