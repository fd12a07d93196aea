#pragma once

#include "PeerFabric/Base.h"
#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

class NANDatapathTable;

/// Lets every datapath check its time limit: each second while any datapath negotiates, and every three seconds
/// otherwise. It rests during a reset of the chip and shortly after it.
class NANDatapathSupervisor {
 public:
  explicit NANDatapathSupervisor(NANDatapathTable& datapaths) : datapaths_{datapaths} {}
  NANDatapathSupervisor(const NANDatapathSupervisor&) = delete;

  /// The engine calls this after each change of its services. A monitor that has the right period keeps its phase.
  void updateDatapathMonitor();
  bool hasTimer() const { return static_cast<bool>(datapathMonitor_); }

 private:
  void monitorDatapaths();

  NANDatapathTable& datapaths_;
  std::optional<TimeInterval> period_;
  P2PTimer datapathMonitor_;
};

}  // namespace peerlink
