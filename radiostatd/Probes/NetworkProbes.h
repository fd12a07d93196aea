#pragma once

#include <memory>

#include "platform/queue/Condition.h"
#include "radiostatd/Probes/PingTally.h"
#include "radiostatd/Probes/ScoreTally.h"

namespace radiostatd {

/// Sends the pings of a study of DNS symptoms and fetches its scores. The answers come on the frameworks' threads, so a
/// lock guards the tallies. Hold it by `shared_ptr`.
class NetworkProbes : public std::enable_shared_from_this<NetworkProbes> {
 public:
  struct Tallies {
    PingTally pings;
    ScoreTally scores;
  };

  NetworkProbes(std::uint64_t trapSample, std::uint64_t sampleCount);

  // Neither waits for the answer.
  void triggerDiagnosticPing(std::uint64_t sample, const std::optional<std::string>& captiveServer);
  void fetchSymptomsScores(std::uint64_t sample);

  /// Waits up to `patience` for the answers that are still out, and gives what has been counted.
  Tallies tallies(TimeInterval patience = {});

 private:
  void takeAnswer(const std::function<void()>& count);

  std::mutex mutex_;
  Condition answered_;
  int openQuestions_ = 0;
  Tallies tallies_;
};

}  // namespace radiostatd
