#pragma once

#include "radiostatd/Usage/UsageLedger.h"

namespace radiostatd {

/// Decides whether a link change is worth a rescan of the driver's legend. Its memory is the usage ledger, so the
/// budgets start anew with each process.
class RescanBudget {
 public:
  enum class Reason {
    newPHY,           ///< The link uses a PHY mode for the first time, whose counters the driver may now publish.
    missingChannels,  ///< The list of channels has been longer than it is.
    exploration,      ///< The last rescan was long ago.
  };

  explicit RescanBudget(UsageLedger& usage) : usage_{usage} {}

  /// Gives the reason of a rescan that is granted. Without a PHY mode none is.
  std::optional<Reason> request(std::optional<std::uint32_t> phyMode, bool areChannelsMissing);
  /// Counts a rescan under its reason. Reports expect two counts for each: when it is granted, and when it runs.
  void count(Reason reason);

 private:
  std::optional<Reason> classify(std::uint32_t phyMode, bool areChannelsMissing);
  bool isWithinBudget(Reason reason) const;
  std::optional<double> secondsSince(std::string_view dateKey) const;

  UsageLedger& usage_;
};

}  // namespace radiostatd
