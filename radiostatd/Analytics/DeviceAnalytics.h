#pragma once

#include "platform/files/Files.h"
#include "radiostatd/Analytics/AnalyticsProcessor.h"
#include "radiostatd/Usage/UsageLedger.h"

namespace radiostatd {

/// The configuration of device analytics, and the pass that feeds the analytics processor with the metric files that
/// other processes leave in a directory. Without a processor only the two intervals have an effect. It belongs to the
/// queue of the ledger.
class DeviceAnalytics {
 public:
  enum class Pace { throttled, immediately };

  DeviceAnalytics(UsageLedger& usage, Path directory, AnalyticsProcessor* processor = nullptr)
      : usage_{usage}, directory_{std::move(directory)}, processor_{processor} {}

  /// Changes the settings that `configuration` names, which must be at least one.
  std::optional<RSError> setConfiguration(const Dictionary& configuration);
  Dictionary configuration() const;
  Value summarizeForNetwork(std::string_view network, std::uint64_t maxAgeInDays);

  /// Hands each JSON file of the directory to the processor and deletes it. A file that holds no JSON object stays.
  void processMessageFiles(Pace pace);

 private:
  bool isPassDue(std::size_t pendingFiles) const;
  void processJSONFile(const std::string& name);
  void processStreamFile(const Value& name, std::optional<Date> date);

  UsageLedger& usage_;
  const Path directory_;
  AnalyticsProcessor* const processor_;
  std::chrono::duration<double> processingInterval_ = std::chrono::days{1};
  std::chrono::duration<double> ageOutInterval_ = std::chrono::weeks{7};
};

}  // namespace radiostatd
