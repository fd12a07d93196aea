#pragma once

#include <map>
#include <mutex>
#include <source_location>
#include <tuple>

#include "platform/log/LogEntry.h"

namespace platform {

/// Keeps neighbours and clients from filling the disk through the log. Each statement in the source may write
/// `linesPerPeriod` lines in each process and period; further lines are only counted. Any thread may call.
class LogLimiter {
 public:
  static constexpr std::size_t linesPerPeriod = 100;
  static constexpr TimeInterval period = 30s;

  /// Counts a line that the statement at `where` wants to write, and tells whether it may. The message of `entry` is
  /// not used, so that a line that is left out need not be formatted.
  bool admit(const LogEntry& entry, const std::source_location& where);

  struct Omission {
    LogEntry entry;  ///< The first line that was left out, without its message.
    std::source_location where;
    std::size_t count = 0;
  };

  /// Begins a new period if the current one is over, and returns what was left out in it. The log calls this before
  /// each line instead of setting a timer, so that an idle program never wakes up for it.
  std::vector<Omission> advanceTo(TimePoint time);

 private:
  using Statement =
      std::tuple<std::string, std::string, std::string_view, std::uint32_t>;  // machine, process, file, line

  struct Tally {
    std::size_t written = 0;
    Omission omission;
  };

  std::mutex mutex_;
  TimePoint periodEnd_;
  std::map<Statement, Tally> tallies_;
};

}  // namespace platform
