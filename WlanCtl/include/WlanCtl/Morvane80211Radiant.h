#pragma once

#include <stdint.h>

#include "platform/value/MorvaneValue.h"

#ifdef __cplusplus
extern "C" {
#endif

/// Sends a command to the system radio daemon and waits for its answer without a time limit. Returns 0, or -1 if no
/// answer came. `parameters` is a dictionary or null. Unless `reply` is null, it receives null or a value that the
/// caller releases.
int32_t radiantd_send_command(MorvaneValueRef command, MorvaneValueRef parameters, MorvaneValueRef* reply);

/// Each reads the preference of its name, which defaults to 1.
int32_t getP2PDevicesManaged(void);
int32_t getP2PFirewall(void);
/// Each tells whether that preference was nonzero when this process last read it.
bool gP2PDevicesManaged(void);
bool gP2PFirewall(void);

#ifdef __cplusplus
}
#endif
