#include "radiostatd/Usage/EngineUsage.h"

#include "platform/system/ResourceUsage.h"

namespace radiostatd {

void EngineUsage::refresh() {
  constexpr std::uint64_t kibibyte = 1024;

  refreshUptime();
  set("Profile: Deepwatch Enabled (s)", profile.secondsInstalled());
  set("Profile: Deepwatch Uninstalled (s)", profile.secondsUninstalled());
  const auto process = ownResourceUsage();
  if (!process) return;
  set("Process: current_mem kB", process->residentBytes / kibibyte);
  set("Process: lifetime_peak kB", process->peakResidentBytes / kibibyte);
  set("Process: cpu_time ns", static_cast<std::uint64_t>(process->processorTime.nanoseconds()));
  set("Process: storage_dirtied kB", process->bytesWrittenToStorage / kibibyte);
}

}  // namespace radiostatd
