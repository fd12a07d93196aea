#include "PeerFabric/MorvaneDevice/NetworkConnectivityMonitor.h"

#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/MorvaneDevice/NetworkInterfaces.h"
#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {
namespace {

using platform::net::PathStatus;

}  // namespace

void NetworkConnectivityMonitor::startMonitoring(const std::string& interfaceName,
                                                 std::function<void(bool)> statusUpdateHandler) {
  if (evaluator_) return sharingLogger.logError("Already monitoring network path status");
  sharingLogger.log("Start monitoring network path status");
  interfaceName_ = interfaceName;
  statusUpdateHandler_ = std::move(statusUpdateHandler);
  evaluator_.emplace(interfaceName, SerialQueue{"peerlinkd.NetworkConnectivityMonitor", nanMain()},
                     weakly(weak_from_this(), &NetworkConnectivityMonitor::update));
  update();
}

void NetworkConnectivityMonitor::stopMonitoring() {
  if (!evaluator_) return sharingLogger.logError("Already stopped monitoring network path status");
  sharingLogger.log("Stop monitoring network path status");
  evaluator_.reset();
  currentPathStatus_ = PathStatus::unsatisfied;
}

void NetworkConnectivityMonitor::update() {
  auto status = evaluator_->status();
  const auto ipv4 = NetworkInterfaces::ipv4Address(interfaceName_);
  const auto ipv6 = NetworkInterfaces::ipv6Addresses(interfaceName_);
  sharingLogger.logInfo("Path became {} with ipv4: {}, ipv6: {}", status, ipv4.value_or(IPv4Address::zero), ipv6);

  const bool isRoutable = (ipv4 && !ipv4->isLinkLocal()) || !std::ranges::all_of(ipv6, &IPv6Address::isLinkLocal);
  if (status == PathStatus::satisfied && !isRoutable) status = PathStatus::unsatisfied;
  if (status == currentPathStatus_) return sharingLogger.logInfo("Ignoring path status update when {}", status);

  sharingLogger.log("Network path status on {} changed from {} to {}", interfaceName_, currentPathStatus_, status);
  currentPathStatus_ = status;
  statusUpdateHandler_(status == PathStatus::satisfied);
}

}  // namespace peerlink
