#include "zevovaze/Agent/PowerChanges.h"

#include "zevovaze/Agent/Subjects.h"

namespace zevovaze {
namespace {

constexpr std::uint32_t displaySleepAutoJoinTrigger = 58;

constexpr std::pair<PowerCapabilities::Bit, std::string_view> capabilityNames[] = {
    {PowerCapabilities::cpu, "CPU "},     {PowerCapabilities::graphics, "Video "},
    {PowerCapabilities::audio, "Audio "}, {PowerCapabilities::network, "Net "},
    {PowerCapabilities::disk, "Disk "},   {PowerCapabilities::earlyWake, "Early "},
};

std::string namesOf(PowerCapabilities capabilities) {
  std::string names;
  for (const auto& [bit, name] : capabilityNames) {
    if (capabilities.has(bit)) names += name;
  }
  return names;
}

}  // namespace

PowerChanges::PowerChanges(Subjects& subjects)
    : agent_{subjects},
      events_{subjects.context.queue,
              {.capabilitiesChanged = [this](auto capabilities, const auto&) { capabilitiesChanged(capabilities); },
               .displayWillSleep = [this] { displayWillSleep(); },
               .displayDidWake = [] { logger.log("Display did wake"); }}} {
  agent_.joining.setDisplayAsleep(!events_.capabilities().has(PowerCapabilities::graphics));
}

void PowerChanges::capabilitiesChanged(PowerCapabilities capabilities) {
  powerLogger.log("caps = {}", namesOf(capabilities));
  if (capabilities.meansSleep()) return systemWillSleep();

  const bool isDisplayOn = capabilities.has(PowerCapabilities::graphics);
  powerLogger.log("Display {}", isDisplayOn ? "ON" : "OFF");
  agent_.joining.setDisplayAsleep(!isDisplayOn);
  if (!isDisplayOn) return;
  agent_.scanning.postDisplayedScanResults();
  agent_.health.runWiFiDiagnostics();
}

void PowerChanges::systemWillSleep() {
  powerLogger.log("Sleeping");
  agent_.colocatedBanner.withdraw();
  agent_.recommendationBanner.withdraw();
  agent_.autoHotspotNotifications.systemWillSleep();
  agent_.joining.cancelAndCloseDialog();
  agent_.uiState.update();
  agent_.scanning.update();
}

void PowerChanges::displayWillSleep() {
  logger.log("Display will sleep");
  agent_.wifi.performAutoJoin(displaySleepAutoJoinTrigger);
}

}  // namespace zevovaze
