#pragma once

#include "frameworks/nearby/RemoteHotspotSession.h"
#include "frameworks/wavekit/UserAgent.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

/// Browses for the phones that offer a hotspot, tells the radio daemon of them, and switches one on.
class RemoteHotspots {
 public:
  RemoteHotspots(const Context& context, std::function<void()> onDevicesFound);

  void setBrowsing(bool isBrowsing);
  bool isBrowsing() const { return state_ != State::idle; }
  /// Returns only what the running browse has found.
  std::span<const RdTetherDevice> cachedTetherDevices() const;
  /// Tells the radio daemon what the running browse has found, if it has reported yet.
  void reportToDaemon() const;
  /// Fails after 80 seconds without an answer.
  void enableTetherDevice(const RdTetherDevice& device, Reply<std::optional<HotspotInfo>> reply) const;

 private:
  enum class State {
    idle,
    awaitingFirstReport,  ///< The devices are still those of an earlier browse.
    browsing,
  };

  void updatedFoundDevices(std::vector<RdTetherDevice> devices);

  const Context& context_;
  const std::function<void()> onDevicesFound_;
  nearby::RemoteHotspotSession session_;
  State state_ = State::idle;
  std::vector<RdTetherDevice> devices_;  ///< The session's last report, which outlasts its browse.
};

}  // namespace zevovaze
