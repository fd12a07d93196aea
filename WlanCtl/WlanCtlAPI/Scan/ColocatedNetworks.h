#pragma once

#include "WlanCtl/WlanCtlAPI/Delivery/Event.h"
#include "WlanCtl/WlanCtlAPI/Fields/Record.h"

namespace wlanctl {

/// Delivers, as an array, the networks that the driver knows to share an access point. A radio without 6 GHz has no
/// use for them, so there the event is dropped.
void dispatchColocatedNetworks(const Event& event);
/// Reads as many networks as the list claims, limited to the bytes present.
platform::Array readColocatedNetworks(RecordReader list);

}  // namespace wlanctl
