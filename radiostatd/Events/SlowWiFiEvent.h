#pragma once

#include "radiostatd/Events/EventValues.h"

namespace radiostatd {

/// Adds the entries of the slow-Wi-Fi event, which set the first link-quality sample against the last one. A report
/// without samples adds none.
void addSlowWiFiEvent(Dictionary& payload, const Message& report);

}  // namespace radiostatd
