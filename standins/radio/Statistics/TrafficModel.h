#pragma once

#include "standins/radio/Configuration/RadioConfiguration.h"
#include "standins/radio/Statistics/Readings.h"

namespace standins::radio {

/// The traffic that the station would have with its network. The link carries no packets, so the model assumes a host
/// that sends steadily in all four access categories and gets an answer to each frame. The network's condition says how
/// much of that gets through. The condition is constant between two changes, so counters are rates times elapsed time.
class TrafficModel {
 public:
  /// Nothing is sent without a network, or while the chip is being reset.
  void setLink(const std::optional<Network>& network, bool isResetting, Readings& readings);
  /// Adds what happens in `seconds`.
  void advance(double seconds, Readings& readings) const;

 private:
  /// The fate of one queue's frames, in frames per second.
  struct Flow {
    double sent = 0, unacknowledged = 0, expired = 0, dropped = 0;
    bool isStalled = false;
  };

  std::array<Flow, radioport::accessCategoryCount> flows_;
  double receivedPerSecond_ = 0;
  bool isJoined_ = false;
};

}  // namespace standins::radio
