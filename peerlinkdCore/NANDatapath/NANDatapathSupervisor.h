#pragma once

#include "PeerFabric/Base.h"
#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

class NANDatapathTable;
class NANKeepAliveExchange;

/// Lets every datapath check its time limit: each second while any datapath negotiates, and every three seconds
/// otherwise. The keep-alives go out on the same ticks. It rests during a reset of the chip and shortly after it.
class NANDatapathSupervisor {
 public:
  NANDatapathSupervisor(NANDatapathTable& datapaths, NANKeepAliveExchange& keepAlives)
      : datapaths_{datapaths}, keepAlives_{keepAlives} {}
  NANDatapathSupervisor(const NANDatapathSupervisor&) = delete;

  /// The engine calls this after each change of its services. A monitor that has the right period keeps its phase.
  void updateDatapathMonitor();
  bool hasTimer() const { return static_cast<bool>(datapathMonitor_); }

 private:
  void monitorDatapaths();

  NANDatapathTable& datapaths_;
  NANKeepAliveExchange& keepAlives_;
  std::optional<TimeInterval> period_;
  TimePoint lastTickAt_;  // Before the first tick, this is the time at which the monitor began.
  P2PTimer datapathMonitor_;
};

}  // namespace peerlink
