#include "radiostatd/Driver/FirmwareTrapLog.h"

#include <fmt/chrono.h>

#include "platform/sinks/Reporters.h"
#include "platform/system/System.h"
#include "platform/system/SystemVersion.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {
namespace {

constexpr std::string_view textBugType = "209";

/// The crash reporter's readers know these lines, with their odd spelling and padding.
constexpr std::string_view crashReportHeader = R"(
Incident Identifier:     {incident}
Wreckregister Key:       {inverseDeviceID}
Hardware Model:          {model}
Process:                 WiFi Firmware
Path:                    NA
Identifier:              WiFi Firmware Trap
Version:                 NA
Code Type:               ARM-32
Role                     NA
Parent Process:          NA
Group:               NA


Date/Time:               {time}
Lauch Time:              NA
OS Version:              {system}
Modem Version:        NA
Device ID:                    {deviceID}
Report Version:          NA
)";

std::string deviceAnswer(std::string_view key) { return deviceQuery(key).as<std::string>().value_or("(null)"); }

std::string reportTime() {
  const auto time = wallClock();
  const auto second = std::chrono::floor<std::chrono::seconds>(time);
  return fmt::format("{:%Y-%m-%d %H:%M:%S}.{:03} +0000", fmt::gmtime(second.time_since_epoch().count()),
                     (time - second) / 1ms);
}

std::string systemVersionText() {
  constexpr auto unknown = "???";
  const auto [name, version, build] = systemVersion();
  return fmt::format("{} {} ({})", name.value_or(unknown), version.value_or(unknown), build.value_or(unknown));
}

}  // namespace

bool writeFirmwareTrapTextLog(ByteView text) {
  auto log = fmt::format(crashReportHeader, fmt::arg("incident", UUID::random().description()),
                         fmt::arg("inverseDeviceID", deviceAnswer("InverseDeviceID")),
                         fmt::arg("model", deviceAnswer("ModelName")), fmt::arg("time", reportTime()),
                         fmt::arg("system", systemVersionText()), fmt::arg("deviceID", deviceAnswer("DeviceID")));
  log += '\n';
  log.append(text.begin(), std::ranges::find(text, 0));
  return writeLogForSubmission(textBugType, "WiFiFWTrap", asBytes(log));
}

}  // namespace radiostatd
