#include "peerlinkdCore/NANDatapath/NANDatapathSupervisor.h"

#include "peerlinkdCore/NANDatapath/NANDatapathTable.h"
#include "peerlinkdCore/NANDatapath/NANKeepAliveExchange.h"
#include "peerlinkdCore/NANLink/NANLink.h"

namespace peerlink {
namespace {

constexpr TimeInterval negotiatingMonitorPeriod = 1s;
constexpr TimeInterval idleMonitorPeriod = 3s;
constexpr TimeInterval restAfterReset = 3s;

}  // namespace

void NANDatapathSupervisor::updateDatapathMonitor() {
  std::optional<TimeInterval> wanted;
  if (datapaths_.activeDatapathCount() > 0) {
    wanted = datapaths_.count(&NANDatapathInstance::isNegotiating) > 0 ? negotiatingMonitorPeriod : idleMonitorPeriod;
  }
  if (std::exchange(period_, wanted) == wanted) return;
  datapathMonitor_ = {};
  if (wanted) datapathMonitor_ = {*wanted, nanMain(), *wanted, [this] { monitorDatapaths(); }};
}

void NANDatapathSupervisor::monitorDatapaths() {
  const auto& link = datapaths_.discoveryInterface();
  if (link.isWatchdogResetInProgress() || link.timeSinceLastWatchdogReset() < restAfterReset) return;
  for (const auto& datapath : datapaths_.snapshot()) datapath->monitorDatapath();
  keepAlives_.sendKeepAlivesIfDue();
}

}  // namespace peerlink
