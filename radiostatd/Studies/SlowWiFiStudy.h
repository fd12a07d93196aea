#pragma once

#include "radiostatd/Studies/Study.h"

namespace radiostatd {

/// Studies a link that works but is slow. Its report "SWFR" holds samples of the link quality monitor (LQM), the latest
/// notice and the latest USB event. It takes no action.
class SlowWiFiStudy final : public Study {
 public:
  explicit SlowWiFiStudy(StudyContext& context);

  void take(Message notice) override;

 private:
  void begin() override;
  TimeInterval delayBefore(std::uint64_t sample) const override { return sample == 0 ? TimeInterval{} : interval_; }
  void takeSample(std::uint64_t sample) override;
  std::optional<RSError> samplingError() const override { return pendingError_; }
  void completeReport() override;
  void sendEvent() const override;

  void retrySample();
  void addSample(Message sample);

  const TimeInterval interval_;
  std::optional<RSError> pendingError_;  ///< The first error that no retry has made up for.

  // These belong to the engine's queue.
  Message slowNotice_{"RSTTELEMSWFN"};
  std::optional<Message> usbEvent_;
};

}  // namespace radiostatd
