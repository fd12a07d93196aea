#pragma once

#include "radiostatd/Sampling/MessageSource.h"

namespace radiostatd {

/// Measures the 802.11ax link: it reads the high-efficiency (HE) and link statistics when it is made and again at its
/// end, and submits the differences.
class PerformanceStudy {
 public:
  using Submit = std::function<std::optional<RSError>(const Message&)>;

  static constexpr TimeInterval duration = 30s;

  PerformanceStudy(MessageSource& messages, std::uint32_t phyMode);

  /// Submits each of the two metrics whose readings have succeeded. Gives the first error.
  std::optional<RSError> finish(const Submit& submit);

 private:
  struct Readings {
    std::optional<Message> highEfficiency;
    std::optional<Message> link;
  };

  Readings read();
  std::optional<Message> read(RecordKey key);
  Message linkDifference(const Message& after) const;
  void noteError(std::optional<RSError> error);

  MessageSource& messages_;
  const std::uint32_t phyMode_;
  const std::uint64_t driverEntryID_;
  std::optional<RSError> firstError_;
  const Readings before_;
};

}  // namespace radiostatd
