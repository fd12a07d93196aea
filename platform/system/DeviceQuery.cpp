/*
 * Answers a query through `readTrustedSettings`, as `Sink::state` does, and keeps nothing of its
 * own between calls.
 */
#include "platform/system/DeviceQuery.h"

#include "platform/system/Directories.h"
#include "platform/system/Setting.h"

namespace platform {

Value deviceQuery(std::string_view key) {
  return readTrustedSettings(configurationDirectory() / "system.json",
                             [&](const Setting& file) { return file["DeviceQuery"][key].value(); });
}

}  // namespace platform
