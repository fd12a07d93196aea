#pragma once

#include "zevovaze/Base/Base.h"

namespace zevovaze {

/// Browses for the phones that offer a hotspot, and switches one on.
class RemoteHotspots {
 public:
  RemoteHotspots(const Context& context, std::function<void()> onDevicesFound);

  void setBrowsing(bool isBrowsing);
  bool isBrowsing() const;
  /// Returns only what the running browse has found.
  std::vector<RdTetherDevice> cachedTetherDevices() const;
  /// Fails after 80 seconds without an answer.
  void enableTetherDevice(const RdTetherDevice& device, UniqueFunction<void(Outcome, std::optional<HotspotInfo>)> done);
};

}  // namespace zevovaze
