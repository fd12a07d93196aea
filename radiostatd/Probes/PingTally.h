#pragma once

#include "frameworks/radiostat/Message.h"
#include "frameworks/tracewise/TqClient.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// Counts the pings of a study of DNS symptoms, before and after its decision. LAN pings go to the gateway, and WAN
/// pings to the captive-probe server. A ping counts when it is queued, so one without an answer counts as lost.
class PingTally {
 public:
  /// `trapSample` is the index of the first sample after the decision.
  explicit PingTally(std::uint64_t trapSample) : trapSample_{trapSample} {}

  /// Gives the pings of one sample, one in each traffic class and direction, and counts them.
  std::vector<tracewise::TqDiagnosticsTestRequest> queue(std::uint64_t sample,
                                                         const std::optional<std::string>& captiveServer);
  void count(std::uint64_t sample, const std::optional<ErrorObject>& error,
             std::span<const tracewise::TqDiagnosticsTestResult> results);

  /// Whether any ping before the decision was answered.
  bool isGatewayReachable() const { return before_.lan.answered != 0 || before_.wan.answered != 0; }
  /// Writes into a "RSTTELEMRSSDS".
  void summarize(Message& statistics) const;

 private:
  struct Pings {
    std::uint64_t queued = 0;
    std::uint64_t answered = 0;
  };
  struct Phase {
    Pings lan, wan;
  };

  Phase& phaseOf(std::uint64_t sample) { return sample < trapSample_ ? before_ : after_; }

  const std::uint64_t trapSample_;
  Phase before_, after_;
  bool isCaptiveServerIPResolved_ = false;  ///< As it was at the first sample.
  bool isPingEnqueueFailing_ = false;
};

}  // namespace radiostatd
