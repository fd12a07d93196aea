#pragma once

#include "platform/files/Files.h"

/// Whether the machine's screen is dark. Whoever manages the display says so in the file screen.json of the runtime
/// directory, `{"Blanked": true}`; without that file the screen counts as on.
namespace platform {

/// Reads the state afresh.
bool isScreenBlanked();
/// Throws `FileError`.
void setScreenBlanked(bool isBlanked);
/// Calls `handler` when the state may have changed, as `Files::watch` does. Throws `FileError`.
Files::Token watchScreen(const SerialQueue& queue, Task handler);

}  // namespace platform
