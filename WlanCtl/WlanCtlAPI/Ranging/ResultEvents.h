#pragma once

#include "WlanCtl/WlanCtlAPI/Events/Event.h"

/// The events that end a measurement only say that it is over. Their decoders fetch the results from the driver.
namespace wlanctl {

/// Delivers an array of peers, also after a failure.
void dispatchRangingResults(const Event& event);
/// Delivers a dictionary, or null after a failure.
void dispatchSensingResults(const Event& event);

}  // namespace wlanctl
