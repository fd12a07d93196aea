#include "zevovaze/Agent/PowerChanges.h"

#include "zevovaze/Agent/Subjects.h"

namespace zevovaze {
namespace {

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
    : subjects_{subjects},
      events_{subjects.context.queue,
              {.capabilitiesChanged = [this](auto capabilities, const auto&) { capabilitiesChanged(capabilities); },
               .displayWillSleep = [this] { displayWillSleep(); },
               .displayDidWake = [] { logger.log("Display did wake"); }}} {
  subjects_.joining.setDisplayAsleep(!events_.capabilities().has(PowerCapabilities::graphics));
}

void PowerChanges::capabilitiesChanged(PowerCapabilities capabilities) {
  powerLogger.log("caps = {}", namesOf(capabilities));
  if (capabilities.meansSleep()) return systemWillSleep();

  const bool isDisplayOn = capabilities.has(PowerCapabilities::graphics);
  powerLogger.log("Display {}", isDisplayOn ? "ON" : "OFF");
  subjects_.joining.setDisplayAsleep(!isDisplayOn);
  if (!isDisplayOn) return;
  subjects_.scanning.postDisplayedScanResults();
  subjects_.health.runWiFiDiagnostics();
}

void PowerChanges::systemWillSleep() {
  powerLogger.log("Sleeping");
  subjects_.colocatedBanner.withdraw();
  subjects_.recommendationBanner.withdraw();
  subjects_.autoHotspotNotifications.systemWillSleep();
  subjects_.joining.cancelAndCloseDialog();
  subjects_.uiState.update();
  subjects_.scanning.update();
}

void PowerChanges::displayWillSleep() {
  logger.log("Display will sleep");
  subjects_.wifi.performAutoJoin(displaySleepTrigger);
}

}  // namespace zevovaze
