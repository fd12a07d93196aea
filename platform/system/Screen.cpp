#include "platform/system/Screen.h"

#include "platform/system/ConfigurationFile.h"
#include "platform/system/Directories.h"

namespace platform {
namespace {

Path screenStateFile() { return runtimeDirectory() / "screen.json"; }

}  // namespace

bool isScreenBlanked() { return readConfigurationFile(screenStateFile()).value_or(Dictionary{})["Blanked"] == true; }

void setScreenBlanked(bool isBlanked) { writeConfigurationFile(screenStateFile(), {{"Blanked", isBlanked}}); }

}  // namespace platform
