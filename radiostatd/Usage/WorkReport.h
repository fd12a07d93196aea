#pragma once

#include <functional>

#include "platform/queue/Timer.h"
#include "radiostatd/Usage/UsageLedger.h"

namespace radiostatd {

/// The keys of a usage snapshot, under which it has the engine's ledger and the populator's.
inline constexpr auto engineModule = "Module_Engine";
inline constexpr auto populatorModule = "Module_CTP";

/// Reports once an hour how much the daemon's counters have grown, to the log and as an analytics event. It belongs to
/// the queue of the engine's ledger.
class WorkReport {
 public:
  WorkReport(const SerialQueue& queue, UsageLedger& engineUsage, std::function<Dictionary()> takeSnapshot);
  WorkReport(WorkReport&&) = delete;

 private:
  void report();
  Dictionary payload(const Dictionary& previous) const;

  UsageLedger& engineUsage_;
  const std::function<Dictionary()> takeSnapshot_;
  /// The numbers of two reports, drawn at random. They are marked, so that whoever collects the events can weigh each
  /// process once, however long it lives.
  const std::uint64_t markedInFirstDay_, markedInFirstWeek_;
  Dictionary snapshot_;
  Timer timer_;
};

}  // namespace radiostatd
