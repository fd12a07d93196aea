#pragma once

#include "WlanCtl/WlanCtlAPI/Join/Association.h"

namespace wlanctl {

/// Joins a network that has an RSN or a WPA element. RSN is used if the radio supports it.
std::int32_t joinWithWPA(Association& association);

}  // namespace wlanctl
