#pragma once

#include <string>
#include <vector>

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "platform/drvbus/Service.h"

namespace wlanctl {

/// Lists the network interfaces whose medium is 802.11, in the system's order.
std::vector<std::string> wirelessInterfaceNames();

bool isInfrastructureInterface(const drvbus::Service& service);
bool isVirtualInterface(const drvbus::Service& service);

}  // namespace wlanctl
