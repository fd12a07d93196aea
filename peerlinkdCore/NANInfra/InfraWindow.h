#pragma once

#include <functional>

#include "PeerFabric/Queues/MainQueues.h"
#include "peerlinkdCore/RadioResources/RadioResourceManager.h"

namespace peerlink {

/// The radio time that a scan or an association of the infrastructure link holds while it lasts. The driver may never
/// report the end, so an open window has a time limit. It belongs to the NAN queue.
class InfraWindow {
 public:
  static constexpr TimeInterval timeLimit = 24s;

  /// `name` is a literal for the log.
  InfraWindow(RadioResourceManager& resources, RadioSchedulePriority priority, std::string_view name)
      : resources_{resources}, priority_{priority}, name_{name} {}

  /// An open window starts anew. `timedOut` must close it.
  void open(const std::vector<ChannelSchedule>& schedule, std::function<void()> timedOut);
  void close();
  /// A closed window has lasted no time.
  TimeInterval elapsed() const { return openedAt_ ? now() - *openedAt_ : TimeInterval{}; }

 private:
  RadioResourceManager& resources_;
  const RadioSchedulePriority priority_;
  const std::string_view name_;
  std::optional<TimePoint> openedAt_;
  P2PTimer timeLimitTimer_;
};

}  // namespace peerlink
