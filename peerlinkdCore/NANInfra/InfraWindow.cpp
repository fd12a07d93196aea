/*
 * Holds radio time from open to close, with a timer that calls back if the end does not come.
 */
#include "peerlinkdCore/NANInfra/InfraWindow.h"

#include "peerlinkdCore/NANInfra/InfraLog.h"

namespace peerlink {

void InfraWindow::open(const std::vector<ChannelSchedule>& schedule, std::function<void()> timedOut) {
  openedAt_ = now();
  // Replaces the timer of an earlier opening, so the limit counts from the latest one.
  timeLimitTimer_ = {timeLimit, nanMain(), std::move(timedOut)};
  resources_.replaceSchedule(schedule, priority_);
  infraManagerLogger.logDebug("New {} schedule: {}", name_, schedule);
}

void InfraWindow::close() {
  openedAt_.reset();
  timeLimitTimer_ = {};
  resources_.removeSchedule(priority_);
  infraManagerLogger.logDebug("New {} schedule: []", name_);
}

}  // namespace peerlink
