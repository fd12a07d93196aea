#include "peerlinkdCore/NANDatapath/NANDatapathSupervisor.h"

#include <algorithm>

#include "peerlinkdCore/NANDatapath/NANDatapathTable.h"
#include "peerlinkdCore/NANDatapath/NANKeepAliveExchange.h"
#include "peerlinkdCore/NANLink/NANLink.h"

namespace peerlink {
namespace {

constexpr TimeInterval negotiatingMonitorPeriod = 1s;
constexpr TimeInterval idleMonitorPeriod = 3s;
constexpr TimeInterval restAfterReset = 3s;
/// Each change of the period restarts the monitor, so a neighbour that keeps sending requests could hold it off for
/// good.
constexpr TimeInterval longestMonitorPause = 6s;

}  // namespace

void NANDatapathSupervisor::updateDatapathMonitor() {
  std::optional<TimeInterval> wanted;
  if (datapaths_.activeDatapathCount() > 0) {
    wanted = datapaths_.count(&NANDatapathInstance::isNegotiating) > 0 ? negotiatingMonitorPeriod : idleMonitorPeriod;
  }
  if (period_ == wanted) return;
  if (!std::exchange(period_, wanted)) lastTickAt_ = now();
  datapathMonitor_ = {};
  if (!wanted) return;
  const auto firstDelay = std::clamp(lastTickAt_ + longestMonitorPause - now(), TimeInterval{}, *wanted);
  datapathMonitor_ = {firstDelay, nanMain(), *wanted, [this] { monitorDatapaths(); }};
}

void NANDatapathSupervisor::monitorDatapaths() {
  lastTickAt_ = now();
  const auto& link = datapaths_.discoveryInterface();
  if (link.isWatchdogResetInProgress() || link.timeSinceLastWatchdogReset() < restAfterReset) return;
  for (const auto& datapath : datapaths_.snapshot()) datapath->monitorDatapath();
  keepAlives_.sendKeepAlivesIfDue();
}

}  // namespace peerlink
