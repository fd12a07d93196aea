#include "platform/drvbus/Registry.h"

void platform::drvbus::startDrivers() {}
