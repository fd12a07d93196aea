#pragma once

#include <functional>

#include "frameworks/wavekit/Error.h"
#include "frameworks/wavekit/Requests.h"
#include "platform/files/Files.h"
#include "platform/queue/Timer.h"

namespace nearby {

/// Finds the phones nearby and asks one to switch its hotspot on. The session belongs to `queue`: once it is destroyed
/// there, it reports no more devices.
class RemoteHotspotSession {
 public:
  using DevicesHandler = std::function<void(std::vector<wavekit::RdTetherDevice>)>;
  /// There is either an error or a hotspot.
  using EnableResult = std::tuple<wavekit::Outcome, std::optional<wavekit::HotspotInfo>>;

  RemoteHotspotSession(platform::SerialQueue queue, DevicesHandler updatedFoundDevices);
  RemoteHotspotSession(const RemoteHotspotSession&) = delete;

  /// Reports the complete list of devices a moment later, even if it is empty, and again whenever it changes.
  void startBrowsing();
  void stopBrowsing();

  /// Any thread may call this. `completion` runs on the session's queue once the hotspot is on the air, even after the
  /// session has gone. It never runs if the phone stays silent, so the caller needs a time limit of its own.
  void enableRemoteHotspot(const std::string& deviceIdentifier, std::function<void(EnableResult)> completion) const;

 private:
  void reportChanges();

  const platform::SerialQueue queue_;
  const DevicesHandler updatedFoundDevices_;
  std::optional<std::vector<wavekit::RdTetherDevice>> reported_;
  platform::Timer firstReport_;
  platform::Files::Token scriptWatch_;
};

}  // namespace nearby
