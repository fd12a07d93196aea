#pragma once

#include "frameworks/radiostat/Message.h"
#include "platform/value/Value.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// Follows the two scores of the network symptoms service through a study of DNS symptoms. A score is poor when it is
/// at most the tunable "reset_score_threshold".
class ScoreTally {
 public:
  /// `trapSample` is the index of the first sample after the decision, and at most `sampleCount`.
  ScoreTally(std::uint64_t trapSample, std::uint64_t sampleCount);

  void count(std::uint64_t sample, const Dictionary& eventInfo);

  /// True until a sample before the decision has had a good net score.
  bool areConditionsPoor() const { return areConditionsPoor_; }
  /// Writes into a "RSTTELEMRSSDS".
  void summarize(Message& statistics) const;

 private:
  struct Scores {
    std::int32_t net = 0;
    std::int32_t dataStall = 0;
    std::int32_t impactedServers = 0;
  };
  /// The numbers of samples with a poor score.
  struct Phase {
    std::uint64_t poorNet = 0;
    std::uint64_t poorDataStall = 0;
  };

  const std::uint64_t trapSample_;
  const std::uint64_t sampleCount_;
  const std::int64_t threshold_;
  Scores atStart_, atEnd_;
  Phase before_, after_;
  bool areConditionsPoor_ = true;
  bool hasRecoveredAfterDecision_ = false;
};

}  // namespace radiostatd
