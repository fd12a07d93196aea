#pragma once

#include "radiostatd/Studies/StallRecord.h"
#include "radiostatd/Studies/Study.h"

namespace radiostatd {

/// What the studies of a datapath stall (DPS) and of DNS symptoms share: counter samples, a snapshot, the notices of
/// clients, and the report "DPSR" that is made of them.
class DatapathStudy : public Study {
 public:
  void take(Message notice) override;

 protected:
  /// The numbers are those of "DPSE_studyType".
  enum class Type : std::int32_t { stall, dnsSymptoms };

  /// The snapshot of the report is taken with this sample.
  static constexpr std::uint64_t snapshotSample = 1;

  DatapathStudy(StudyContext& context, Type type, std::uint64_t sampleCount);

  void conclude() override;
  void completeReport() override;

  /// Asks how the link is, for `isAssociatedThroughout_` and `isPrimaryThroughout_`.
  void checkLink();
  /// Adds a counter sample to the report. Gives null when none could be taken.
  Message* addCounterSample();
  /// Takes a snapshot "DPSS", which the report keeps if this is `snapshotSample` and it is complete.
  Message takeSnapshot(std::uint64_t sample);
  void addChannelInfo(Message& counterSample);
  /// Orders a reset of the chip or a reassociation, without waiting for the outcome. An order that the driver refuses
  /// is not noted and gets its budget back, so that a later sample or study may still cure the link.
  void cure(StudyAction action, std::string_view reason);

  Message& epilogue() { return report_.edit("DPSR_dpsEpiloge"); }

  StallRecord record_;
  bool isAssociatedThroughout_ = true;
  bool isPrimaryThroughout_ = true;

 private:
  void takeExtraSample();

  /// The latest of the samples that notices cause after the series. It ends the report's samples.
  std::optional<Message> extraSample_;
  std::atomic<bool> isExtraSampleQueued_ = false;
  std::atomic<bool> isExtraSampleForStall_ = false;
};

}  // namespace radiostatd
