#pragma once

#include "WlanCtl/WlanCtlAPI/Join/Association.h"

namespace wlanctl {

/// Joins a network that has an RSN or a WPA element, by the former where the radio can.
std::int32_t joinWithWPA(Association& association);

}  // namespace wlanctl
