#pragma once

#include "radiostatd/Studies/DatapathStudy.h"

namespace radiostatd {

/// Studies a stall of the datapath. After the second sample it may reset the chip at once (the quick recovery); later
/// it may capture the driver's logs and trap the firmware (the slow recovery).
class StallStudy final : public DatapathStudy {
 public:
  /// `notification` is the "DPSN" that reports the stall.
  StallStudy(StudyContext& context, const Message& notification);

 private:
  void begin() override;
  TimeInterval delayBefore(std::uint64_t /*sample*/) const override { return interval_; }
  void takeSample(std::uint64_t sample) override;
  void sendEvent() const override;

  void decideQuickRecovery();
  bool isStallRecent() const;
  void decideSlowRecovery();

  const TimeInterval interval_;
  const std::uint64_t stallTimestamp_;  ///< As the client has given it, in milliseconds since 1970.
  const std::uint32_t notifiedCCA_;
  Dictionary additionalInfo_;  ///< What the analytics event says about the slow recovery.
};

}  // namespace radiostatd
