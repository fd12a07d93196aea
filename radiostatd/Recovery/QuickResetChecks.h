#pragma once

#include "radiostatd/Recovery/SamplePair.h"
#include "radiostatd/Recovery/Verdicts.h"

/// The checks that a stall must pass before the chip is reset at once. Each gives the reason why it must not be, if
/// there is one.
namespace radiostatd {

/// What a study knows of a stall after its second sample.
struct StallEvidence {
  SamplePair samples;                      ///< The first two "DPSCS".
  std::span<const Message> notifications;  ///< The "DPSN" so far.
  const Message& snapshot;                 ///< The "DPSS".
  std::string_view chipSet;
  std::uint32_t originalCCA = 0;  ///< As the notification that began the study has it, in percent.
};

/// Validates that the stall is real: no access category has transmitted of late, and the samples are fresh.
std::optional<QuickDpsSuppression> checkDpsStatus(SamplePair samples);

/// Rules out the causes that a reset does not cure: a busy channel, an access point that has gone away, and heavy
/// Fennel traffic. It notes the threshold that it applies in `statistics`, a "RSTTELEMRSQDS".
std::optional<QuickDpsSuppression> checkParameterThresholds(const StallEvidence& evidence, Message& statistics);

/// The use of the Fennel link that a snapshot "DPSS" reports; 0 when that figure is older than 15 seconds.
/// Its line in the log begins with `logPrefix`.
std::uint32_t recentFennelUse(const Message& snapshot, std::string_view logPrefix);

}  // namespace radiostatd
