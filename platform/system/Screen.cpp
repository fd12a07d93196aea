/*
 * Shares one flag between processes through a JSON file, which one side replaces and the others
 * read or watch.
 */
#include "platform/system/Screen.h"

#include "platform/system/Directories.h"
#include "platform/system/Setting.h"

namespace platform {
namespace {

Path screenStateFile() { return runtimeDirectory() / "screen.json"; }

}  // namespace

// A missing or unusable file, or a value other than true, counts as not blanked.
bool isScreenBlanked() { return readConfigurationFile(screenStateFile()).value_or(Dictionary{})["Blanked"] == true; }

void setScreenBlanked(bool isBlanked) { writeConfigurationFile(screenStateFile(), {{"Blanked", isBlanked}}); }

Files::Token watchScreen(const SerialQueue& queue, Task handler) {
  return Files::current().watch(screenStateFile(), queue, std::move(handler));
}

}  // namespace platform
