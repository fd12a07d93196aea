#pragma once

#include "zevovaze/Base/Base.h"

namespace zevovaze {

/// Makes a pass at a fixed interval: it scans all channels, also for the known hidden networks, and asks the Passpoint
/// access points who runs them. What it learns goes into the radio client's caches. Passes never overlap.
class ScanManager {
 public:
  static constexpr auto interval = 6s;

  ScanManager(const Context& context, std::function<void()> onPassEnded);

  /// The first pass begins at once.
  void start();
  bool isRunning() const { return state_ == State::running; }
  /// The next pass to end is the last one.
  void stopAfterNextPass();

 private:
  enum class State { stopped, running, stoppingAfterNextPass };

  void beginPass();
  /// Asks one access point after the other.
  void queryANQPElements(std::vector<RdNetwork> networks);
  void endPass();

  const Context& context_;
  const std::function<void()> onPassEnded_;
  State state_ = State::stopped;
  bool isPassUnderWay_ = false;
  Timer timer_;
};

}  // namespace zevovaze
