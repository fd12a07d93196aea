#pragma once

#include "radiostatd/Probes/NetworkProbes.h"
#include "radiostatd/Recovery/Tunables.h"
#include "radiostatd/Studies/DatapathStudy.h"

namespace radiostatd {

/// Studies a link on which DNS fails. It pings and fetches scores beside its samples, and decides once between a reset
/// of the chip, a reassociation and nothing. The slower samples after that show whether the link has recovered.
class DNSStudy final : public DatapathStudy {
 public:
  /// `notification` is the "DPSN" that reports the symptoms.
  DNSStudy(StudyContext& context, const Message& notification);

  void take(Message notice) override;

 private:
  DNSStudy(StudyContext& context, const Message& notification, RecommendationPreferences::DNSSampling sampling);

  void begin() override;
  TimeInterval delayBefore(std::uint64_t sample) const override;
  void takeSample(std::uint64_t sample) override;
  void conclude() override;
  void completeReport() override;
  void sendEvent() const override;

  void decide();
  /// The reason why this link is not one to recover, if there is one.
  std::optional<SymptomsDnsSuppression> checkPreconditions() const;
  std::uint32_t averageCCA() const;

  Message& statistics() { return epilogue().edit("DPSE_symptomsDnsStats"); }

  const std::uint64_t trapSample_;  ///< The index of the first sample after the decision.
  const TimeInterval intervalBeforeTrap_;
  const TimeInterval intervalAfterTrap_;
  const bool isCriticalAppInUse_;
  const std::shared_ptr<NetworkProbes> probes_;
  bool isDNSConfigurationValid_ = false;
  bool isFennelActivitySuspected_ = false;

  // These belong to the engine's queue.
  bool hasStallNotification_ = false;
  bool hasSlowWiFiNotification_ = false;
};

}  // namespace radiostatd
