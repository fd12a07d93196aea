/*
 * Counts the lines of each statement in each process until a period ends, then drops all counts
 * and hands out what was left out.
 */
#include "platform/log/LogLimiter.h"

namespace platform {

bool LogLimiter::admit(const LogEntry& entry, const std::source_location& where) {
  const std::lock_guard lock{mutex_};
  auto& [written, omission] = tallies_[{entry.machine, entry.process, where.file_name(), where.line()}];
  if (written < linesPerPeriod) {
    ++written;
    return true;
  }
  if (omission.count == 0) omission = {entry, where};
  ++omission.count;
  return false;
}

std::vector<LogLimiter::Omission> LogLimiter::advanceTo(TimePoint time) {
  const std::lock_guard lock{mutex_};
  if (time < periodEnd_) return {};
  // The period runs from this call and not from the old end, so idle time is not made up for.
  periodEnd_ = time + period;
  std::vector<Omission> omissions;
  for (auto& [_, tally] : std::exchange(tallies_, {})) {
    if (tally.omission.count > 0) omissions.push_back(std::move(tally.omission));
  }
  return omissions;
}

}  // namespace platform
